import type { Container } from '../../model/container.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { type Changes, type Delta, deltaGroups, sortChanges } from '../delta/delta.ts';
import { pair } from '../importing/findPartners.ts';
import { pairIds } from '../importing/pairIds.ts';
import { sqlDialects } from '../sql/dialectNames.ts';

/**
 * Two things of one name can't stand side by side in a database. So a table that was deleted and made again is the same
 * one there, and keeps its rows: the old model gets the ids of the new.
 * @param defaultSchemaName that of the schema where the database has what is in none
 */
export const joinNamesakes = (given: Delta, defaultSchemaName: string | undefined): Delta => {
  const placed = defaultSchemaName ? nameDefaultSchema(given, defaultSchemaName) : given;
  const objects = createJoining();
  objects.join(placed.containers, () => '');
  objects.join(placed.definitions, () => '');
  const getHome = ({ bucketId }: TreeItem): unknown => objects.idMap[String(bucketId)] ?? bucketId;
  const defaultHomes = indexById(
    [placed.old, placed.new].flatMap(({ buckets = [] }) => buckets.filter(isDefaultSchema)),
  );
  for (const group of [placed.entities, placed.views] as readonly Changes<TreeItem>[]) {
    objects.join(group, getHome);
    // A script that names no schema means another one in each dialect.
    objects.join(group, (item) => (defaultHomes.has(String(item.bucketId)) ? '' : (getHome(item) ?? '')));
  }
  const delta = replaceOldIds(placed, objects.idMap);

  const parts = createJoining();
  for (const { old, new: entity } of sortChanges(delta.entities).modified) {
    parts.join<Field>({ old: old.properties ?? [], new: entity.properties ?? [] }, () => '');
  }
  parts.join(delta.relationships, ({ childCollection }) => childCollection);
  return replaceOldIds(delta, parts.idMap);
};

const isDefaultSchema = (bucket: Container): boolean =>
  sqlDialects.some(({ defaultSchemaName: name }) => name !== undefined && isNamed(bucket, name));

const isNamed = (bucket: Container, name: string): boolean =>
  getNameInDatabase(bucket).toLowerCase() === name.toLowerCase();

/** One model may leave unsaid what the other one says: that its tables lie in the schema which every database has. */
const nameDefaultSchema = (delta: Delta, name: string): Delta => {
  const findHome = ({ buckets }: Model): Container | undefined => buckets?.find((bucket) => isNamed(bucket, name));
  const known = findHome(delta.old) ?? findHome(delta.new);
  if (!known) return delta;

  const settle = (side: 'old' | 'new') => {
    const { [side]: model, containers, entities, views } = delta;
    const home = findHome(model);
    const place = <Item extends TreeItem>(item: Item): Item =>
      item.bucketId ? item : { ...item, bucketId: (home ?? known).id };
    const withHome = (buckets: readonly Container[] = []) => (home ? buckets : [...buckets, known]);
    const isChanged = [...containers.old, ...containers.new].includes(known);
    return {
      model: {
        ...model,
        buckets: withHome(model.buckets),
        collections: mapList(model.collections ?? [], place),
        views: mapList(model.views ?? [], place),
      },
      containers: isChanged ? withHome(containers[side]) : containers[side],
      entities: mapList(entities[side], place),
      views: mapList(views[side], place),
    };
  };
  const old = settle('old');
  const present = settle('new');
  return {
    ...delta,
    old: old.model,
    new: present.model,
    containers: { old: old.containers, new: present.containers },
    entities: { old: old.entities, new: present.entities },
    views: { old: old.views, new: present.views },
  };
};

const createJoining = () => {
  const idMap: Record<Id, Id> = {};
  const joined = new Set<TreeItem>();
  const isFree = (item: TreeItem): boolean => !joined.has(item);
  const join = <Item extends TreeItem>(changes: Changes<Item>, getHome: (item: Item) => unknown): void => {
    const { added, deleted } = sortChanges(changes);
    for (const spell of spellings) {
      const keyOf = (item: Item): string => JSON.stringify([getHome(item), spell(getObjectName(item, 'technical'))]);
      for (const [namesake, item] of pair(added.filter(isFree), deleted.filter(isFree), keyOf)) {
        pairIds(namesake, item, { idMap, displayName: 'technical', ignoresCase: true });
        joined.add(namesake).add(item);
      }
    }
  };
  return { idMap, join };
};

/**
 * From the same letters to any that some database takes for the same: it may tell neither `Note` from `NOTE` nor `Größe`
 * from `GROSSE`. Where both are there, each finds its own first.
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
