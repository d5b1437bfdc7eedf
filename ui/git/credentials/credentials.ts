import type { CredentialAnswer, CredentialQuestion } from '../../../common/git/channels.ts';
import { defineDialog, openDialog } from '../../frame/dialogs/dialogs.ts';
import type { Thunk } from '../../store/store.ts';
import { adoptGitLogin, findLogin } from './sharedLogins.ts';

/** Git asks for a password, or whether a server is the right one. */
export const authModal = defineDialog<CredentialQuestion, CredentialAnswer>('gitAuth');

/** Closing the dialog cancels the operation that waits for the answer. */
export const answerCredentialQuestions: Thunk = function answerCredentialQuestionsAction(
  dispatch,
  _getState,
  { host },
) {
  host.main.answer('git:askCredentials', (question) => dispatch(answerQuestion(question)));
};

const answerQuestion = (question: CredentialQuestion): Thunk<Promise<CredentialAnswer | undefined>> =>
  async function answerQuestionAction(dispatch) {
    const known = await dispatch(findLogin(question));
    if (known || question.isInBackground) return known;
    const answer = await dispatch(openDialog(authModal, question));
    if (question.kind === 'login' && answer && 'password' in answer) {
      void dispatch(adoptGitLogin({ url: question.url, login: answer })).catch(() => {});
    }
    return answer;
  };
