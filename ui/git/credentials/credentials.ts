import type { CredentialAnswer, CredentialQuestion } from '../../../common/git/channels.ts';
import { defineDialog, openDialog } from '../../frame/dialogs/dialogs.ts';
import type { Thunk } from '../../store/store.ts';

/** Git asks for a password, or whether a server is the right one. */
export const authModal = defineDialog<CredentialQuestion, CredentialAnswer>('gitAuth');

/** Whoever closes the dialog gives the operation up that waits for it. */
export const answerCredentialQuestions: Thunk = function answerCredentialQuestionsAction(
  dispatch,
  _getState,
  { host },
) {
  host.main.answer('git:askCredentials', (question) => dispatch(openDialog(authModal, question)));
};
