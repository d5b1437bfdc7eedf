import { toPlainError } from '../../../common/messages/plainError.ts';
import { explainSystemErrors } from '../../../common/systemErrors.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Thunk } from '../../store/store.ts';
import { showProblem } from '../dialogs/messageBox.ts';
import { reportError } from './reportError.ts';

/** A full disk or a folder that can't be written is the person's to mend: no helpdesk could. */
export const reportLostSettings = (error: unknown): Thunk<Promise<void>> =>
  async function reportLostSettingsAction(dispatch, _getState, { host }) {
    const title = getText('MODAL_WINDOW___ERROR_SETTINGS_SAVE');
    const plain = toPlainError(error);
    const message = explainSystemErrors(plain.message);
    if (message === plain.message) return dispatch(reportError(error, title));

    host.main.push('log:write', { kind: 'error', title, data: plain });
    await dispatch(showProblem(title, message));
  };
