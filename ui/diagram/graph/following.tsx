import type { View } from '../../../diagrams/view.ts';
import type { StageTools } from '../stage/kind.tsx';

/** Keeps in sight what a view was set to show, while forces move it, until a person moves the view or presses. */
export interface Following {
  readonly begin: (getView: () => View) => void;
  readonly catchUp: () => void;
  readonly end: () => void;
}

export const createFollowing = <Item,>({ host, signal, getView, setView }: StageTools<Item>): Following => {
  let followed: { readonly view: View; readonly getNext: () => View } | undefined;
  const end = (): void => {
    followed = undefined;
  };
  const begin = (getNext: () => View): void => {
    setView(getNext());
    followed = { view: getView(), getNext };
  };
  host.addEventListener('pointerdown', end, { signal });

  return { begin, end, catchUp: () => (followed?.view === getView() ? begin(followed.getNext) : end()) };
};
