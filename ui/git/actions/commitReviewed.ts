/*
 * Turns the decisions of a review into a commit. It first works out which files are taken, then
 * makes sure of a message, then prints the files of which only a part was approved, and hands all
 * of it to commitFiles. The answer is true only if the commit was made; with no files or no
 * message it ends before git is asked.
 */
import type { RepositoryFile } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { DecidedFile } from '../../comparing/comparedFile.ts';
import { closeButton, showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { askForText } from '../../frame/dialogs/textPrompt.ts';
import type { Thunk } from '../../store/store.ts';
import { getAction } from '../gitContext.ts';
import { commitFiles } from './localChanges.ts';
import { printMergedModel } from './modelTexts.ts';
import { clearInputs, getFilesOfAction } from './runGitAction.ts';

/**
 * Commits what the person has approved of the reviewed files. All else stays in the folder, for another commit; so does
 * what another program has changed during the review.
 */
export const commitReviewed =
  (reviewed: readonly RepositoryFile[]) =>
  (decided: readonly DecidedFile[]): Thunk<Promise<boolean>> =>
    async function commitReviewedAction(dispatch, getState) {
      const taken = new Set(reviewed.map(({ filePath }) => filePath));
      // Keeping the left side of a file means taking none of its changes, the same as skipping it.
      // A reviewed file without a decision stays in the set.
      for (const { name, isSkipped, kept } of decided) if (isSkipped || kept === 'left') taken.delete(name);
      // Only files that are still listed for the commit count. Of a, b and c reviewed, with b
      // skipped and c no longer listed, a alone is left.
      const filePaths = getFilesOfAction(getState(), 'commit').flatMap(({ filePath }) =>
        taken.has(filePath) ? filePath : [],
      );
      if (filePaths.length === 0) {
        await dispatch(showNothingToCommit);
        return false;
      }
      const { message } = getAction(getState(), 'commit').inputs;
      const commitMessage = message?.trim() || (await dispatch(askForMessage));
      if (!commitMessage) return false;

      const versions: { readonly filePath: string; readonly text: string }[] = [];
      for (const { name: filePath, merged, isChanged, kept } of decided) {
        // Only a mixture of both sides needs a text of its own. A file that is kept whole goes by
        // its path alone.
        if (merged && isChanged && !kept && taken.has(filePath))
          versions.push({ filePath, text: (await dispatch(printMergedModel(merged))).join('') });
      }
      const isDone = await dispatch(commitFiles(commitMessage, { filePaths, versions }));
      // After a failure the inputs stay, so the message isn't lost.
      if (isDone) dispatch(clearInputs('commit'));
      return isDone;
    };

const showNothingToCommit = showMessageBox({
  title: getText('GIT_CONTEXT_COMMIT_CHANGES_SCREEN___TITLE'),
  message: getText('GIT_CONTEXT_ACTIONS__NO_CHANGES_TO_COMMIT'),
  buttons: closeButton,
});

const askForMessage = askForText({
  title: getText('GIT_CONTEXT_COMMIT_CHANGES_SCREEN___TITLE'),
  label: getText('GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_MESSAGE'),
  action: getText('GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_BUTTON'),
});
