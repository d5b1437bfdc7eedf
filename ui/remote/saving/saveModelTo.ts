import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { toFileName } from '../../lifecycle/saving/choosePathToSave.ts';
import { getModelNameOfFile } from '../../lifecycle/saving/modelExtension.ts';
import { saveProjectAs } from '../../lifecycle/saving/saveModel.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { saveToDialog } from '../manager/dataSources.ts';
import { saveToRepository } from './saveToRepository.ts';

/** Commits a model to where it came from. Where nothing can be saved there, asks for another place. */
export const saveRemoteModel: Thunk<Promise<boolean>> = async function saveRemoteModelAction(dispatch, getState) {
  const { source } = getState().openFile;
  const answer = source?.type === 'gitProviderApi' ? await dispatch(saveToRepository(source)) : 'elsewhere';
  return answer === 'elsewhere' ? dispatch(saveModelTo) : answer;
};

/** From then on the window works on the model there. */
export const saveModelTo: Thunk<Promise<boolean>> = async function saveModelToAction(dispatch, getState) {
  for (;;) {
    const target = await dispatch(openDialog(saveToDialog, { fileName: suggestName(getState()) }));
    if (target === undefined) return false;
    if (target === 'thisComputer') return dispatch(saveProjectAs());

    const answer = await dispatch(saveToRepository(target));
    if (answer !== 'elsewhere') return answer;
  }
};

/** Without what files end in. */
const suggestName = ({ openFile: { path, source }, mainModel }: WindowState): string => {
  const file = path ?? (source?.type === 'gitProviderApi' ? source.filePath : undefined);
  return file ? getModelNameOfFile(file) : toFileName(mainModel.modelName);
};
