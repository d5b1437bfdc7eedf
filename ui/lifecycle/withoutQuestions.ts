import type {} from '../../common/channels/files.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import { renameModel } from '../editing/names/renameModel.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { documentSaved } from '../store/openFile.ts';
import { type ReadModel, tryToRead } from './opening/readModel.ts';
import { showDocument } from './opening/showDocument.ts';
import { tellLostItems } from './opening/tellLostItems.ts';
import { findOutsideChange } from './outsideChanges.ts';
import { addModelExtension, getModelNameOfFile } from './saving/modelExtension.ts';
import { explainSavingFailure, writeModel } from './saving/saveModel.ts';

// A model's life in a command. Where a person would be told or asked, these throw the sentence.

export const openModelFile = (path: string): Thunk<Promise<void>> =>
  async function openModelFileAction(dispatch) {
    const { document, changedAt } = await dispatch(readFileOfModel(path));
    dispatch(showDocument({ document, file: { path, changedAt } }));
  };

/** What a file holds. The open model stays. */
export const readFileOfModel = (path: string): Thunk<Promise<ReadModel>> =>
  async function readFileOfModelAction(dispatch) {
    const reading = await dispatch(tryToRead(path));
    if (reading.kind !== 'document') throw new Error(`${reading.message}\n${path}`, { cause: reading });
    await dispatch(tellLostItems({ lost: reading.lost, file: path }));
    return reading;
  };

export interface WantedModel {
  /** The suffix may be left out. */
  readonly path: string;
  readonly target: TargetConfigs;
  /** Of a new model. */
  readonly targetVersion?: string | undefined;
}

/** Tells whether the model is new. Nothing is written yet. */
export const openModelIfExistsElseCreate = ({
  path: typed,
  target,
  targetVersion,
}: WantedModel): Thunk<Promise<boolean>> =>
  async function openModelIfExistsElseCreateAction(dispatch, getState, { host }) {
    const path = addModelExtension(typed, getState().options);
    for (const candidate of new Set([typed, path])) {
      const found = await host.main.request('files:describe', { path: candidate });
      // "shop" may mean "shop.json" beside a folder of that name.
      if (!found || (found.isFolder && candidate !== path)) continue;
      await dispatch(openModelFile(candidate));
      if (getState().mainModel.compMode)
        throw new Error(`${getText(undefined, 'TERMINAL__ERROR_IS_DELTA')}\n${candidate}`);
      const names = { found: getTarget(getState()).target.name, wanted: target.target.name };
      if (getState().mainModel.appTarget === target.target.link) return false;
      throw new Error(`${getText(undefined, 'TERMINAL__ERROR_MODEL_OF_OTHER_TARGET', names)}\n${candidate}`);
    }
    // It brings much of the editing with it, which a command that only reads a model shouldn't wait for.
    const { createNewProjectHandle } = await import('./newModel/newModel.ts');
    dispatch(createNewProjectHandle({ target: target.target.link, targetVersion }));
    dispatch(renameModel({ fieldKeyword: 'modelName', value: getModelNameOfFile(path) }));
    dispatch(documentSaved({ path }));
    return true;
  };

/** Tells where the file is. */
export const saveModelFile: Thunk<Promise<string>> = async function saveModelFileAction(dispatch, getState) {
  const { path } = getState().openFile;
  if (path === undefined) throw new Error('No model is open');
  if (await dispatch(findOutsideChange)) {
    throw new Error(`${getText(undefined, 'TERMINAL__ERROR_MODEL_CHANGED_OUTSIDE')}\n${path}`);
  }
  await dispatch(writeModel({ path })).catch((error: unknown) => {
    throw new Error(`${explainSavingFailure(error, path)}\n${path}`, { cause: error });
  });
  return path;
};
