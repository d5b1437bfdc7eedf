import type { Chosen } from '../../../common/channels/files.ts';
import { getConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import { getNewGuid } from '../../../model/ids.ts';
import type { Document } from '../../../model/document.ts';
import type { Thunk } from '../../store/store.ts';
import { prepareModelContentForSave, printModelAhead } from '../../../formats/modelFile/writeModelFile.ts';
import { getParentFolder } from '../../frame/dialogs/files/paths.ts';
import { addModelExtension, getModelNameOfFile } from './modelExtension.ts';

export interface GivenModel {
  readonly document: Document;
  readonly path: string;
  readonly chosen: Chosen;
  /** The name of the file when left out. */
  readonly name?: string | undefined;
  /** Whether another file has this model, too. Left out, that is so for the open model. */
  readonly isCopy?: boolean;
  /** When the file was changed that may be replaced. What somebody has written since stays, and saving fails. */
  readonly replaces?: number | undefined;
}

/** Whether a model that is saved under this path, which may lack its suffix, takes the place of one of the others. */
export const wouldModelReplace = (path: string, others: readonly (string | undefined)[]): Thunk<Promise<boolean>> =>
  function wouldModelReplaceAction(_dispatch, getState, { host }) {
    return host.main.request('files:isAmong', { path: addModelExtension(path, getState().options), others });
  };

/** Writes a model that a command or a comparison made. The open one stays as it is. Tells where the file is. */
export const saveProjectFromModel = ({
  document,
  path,
  chosen,
  name,
  isCopy,
  replaces,
}: GivenModel): Thunk<Promise<string>> =>
  async function saveProjectFromModelAction(_dispatch, getState, { host }) {
    const { targets, mainModel, options } = getState();
    const { model, layout } = document;
    const target = getConfigsByTarget(targets, model.appTarget);
    if (!target) throw new Error(`No configuration of the target "${model.appTarget}"`);
    if (!path) throw new Error('Path to file is not specified');

    const wholePath = addModelExtension(path, options);
    const modelName = name || getModelNameOfFile(wholePath);
    await printModelAhead(model, target);
    const text = prepareModelContentForSave({
      document: { model: { ...model, modelName }, layout },
      target,
      applicationVersion: host.start.version,
      // A copy is another model: two files with the same id would count as one.
      fileId: (isCopy ?? model.id === mainModel.id) ? getNewGuid() : undefined,
    });
    // With the suffix, it is another name than the one that was chosen.
    const folder = getParentFolder(wholePath, host.start.pathSeparator);
    const isCompleted = wholePath !== path && folder !== undefined;
    const named = isCompleted ? { folder } : chosen;
    await host.main.request('files:writeText', { path: wholePath, text, isOutside: true, chosen: named, replaces });

    return wholePath;
  };
