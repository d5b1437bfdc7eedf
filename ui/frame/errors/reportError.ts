import { isCancellation } from '../../../common/cancellation.ts';
import { toPlainError } from '../../../common/messages/plainError.ts';
import { getText } from '../../../config/texts/getText.ts';
import { isMessageShown, showMessageBox, showProblem } from '../dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { getFailureButtons, type ShownFailure } from './failureButtons.ts';

/**
 * Writes a failure into the log and tells the person. A cancellation is no failure. The title says what didn't work;
 * without one, nobody expected this.
 */
export const reportError = (
  error: unknown,
  title = getText('MODAL_WINDOW___UNCAUGHT_ERROR_TITLE'),
): Thunk<Promise<void>> => reportFailure({ error, title });

/** What a browser says of a part of the page that is no longer where it was. */
const missingPart = /dynamically imported module|Importing a module script failed|Unable to preload CSS/;

/** Reports an error like `reportError`, for work that has a log of its own. */
export const reportFailure = ({
  error,
  title,
  log,
}: Pick<ShownFailure, 'title' | 'log'> & { readonly error: unknown }): Thunk<Promise<void>> =>
  async function reportErrorAction(dispatch, getState, { host }) {
    if (isCancellation(error)) return;

    const { message, stack } = toPlainError(error);
    const lastSteps = getState()
      .history.undoable.slice(-10)
      .map(({ name }) => name);
    host.main.push('log:write', {
      ...(log && { log }),
      kind: 'error',
      title,
      data: { error: toPlainError(error), lastSteps },
    });

    // A fault that comes back with every movement of the pointer would bury the window under boxes.
    if (isMessageShown(getState(), message)) return;
    if (missingPart.test(message)) {
      const updated = getText('MODAL_WINDOW___UPDATED_MEANWHILE');
      if (!isMessageShown(getState(), updated))
        await dispatch(showProblem(getText('MODAL_WINDOW___UPDATED_MEANWHILE_TITLE'), updated));
      return;
    }
    const steps = lastSteps.length > 0 ? [getText('MODAL_WINDOW___LAST_STEPS', { steps: lastSteps })] : [];
    const details = [stack ?? message, ...steps].join('\n\n');
    const buttons = getFailureButtons({ title, message, details, log });
    const advice = getText('MODAL_WINDOW___EXTENDED_ERROR_MESSAGE');
    await dispatch(showMessageBox({ type: 'error', title, message, advice, details, buttons }));
  };
