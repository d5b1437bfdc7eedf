import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { findFieldById } from '../fieldIndex.ts';
import { getDefinitionsOf, getObjects } from './links.ts';
import type { Source } from './source.ts';

interface Skipping {
  readonly model: Model;
  readonly source: Source;
  readonly skipped?: ReadonlySet<Id> | undefined;
}

/**
 * What the person leaves as it is, and what waits for that: new tables of a new schema, new views of a new table, and
 * relationships where only one version has the end. Taken alone, they would lose each other for all later updates.
 */
export const skipWithDependents = ({ model, source, skipped }: Skipping): ReadonlySet<Id> | undefined => {
  if (!skipped || skipped.size === 0) return skipped;

  const old = getDefinitionsOf(model, source.link);
  const waiting = new Set(skipped);
  const isNew = (id: unknown): boolean => typeof id === 'string' && waiting.has(id) && !indexById(old).has(id);
  for (const kind of ['collection', 'view'] as const) {
    for (const { id, bucketId, viewOn } of getObjects(source.model, kind))
      if (!indexById(old).has(id) && [bucketId, viewOn].some(isNew)) waiting.add(id);
  }

  const isOneSided = (entityId: Id = '', fields: RelationshipRecord['parentField']): boolean => {
    const [before, after] = [old, source.model.collections].map((version) =>
      indexById<TreeItem>(version).get(entityId),
    );
    const has = (entity: TreeItem, id: Id): boolean => findFieldById(entity, id) !== undefined;
    return (
      !before || !after || getFieldPaths(fields).some((path) => path.some((id) => has(before, id) !== has(after, id)))
    );
  };
  for (const relationship of [...old, ...(source.model.relationships ?? [])]) {
    const { id, parentCollection, parentField, childCollection, childField } = relationship as RelationshipRecord;
    const ends = [
      [parentCollection, parentField],
      [childCollection, childField],
    ] as const;
    if (ends.some(([entityId, fields]) => waiting.has(entityId ?? '') && isOneSided(entityId, fields))) waiting.add(id);
  }
  return waiting;
};
