import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TargetConfigs } from '../config/target.ts';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { openSettings } from '../main/settings/settings.ts';
import { mainWindowId } from '../main/window/openApplication.ts';
import type { Document } from '../model/document.ts';
import { openInSharedBrowser } from './openInSharedBrowser.ts';
import { createPerson } from './person.ts';

/** Opens a document with entities in a real but invisible window, with a person who uses it. */
export const openWindowOn = async (document: Document, target: TargetConfigs) => {
  const folder = await mkdtemp(join(tmpdir(), 'quorvelan-window-'));
  const modelToOpen = join(folder, 'model.json');
  await writeFile(modelToOpen, prepareModelContentForSave({ document, target, applicationVersion: '6.3.0' }));
  const settings = openSettings(join(folder, 'settings'));
  const application = await openInSharedBrowser({
    isHidden: true,
    isMeasured: true,
    settings,
    modelToOpen,
    onClose: () => {},
  });
  const page = (await application.windows.whenConnected(mainWindowId)).page!.driver;
  await page.setViewport({ width: 1600, height: 1000 });
  // The model is there before its diagram is, and a diagram that isn't there misses what is pressed.
  await page.waitForSelector('.diagram-page [role="treeitem"]');

  return { page, person: createPerson(page), close: () => application.close() };
};
