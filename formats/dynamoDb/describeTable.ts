/*
 * Translates a table of the model, with its indexes and views, into the inputs of the DynamoDB
 * commands CreateTable and UpdateTable. Indexes and views are first read into one common shape,
 * then checked by findFault, and only those that pass are described. What can't be described
 * becomes a sentence in the faults, so that one bad index doesn't cost the whole table. Nothing is
 * sent here, and a part that doesn't apply is undefined in the result.
 */
import type { Entity, GroupRow } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, ownValue, textOf } from '../../model/objects.ts';
import type { View } from '../../model/view.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { findKeyInDocument, getDocumentPath, isMember } from '../../modelling/keys/documentPaths.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../../modelling/navigation.ts';
import { toCount } from '../jsonSchema/validValues.ts';
import { code } from '../writing/javaScript.ts';
import { isItemActivated } from '../writing/deactivated.ts';

type Values = Readonly<Record<string, unknown>>;

export interface DescribedTable {
  /** The input of the command. Nothing if none can be sent. */
  readonly description?: Values;
  /** The name of the attribute that tells when an item expires. */
  readonly timeToLive?: string | undefined;
  /** Parts that the database would refuse and that are left out, a sentence each. */
  readonly faults: readonly string[];
}

/** The input of CreateTable. Views become global indexes. */
export const describeTable = (model: Model, table: Entity, views: readonly View[] = []): DescribedTable => {
  // Takes the first top-level field marked for each role. Further marked fields are ignored.
  const [partitionKey, sortKey] = ['partitionKey', 'sortKey'].map((key) =>
    table.properties?.find((field) => getProperty(field, key) === true),
  );
  // The name is checked first, so a table that lacks both a valid name and a partition key reports
  // only the name.
  const need = (!namePattern.test(getNameInDatabase(table)) && neededName) || (!partitionKey && 'a partition key');
  // A missing partition key always sets a need. Testing it again tells the compiler that the key
  // is defined from here on.
  if (!partitionKey || need) return { faults: [`The table "${getNameInDatabase(table)}" needs ${need}.`] };

  // Indexes come before views, so if two share a name, the index keeps it and the view is
  // reported. Deactivated indexes are dropped here and can't occupy a name.
  const read = [
    ...(table.indexes ?? []).filter(isItemActivated).map((row) => readIndex(model, table, { row, partitionKey })),
    ...views.map((view) => readView(model, table, view)),
  ];
  const names = new Set<string>();
  const indexes: Index[] = [];
  // Collects faults and fills names and indexes along the way. A returned sentence becomes a
  // fault, an empty array adds none. An index with a fault doesn't reserve its name, so a later
  // one with the same name can still be created.
  const faults = read.flatMap((index) => {
    const fault = findFault(model, index, sortKey);
    if (fault) return fault;
    if (names.has(index.name)) return `The second index "${index.name}" needs another name.`;
    names.add(index.name);
    indexes.push(index);
    return [];
  });
  // Both lists come from the accepted indexes, which is why this may only be called after the loop
  // above has filled them.
  const listIndexes = (isLocal: boolean) =>
    unlessEmpty(indexes.filter((index) => index.isLocal === isLocal).map((index) => describeIndex(table, index)));
  const tableKeys = toKeys([partitionKey], [sortKey]);
  const { streamEnabled, streamViewType, encryptionType, encryptionKeyId, tableClass } = table;

  // The attribute definitions cover the keys of the table and of the accepted indexes. Keys of a
  // refused index must not appear, because the database rejects definitions that no key uses.
  const description = {
    TableName: getNameInDatabase(table),
    AttributeDefinitions: defineAttributes(model, [...tableKeys, ...indexes.flatMap(({ keys }) => keys)]),
    KeySchema: describeKeys(tableKeys),
    BillingMode: isOnDemand(table) ? 'PAY_PER_REQUEST' : 'PROVISIONED',
    ProvisionedThroughput: describeCapacity(table, table),
    LocalSecondaryIndexes: listIndexes(true),
    GlobalSecondaryIndexes: listIndexes(false),
    StreamSpecification: streamEnabled
      ? { StreamEnabled: true, StreamViewType: ownValue(streamViewTypes, String(streamViewType)) ?? 'KEYS_ONLY' }
      : undefined,
    SSESpecification:
      encryptionType === 'KMS - AWS managed CMK'
        ? { Enabled: true, SSEType: 'KMS', KMSMasterKeyId: encryptionKeyId || undefined }
        : undefined,
    TableClass: tableClass || undefined,
    Tags: describeTags(model, table),
  };
  const expiry = findExpiry(model, table);
  // Expiry works only on numbers. A table without an expiry attribute passes without a fault, and
  // one with another type is still described, but without timeToLive.
  if (!expiry || getKeyType(model, expiry) === 'N')
    return { description, faults, timeToLive: expiry && getNameInDatabase(expiry) };

  const fault = `The time-to-live of "${getNameInDatabase(table)}" needs a number in place of "${getNameInDatabase(expiry)}".`;
  return { description, faults: [...faults, fault] };
};

const findExpiry = (model: Model, table: Entity): TreeItem | undefined => {
  // Only the first row counts, since a table has one time-to-live attribute.
  const [key] = listRows(table.timeToLive);
  return key && findKeyInDocument(model, table, key)?.fields.find(isMember);
};

/** The input of UpdateTable, which adds the index of a view to an existing table. */
export const describeView = (model: Model, view: View): DescribedTable => {
  const table = indexById(model.collections).get(view.viewOn ?? '');
  if (!table) return { faults: [`The view "${getNameInDatabase(view)}" needs a table.`] };

  const index = readView(model, table, view);
  // The sort key of the table matters only to local indexes, and a view always becomes a global
  // one.
  const fault = findFault(model, index, undefined);
  if (fault) return { faults: [fault] };

  // Here the definitions cover just the keys of the new index, as the table already has its own.
  const description = {
    TableName: getNameInDatabase(table),
    AttributeDefinitions: defineAttributes(model, index.keys),
    GlobalSecondaryIndexUpdates: [{ Create: describeIndex(table, index) }],
  };
  return { description, faults: [] };
};

/**
 * Any other mode, or none, counts as provisioned, so capacity units are then written.
 */
export const isOnDemand = ({ capacityMode }: Entity): boolean => capacityMode === 'On-demand';

/**
 * Maps the options of the model to the values of the API. An option that isn't listed ends up as
 * KEYS_ONLY in describeTable.
 */
export const streamViewTypes = {
  'Keys only': 'KEYS_ONLY',
  'New image': 'NEW_IMAGE',
  'Old image': 'OLD_IMAGE',
  'New and old images': 'NEW_AND_OLD_IMAGES',
};

/** Valid names of tables and indexes, and so of views. */
const namePattern = /^[A-Za-z0-9_.-]{3,255}$/;
/**
 * Puts namePattern into words for the faults, so the two have to change together.
 */
const neededName = 'a name of 3 to 255 letters, digits, "_", "-" or "."';

interface Key {
  readonly field: TreeItem;
  /** "HASH" for a partition key, "RANGE" for a sort key. */
  readonly type: 'HASH' | 'RANGE';
}

/**
 * Fields may be undefined so that failed lookups can be passed on as they are. toKeys drops them,
 * and findFault notices if a required key is gone.
 */
type Fields = readonly (TreeItem | undefined)[];

/**
 * DynamoDB expects the partition keys ahead of the sort keys in a key schema. The order set here
 * is kept by describeKeys.
 */
const toKeys = (partitionKeys: Fields, sortKeys: Fields): readonly Key[] => [
  ...partitionKeys.flatMap((field): readonly Key[] => (field ? [{ field, type: 'HASH' }] : [])),
  ...sortKeys.flatMap((field): readonly Key[] => (field ? [{ field, type: 'RANGE' }] : [])),
];

/**
 * The common shape of an index of the model and of a view, before it is checked. It may still lack
 * a name or keys.
 */
interface Index {
  readonly name: string;
  readonly isLocal: boolean;
  /** The partition keys come first. A global index can have several of both kinds. */
  readonly keys: readonly Key[];
  /** The attributes in addition to the keys. When left out, all. */
  readonly attributes: readonly string[] | undefined;
  /**
   * The object to read readCapacity and writeCapacity from: the row of an index, or the table in
   * the case of a view.
   */
  readonly capacity: Values;
}

const readIndex = (
  model: Model,
  table: Entity,
  { row: index, partitionKey }: { readonly row: GroupRow; readonly partitionKey: TreeItem },
): Index => {
  // The database only knows attributes at the top level of an item.
  const listFields = (keyword: string): readonly TreeItem[] =>
    listRows(index[keyword]).flatMap((key) => findKeyInDocument(model, table, key)?.fields.find(isMember) ?? []);
  // Only an explicit true makes an index local.
  const isLocal = index.lsi === true;
  // A global index loses its sort keys only if includeSortKey is false, a missing setting keeps
  // them. A local index ignores the setting, as it can't do without a sort key.
  const sortKeys = isLocal || index.includeSortKey !== false ? listFields('sortKey') : [];
  // A local index shares the partition key of its table, so partition keys of its own are not
  // read.
  const keys = toKeys(isLocal ? [partitionKey] : listFields('partitionKey'), sortKeys);

  const { projectionType } = index;
  // If none of the listed attributes can be found, this is an empty list, and the index projects
  // its keys only.
  const included = projectionType === 'Include' ? listFields('nonKeyAttributes').map(getNameInDatabase) : undefined;
  // An empty list means keys only, undefined means all attributes. Every other projection type, or
  // none, therefore projects all.
  const attributes = projectionType === 'Keys only' ? [] : included;
  return { name: textOf(index.name) ?? '', isLocal, keys, attributes, capacity: index };
};

const readView = (model: Model, table: Entity, view: View): Index => {
  // Fields of a view point to their originals by a path of ids that starts with the table. A
  // reference into another collection gives nothing.
  const findShown = (item: TreeItem | undefined): TreeItem | undefined =>
    item?.refIdPath?.[0] === table.id ? getDocumentPath(model, item.refIdPath)?.fields.find(isMember) : undefined;
  // A key names a field of the view, or one of the table.
  const [partitionKey, sortKey] = ['partitionKey', 'sortKey'].map((key) => {
    // A key can be one id or a list of ids, of which the last one names the field: both "b" and
    // ["a", "b"] give "b".
    const id = String([getProperty(view, key)].flat().at(-1));
    return findShown(getItemByPath(model, [view.id, id])) ?? indexById(table.properties).get(id);
  });
  const keys = toKeys([partitionKey], [sortKey]);

  const shown = (view.properties ?? []).flatMap((field) => findShown(field) ?? []);
  // Keys of the table and of the index are projected in any case, so they needn't be listed as
  // extra attributes.
  const isKey = (field: TreeItem) =>
    field.partitionKey || field.sortKey || keys.some((key) => key.field.id === field.id);
  // A view that shows no fields of the table projects all attributes. One that shows nothing but
  // keys gets an empty list and so KEYS_ONLY.
  const attributes = shown.length > 0 ? shown.filter((field) => !isKey(field)).map(getNameInDatabase) : undefined;
  return { name: getNameInDatabase(view), isLocal: false, keys, attributes, capacity: table };
};

/** The reason why an index would keep the whole table from being created, or every item from being stored. */
const findFault = (
  model: Model,
  { name, isLocal, keys }: Index,
  tableSortKey: TreeItem | undefined,
): string | undefined => {
  // Finds the first key whose type can't be a key in DynamoDB, such as a boolean.
  const unfit = keys.find(({ field }) => !getKeyType(model, field));
  const [partitionKeys, sortKeys] = ['HASH', 'RANGE'].map((type) => keys.filter((key) => key.type === type).length);
  // Only the first need that applies is reported. An empty name would fail the pattern as well, so
  // its shorter message stands before that test.
  const need = [
    !name && 'a name',
    !namePattern.test(name) && neededName,
    !partitionKeys && 'a partition key',
    isLocal && sortKeys !== 1 && 'one sort key',
    isLocal && !tableSortKey && 'a table with a sort key',
    unfit && `a string, a number or binary data in place of "${getNameInDatabase(unfit.field)}"`,
  ].find(Boolean);

  return need ? `The index "${name}" needs ${need}.` : undefined;
};

const getKeyType = (model: Model, field: TreeItem): string | undefined => {
  // A reference has the type of its definition. If that can't be found, the field itself is asked.
  const { type = '' } = (isReference(field) && getDefinitionByReference(field, model, 'shown')) || field;
  return ownValue({ string: 'S', numeric: 'N', number: 'N', binary: 'B' }, type);
};

/**
 * Traced for the attributes: ["a", "a"] gives INCLUDE with "a" once, [] gives KEYS_ONLY and
 * undefined gives ALL. A local index has no throughput of its own because it uses that of the
 * table.
 */
const describeIndex = (table: Entity, { name, isLocal, keys, attributes, capacity }: Index): Values => ({
  IndexName: name,
  KeySchema: describeKeys(keys),
  Projection: attributes?.length
    ? { ProjectionType: 'INCLUDE', NonKeyAttributes: [...new Set(attributes)] }
    : { ProjectionType: attributes ? 'KEYS_ONLY' : 'ALL' },
  ProvisionedThroughput: isLocal ? undefined : describeCapacity(table, capacity),
});

const describeKeys = (keys: readonly Key[]): readonly Values[] =>
  keys.map(({ field, type }) => ({ AttributeName: getNameInDatabase(field), KeyType: type }));

/** Defines each attribute of a key once. The database refuses any other. */
const defineAttributes = (model: Model, keys: readonly Key[]): readonly Values[] => {
  // Keyed by name, so an attribute that is a key of both the table and an index is defined once.
  const fields = new Map(keys.map(({ field }) => [getNameInDatabase(field), field]));

  return [...fields].map(([AttributeName, field]) => ({
    AttributeName,
    AttributeType: getKeyType(model, field) ?? 'S',
  }));
};

/** An index has the same kind of capacity as its table. */
const describeCapacity = (table: Entity, { readCapacity, writeCapacity }: Values): Values | undefined =>
  isOnDemand(table)
    ? undefined
    : {
        ReadCapacityUnits: toCount(readCapacity) || code(usualUnits),
        WriteCapacityUnits: toCount(writeCapacity) || code(usualUnits),
      };

/** What the program calls a capacity that the model doesn't say. Only a new table gets it. */
export const usualUnits = 'usualUnits';

/** The tags by which the table belongs to its group. */
const describeTags = (model: Model, { bucketId = '' }: Entity): readonly Values[] | undefined =>
  unlessEmpty(
    listRows(indexById(model.buckets).get(bucketId)?.groupingCriteriaTags).flatMap(({ tagKey, tagValue = '' }) =>
      tagKey ? { Key: tagKey, Value: tagValue } : [],
    ),
  );

/**
 * Turns an empty list into undefined, the sign for a part that the description leaves out.
 */
const unlessEmpty = (list: readonly Values[]): readonly Values[] | undefined => (list.length > 0 ? list : undefined);
