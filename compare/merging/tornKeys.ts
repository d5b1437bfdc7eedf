import { memoizeWith } from '../../common/memoize.ts';
import { isRecordOrList } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { listNamingRows } from '../../formats/following/followMoves.ts';
import { textKinds } from '../../formats/following/textKinds.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { getShownIds } from '../../modelling/references/shownIds.ts';
import type { Comparison, PropertyDifference } from '../visual/comparison.ts';
import { listEndDifferences } from '../visual/propertyEnds.ts';
import { collectTexts, listEntities, type SideChanges } from './sideChanges.ts';

/**
 * The columns that one side has taken away from others, with which the other side has them in a new or changed key, index
 * or check. Where all of its columns are in another entity now, it goes along with them.
 * @param comparison of the common version with the side that has changed the key
 */
export const listTornOff = (
  { target, left, right }: Comparison,
  { rows }: SideChanges,
  { removed, taken }: SideChanges,
): readonly Id[] =>
  listEntities(rows).flatMap(({ item, properties }) => {
    const lost = taken.get(item.id);
    if (!lost || [...lost.keys()].every((id) => removed.has(id))) return [];

    const [before, now] = [left, right].map(({ model }) => listColumns({ target, model }, item.id));
    return properties.flatMap(listKeys).flatMap((difference) => {
      const changed = listEndDifferences(difference);
      const named = collectTexts(changed.map(({ currentValue }) => currentValue).filter(isRecordOrList));
      const columns = now?.get(difference.id) ?? named;
      const isLonger = [...columns].some((id) => !before?.get(difference.id)?.has(id));
      const isWrittenAnew = changed.some(({ keyword }) => textKinds.some((kind) => kind.keyword === keyword));
      const needed = [...(isLonger || isWrittenAnew ? columns : named)].filter((id) => !removed.has(id));
      const places = new Set([...columns].flatMap((id) => (removed.has(id) ? [] : [lost.get(id)?.entityId])));
      const isElsewhere = places.size === 1 && !places.has(undefined);
      const isMovable = difference.id !== undefined && !difference.key.startsWith('primaryKey/');
      return isElsewhere && isMovable ? [] : needed.flatMap((id) => lost.get(id)?.cause ?? []);
    });
  });

/** The rows of lists, and what else differs. */
const listKeys = (difference: PropertyDifference): readonly PropertyDifference[] =>
  difference.id === undefined && difference.parts ? difference.parts.flatMap(listKeys) : [difference];

/** The ids of all columns that each key, index or check of an entity names. */
export const listColumns = ({ target, model }: ModelOfTarget, entityId: Id): ReadonlyMap<unknown, ReadonlySet<Id>> => {
  const entity = indexById(model.collections).get(entityId);
  return entity ? listColumnsOf(entity, model, target) : new Map();
};

/** Reads the texts of all checks again for each column, so it is kept. */
const listColumnsOf = memoizeWith((entity: Entity, model: Model, target: TargetConfigs) => {
  const columns = new Map<unknown, Set<Id>>();
  for (const id of getShownIds(model, entity)) {
    for (const row of listNamingRows({ target, model }, entity.id, new Set([id])))
      columns.set(row['id'], (columns.get(row['id']) ?? new Set()).add(id));
  }
  return columns;
});
