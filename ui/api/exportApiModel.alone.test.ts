/*
 * Runs the whole export in a test window, answering its dialogs in the order they appear: choices,
 * model path, success message, document path, offer to open.
 */
import { expect, test } from 'vitest';
import { builtInRegistry, setConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { answer, nameIn, pathOf, shop, startWindow, store } from '../../testing/windowRun.ts';
import { showDocument } from '../lifecycle/opening/showDocument.ts';
import { targetsChanged } from '../store/targets.ts';
import { exportToApiTarget } from './exportApiModel.ts';

test('the API model is offered for opening, also without a document', async () => {
  const started: unknown[] = [];
  await startWindow({ 'instances:start': ({ modelPath }) => void started.push(modelPath) });
  store.dispatch(targetsChanged(setConfigsByTarget(builtInRegistry, exampleTarget)));
  store.dispatch(showDocument({ document: shop, file: {} }));
  // Awaited only after the answers, since the export can't finish before it has them.
  const exported = store.dispatch(exportToApiTarget(exampleTarget));
  await answer({ apiTarget: exampleTarget });
  await answer([pathOf('models/api')]);
  expect(await answer('ok')).toContain('successfully generated and saved');
  // No document path is given, so the document is skipped and the last question still comes.
  await answer();
  expect(await answer('open')).toContain('Would you like to open it in a separate window?');
  await exported;

  // The path was chosen without an extension, but the model is saved and opened with one.
  expect(started).toEqual([pathOf('models/api.json')]);
  expect(nameIn(pathOf('models/api.json'))).toBe('api');
});
