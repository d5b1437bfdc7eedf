import { hasNestedEntities } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { clearTree } from '../../../diagrams/layout/makeRoom.ts';
import { getTreeLook, type NestedLayout } from '../../../diagrams/layout/nesting.ts';
import type { Document } from '../../../model/document.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { withChanges } from '../../../model/objects.ts';
import { placeNestedTree } from '../../../diagrams/arrange/nestedTree.ts';
import { mergeById } from '../../../model/layoutLists.ts';
import type { ErdBox, ErdLayout } from '../../../model/layout.ts';
import { changeLayout } from '../../store/layout.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { fitContainers } from './fitContainers.ts';
import { moveShapedLines } from './lineShapes.ts';

/** Lets entities stand in a tree with those that they are nested in, on every diagram that shows them. */
export const arrangeNested = (ids: readonly Id[]): Thunk =>
  function arrangeNestedAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const target = getTarget(getState());
    if (!hasNestedEntities(target)) return;

    const roots = new Set(ids.map((id) => findOutermost(model, id)));
    dispatch(changeLayout((layout) => placeTrees({ model, layout, target }, [...roots])));
  };

/**
 * After an entity has got other parents or children: lays its tree out anew, and moves aside the boxes that it would
 * cover.
 */
export const rearrangeTrees = (ids: readonly Id[]): Thunk =>
  function rearrangeTreesAction(dispatch, getState) {
    const { mainModel: model, layout: before } = getState();
    dispatch(arrangeNested(ids));

    const findRoot = (id: Id): Id => findOutermost(model, id);
    const views = (model.diagramViews ?? []).filter(({ entities }) => ids.some((id) => entities?.includes(id)));
    for (const diagramId of [undefined, ...views.map(({ id }) => id)]) {
      for (const rootId of new Set(ids.map(findRoot)))
        dispatch(changeLayout((layout) => clearTree({ model, layout, before, diagramId, rootId, findRoot })));
      dispatch(moveShapedLines(before, diagramId));
      dispatch(fitContainers(diagramId));
    }
  };

/** Lays all trees of nested entities out in another way. */
export const changeNestedLayout = (nestedCollectionsLayout: NestedLayout): Thunk =>
  function changeNestedLayoutAction(dispatch, getState) {
    const { mainModel, layout: before } = getState();
    const { collections = [], diagramViews = [] } = mainModel;
    dispatch(changeLayout((layout) => withChanges(layout, { nestedCollectionsLayout })));
    dispatch(arrangeNested(collections.flatMap(({ id, childCollection }) => (childCollection?.length ? id : []))));
    for (const diagramId of [undefined, ...diagramViews.map(({ id }) => id)]) {
      dispatch(moveShapedLines(before, diagramId));
      dispatch(fitContainers(diagramId));
    }
  };

const findOutermost = ({ collections }: Model, id: Id): Id => {
  const passed = new Set([id]);
  for (const each of passed) {
    const { parentCollection } = indexById(collections).get(each) ?? {};
    if (parentCollection) passed.add(parentCollection);
  }
  return [...passed].at(-1) ?? id;
};

const placeTrees = (
  { model, layout, target }: Document & { readonly target: TargetConfigs },
  roots: readonly Id[],
): ErdLayout => {
  const { collections: entities = [] } = model;
  const look = getTreeLook(target, layout);
  const place = (list: readonly ErdBox[]): readonly ErdBox[] =>
    roots.reduce(
      (boxes, rootId) => mergeById<ErdBox>(boxes, placeNestedTree({ entities, boxes, rootId, ...look })),
      list,
    );
  const { erd, diagramViews } = layout;
  return withChanges(layout, {
    erd: place(erd),
    ...(diagramViews && {
      diagramViews: mapList(diagramViews, (view) => withChanges(view, { entities: place(view.entities) })),
    }),
  });
};
