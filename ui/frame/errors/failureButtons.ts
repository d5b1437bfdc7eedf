import type { EngineeringLogName } from '../../../common/channels/log.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Thunk } from '../../store/store.ts';
import { findTarget } from '../../store/targets.ts';
import { getActivity } from '../activity.ts';
import type { MessageBoxRequest } from '../dialogs/messageBox.ts';
import { openLog } from './logFile.ts';
import { createEmailErrorReport, toMailAddress } from './supportLetter.ts';

export interface ShownFailure {
  readonly title: string;
  readonly message?: string | undefined;
  readonly details?: string | undefined;
  /** Which log tells more. */
  readonly log?: EngineeringLogName | undefined;
  /** The kind of file that was being read: "XSD". Nothing for a server. */
  readonly input?: string | undefined;
}

/** For every box about a failure that a log tells more of. */
export const getFailureButtons = (failure: ShownFailure): MessageBoxRequest['buttons'] => ({
  close: getText('MODAL_WINDOW___CLOSE'),
  openLog: { text: getText('MODAL_WINDOW___OPEN_LOG_FILE'), run: openLog(failure.log) },
  report: { text: getText('MODAL_WINDOW___SEND_BUG_REPORT'), run: writeToSupport(failure) },
});

/** Opens the person's mail program with a letter that they complete, read and send themselves. */
export const writeToSupport = ({ title, message = '', details = '', log, input }: ShownFailure): Thunk<Promise<void>> =>
  async function writeToSupportAction(_dispatch, getState, { host }) {
    const target = findTarget(getState());
    const appTarget = target?.target.name ?? '';
    const place = getActivity(getState()) === 'modelView' ? 'LETTER_SUBJECT___MAIN_WINDOW' : 'LETTER_SUBJECT___HOME';
    const ofReading = input
      ? 'MODAL_WINDOW___RE_ERROR_EMAIL_SUBJECT'
      : 'MODAL_WINDOW___RE_ERROR_EMAIL_SUBJECT_INSTANCE';
    const subject =
      log === 'reverseEngineering'
        ? getText(ofReading, { input: input ?? '', appTarget })
        : `${getText(place)}: ${title}`;

    const facts = [
      await host.main.request('log:describeSystem'),
      `Application target: ${target?.target.link ?? '[not specified]'}`,
      `Plugin version: ${target?.plugin?.version ?? '[not specified]'}`,
    ];
    const letter = createEmailErrorReport({ subject, message, details, facts });
    await host.main.request('links:open', { address: toMailAddress(letter) });
  };
