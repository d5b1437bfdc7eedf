/*
 * Turns a stored comparison back into lists of changed objects and two partial models, one for
 * each version. `readGroup` sorts the nodes of a group by their marks and leaves objects that
 * exist on both sides to `readChanged`. The results meet in one map of `Seen` entries, each a
 * plain item with its marks. `buildSide` reads that map once for each side and uses the marks to
 * add the containers and neighbours around the changed objects.
 */
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isRecord, omit, recordOrEmpty } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getEmptyDefinitions } from '../../modelling/items/newEntities.ts';
import type { View } from '../../model/view.ts';
import { type Delta, deltaGroups, type DeltaGroups, type Versions } from './delta.ts';
import {
  type ContainerData,
  type Neighbour,
  readContainer,
  type RelationshipEnds,
  type Sources,
  type Users,
} from './neighbours.ts';

/**
 * Reads a delta model. Both models contain the changed objects, and of all others only what a script needs to name
 * them.
 */
export const readDelta = (model: Model): Delta => {
  // The groups are the fields of the first collection. A model without collections gives an empty
  // map and fails the check on `entities`, while any other absent group just becomes an empty list
  // in `readGroup`.
  const [comparison] = model.collections ?? [];
  const groups = new Map((comparison?.properties ?? []).map((group) => [group.name, group]));
  if (!groups.has('entities')) throw new Error('Delta model is broken, please, re-generated it.');

  const seen = new Map(deltaGroups.map((group) => [group, readGroup(groups.get(group))]));
  // An object that lacks this side is dropped by `flatMap`. The old and new lists can therefore
  // differ in length and must not be paired by position.
  const listItems = (objects: SeenObjects, side: Side) => objects.flatMap((each) => each[side]?.item ?? []);
  const changes = [...seen].map(([group, objects]) => [
    group,
    { old: listItems(objects, 'old'), new: listItems(objects, 'new') },
  ]);
  return {
    ...(Object.fromEntries(changes) as DeltaGroups),
    old: buildSide(model, seen, 'old'),
    new: buildSide(model, seen, 'new'),
  };
};

/** An object in one of the models, with its surroundings there. */
interface Seen {
  readonly item: TreeItem;
  readonly marks: Marks;
}

type Marks = Readonly<Record<string, unknown>>;
type Side = keyof Versions<unknown>;
type SeenObjects = readonly Partial<Versions<Seen>>[];

const readGroup = (group: Field | undefined): SeenObjects => {
  const list = (kind: string): readonly Field[] =>
    group?.properties?.find(({ name }) => name === kind)?.properties ?? [];
  // A node in `added` without the mark `created` is not a new object. It holds fields that an
  // object in `modified` gained, so it is looked up by id there and gets no entry of its own.
  const gained = indexById(list('added').filter((node) => !getMarks(node)['created']));

  return [
    ...list('added').flatMap((node) => (getMarks(node)['created'] ? { new: readWhole(node) } : [])),
    ...list('deleted').flatMap((node) => (getMarks(node)['deleted'] ? { old: readWhole(node) } : [])),
    ...list('modified').map((node) => readChanged(node, gained.get(node.id)?.properties)),
  ];
};

const getMarks = (node: Field): Marks => recordOrEmpty(getProperty(node, 'compMod'));

const readWhole = (node: Field): Seen => ({
  item: { ...(readRole(node) as TreeItem), ...readFields(node.properties) },
  marks: getMarks(node),
});

const readRole = ({ role = {} }: Field): Marks => {
  // The lists `required` of an entity are also marks on its fields, and its definitions are with all others.
  return omit(role, ['roleType', 'compMod', 'definitions', ...(Array.isArray(role['required']) ? ['required'] : [])]);
};

const readFields = (fields: readonly Field[] | undefined): Pick<TreeItem, 'properties'> => {
  const { properties } = mapFieldsBelow<TreeItem>({ id: '', ...(fields && { properties: fields }) }, (field) =>
    omit(field, ['compMod']),
  );
  // The key is left out rather than set to undefined. Callers spread the result over an item,
  // where an undefined value would wipe out the `properties` already present.
  return properties ? { properties } : {};
};

/**
 * The role holds the old state. The new state starts from it, takes the `new` value of each
 * changed property, and gets the node's fields last. A role with `code: 'a'` and the mark `code: {
 * old: 'a', new: 'b' }` gives `'a'` on the old side and `'b'` on the new one.
 */
export const readChanged = (node: Field, gained: readonly Field[] = []): Versions<Seen> => {
  const old = readRole(node) as TreeItem;
  const marks = getMarks(node);
  // A pair with only `old` belongs to a property that was removed: its `new` is undefined and
  // overrides the old value. Marks that are not pairs, such as plain flags, are skipped.
  const changed = Object.entries(marks).flatMap(([keyword, pair]) => (isPair(pair) ? [[keyword, pair['new']]] : []));
  return {
    old: { item: old, marks: recordOrEmpty(node.role?.['compMod']) },
    new: {
      item: {
        ...old,
        ...Object.fromEntries(changed),
        ...readFields(node.properties && [...node.properties, ...gained]),
      },
      marks,
    },
  };
};

/** A file leaves out properties without a value. */
const isPair = (value: unknown): value is Marks => {
  // The length check is needed because `every` is true for an empty list. `{ new: 1 }` is a pair,
  // but `{}` and `{ old: 1, name: 2 }` are not.
  const keys = isRecord(value) ? Object.keys(value) : [];
  return keys.length > 0 && keys.every((key) => key === 'old' || key === 'new');
};

const buildSide = (delta: Model, seen: ReadonlyMap<string, SeenObjects>, side: Side): Model => {
  const list = (group: keyof DeltaGroups): readonly Seen[] =>
    (seen.get(group) ?? []).flatMap((each) => each[side] ?? []);
  const itemsOf = <Item>(group: keyof DeltaGroups) => list(group).map(({ item }) => item as unknown as Item);
  const { views, relationships } = { views: list('views'), relationships: list('relationships') };
  const neighbours = [
    ...relationships.flatMap(({ marks }) =>
      [marks as RelationshipEnds].flatMap(({ parent, child, standing }) => [
        parent,
        child,
        standing?.parent,
        standing?.child,
      ]),
    ),
    ...views.flatMap(({ marks }) => (marks as Partial<Sources>).relatedEntities ?? []),
    ...list('definitions').flatMap(({ marks }) =>
      Object.values((marks as Partial<Users>).bucketsWithCurrentDefinition ?? {}),
    ),
  ]
    .flat()
    .filter((each) => each !== undefined);
  const contained = [
    ...list('entities'),
    ...views,
    ...neighbours.map((item): Seen => ({ item, marks: { ...item.compMod } })),
  ];

  const definitions = itemsOf<Definition>('definitions');
  // A changed definition is external if the delta lists its id among the external ones. The two
  // filters below are opposites, so it lands in exactly one block.
  const external = indexById(delta.externalDefinitions?.properties);
  // Changed objects come first in each `unite`, so they win over neighbours with the same id. The
  // winner stands where the id occurs last: if `a1` and `a2` share an id, `[a1, b]` and `[a2, c]`
  // give `[b, a1, c]`.
  return {
    ...omit(delta, ['compMode']),
    buckets: unite(
      itemsOf<Container>('containers'),
      contained.flatMap(({ item, marks }) =>
        item.bucketId ? readContainer(String(item.bucketId), marks as ContainerData) : [],
      ),
    ),
    collections: unite(itemsOf<Entity>('entities'), joinNeighbours(neighbours)),
    views: itemsOf<View>('views'),
    relationships: unite(
      itemsOf<RelationshipRecord>('relationships'),
      views.flatMap(({ marks }) => (marks as Partial<Sources>).relatedRelationships ?? []),
    ),
    definitions: {
      ...(delta.definitions ?? getEmptyDefinitions()),
      properties: unite(
        definitions.filter(({ id }) => !external.has(id)),
        [delta.definitions, delta.collections?.[0]?.definitions].flatMap((block) => block?.properties ?? []),
      ),
    },
    externalDefinitions: {
      ...(delta.externalDefinitions ?? getEmptyDefinitions()),
      properties: unite(
        definitions.filter(({ id }) => external.has(id)),
        delta.externalDefinitions?.properties ?? [],
      ),
    },
  };
};

/** Merges neighbours that were described several times, with different fields each time. */
const joinNeighbours = (neighbours: readonly Neighbour[]): readonly Neighbour[] =>
  [...Map.groupBy(neighbours, ({ id }) => id).values()].flatMap(([first, ...others]) => {
    // A single description is passed on as it is. Of several, the first supplies everything but
    // the fields, which are collected from all of them; a field described twice is taken from the
    // earliest.
    if (!first || others.length === 0) return first ?? [];
    return {
      ...first,
      properties: unite(
        [first, ...others].flatMap(({ properties = [] }) => properties),
        [],
      ),
    };
  });

/** Joins the lists. If an id is repeated, the first item counts. */
const unite = <Item extends { readonly id: Id }>(items: readonly Item[], others: readonly Item[]): readonly Item[] =>
  [...new Map([...items, ...others].toReversed().map((item) => [item.id, item])).values()].toReversed();
