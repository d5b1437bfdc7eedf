import { assertNever } from '../../common/assertNever.ts';
import { memoize } from '../../common/memoize.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';

/** Two versions of a model, and the objects that differ. The same object has the same id in both. */
export interface Delta extends Versions<Model>, DeltaGroups {}

export interface Versions<Item> {
  readonly old: Item;
  readonly new: Item;
}

export interface DeltaGroups {
  readonly containers: Changes<Container>;
  readonly entities: Changes<Entity>;
  readonly views: Changes<View>;
  readonly relationships: Changes<RelationshipRecord>;
  readonly definitions: Changes<Field>;
}

/** Whether the two can be compared: a plain model and a delta can't. */
export const isOneDelta = (left: Model, right: Model): boolean =>
  (left.compMode === true) !== (right.compMode === true);

/** The objects that differ, in their version of each model. Objects of both models are in both lists. */
export type Changes<Item> = Versions<readonly Item[]>;

export const sortChanges = <Item extends { readonly id: Id }>(changes: Changes<Item>) => {
  const before = indexById(changes.old);
  const now = indexById(changes.new);
  return {
    added: changes.new.filter(({ id }) => !before.has(id)),
    deleted: changes.old.filter(({ id }) => !now.has(id)),
    modified: changes.new.flatMap((item): readonly Versions<Item>[] => {
      const old = before.get(item.id);
      return old ? [{ old, new: item }] : [];
    }),
  };
};

interface ObjectChanges {
  readonly containers?: (item: Container) => Container;
  readonly entities?: (item: Entity) => Entity;
  readonly views?: (item: View) => View;
  readonly relationships?: (item: RelationshipRecord) => RelationshipRecord;
}

/** Changes objects of one version, in its model and among the objects that differ. */
export const mapObjects = (
  delta: Delta,
  version: keyof Versions<Model>,
  { containers = keep, entities = keep, views = keep, relationships = keep }: ObjectChanges,
): Delta => {
  const model = delta[version];
  const map = <Item>(changes: Changes<Item>, change: (item: Item) => Item): Changes<Item> => ({
    ...changes,
    [version]: mapList(changes[version], change),
  });
  return {
    ...delta,
    [version]: {
      ...model,
      buckets: mapList(model.buckets ?? [], containers),
      collections: mapList(model.collections ?? [], entities),
      views: mapList(model.views ?? [], views),
      relationships: mapList(model.relationships ?? [], relationships),
    },
    containers: map(delta.containers, containers),
    entities: map(delta.entities, entities),
    views: map(delta.views, views),
    relationships: map(delta.relationships, relationships),
  };
};

const keep = <Item>(item: Item): Item => item;

export const deltaGroups = [
  'containers',
  'entities',
  'views',
  'relationships',
  'definitions',
] as const satisfies readonly (keyof DeltaGroups)[];

export const changeKinds = ['added', 'deleted', 'modified'] as const;

/** All objects of a group, whether they differ or not. Definitions include those of other files and of entities. */
export const listObjects = (model: Model, group: keyof DeltaGroups): readonly TreeItem[] => {
  switch (group) {
    case 'containers':
      return model.buckets ?? noObjects;
    case 'entities':
      return model.collections ?? noObjects;
    case 'views':
      return model.views ?? noObjects;
    case 'relationships':
      return model.relationships ?? noObjects;
    case 'definitions':
      return listDefinitions(model);
    default:
      return assertNever(group);
  }
};

/** The delta with another model as one of its versions, and with the same objects in their form there. */
export const replaceVersion = (
  delta: Delta,
  version: keyof Versions<Model>,
  model: Model,
  definitions: readonly TreeItem[] = listObjects(model, 'definitions'),
): Delta => {
  const groups = deltaGroups.map((group) => {
    const { old, new: present } = delta[group];
    const items = indexById(group === 'definitions' ? definitions : listObjects(model, group));
    const listed = [...new Set([...present, ...old].map(({ id }) => id))].flatMap((id) => items.get(id) ?? []);
    return [group, { ...delta[group], [version]: listed }] as const;
  });
  return { ...delta, ...Object.fromEntries(groups), [version]: model };
};

const noObjects: readonly TreeItem[] = [];

const listDefinitions = memoize(
  ({ definitions, externalDefinitions, collections = [] }: Model): readonly Definition[] =>
    [definitions, externalDefinitions, ...collections.map((entity) => entity.definitions)].flatMap(
      (block) => block?.properties ?? [],
    ),
);
