import { checkIfOneOfFeaturesEnabled } from '../../../config/features/features.ts';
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

/** Lets entities stand in a tree with those that they are nested in, on every diagram that shows them. */
export const arrangeNested = (ids: readonly Id[]): Thunk =>
  function arrangeNestedAction(dispatch, getState) {
    const { mainModel: model } = getState();
    if (!checkIfOneOfFeaturesEnabled(getTarget(getState()), 'nestedCollections')) return;

    const roots = new Set(ids.map((id) => findOutermost(model, id)));
    dispatch(changeLayout((layout) => placeTrees(layout, model, [...roots])));
  };

const findOutermost = ({ collections }: Model, id: Id): Id => {
  const passed = new Set([id]);
  for (const each of passed) {
    const { parentCollection } = indexById(collections).get(each) ?? {};
    if (parentCollection) passed.add(parentCollection);
  }
  return [...passed].at(-1) ?? id;
};

const placeTrees = (layout: ErdLayout, { collections: entities = [] }: Model, roots: readonly Id[]): ErdLayout => {
  const isVertical = layout.nestedCollectionsLayout === 'vertical';
  const place = (list: readonly ErdBox[]): readonly ErdBox[] =>
    roots.reduce(
      (boxes, rootId) => mergeById<ErdBox>(boxes, placeNestedTree({ entities, boxes, rootId, isVertical })),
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
