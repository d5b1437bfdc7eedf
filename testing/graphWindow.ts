import type { Document } from '../model/document.ts';
import type {} from '../ui/diagram/graph/GraphPage.tsx';
import { installGraphPlugin, networkTarget } from './graphPlugin.ts';
import { openWindowOn } from './openWindowOn.ts';

/** Opens a model in a real window with the plugin. `HOME` must be the folder in which it was installed. */
export const openGraphWindow = async (home: string, document: Document) => {
  installGraphPlugin(home);
  const { page, close } = await openWindowOn(document, networkTarget);
  await page.waitForFunction(() => window.graphBench);
  const waitForRest = async (): Promise<void> => {
    await page.waitForFunction(() => window.graphBench?.isRunning() === false && window.graphBench.isSharp());
  };
  return { page, waitForRest, close };
};
