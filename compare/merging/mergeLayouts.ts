import type { Sliced } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import { repairInSlices } from '../../formats/modelFile/repairs/repairDocument.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mergeThreeWay } from '../../model/mergeThreeWay.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import type { Comparison } from '../visual/comparison.ts';
import { mergeLineShapes } from './mergeLineShapes.ts';
import { joinDiagrams } from './joinDiagrams.ts';

/** The merged model with its diagrams. Without a common version, only the first side counts as changed. */
export function* mergeLayouts(comparison: Comparison, model: Model): Sliced<Document> {
  const { target, left, right, options } = comparison;
  const [first, second] = options.firstPlaces === 'right' ? [right, left] : [left, right];
  const { base = second } = comparison;
  // Boxes follow the merged model: it may have what one side has deleted.
  const joint = mergeThreeWay({ base: base.layout, ours: first.layout, theirs: second.layout }, true);
  const layout = omit(joint, selectionKeys);
  const merged = yield* repairInSlices({ model, layout }, target);
  const joined = joinDiagrams(merged, { base, first, second });
  const expandCollections = new Set([
    ...[left, right].flatMap((side) => side.layout.expandCollections ?? []),
    ...listUnlike(left.model, right.model),
  ]);
  return {
    model: mergeLineShapes({ model: merged.model, layout: joined }, { base, first, second }),
    layout: { ...joined, ...(expandCollections.size > 0 && { expandCollections: [...expandCollections] }) },
  };
}

/** The entities that differ. A diagram that only one side has may show too few of the merged fields, or cut their texts. */
const listUnlike = ({ collections = [] }: Model, other: Model): readonly Id[] => {
  const others = indexById(other.collections);
  return collections
    .filter((entity) => others.has(entity.id) && !isEqual(others.get(entity.id), entity))
    .map(({ id }) => id);
};

/** What a person had selected in one of the files means nothing here. */
const selectionKeys = ['activeRelationship', 'selectedRelationshipIds', 'selectedCollections'];
