import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';

/** A repository out of an archive or from a share brings settings of its own, and git does what they say. */
export const answerTrustQuestions: Thunk = function answerTrustQuestionsAction(dispatch, _getState, { host }) {
  host.main.answer('git:askTrust', async ({ folder }) => {
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('GIT_TRUST_TITLE'),
        message: getText('GIT_TRUST_MESSAGE', { folder }),
        buttons: {
          trust: getText('GIT_TRUST_BUTTON'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
        isDestructive: true,
      }),
    );
    return choice === 'trust';
  });
};
