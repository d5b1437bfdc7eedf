import { getNewGuid } from '../../../model/ids.ts';
import { createSlice } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';

/** A kind of dialog: what it is asked with and what it answers. Its view is a component, registered under it. */
export interface DialogKind<Request, Answer> {
  readonly name: string;
  /** Never there; it only tells the compiler what goes in and comes out. */
  readonly signature?: (request: Request) => Answer;
}

export const defineDialog = <Request, Answer = void>(name: string): DialogKind<Request, Answer> => ({ name });

export interface OpenDialog {
  readonly id: string;
  readonly name: string;
  readonly request: unknown;
  /** Closes the dialog and lets the operation go on that waits for it. */
  readonly answer: (answer?: unknown) => void;
}

/** The open dialogs, each in front of the one before. */
export const dialogs = createSlice([] as readonly OpenDialog[], {
  dialogOpened: (open, { dialog }: { readonly dialog: OpenDialog }) => [...open, dialog],
  dialogClosed: (open, { id }: { readonly id: string }) =>
    open.some((dialog) => dialog.id === id) ? open.filter((dialog) => dialog.id !== id) : open,
});

const { dialogClosed, dialogOpened } = dialogs.actions;

/** Asks the person and waits. Nothing comes back when the dialog was cancelled. */
export const openDialog = <Request, Answer>(
  { name }: DialogKind<Request, Answer>,
  request: Request,
): Thunk<Promise<Answer | undefined>> =>
  function openDialogAction(dispatch) {
    return new Promise((resolve) => {
      const id = getNewGuid();
      const answer = (given?: unknown) => {
        dispatch(dialogClosed({ id }));
        resolve(given as Answer | undefined);
      };
      dispatch(dialogOpened({ dialog: { id, name, request, answer } }));
    });
  };

/** While a dialog is open, the commands of the window behind it rest. */
export const isDialogOpen = ({ dialogs: open }: { readonly dialogs: readonly OpenDialog[] }): boolean =>
  open.length > 0;
