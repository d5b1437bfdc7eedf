import { defineDialog, openDialog } from '../../frame/dialogs/dialogs.ts';
import type { Thunk } from '../../store/store.ts';

export interface WaitingRequest {
  readonly title: string;
  /** What takes so long: "Model shop is opening ..." */
  readonly message: string;
}

export const waitingNotice = defineDialog<WaitingRequest>('waitingNotice');

/** Less than this nobody notices, and a notice would only flash. */
const patience = 300;

/** Waits for some work, and says so when it takes long. The person may give up waiting: then nothing comes back. */
export const waitWithNotice = <Result>(
  request: WaitingRequest,
  work: Promise<Result>,
): Thunk<Promise<Result | undefined>> =>
  function waitWithNoticeAction(dispatch, getState) {
    return new Promise((resolve, reject) => {
      let close = () => {};
      const timer = setTimeout(() => {
        void dispatch(openDialog(waitingNotice, request)).then(() => resolve(undefined));
        close = getState().dialogs.at(-1)?.answer ?? close;
      }, patience);

      void work.then(resolve, reject).finally(() => {
        clearTimeout(timer);
        close();
      });
    });
  };
