import { isEqual, mapValues } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, omit, pick, textOrEmpty } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getName, getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { deleteRelationshipLinks } from '../../modelling/items/relationshipLinks.ts';
import { gatherCustomProperties } from '../../modelling/relationships/customProperties.ts';
import { type Changes, type Delta, type DeltaGroups, sortChanges, type Versions } from './delta.ts';
import { describeEnds, describeContainer, describeSources, describeUsers, type ContainerData } from './neighbours.ts';

/** The difference between the two versions of an object. */
export interface Difference {
  /**
   * The changed properties. Empty if the object only changes because of others: a definition, the type of a key, a new
   * name.
   */
  readonly keywords: readonly string[];
  readonly fieldIds: ReadonlySet<Id>;
}

export interface DeltaToWrite {
  readonly target: TargetConfigs;
  readonly delta: Delta;
  /** The differences by the ids of modified objects. */
  readonly differences: ReadonlyMap<Id, Difference>;
  /** Finds the tables and views that the query of a view reads. */
  readonly findRead: (model: Model, view: View) => readonly TreeItem[];
  /** Whether the objects of the two models were matched by name. */
  readonly isMatchedByName?: boolean | undefined;
}

/** The nodes of one group of objects. */
interface Writing extends DeltaToWrite {
  readonly group: keyof DeltaGroups;
}

type Side = keyof Versions<unknown>;
type Marks = Readonly<Record<string, unknown>>;

/**
 * Creates a field for each object. Its own properties are in `role`, and the changes in `compMod`. For an object of
 * both models, `role` is the complete old version, and added or deleted fields have their own nodes.
 */
export const listNodes = (writing: Writing) => {
  const { added, deleted, modified } = sortChanges(writing.delta[writing.group] as Changes<TreeItem>);
  const { apart = [], together = [] } = Object.groupBy(modified, (each) =>
    losesContainer(writing, each) ? 'apart' : 'together',
  );
  const createWholes = (side: Side, items: readonly TreeItem[]) =>
    [...items, ...apart.map((each) => each[side])].map((item) => createWhole(writing, side, item));
  const createParts = (side: Side) =>
    hasParts(writing) ? together.flatMap((each) => createPart(writing, side, each)) : [];
  const nodes = {
    added: [...createWholes('new', added), ...createParts('new')],
    deleted: [...createWholes('old', deleted), ...createParts('old')],
    modified: together.map((each) => createChanged(writing, each)),
  };
  return mapValues(nodes, nameApart);
};

/** Tables, and edges of graphs, have what they gain and lose in nodes of its own. */
const hasParts = ({ group }: Writing): boolean => group === 'entities' || group === 'relationships';

const createWhole = (writing: Writing, side: Side, item: TreeItem): Field =>
  createNode(writing, item, {
    created: side === 'new',
    deleted: side === 'old',
    ...pairRelationship(writing, { [side]: item }),
    ...surroundings[writing.group](writing, side, item),
  });

/** Whether an object counts as deleted or new because its container does. */
const losesContainer = ({ group, delta: { containers } }: Writing, { old, new: item }: Versions<TreeItem>): boolean => {
  const isOnlyIn = (side: Side, other: Side, id: unknown): boolean =>
    typeof id === 'string' && indexById(containers[side]).has(id) && !indexById(containers[other]).has(id);
  return group === 'entities' && (isOnlyIn('old', 'new', old.bucketId) || isOnlyIn('new', 'old', item.bucketId));
};

const createPart = (writing: Writing, side: Side, versions: Versions<TreeItem>): readonly Field[] => {
  const known = indexById(versions[side === 'new' ? 'old' : 'new'].properties);
  const properties = versions[side].properties?.filter(({ id }) => !known.has(id)) ?? [];
  if (properties.length === 0) return [];

  const marks = { created: false, deleted: false, ...surroundings[writing.group](writing, side, versions[side]) };
  return [createNode(writing, { ...versions[side], properties }, marks)];
};

const createChanged = (writing: Writing, change: Versions<TreeItem>): Field => {
  const { old, new: item } = change;
  const { keywords = [] } = writing.differences.get(item.id) ?? {};
  const before = surroundings[writing.group](writing, 'old', old);
  const marks = {
    ...Object.fromEntries(keywords.map((keyword) => [keyword, pairValues(change, keyword)])),
    // What is noted on a view tells whether a database takes its query.
    ...(writing.group === 'views' &&
      !isEqual(old.quorvelanMeta, item.quorvelanMeta) && { quorvelanMeta: pairValues(change, 'quorvelanMeta') }),
    ...(writing.group === 'relationships' && { created: false, deleted: false, modified: true }),
    ...pairRelationship(writing, change),
    ...surroundings[writing.group](writing, 'new', item),
    ...pick(before, ['oldIdToNameHashTable']),
  };
  const required = old.properties?.flatMap((field) => (field.required ? getNameInDatabase(field) : []));
  return {
    ...createNode(writing, markFields(writing, change), marks),
    role: {
      ...old,
      roleType: roleTypes[writing.group],
      ...(hasParts(writing) && required && { required }),
      compMod: { newProperties: [], ...before },
    },
  };
};

const pairValues = ({ old, new: item }: Versions<TreeItem>, keyword: string): Versions<unknown> => {
  const read = impliedValues[keyword] ?? ((value) => value);
  return { old: read(getProperty(old, keyword)), new: read(getProperty(item, keyword)) };
};

/** Plugins may rely on both values of these properties, even if the item doesn't have them. */
const impliedValues: Readonly<Record<string, (value: unknown) => unknown>> = {
  isActivated: (value) => value !== false,
  temporaryType: textOrEmpty,
};

/** Marks each changed field with its old and its new version. */
const markFields = (writing: Writing, { old, new: item }: Versions<TreeItem>): TreeItem => {
  const oldFields = indexFields(old);
  const fieldIds = writing.differences.get(item.id)?.fieldIds;
  const known = indexById(old.properties);
  const properties = hasParts(writing) ? item.properties?.filter(({ id }) => known.has(id)) : item.properties;
  return mapFieldsBelow({ ...item, ...(properties && { properties }) }, (field) => {
    const before = fieldIds?.has(field.id) && oldFields.get(field.id)?.field;
    if (!before) return field;
    const [oldField, newField] = [before, field].map(getJsonSchemaOfField);
    return { ...field, compMod: { newProperties: [], oldField, newField } };
  });
};

/** The properties that identify a field in its other version. */
const getJsonSchemaOfField = (field: Field): Marks => {
  const { name, code, type, childType, mode, subtype, refIdPath, properties } = field;
  return {
    name: code || name,
    type: childType || type,
    mode: mode || subtype,
    keySubtype: field.keySubtype,
    keyType: field.keyType,
    ...(type === 'reference' && { refIdPath }),
    ...(properties && { [type === 'array' ? 'items' : 'properties']: properties.map(getJsonSchemaOfField) }),
  };
};

/** These include more than the differences, since a script names a relationship by them. */
const pairRelationship = ({ target, group }: Writing, versions: Partial<Versions<TreeItem>>): Marks => {
  if (group !== 'relationships') return {};

  const [before, item] = [versions.old, versions.new].map(
    (each) => each && gatherCustomProperties(target, each as TreeItem as RelationshipRecord),
  );
  const texts = ['name', 'code', 'description'].flatMap((keyword) => {
    const pair = { new: textOrEmpty(getProperty(item, keyword)), old: textOrEmpty(getProperty(before, keyword)) };
    return pair.new === pair.old ? [] : [[keyword, pair]];
  });
  const customProperties = { new: item?.customProperties, old: before?.customProperties };
  return {
    ...Object.fromEntries(texts),
    isActivated: { new: item?.isActivated !== false, old: before?.isActivated !== false },
    ...(!Object.values(customProperties).every(isBlank) && { customProperties }),
  };
};

const createNode = ({ group }: Writing, item: TreeItem, marks: Marks): Field => {
  const { id, isActivated, properties } = item;
  return {
    id,
    name: getName(item),
    type: 'object',
    ...(isActivated === false && { isActivated }),
    ...(properties && { properties: mapFieldsBelow({ id, properties }, deleteRelationshipLinks).properties }),
    role: { ...omit(item, ['properties']), roleType: roleTypes[group] },
    compMod: { newProperties: [], ...marks },
  };
};

const roleTypes = {
  containers: 'container',
  entities: 'entity',
  views: 'view',
  relationships: 'relationship',
  definitions: 'definition',
} as const;

type Describe = (writing: Writing, side: Side, item: TreeItem) => object;

/** Describes the other objects that a script needs for an object, by the kind of the object. */
const surroundings: Readonly<Record<keyof DeltaGroups, Describe>> = {
  containers: () => ({}),
  entities: ({ target, delta, isMatchedByName }, side, item) => ({
    ...describeContainer(target, delta[side], item),
    ...(isMatchedByName && { [`${side}IdToNameHashTable`]: getTechnicalNames(item) }),
  }),
  views: ({ target, delta, findRead }, side, item) => {
    // Tables that differ are in the delta as a whole.
    const read = findRead(delta[side], item as View).filter(({ id }) => !indexById(delta.entities[side]).has(id));
    return {
      ...describeContainer(target, delta[side], item),
      ...describeSources(target, delta[side], item as View, read),
    };
  },
  relationships: ({ target, delta }, side, item) => {
    const relationship = item as TreeItem as RelationshipRecord;
    const old = relationship.keyFaults ? indexById(delta.old.relationships).get(item.id) : undefined;
    const ends = describeEnds(target, delta[side], relationship);
    return old ? { ...ends, standing: describeEnds(target, delta[side], old) } : ends;
  },
  definitions: ({ target, delta }, side, item) => describeUsers(target, delta[side], item.id),
};

const getTechnicalNames = (item: TreeItem): Marks => {
  const items = [item, ...[...indexFields(item).values()].map(({ field }) => field)];
  return Object.fromEntries(
    items.flatMap((each) => (getNameInDatabase(each) ? [[each.id, getNameInDatabase(each)]] : [])),
  );
};

/** Makes names unique, since a schema has each name once, and several containers may have objects of the same name. */
export const nameApart = (nodes: readonly Field[]): readonly Field[] => {
  const taken = new Set<string>();
  return nodes.map((node) => {
    const { keyspaceName } = getProperty(node, 'compMod') as ContainerData;
    let name = node.name ?? '';
    if (taken.has(name) && keyspaceName) name = `${keyspaceName}.${name}`;
    for (let count = 2; taken.has(name); count += 1) name = `${node.name} (${count})`;
    taken.add(name);
    return name === node.name ? node : { ...node, name };
  });
};
