import type { ChainAnswer } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import { askForText } from '../../frame/dialogs/textPrompt.ts';
import type { Thunk } from '../../store/store.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';

/**
 * The message of a merge is git's own, and a hook of the repository may refuse it. The person then writes another, as
 * often as it takes.
 */
export const changeRefusedMessage = (answer: ChainAnswer, repositoryFolderPath?: string): Thunk<Promise<ChainAnswer>> =>
  async function changeRefusedMessageAction(dispatch, getState, { host: { main } }) {
    let last = answer;
    while (last.refusedMessage !== undefined) {
      const commitMessage = await dispatch(
        askForText({
          title: getText('GIT_ERROR_COMMIT_REFUSED'),
          reason: last.error?.message,
          label: getText('GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_MESSAGE'),
          action: getText('GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_BUTTON'),
          value: last.refusedMessage,
          hasLines: true,
        }),
      );
      if (commitMessage === undefined) return last;
      const end = await main.request('git:resolveConflicts', {
        ...getRepositoryRequest(getState(), repositoryFolderPath),
        mergeType: 'markAsResolved',
        commitMessage,
      });
      // What was solved is staged already, and its steps would be listed twice.
      const again = new Set(end.gitOperationStatuses.map(({ label }) => label));
      const done = last.gitOperationStatuses.filter(({ label }) => !again.has(label));
      last = { ...end, gitOperationStatuses: [...done, ...end.gitOperationStatuses] };
    }
    return last;
  };
