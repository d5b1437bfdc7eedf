import type { ComponentType } from 'react';
import type { DialogKind } from './dialogs.ts';

export interface DialogProps<Request, Answer> {
  readonly request: Request;
  /** Closes the dialog. Without an answer it counts as cancelled. */
  readonly onAnswer: (answer?: Answer) => void;
}

type AnyView = ComponentType<DialogProps<unknown, unknown>>;

const views = new Map<string, AnyView>();

export interface DialogView {
  readonly name: string;
  readonly View: AnyView;
}

/** What a kind of dialog looks like, for the screens of a feature. It draws itself inside a `Modal`. */
export const dialogView = <Request, Answer>(
  { name }: DialogKind<Request, Answer>,
  View: ComponentType<DialogProps<Request, Answer>>,
): DialogView => ({ name, View: View as AnyView });

export const registerDialog = ({ name, View }: DialogView): void => {
  if (views.has(name)) throw new Error(`The dialog "${name}" has two views`);
  views.set(name, View);
};

export const findDialogView = (name: string): AnyView => {
  const View = views.get(name);
  if (!View) throw new Error(`Nobody registered a view of the dialog "${name}"`);
  return View;
};
