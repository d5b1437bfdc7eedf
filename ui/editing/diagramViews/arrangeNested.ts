/*
 * Lays out nested entities as trees, in the model's diagram and in its diagram views. The exported
 * actions all end up in `arrangeNested`, which does nothing for targets without nested entities
 * and otherwise replaces the boxes through `placeTrees`. The two larger actions read the layout
 * first and hand it to `keepApart` at the end, so that boxes are moved aside with the old places
 * known.
 */
import { hasNestedEntities } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { findRoot, getTreeLook, type NestedLayout } from '../../../diagrams/layout/nesting.ts';
import type { Document } from '../../../model/document.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { withChanges } from '../../../model/objects.ts';
import { placeNestedTree } from '../../../diagrams/arrange/nestedTree.ts';
import { mergeById } from '../../../model/layoutLists.ts';
import type { ErdBox, ErdLayout } from '../../../model/layout.ts';
import { changeLayout } from '../../store/layout.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { keepApart } from './keepApart.ts';

/** Lets entities stand in a tree with those that they are nested in, on every diagram that shows them. */
export const arrangeNested = (ids: readonly Id[]): Thunk =>
  function arrangeNestedAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const target = getTarget(getState());
    if (!hasNestedEntities(target)) return;

    dispatch(changeLayout((layout) => placeTrees({ model, layout, target }, ids)));
  };

/**
 * After an entity has got other parents or children: lays its tree out anew, and moves aside the boxes that it would
 * cover.
 */
export const rearrangeTrees = (ids: readonly Id[], joinedIds?: readonly Id[]): Thunk =>
  function rearrangeTreesAction(dispatch, getState) {
    const { layout: before } = getState();
    dispatch(arrangeNested(ids));
    dispatch(keepApart(before, joinedIds));
  };

/** Lays all trees of nested entities out in another way. */
export const changeNestedLayout = (nestedCollectionsLayout: NestedLayout): Thunk =>
  function changeNestedLayoutAction(dispatch, getState) {
    const { mainModel, layout: before } = getState();
    const { collections = [] } = mainModel;
    // The new way has to be stored first, because `placeTrees` reads it from the layout through
    // `getTreeLook`.
    dispatch(changeLayout((layout) => withChanges(layout, { nestedCollectionsLayout })));
    // Entities with at least one child are enough: each leads to the root of its tree, and a
    // missing or empty child list contributes nothing.
    dispatch(arrangeNested(collections.flatMap(({ id, childCollection }) => (childCollection?.length ? id : []))));
    dispatch(keepApart(before));
  };

/**
 * Gives a layout in which the trees of the given entities are placed anew, separately for each
 * diagram.
 */
const placeTrees = (
  { model, layout, target }: Document & { readonly target: TargetConfigs },
  ids: readonly Id[],
): ErdLayout => {
  const { collections: entities = [] } = model;
  const look = getTreeLook(target, layout);
  const place = (list: readonly ErdBox[]): readonly ErdBox[] => {
    const shown = indexById(list);
    // The root is sought among the boxes that this diagram shows, so one entity can have different
    // roots in different views. The set keeps a tree from being laid out twice: two siblings under
    // the same shown parent give one root.
    const roots = new Set(ids.map((id) => findRoot(entities, id, (each) => shown.has(each))));
    // Each tree is placed on the list that the previous one left, so earlier results are kept and
    // boxes outside the trees stay in the list.
    return [...roots].reduce(
      (boxes, rootId) => mergeById<ErdBox>(boxes, placeNestedTree({ entities, boxes, rootId, ...look })),
      list,
    );
  };
  const { erd, diagramViews } = layout;
  return withChanges(layout, {
    erd: place(erd),
    ...(diagramViews && {
      diagramViews: mapList(diagramViews, (view) => withChanges(view, { entities: place(view.entities) })),
    }),
  });
};
