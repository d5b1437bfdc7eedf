import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit, recordOrEmpty } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getEmptyDefinitions } from '../../modelling/items/newEntities.ts';
import type { View } from '../../model/view.ts';
import { type Delta, deltaGroups, type DeltaGroups, type Versions } from './delta.ts';
import { type Home, type Neighbour, readHome, type RelationshipEnds, type Sources, type Users } from './neighbours.ts';

/**
 * What a delta model says. Both models hold what has changed, and of all else only as much as a script must know to
 * name it.
 */
export const readDelta = (model: Model): Delta => {
  const [comparison] = model.collections ?? [];
  const groups = new Map((comparison?.properties ?? []).map((group) => [group.name, group]));
  if (!groups.has('entities')) throw new Error('Delta model is broken, please, re-generated it.');

  const seen = new Map(deltaGroups.map((group) => [group, readGroup(groups.get(group))]));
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

/** An object in one of the models, and what is said of its surroundings there. */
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
  const gained = indexById(list('added').filter((node) => !getMarks(node)['created']));

  return [
    ...list('added').flatMap((node) => (getMarks(node)['created'] ? { new: readWhole(node) } : [])),
    ...list('deleted').flatMap((node) => (getMarks(node)['deleted'] ? { old: readWhole(node) } : [])),
    ...list('modified').map((node) => readChanged(node, gained.get(node.id)?.properties)),
  ];
};

const getMarks = (node: Field): Marks => recordOrEmpty(node['compMod']);

const readWhole = (node: Field): Seen => ({
  item: { ...(readRole(node) as TreeItem), ...readFields(node.properties) },
  marks: getMarks(node),
});

const readRole = ({ role = {} }: Field): Marks => {
  // What an entity's `required` lists stands on its fields, too, and its definitions with those of all others.
  return omit(role, ['roleType', 'compMod', 'definitions', ...(Array.isArray(role['required']) ? ['required'] : [])]);
};

const readFields = (fields: readonly Field[] | undefined): Pick<TreeItem, 'properties'> => {
  const { properties } = mapFieldsBelow<TreeItem>({ id: '', ...(fields && { properties: fields }) }, (field) =>
    omit(field, ['compMod']),
  );
  return properties ? { properties } : {};
};

const readChanged = (node: Field, gained: readonly Field[] = []): Versions<Seen> => {
  const old = readRole(node) as TreeItem;
  const marks = getMarks(node);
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

/** A file leaves out what has no value. */
const isPair = (value: unknown): value is Marks => {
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
      [marks as RelationshipEnds].flatMap(({ parent, child }) => [parent, child]),
    ),
    ...views.flatMap(({ marks }) => (marks as Partial<Sources>).relatedEntities ?? []),
    ...list('definitions').flatMap(({ marks }) =>
      Object.values((marks as Partial<Users>).bucketsWithCurrentDefinition ?? {}),
    ),
  ]
    .flat()
    .filter((each) => each !== undefined);
  const homes = [
    ...list('entities'),
    ...views,
    ...neighbours.map((item): Seen => ({ item, marks: { ...item.compMod } })),
  ];

  const definitions = itemsOf<Definition>('definitions');
  const external = indexById(delta.externalDefinitions?.properties);
  return {
    ...omit(delta, ['compMode']),
    buckets: unite(
      itemsOf<Container>('containers'),
      homes.flatMap(({ item, marks }) => (item.bucketId ? readHome(String(item.bucketId), marks as Home) : [])),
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

/** Each may be seen from several sides, with other fields from each. */
const joinNeighbours = (neighbours: readonly Neighbour[]): readonly Neighbour[] =>
  [...Map.groupBy(neighbours, ({ id }) => id).values()].flatMap(([first, ...others]) => {
    if (!first || others.length === 0) return first ?? [];
    return {
      ...first,
      properties: unite(
        [first, ...others].flatMap(({ properties = [] }) => properties),
        [],
      ),
    };
  });

/** Of those with one id, the first. */
const unite = <Item extends { readonly id: Id }>(items: readonly Item[], others: readonly Item[]): readonly Item[] =>
  [...new Map([...items, ...others].toReversed().map((item) => [item.id, item])).values()].toReversed();
