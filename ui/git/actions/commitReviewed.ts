import { getText } from '../../../config/texts/getText.ts';
import type { DecidedFile } from '../../comparing/comparedFile.ts';
import { askForText } from '../../frame/dialogs/textPrompt.ts';
import type { Thunk } from '../../store/store.ts';
import { getAction, gitActionChanged } from '../gitContext.ts';
import { commitFiles } from './localChanges.ts';
import { printMergedModel } from './modelTexts.ts';

/** Commits what the person has approved of each model. All else stays in the folder, for another commit. */
export const commitReviewed = (files: readonly DecidedFile[]): Thunk<Promise<boolean>> =>
  async function commitReviewedAction(dispatch, getState) {
    const { filesToSkip, inputs } = getAction(getState(), 'commit');
    const commitMessage = inputs.message?.trim() || (await dispatch(askForMessage));
    if (!commitMessage) return false;

    const isLeftOut = ({ isSkipped, kept }: DecidedFile) => isSkipped || kept === 'left';
    const leftOut = files.filter(isLeftOut).map(({ name }) => name);
    dispatch(gitActionChanged({ action: 'commit', filesToSkip: [...new Set([...filesToSkip, ...leftOut])] }));
    const versions = files.flatMap((file) =>
      file.merged && file.isChanged && !isLeftOut(file)
        ? { filePath: file.name, text: dispatch(printMergedModel(file.merged)).join('') }
        : [],
    );
    const isDone = await dispatch(commitFiles(commitMessage, versions));
    dispatch(gitActionChanged({ action: 'commit', ...(isDone ? { filesToSkip: [], inputs: {} } : { filesToSkip }) }));
    return isDone;
  };

const askForMessage = askForText({
  title: getText(undefined, 'GIT_CONTEXT_COMMIT_CHANGES_SCREEN___TITLE'),
  label: getText(undefined, 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_MESSAGE'),
  action: getText(undefined, 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_BUTTON'),
});
