import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { nameInSmallLetters } from '../../modelling/items/idToNames.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { type Changes, type Delta, deltaGroups, sortChanges } from '../delta/delta.ts';
import { pair } from '../importing/findPartners.ts';
import { pairIds } from '../importing/pairIds.ts';
import { sqlDialects } from '../sql/dialectNames.ts';

/**
 * Gives objects of the old model the ids of those with the same names in the new one. In a database, two objects can't
 * have the same name. So a table that was deleted and created again is the same one there, and keeps its rows.
 * @param defaultSchemaName the schema of objects that are in none
 */
export const joinNamesakes = (target: TargetConfigs, given: Delta, defaultSchemaName: string | undefined): Delta => {
  const placed = defaultSchemaName ? nameDefaultSchema(given, defaultSchemaName) : given;
  const objects = createJoining(target);
  objects.join(placed.containers, () => '');
  objects.join(placed.definitions, () => '');
  const getContainerId = ({ bucketId }: TreeItem): unknown => objects.idMap[String(bucketId)] ?? bucketId;
  const defaultSchemas = indexById(
    [placed.old, placed.new].flatMap(({ buckets = [] }) => buckets.filter(isDefaultSchema)),
  );
  for (const group of [placed.entities, placed.views] as readonly Changes<TreeItem>[]) {
    objects.join(group, getContainerId);
    // A script that names no schema means a different one in each dialect.
    objects.join(group, (item) => (defaultSchemas.has(String(item.bucketId)) ? '' : (getContainerId(item) ?? '')));
  }
  const delta = replaceOldIds(placed, objects.idMap);

  const parts = createJoining(target);
  const { old: before, new: now } = delta.entities;
  const fields = [...before, ...now].flatMap(({ id: home, properties = [] }) =>
    properties.map(({ id }) => ({ id, home })),
  );
  const homes = Map.groupBy(fields, ({ id }) => id);
  for (const { old, new: entity } of sortChanges(delta.entities).modified) {
    // What has come from another table, or gone to one, has its values there.
    const hasMoved = ({ id }: Field): boolean => homes.get(id)?.some(({ home }) => home !== entity.id) === true;
    const [known, wanted] = [old, entity].map(({ properties = [] }) => without(properties, hasMoved));
    parts.join<Field>({ old: known ?? [], new: wanted ?? [] }, () => '');
  }
  parts.join(delta.relationships, ({ childCollection }) => childCollection);
  return replaceOldIds(delta, parts.idMap);
};

const isDefaultSchema = (bucket: Container): boolean =>
  sqlDialects.some(({ defaultSchemaName: name }) => name !== undefined && isNamed(bucket, name));

const isNamed = (bucket: Container, name: string): boolean => nameInSmallLetters(bucket) === name.toLowerCase();

/**
 * Adds the default schema to a model that lacks it, and puts the objects without a schema into it, since only one of
 * the two models may name it.
 */
const nameDefaultSchema = (delta: Delta, name: string): Delta => {
  const findDefaultSchema = ({ buckets }: Model): Container | undefined =>
    buckets?.find((bucket) => isNamed(bucket, name));
  const known = findDefaultSchema(delta.old) ?? findDefaultSchema(delta.new);
  if (!known) return delta;

  const withDefaultSchema = (side: 'old' | 'new') => {
    const { [side]: model, containers, entities, views } = delta;
    const ownSchema = findDefaultSchema(model);
    // It has another name there.
    if (!ownSchema && indexById(model.buckets).has(known.id))
      return { model, containers: containers[side], entities: entities[side], views: views[side] };
    const place = <Item extends TreeItem>(item: Item): Item =>
      item.bucketId ? item : { ...item, bucketId: (ownSchema ?? known).id };
    const withSchema = (buckets: readonly Container[] = []) => (ownSchema ? buckets : [...buckets, known]);
    const isChanged = [...containers.old, ...containers.new].includes(known);
    return {
      model: {
        ...model,
        buckets: withSchema(model.buckets),
        collections: mapList(model.collections ?? [], place),
        views: mapList(model.views ?? [], place),
      },
      containers: isChanged ? withSchema(containers[side]) : containers[side],
      entities: mapList(entities[side], place),
      views: mapList(views[side], place),
    };
  };
  const old = withDefaultSchema('old');
  const present = withDefaultSchema('new');
  return {
    ...delta,
    old: old.model,
    new: present.model,
    containers: { old: old.containers, new: present.containers },
    entities: { old: old.entities, new: present.entities },
    views: { old: old.views, new: present.views },
  };
};

const createJoining = (target: TargetConfigs) => {
  const idMap: Record<Id, Id> = {};
  const joined = new Set<TreeItem>();
  const isFree = (item: TreeItem): boolean => !joined.has(item);
  const join = <Item extends TreeItem>(changes: Changes<Item>, getOwner: (item: Item) => unknown): void => {
    const { added, deleted } = sortChanges(changes);
    for (const spell of spellings) {
      const keyOf = (item: Item): string => JSON.stringify([getOwner(item), spell(getObjectName(item, 'technical'))]);
      for (const [namesake, item] of pair(added.filter(isFree), deleted.filter(isFree), keyOf)) {
        pairIds(namesake, item, { target, idMap, displayName: 'technical', ignoresCase: true });
        joined.add(namesake).add(item);
      }
    }
  };
  return { idMap, join };
};

/**
 * Spellings that some databases treat as the same, from exact to loose: `Note` and `NOTE`, or `Größe` and `GROSSE`. If
 * both exist, each is matched with its own first.
 */
const spellings: readonly ((name: string) => string)[] = [
  (name) => name,
  (name) => name.toLowerCase(),
  (name) =>
    name
      .normalize('NFKD')
      .replaceAll(/[\u0300-\u036F]/g, '')
      .toUpperCase(),
];

const replaceOldIds = (delta: Delta, idMap: Readonly<Record<Id, Id>>): Delta => {
  if (Object.keys(idMap).length === 0) return delta;

  const groups = deltaGroups.map((group) => [
    group,
    { ...delta[group], old: replaceIdsByMap(idMap, delta[group].old) },
  ]);
  return { ...delta, ...Object.fromEntries(groups), old: replaceIdsByMap(idMap, delta.old) };
};
