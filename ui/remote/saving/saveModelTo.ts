import { getFileName } from '../../../common/fileName.ts';
import type { RepositorySource } from '../../../common/git/modelSource.ts';
import { getText } from '../../../config/texts/getText.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { showToast } from '../../frame/toast/toast.ts';
import { toFileName } from '../../lifecycle/saving/choosePathToSave.ts';
import { addModelExtension } from '../../lifecycle/saving/modelExtension.ts';
import { saveProjectAs } from '../../lifecycle/saving/saveModel.ts';
import { isModelChanged } from '../../store/openFile.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { saveToDialog } from '../manager/dataSources.ts';
import { findRemoteChange, getRepositorySource } from './checkForRemoteChanges.ts';
import { saveToRepository } from './saveToRepository.ts';

/** Commits a model to where it came from. Where nothing can be saved there, asks for another place. */
export const saveRemoteModel: Thunk<Promise<boolean>> = async function saveRemoteModelAction(dispatch, getState) {
  const source = getRepositorySource(getState());
  if (source && (await dispatch(isCommitted(source)))) {
    dispatch(showToast(getText('GIT_CONTEXT_ACTIONS__TOOLTIP_NOTHING_TO_COMMIT')));
    return true;
  }
  const answer = source ? await dispatch(saveToRepository(source)) : 'elsewhere';
  return answer === 'elsewhere' ? dispatch(saveModelTo) : answer;
};

/** Another commit of the same would only fill the history. What can't be asked now is said when the person saves. */
const isCommitted = (source: RepositorySource): Thunk<Promise<boolean>> =>
  async function isCommittedAction(dispatch, getState) {
    if (source.commitHash || isModelChanged(getState())) return false;
    const change = await dispatch(findRemoteChange(source)).catch(() => 'unknown');
    return change === 'none' && !isModelChanged(getState());
  };

/** Saves the open model to another place. From then on the window works on the model there. */
export const saveModelTo: Thunk<Promise<boolean>> = async function saveModelToAction(dispatch, getState) {
  for (;;) {
    const target = await dispatch(openDialog(saveToDialog, { fileName: suggestName(getState()) }));
    if (target === undefined) return false;
    if (target === 'thisComputer') return dispatch(saveProjectAs());

    const answer = await dispatch(saveToRepository(target));
    if (answer !== 'elsewhere') return answer;
  }
};

/** The name of the model's file, so that the same place gets no second one. */
const suggestName = ({ openFile: { path, source }, mainModel, options }: WindowState): string => {
  const file = path ?? (source?.type === 'gitProviderApi' ? source.filePath : undefined);
  return addModelExtension(file ? getFileName(file) : toFileName(mainModel.modelName), options);
};
