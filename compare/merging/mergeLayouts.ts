import type { Sliced } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import { repairInSlices } from '../../formats/modelFile/repairs/repairDocument.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick, withChanges } from '../../model/objects.ts';
import type { RelationshipStyles } from '../../model/relationship.ts';
import type { Comparison } from '../visual/comparison.ts';
import { followLayout } from './followLayout.ts';
import { joinDiagrams } from './joinDiagrams.ts';

/** The merged model with its diagrams. Without a common version, only the first side counts as changed. */
export function* mergeLayouts(
  { target, left, right, options, baseLayout, baseRelationships }: Comparison,
  model: Model,
): Sliced<Document> {
  const [first, second] = options.firstPlaces === 'right' ? [right, left] : [left, right];
  const base = baseLayout ?? second.layout;
  const layout = omit(followLayout(base, first.layout, second.layout), selectionKeys);
  const shaped = followShapes(model, [
    baseRelationships ?? second.model.relationships,
    first.model.relationships,
    second.model.relationships,
  ]);
  const merged = yield* repairInSlices({ model: shaped, layout }, target);
  const expandCollections = new Set([
    ...[left, right].flatMap((side) => side.layout.expandCollections ?? []),
    ...listMixed(merged.model, [left.model, right.model]),
  ]);
  return {
    ...merged,
    layout: {
      ...joinDiagrams(merged, { base, first, second }),
      ...(expandCollections.size > 0 && { expandCollections: [...expandCollections] }),
    },
  };
}

/** Like a place, the shape that a person gave a line is no difference: it is as whoever has changed it has it. */
const followShapes = (model: Model, versions: readonly Model['relationships'][]): Model => {
  if (!model.relationships) return model;
  const known = versions.map((relationships) => indexById(relationships));
  const relationships = mapList(model.relationships, (relationship) => {
    const { id, quorvelanStyles: style } = relationship;
    if (style?.autoPositioning !== false) return relationship;

    const [before, ...shapes] = known.map((each) => getShape(each.get(id)?.quorvelanStyles));
    const shape = shapes.find((each) => each && !isEqual(each, before));
    return shape ? { ...relationship, quorvelanStyles: { ...style, ...shape } } : relationship;
  });
  return withChanges(model, { relationships });
};

const getShape = (style: RelationshipStyles = {}): object | undefined =>
  style.autoPositioning === false ? pick(style, ['shape', 'sides']) : undefined;

/** The entities with fields of both sides. Neither of them has a box that shows them all. */
const listMixed = ({ collections = [] }: Model, sides: readonly Model[]): readonly Id[] => {
  const known = sides.map((side) => indexById(side.collections));
  return collections
    .filter(({ id, properties }) => known.every((entities) => !isEqual(entities.get(id)?.properties, properties)))
    .map(({ id }) => id);
};

/** What a person had selected in one of the files means nothing here. */
const selectionKeys = ['activeRelationship', 'selectedRelationshipIds', 'selectedCollections'];
