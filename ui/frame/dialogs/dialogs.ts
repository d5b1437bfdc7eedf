import { getNewGuid } from '../../../model/ids.ts';
import type { Unattended } from '../../host/host.ts';
import { createSlice } from '../../store/slice.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import '../longRun/longRun.ts';

/** A kind of dialog: what it is asked with and what it answers. Its view is a component, registered under it. */
export interface DialogKind<Request, Answer> {
  readonly name: string;
  /** What counts as the answer where nobody is there to give one. Without it, the dialog fails there. */
  readonly answerUnattended?: (request: Request, unattended: Unattended) => Answer | undefined;
  /** Never there; it only tells the compiler what goes in and comes out. */
  readonly signature?: (request: Request) => Answer;
}

const names = new Set<string>();

export const defineDialog = <Request, Answer = void>(
  name: string,
  more: Pick<DialogKind<Request, Answer>, 'answerUnattended'> = {},
): DialogKind<Request, Answer> => {
  if (names.has(name)) throw new Error(`Two dialogs are called "${name}"`);
  names.add(name);
  return { name, ...more };
};

interface OpenDialog {
  readonly id: string;
  readonly name: string;
  readonly request: unknown;
  /** Closes the dialog and lets the operation go on that waits for it. */
  readonly answer: (answer?: unknown) => void;
  /** The dialog holds what a person typed, and nothing else does yet. */
  readonly isChanged?: boolean;
  /** It opens by itself. Whoever is typing meanwhile isn't answering it. */
  readonly isUnasked?: boolean;
  /** It isn't shown before the person pauses. */
  readonly isWaiting?: boolean;
  /** It will be asked anew, so while it waits, it gives way to any dialog that the person asks for. */
  readonly comesAgain?: boolean | undefined;
}

declare module '../../store/state.ts' {
  interface WindowState {
    readonly dialogs: readonly OpenDialog[];
  }
}

/** The open dialogs, each in front of the one before. */
const dialogs = createSlice('dialogs', [], {
  dialogOpened: (open, { dialog }: { readonly dialog: OpenDialog }) => [...open, dialog],
  dialogClosed: (open, { id }: { readonly id: string }) =>
    open.some((dialog) => dialog.id === id) ? open.filter((dialog) => dialog.id !== id) : open,
  dialogChanged: (open, { answer, isChanged }: Pick<OpenDialog, 'answer' | 'isChanged'>) =>
    open.map((dialog) => (dialog.answer === answer ? { ...dialog, isChanged } : dialog)),
  dialogWaits: (open, { id, isWaiting }: Pick<OpenDialog, 'id' | 'isWaiting'>) =>
    open.map((dialog) => (dialog.id === id ? { ...dialog, isWaiting } : dialog)),
});

const { dialogClosed, dialogOpened, dialogWaits } = dialogs.actions;
export const { dialogChanged } = dialogs.actions;

/**
 * Asks the person and waits. Nothing comes back when the dialog was cancelled. One that they haven't asked for waits for
 * a pause in typing.
 */
export const openDialog = <Request, Answer>(
  { name, answerUnattended }: DialogKind<Request, Answer>,
  request: Request,
  { comesAgain }: Pick<OpenDialog, 'comesAgain'> = {},
): Thunk<Promise<Answer | undefined>> =>
  function openDialogAction(dispatch, getState, services) {
    return new Promise((resolve) => {
      const unattended = services.host?.unattended;
      if (unattended && !answerUnattended) throw new Error(`Nobody is there to answer the dialog "${name}"`);
      if (unattended) return resolve(answerUnattended?.(request, unattended));

      const id = getNewGuid();
      const answer = (given?: unknown) => {
        dispatch(dialogClosed({ id }));
        resolve(given as Answer | undefined);
      };
      const dialog = { id, name, request, answer, comesAgain };
      const isUnasked = services.host?.isAskedFor?.() === false;
      if (!isUnasked) {
        for (const each of getState().dialogs) if (each.isWaiting && each.comesAgain) each.answer();
        return dispatch(dialogOpened({ dialog }));
      }
      const isWaiting = services.host?.untilKeysRest?.() !== undefined;
      dispatch(dialogOpened({ dialog: { ...dialog, isUnasked, isWaiting } }));
      if (isWaiting) void dispatch(showAtPause(id));
    });
  };

/** Hides a dialog that has opened by itself until the person pauses. */
export const showAtPause = (id: string): Thunk<Promise<void>> =>
  async function showAtPauseAction(dispatch, _getState, { host }) {
    dispatch(dialogWaits({ id, isWaiting: true }));
    await host.untilKeysRest?.();
    dispatch(dialogWaits({ id, isWaiting: false }));
  };

/** While a dialog is open, the commands of the window behind it can't run. */
export const isDialogOpen = ({ dialogs: open, longRuns }: WindowState): boolean =>
  longRuns.length > 0 || open.some(({ isWaiting }) => !isWaiting);
