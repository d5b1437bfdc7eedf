/*
 * Removes objects from the model and its layout, or only from the diagram on which they were
 * picked, and brings containers, relationship ends, name checks and selection in line afterwards.
 * The two functions for a single diagram take away what may stay elsewhere and leave the complete
 * removal to removeObjects. Several steps compare with the model and layout from before the
 * change, so these are read at the start.
 */
import { shortenList } from '../../../common/shortenList.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { listGoingAlong, withoutWholeObjects } from '../../../formats/deletion/withoutItems.ts';
import type { Id } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import type { ErdLayout } from '../../../model/layout.ts';
import { checkChangedNames } from '../../../modelling/checks/checkChangedNames.ts';
import { getName } from '../../../modelling/items/idToNames.ts';
import { withNested } from '../../../modelling/entities/membership.ts';
import { fitContainers } from '../diagramViews/fitContainers.ts';
import { updateGraphConnectionsInDiagramViews } from '../diagramViews/members.ts';
import { checkNamesOf } from '../names/renameItem.ts';
import { fitEnds } from '../relationships/editRelationship.ts';
import { validateNamesOfRelationships } from '../relationships/names.ts';
import { getSelectedItems, isItemThere, setSelectedObjects } from '../selection/selectObjects.ts';
import { changeLayout } from '../../store/layout.ts';
import { diagramViewReplaced, modelReplaced } from '../../store/mainModel.ts';
import { toastShown } from '../../store/toast.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { withoutBoxes, withoutMembers } from '../../../modelling/edits/withoutObjects.ts';
import { indexById } from '../../../model/indexById.ts';

/** Removes whole objects of the model, with their boxes and all that only made sense with them. */
export const removeObjects = (ids: readonly Id[]): Thunk =>
  function removeObjectsAction(dispatch, getState) {
    const { mainModel, layout } = getState();
    const { relationships = [] } = mainModel;
    const named = listGoingAlong(mainModel, ids);
    // Notes that stood only in diagram views that go are removed with them. What was named is
    // asked for the views, so their ids may be among those to remove.
    const gone = new Set([...named, ...findLostAnnotations(mainModel, layout, (id) => named.has(id))]);
    // The containers keep the places that their last members gave them.
    dispatch(fitContainers());
    const target = getTarget(getState());
    const rest = withoutWholeObjects({ target, model: mainModel }, gone);
    dispatch(modelReplaced({ model: checkChangedNames({ target, model: rest }, mainModel) }));
    // The layout of this moment is used and not the one read above, as the first fitContainers may
    // have changed it.
    dispatch(changeLayout((now) => withoutBoxes(now, gone)));
    dispatch(fitContainers());

    // Boxes that stay may have shown a relationship that is gone, or a mark for a repeated name.
    const left = new Set(getState().mainModel.relationships);
    // The sets compare objects and not ids, so relationships that were replaced by a changed
    // object are included along with the removed ones.
    dispatch(fitEnds(relationships.filter((relationship) => !left.has(relationship))));
    for (const category of ['bucket', 'collection', 'view'] as const) dispatch(checkNamesOf(category));
    dispatch(validateNamesOfRelationships());
    dispatch(selectWhatIsLeft);

    // These entities stay although their container goes. The earlier model is searched because
    // there bucketId still names the old container.
    const without = [...(mainModel.collections ?? []), ...(mainModel.views ?? [])].filter(
      ({ id, bucketId = '' }) => !gone.has(id) && gone.has(bucketId),
    );
    if (without.length === 0) return;
    const names = shortenList(without.map(getName)).join(', ');
    dispatch(
      toastShown({ text: getTargetText(target, 'MODAL_WINDOW___LEFT_WITHOUT_CONTAINER', { names }), canUndo: true }),
    );
  };

/** Removes objects, but for notes and rectangles that a diagram view shows too: those stay there. */
export const removeFromModelDiagram = (ids: readonly Id[]): Thunk =>
  function removeFromModelDiagramAction(dispatch, getState) {
    const { mainModel, layout } = getState();
    const inViews = new Set(mainModel.diagramViews?.flatMap(({ entities = [] }) => entities));
    // To stay, an object must be listed in a diagram view and also have a box among the symbols of
    // the model's own diagram.
    const staying = new Set(ids.filter((id) => inViews.has(id) && indexById(layout.decorativeSymbols).has(id)));
    if (staying.size > 0) {
      const decorativeSymbols = layout.decorativeSymbols.filter(({ id }) => !staying.has(id));
      dispatch(changeLayout((now) => ({ ...now, decorativeSymbols })));
      dispatch(fitContainers());
      // What stays is still in the model, so selectWhatIsLeft would keep it selected although its
      // box is gone from this diagram.
      dispatch(setSelectedObjects({ selectedObjects: [] }));
    }
    // If a note stays and an entity was picked with it, only the entity is passed on. If all stay,
    // the model isn't touched.
    if (staying.size < ids.length) dispatch(removeObjects(ids.filter((id) => !staying.has(id))));
  };

/** Takes objects out of a diagram view. They stay in the model, except for notes that stood nowhere else. */
export const removeFromDiagramView = (ids: readonly Id[], diagramId: Id): Thunk =>
  function removeFromDiagramViewAction(dispatch, getState) {
    const { mainModel, layout } = getState();
    const view = mainModel.diagramViews?.find(({ id }) => id === diagramId);
    if (!view) return;

    // What is nested in the objects leaves the view together with them.
    const gone = withNested(mainModel, ids);
    const stay = (list: readonly Id[] = []): readonly Id[] => list.filter((id) => !gone.has(id));
    dispatch(diagramViewReplaced({ ...view, entities: stay(view.entities), buckets: stay(view.buckets) }));
    dispatch(changeLayout((now) => withoutMembers(now, diagramId, gone)));
    dispatch(updateGraphConnectionsInDiagramViews);
    dispatch(fitContainers(diagramId));

    // The earlier model is needed, because the view no longer lists what was taken out. The filter
    // then leaves alone other notes of the view that weren't picked.
    const lost = findLostAnnotations(mainModel, layout, (id) => id === diagramId).filter((id) => gone.has(id));
    if (lost.length > 0) dispatch(removeObjects(lost));
  };

/** The annotations that stand only in diagram views of which this is said. */
const findLostAnnotations = (model: Model, layout: ErdLayout, isGone: (diagramId: Id) => boolean): readonly Id[] => {
  const { diagramViews = [], decorativeSymbols = [] } = model;
  // The members are split into those of views that go and those of views that stay. If view A with
  // n and m goes and view B with m stays, only n can be lost, and only if it has no box on the
  // model's own diagram.
  const [left, kept] = [true, false].map((isLeft) =>
    diagramViews.flatMap(({ id, entities = [] }) => (isGone(id) === isLeft ? entities : [])),
  );
  const stay = new Set([...(kept ?? []), ...layout.decorativeSymbols.map(({ id }) => id)]);
  const candidates = new Set(left);
  return decorativeSymbols.flatMap(({ id }) => (candidates.has(id) && !stay.has(id) ? id : []));
};

/** What was removed can't stay selected. */
export const selectWhatIsLeft: Thunk = function selectWhatIsLeftAction(dispatch, getState) {
  const { mainModel, selection } = getState();
  const items = getSelectedItems(selection);
  const left = items.filter((item) => isItemThere(mainModel, item));
  // A selection that is still complete isn't set again.
  if (left.length < items.length) dispatch(setSelectedObjects({ selectedObjects: left }));
};
