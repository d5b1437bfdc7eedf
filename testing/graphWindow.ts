import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { openSettings } from '../main/settings/settings.ts';
import { mainWindowId, openApplication } from '../main/window/openApplication.ts';
import type { Document } from '../model/document.ts';
import type {} from '../ui/diagram/graph/GraphPage.tsx';
import { installGraphPlugin, networkTarget } from './graphPlugin.ts';

/** Opens a model in a real window, with the plugin. `HOME` has to name that folder. */
export const openGraphWindow = async (home: string, document: Document) => {
  installGraphPlugin(home);
  const modelToOpen = join(home, 'network.json');
  writeFileSync(
    modelToOpen,
    prepareModelContentForSave({ document, target: networkTarget, applicationVersion: '0.1.0' }),
  );
  const settings = openSettings(join(home, 'settings'));
  const application = await openApplication({
    isHidden: true,
    isMeasured: true,
    settings,
    modelToOpen,
    onClose: () => {},
  });
  const page = (await application.windows.whenConnected(mainWindowId)).page!.driver;
  await page.setViewport({ width: 1600, height: 1000 });
  await page.waitForFunction(() => window.graphBench);
  const waitForRest = async (): Promise<void> => {
    await page.waitForFunction(() => window.graphBench?.isRunning() === false && window.graphBench.isSharp());
  };
  return { page, waitForRest, close: application.close };
};
