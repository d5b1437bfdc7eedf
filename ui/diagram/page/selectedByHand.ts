import type { PlainAction } from '../../store/slice.ts';
import type { Dispatch, Thunk, WindowStore } from '../../store/store.ts';

/** What a person has selected on a diagram itself, until the diagram has shown it. */
const selectedByHand = new WeakSet<object>();

/** For what a person does on a diagram: what that selects is under the pointer, so the view stays. */
export const keepingView = ({ dispatch, getState }: Pick<WindowStore, 'dispatch' | 'getState'>): Dispatch => {
  const getSelected = (): object => getState().selection.selectedObject;
  return <Result>(action: Thunk<Result> | PlainAction) => {
    const before = getSelected();
    const result = dispatch(action as Thunk<Result>);
    if (getSelected() !== before) selectedByHand.add(getSelected());
    return result;
  };
};

/** Answers once: when an undo selects the same thing again, the person may have moved the view away from it. */
export const wasSelectedByHand = (selected: object): boolean => selectedByHand.delete(selected);
