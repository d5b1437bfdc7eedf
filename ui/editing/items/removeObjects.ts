import type { Id } from '../../../model/ids.ts';
import { withNested } from '../containers/membership.ts';
import { fitContainers } from '../diagramViews/fitContainers.ts';
import { checkNamesOf } from '../names/renameItem.ts';
import { getSelectedItems, isItemThere, setSelectedObjects } from '../selection/selectObjects.ts';
import { changeLayout } from '../../store/layout.ts';
import { diagramViewReplaced, modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { withoutBoxes, withoutMembers, withoutObjects } from './withoutObjects.ts';

/** Removes whole objects of the model, with their boxes and all that only made sense with them. */
export const removeObjects = (ids: readonly Id[]): Thunk =>
  function removeObjectsAction(dispatch, getState) {
    const gone = withNested(getState().mainModel, ids);
    // The containers keep the places that their last members gave them.
    dispatch(fitContainers());
    dispatch(modelReplaced({ model: withoutObjects(getTarget(getState()), getState().mainModel, gone) }));
    dispatch(changeLayout((layout) => withoutBoxes(layout, gone)));
    dispatch(fitContainers());

    for (const category of ['bucket', 'collection', 'view'] as const) dispatch(checkNamesOf(category));
    dispatch(selectWhatIsLeft);
  };

/** Takes objects out of a diagram view. They stay in the model, except for notes that stood nowhere else. */
export const removeFromDiagramView = (ids: readonly Id[], diagramId: Id): Thunk =>
  function removeFromDiagramViewAction(dispatch, getState) {
    const { mainModel, layout } = getState();
    const view = mainModel.diagramViews?.find(({ id }) => id === diagramId);
    if (!view) return;

    const gone = withNested(mainModel, ids);
    const stay = (list: readonly Id[] = []): readonly Id[] => list.filter((id) => !gone.has(id));
    dispatch(diagramViewReplaced({ ...view, entities: stay(view.entities), buckets: stay(view.buckets) }));
    dispatch(changeLayout((now) => withoutMembers(now, diagramId, gone)));
    dispatch(fitContainers(diagramId));

    const others = mainModel.diagramViews?.filter(({ id }) => id !== diagramId) ?? [];
    const lost = (mainModel.decorativeSymbols ?? []).filter(
      ({ id }) =>
        gone.has(id) &&
        !layout.decorativeSymbols.some((box) => box.id === id) &&
        !others.some(({ entities }) => entities?.includes(id)),
    );
    if (lost.length > 0) dispatch(removeObjects(lost.map(({ id }) => id)));
  };

/** What was removed can't stay selected. */
export const selectWhatIsLeft: Thunk = function selectWhatIsLeftAction(dispatch, getState) {
  const { mainModel, selection } = getState();
  const items = getSelectedItems(selection);
  const left = items.filter((item) => isItemThere(mainModel, item));
  if (left.length < items.length) dispatch(setSelectedObjects({ selectedObjects: left }));
};
