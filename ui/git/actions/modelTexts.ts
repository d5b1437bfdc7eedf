/*
 * Turns a merged model into the text of a model file and has the main process write it into a
 * repository. The writing awaits the printing first, so a model whose target has no configuration
 * throws before any file is touched.
 */
import { getConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import { printModelAhead, printModelInChunks } from '../../../formats/modelFile/writeModelFile.ts';
import type { Document } from '../../../model/document.ts';
import type { Thunk } from '../../store/store.ts';
import { getWholePath } from '../runOnRepository.ts';

/** A merged model as its file has it, in chunks. */
export const printMergedModel = (document: Document): Thunk<Promise<readonly string[]>> =>
  async function printMergedModelAction(_dispatch, getState, { host }) {
    const target = getConfigsByTarget(getState().targets, document.model.appTarget);
    if (!target) throw new Error(`No configuration of the target "${document.model.appTarget}"`);
    await printModelAhead(document.model, target);
    return printModelInChunks({ document, target, applicationVersion: host.start.version });
  };

/** Into the open one, or into another folder that belongs to it. */
export const writeModelIntoRepository = (
  filePath: string,
  document: Document,
  repositoryFolderPath?: string,
): Thunk<Promise<void>> =>
  async function writeModelIntoRepositoryAction(dispatch, _getState, { host }) {
    // The path and the chosen folder are both built from the same repositoryFolderPath, with an
    // empty file path for the folder itself, so they can't name different repositories.
    await host.main.request('files:writeText', {
      path: dispatch(getWholePath(filePath, repositoryFolderPath)),
      text: await dispatch(printMergedModel(document)),
      isOutside: true,
      chosen: { folder: dispatch(getWholePath('', repositoryFolderPath)) },
    });
  };
