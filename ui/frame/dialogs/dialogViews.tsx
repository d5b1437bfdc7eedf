import type { ComponentType } from 'react';
import type { DialogKind } from './dialogs.ts';

export interface DialogProps<Request, Answer> {
  readonly request: Request;
  /** Closes the dialog. Without an answer it counts as cancelled. */
  readonly onAnswer: (answer?: Answer) => void;
}

type AnyView = ComponentType<DialogProps<unknown, unknown>>;

const views = new Map<string, AnyView>();

/** A feature says here, when the window starts, what its dialog looks like. It draws itself inside a `Modal`. */
export const registerDialog = <Request, Answer>(
  { name }: DialogKind<Request, Answer>,
  View: ComponentType<DialogProps<Request, Answer>>,
): void => {
  views.set(name, View as AnyView);
};

export const findDialogView = (name: string): AnyView => {
  const View = views.get(name);
  if (!View) throw new Error(`Nobody registered a view of the dialog "${name}"`);
  return View;
};
