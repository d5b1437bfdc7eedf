import { mainWindowId, openApplication } from '../../main/window/openApplication.ts';
import type {} from '../../ui/app/measuring.tsx';

/**
 * Merges the branch "other" of the repository in this folder, and prints the milliseconds from the button to the
 * commit. The application has this process for itself, as people have it: starting git takes much longer in a process
 * whose memory is full of models.
 */
const [folder = ''] = process.argv.slice(2);
const application = await openApplication({ isHidden: true, isMeasured: true, onClose: () => {} });
try {
  const { driver } = (await application.windows.whenConnected(mainWindowId)).page!;
  await driver.waitForFunction(() => globalThis.measuring);
  const duration = await driver.evaluate(async (path) => {
    const { store, operations } = globalThis.measuring!;
    await store.dispatch(operations.openLocalRepository(path));
    const start = performance.now();
    const isMerged = await store.dispatch(operations.mergeBranch('other'));
    return isMerged ? performance.now() - start : undefined;
  }, folder);
  if (duration === undefined) throw new Error('The merge left conflicts');
  process.stdout.write(String(duration));
} finally {
  await application.close();
}
process.exit(0);
