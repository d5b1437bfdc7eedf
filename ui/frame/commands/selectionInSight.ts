import { getText } from '../../../config/texts/getText.ts';
import type { Thunk } from '../../store/store.ts';
import { showToast } from '../toast/toast.ts';

/** The diagram in front and the object browser. */
interface SelectionPlace {
  readonly hasFocus: () => boolean;
  /** Nothing that is selected is collapsed there, left out by a search, or on another page. */
  readonly showsSelected: () => boolean;
}

const places = new Set<SelectionPlace>();

/** Returns a function that removes the place again. */
export const addSelectionPlace = (place: SelectionPlace): (() => void) => {
  places.add(place);
  return () => void places.delete(place);
};

/**
 * Whether a key such as "Delete" can mean the selection. After the person has turned to anything else, such as a list of
 * the properties pane or a script, it means that.
 */
export const isSelectionNear = (): boolean => [...places].some(({ hasFocus }) => hasFocus());

/** Whether the person can see all that is selected: where they are, or else anywhere in the window. */
export const isSelectionInSight = (): boolean => {
  const all = [...places];
  const near = all.filter(({ hasFocus }) => hasFocus());
  return all.length === 0 || (near.length > 0 ? near : all).some(({ showsSelected }) => showsSelected());
};

/** What isn't shown isn't meant, by a key, a menu or a button. */
export const onSelectionInSight = (operation: Thunk<unknown>): Thunk<unknown> => {
  const run: Thunk<unknown> = (dispatch, getState) => {
    // The properties pane shows a single object, wherever that is.
    const isShown = isSelectionInSight() || (!isSelectionNear() && getState().selection.selectedObjects.length < 2);
    return dispatch(isShown ? operation : showToast(getText('MAIN_MENU___SELECTION_IS_HIDDEN')));
  };
  // The history calls a step by the name of its operation.
  return Object.defineProperty(run, 'name', { value: operation.name });
};
