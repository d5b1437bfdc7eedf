import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { type Changes, type Delta, deltaGroups, listObjects, sortChanges } from '../delta/delta.ts';
import { readDelta } from '../delta/readDelta.ts';
import { pairIds } from '../importing/pairIds.ts';

/** The delta of a delta model, for a writer of alter scripts. Both of its models are prepared as for any script. */
export const prepareDelta = (model: Model, prepare: (model: Model) => Model): Delta => {
  const delta = joinNamesakes(readDelta(model));
  const models = { old: prepare(delta.old), new: prepare(delta.new) };
  const groups = deltaGroups.map((group) => {
    const find = (side: 'old' | 'new') => {
      const prepared = indexById(listObjects(models[side], group));
      return (delta[group] as Changes<TreeItem>)[side].flatMap(({ id }) => prepared.get(id) ?? []);
    };
    return [group, { old: find('old'), new: find('new') }];
  });
  return { ...delta, ...models, ...Object.fromEntries(groups) };
};

/**
 * Two things of one name can't stand side by side in a database. So a table that was deleted and made again is the same
 * one there, and keeps its rows: the old model gets the ids of the new.
 */
const joinNamesakes = (delta: Delta): Delta => {
  const idMap: Record<Id, Id> = {};
  const follow = (id: unknown): unknown => (typeof id === 'string' ? (idMap[id] ?? id) : id);
  const join = <Item extends TreeItem>(changes: Changes<Item>, getHome: (item: Item) => unknown): void => {
    const { added, deleted } = sortChanges(changes);
    const keyOf = (item: Item): string => JSON.stringify([getHome(item), getTechnicalName(item)]);
    const free = new Map(added.map((item) => [keyOf(item), item]));
    for (const item of deleted) {
      const namesake = free.get(keyOf(item));
      if (namesake) pairIds(namesake, item, { idMap, displayName: 'technical' });
      free.delete(keyOf(item));
    }
  };
  join(delta.containers, () => '');
  join(delta.definitions, () => '');
  join(delta.entities, ({ bucketId }) => follow(bucketId));
  join(delta.views, ({ bucketId }) => follow(bucketId));
  for (const { old, new: entity } of sortChanges(delta.entities).modified) {
    const fields = { old: old.properties ?? [], new: entity.properties ?? [] };
    join<Field>(fields, () => '');
  }
  join(delta.relationships as Changes<TreeItem>, ({ childCollection }) => follow(childCollection));
  return replaceOldIds(delta, idMap);
};

const getTechnicalName = (item: TreeItem): string => getObjectName(item, 'technical').toLowerCase();

const replaceOldIds = (delta: Delta, idMap: Readonly<Record<Id, Id>>): Delta => {
  if (Object.keys(idMap).length === 0) return delta;

  const groups = deltaGroups.map((group) => [
    group,
    { ...delta[group], old: replaceIdsByMap(idMap, delta[group].old as Changes<TreeItem>['old']) },
  ]);
  return { ...delta, ...Object.fromEntries(groups), old: replaceIdsByMap(idMap, delta.old) };
};
