import type {} from '../../common/channels/files.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Model } from '../../model/model.ts';
import { renameModel } from '../editing/names/renameModel.ts';
import type { Thunk } from '../store/store.ts';
import { documentSaved, isModelChanged } from '../store/openFile.ts';
import { type ReadModel, tryToRead } from './opening/readModel.ts';
import { showDocument } from './opening/showDocument.ts';
import { showLostItems } from './opening/showLostItems.ts';
import { findOutsideChange } from './outsideChanges.ts';
import { restoreDecisions, saveUiSettings } from './uiSettings/uiSettingsFile.ts';
import { addModelExtension, getModelNameOfFile } from './saving/modelExtension.ts';
import { explainSavingFailure } from '../frame/dialogs/files/explainSavingFailure.ts';
import { writeModel } from './saving/saveModel.ts';

// A model's life in a command. Where a person would be told or asked, these throw the sentence.

/** The suffix may be left out. */
export const openModelFile = (typed: string): Thunk<Promise<void>> =>
  async function openModelFileAction(dispatch) {
    const { document, changedAt, path } = await dispatch(readFileOfModel(typed));
    dispatch(showDocument({ document, file: { path, changedAt } }));
    await dispatch(restoreDecisions);
  };

/** What a file holds, and where it is. The open model stays. */
export const readFileOfModel = (typed: string): Thunk<Promise<ReadModel & { readonly path: string }>> =>
  async function readFileOfModelAction(dispatch) {
    const path = (await dispatch(findModelFile(typed))) ?? typed;
    const reading = await dispatch(tryToRead(path));
    if (reading.kind !== 'document') throw new Error(`${reading.message}\n${path}`, { cause: reading });
    await dispatch(showLostItems({ ...reading, file: path }));
    return { ...reading, path };
  };

/** "shop" also means "shop.json", beside a folder of that name too. */
const findModelFile = (typed: string): Thunk<Promise<string | undefined>> =>
  async function findModelFileAction(_dispatch, getState, { host }) {
    for (const path of new Set([typed, addModelExtension(typed, getState().options)])) {
      const found = await host.main.request('files:describe', { path });
      if (found && (!found.isFolder || /\.json$/i.test(path))) return path;
    }
    return undefined;
  };

export interface WantedModel {
  /** The suffix may be left out. */
  readonly path: string;
  readonly target: TargetConfigs;
  /** The target version of a new model. */
  readonly targetVersion?: string | undefined;
}

/** Tells whether the model is new. Nothing is written yet. */
export const openModelIfExistsElseCreate = ({
  path: typed,
  target,
  targetVersion,
}: WantedModel): Thunk<Promise<boolean>> =>
  async function openModelIfExistsElseCreateAction(dispatch, getState) {
    const path = addModelExtension(typed, getState().options);
    const existing = await dispatch(findModelFile(typed));
    if (existing !== undefined) {
      await dispatch(openModelFile(existing));
      dispatch(refuseOtherTarget(getState().mainModel, { target, path: existing }));
      return false;
    }
    // Imported only here, since it brings much of the editing with it, which a command that only reads a model
    // shouldn't wait for.
    const { createNewProjectHandle } = await import('./newModel/newModel.ts');
    dispatch(createNewProjectHandle({ target: target.target.link, targetVersion }));
    dispatch(renameModel({ fieldKeyword: 'modelName', value: getModelNameOfFile(path) }));
    dispatch(documentSaved({ path }));
    return true;
  };

/** A file can only be added to if its model is one of the target. */
const refuseOtherTarget = (
  { compMode, appTarget }: Model,
  { target, path }: Pick<WantedModel, 'target' | 'path'>,
): Thunk =>
  function refuseOtherTargetAction(_dispatch, getState) {
    if (compMode) throw new Error(`${getText('TERMINAL__ERROR_IS_DELTA')}\n${path}`);
    if (appTarget === target.target.link) return;

    const found = getConfigsByTarget(getState().targets, appTarget)?.target.name ?? appTarget;
    const names = { found, wanted: target.target.name };
    throw new Error(`${getText('TERMINAL__ERROR_MODEL_OF_OTHER_TARGET', names)}\n${path}`);
  };

/** What the file holds that is to be added to. Undefined where there is none. The open model stays. */
export const readIfExists = ({ path: typed, target }: WantedModel): Thunk<Promise<ReadModel | undefined>> =>
  async function readIfExistsAction(dispatch, _getState, { host }) {
    if (!(await host.main.request('files:describe', { path: typed }))) return undefined;
    const read = await dispatch(readFileOfModel(typed));
    dispatch(refuseOtherTarget(read.document.model, { target, path: typed }));
    return read;
  };

/**
 * A file that has all of the model already isn't written, so that whoever commits it finds a change only where there is
 * one. Tells whether it was.
 */
export const saveModelFile: Thunk<Promise<boolean>> = async function saveModelFileAction(dispatch, getState) {
  const { path } = getState().openFile;
  if (path === undefined) throw new Error('No model is open');
  if (!isModelChanged(getState())) {
    await dispatch(saveUiSettings());
    return false;
  }
  const change = await dispatch(findOutsideChange);
  // One that is gone is written anew.
  if (change?.changedAt) {
    throw new Error(`${getText('TERMINAL__ERROR_MODEL_CHANGED_OUTSIDE')}\n${path}`);
  }
  await dispatch(writeModel({ path, replaces: change?.changedAt })).catch((error: unknown) => {
    throw new Error(`${explainSavingFailure(error, path)}\n${path}`, { cause: error });
  });
  return true;
};
