/*
 * Turns descriptions of tables, with fields drafted from their items, into the entities and
 * containers of a model. Each table becomes a draft first: its attributes are collected and get
 * ids, and then the indexes and the expiry setting refer to them by these ids. The drafts of a
 * group are built together, and the resulting entities are tied to the group's container. Warnings
 * of the caller come before those from building.
 */
import type { TargetConfigs } from '../../config/target.ts';
import { getNewGuid } from '../../model/ids.ts';
import { getFirstRow, listRows, omit, ownValue } from '../../model/objects.ts';
import { getIndex } from '../../modelling/entities/indexes.ts';
import { getNewContainer, getEmptyEntity } from '../../modelling/items/newEntities.ts';
import { buildParts } from '../drafts/buildParts.ts';
import { type EntityDraft, type FieldDraft, type Values, withValues } from '../drafts/draft.ts';
import { withIds } from '../drafts/locate.ts';
import type { PartsRequest, ReadResult, ReadWarning } from '../reading/reader.ts';
import { streamViewTypes } from './describeTable.ts';
import { withSets } from './readItems.ts';

export interface GroupTag {
  readonly tagKey: string;
  readonly tagValue: string;
}

export interface FoundGroup {
  /** Nothing for tables without a group. */
  readonly group?: { readonly name: string; readonly tags: readonly GroupTag[] };
  readonly tables: readonly FoundTable[];
}

export interface FoundTable {
  /** The fields of its items. */
  readonly draft: EntityDraft;
  /** The answer to DescribeTable. */
  readonly description: object;
  /** Properties from other requests. */
  readonly values: Values;
  /** The name of the attribute that tells when an item expires. */
  readonly timeToLive?: string | undefined;
}

/** A container for each resource group, and an entity for each table. */
export const readGroups = (
  request: PartsRequest,
  groups: readonly FoundGroup[],
  warnings: readonly ReadWarning[],
): ReadResult => {
  const { target } = request;
  const read = groups.map(({ group, tables }) => {
    const groupingCriteriaTags = group?.tags.map((tag) => ({ id: getNewGuid(), ...tag }));
    const bucket = group && getNewContainer({ target, data: { name: group.name, groupingCriteriaTags } });
    // Building group by group keeps the entities of each group apart, so that they can get the id
    // of their own container below. Those without a group get no bucketId.
    const built = buildParts(request, { entities: tables.map((table) => draftTable(target, table)) });
    const collections = (built.parts.collections ?? []).map((entity) =>
      bucket ? { ...entity, bucketId: bucket.id } : entity,
    );
    return { bucket, collections, warnings: built.warnings ?? [] };
  });

  return {
    parts: {
      buckets: read.flatMap(({ bucket }) => bucket ?? []),
      collections: read.flatMap(({ collections }) => collections),
    },
    warnings: [...warnings, ...read.flatMap((each) => each.warnings)],
    content: 'document',
  };
};

/**
 * The order matters here: the fields need their ids before the keys of indexes can be looked up by
 * name.
 */
const draftTable = (target: TargetConfigs, { draft, description, values, timeToLive }: FoundTable): EntityDraft => {
  const table = description as Values;
  const local = listRows(table['LocalSecondaryIndexes']);
  const global = listRows(table['GlobalSecondaryIndexes']);
  // Attributes that an index merely copies may occur in no sampled item and in no definition, so
  // they are collected before the fields are made.
  const included = [...local, ...global].flatMap(listIncluded);
  const fields = withIds(draftAttributes(draft, table, { included, timeToLive }));
  const ids = new Map(fields.map(({ name, id }) => [name, id]));
  // A name without a field would give an undefined keyId. That is why draftAttributes adds the
  // attributes that the table names.
  const toKeys = (names: readonly string[]) => names.map((name) => ({ keyId: ids.get(name) }));

  const indexes = [...local, ...global].map((index) => {
    const partitionKeys = listKeys(index, 'HASH');
    const sortKeys = listKeys(index, 'RANGE');
    // A projection that is missing or has an unknown type counts as "All", and then no
    // nonKeyAttributes are set.
    const projectionType =
      ownValue(projectionTypes, String(getFirstRow(index['Projection'])['ProjectionType'])) ?? 'All';
    return {
      // A local index has the capacity of its table.
      ...omit(getIndex({ target, entity: getEmptyEntity() }), ['capacityMode', 'readCapacity', 'writeCapacity']),
      name: index['IndexName'],
      lsi: local.includes(index),
      partitionKey: toKeys(partitionKeys),
      includeSortKey: sortKeys.length > 0,
      sortKey: toKeys(sortKeys),
      projectionType,
      ...(projectionType === 'Include' && { nonKeyAttributes: toKeys(listIncluded(index)) }),
      ...(global.includes(index) && readCapacity(index)),
    };
  });
  // Later values win: those from other requests replace what the description says under the same
  // keyword, even the indexes.
  return {
    ...draft,
    fields,
    values: {
      ...readCapacity(table),
      ...readSettings(table),
      ...(timeToLive !== undefined && { timeToLive: toKeys([timeToLive]) }),
      indexes,
      ...values,
    },
  };
};

const projectionTypes = { ALL: 'All', KEYS_ONLY: 'Keys only', INCLUDE: 'Include' };

/**
 * Keys in DynamoDB can have no other types than these three, and AttributeDefinitions lists only
 * attributes that are keys of the table or of an index.
 */
const keyKinds = { S: 'string', N: 'decimal', B: 'binary' } as const;

/**
 * Names that the table uses outside its key schema and its attribute definitions.
 */
interface NamedElsewhere {
  readonly included: readonly string[];
  readonly timeToLive: string | undefined;
}

/** The attributes, with the keys first. Those that the table names are added even if no sampled item had them. */
const draftAttributes = (
  draft: EntityDraft,
  table: Values,
  { included, timeToLive }: NamedElsewhere,
): readonly FieldDraft[] => {
  // Partition keys come before sort keys, and the order within each kind is kept.
  const keys = [...listKeys(table, 'HASH'), ...listKeys(table, 'RANGE')];
  const sampled = new Map(draft.fields.map((field) => [field.name ?? '', withSets(field)]));
  // The last entry for a name wins in a Map. The expiry time is therefore a number by default, but
  // a type from AttributeDefinitions replaces that.
  const defined = new Map([
    ...(timeToLive === undefined ? [] : [[timeToLive, 'decimal'] as const]),
    ...listRows(table['AttributeDefinitions']).map(
      (each) => [String(each['AttributeName']), ownValue(keyKinds, String(each['AttributeType']))] as const,
    ),
  ]);

  // A Set keeps the first place of each name. With the keys "pk" and "sk" and the sampled fields
  // "a", "sk" and "b", the order is "pk", "sk", "a", "b".
  return [...new Set([...keys, ...sampled.keys(), ...defined.keys(), ...included])].map((name) => {
    // What the items show goes before the defined type. An attribute that is only copied to an
    // index has neither, so it becomes a string.
    const field = sampled.get(name) ?? { name, kind: defined.get(name) ?? 'string' };
    return withValues(field, keys.includes(name) ? { primaryKey: true, required: true } : { primaryKey: undefined });
  });
};

/** The keys of one type: partition keys or sort keys. */
const listKeys = ({ KeySchema }: Values, type: 'HASH' | 'RANGE'): readonly string[] =>
  listRows(KeySchema)
    .filter(({ KeyType }) => KeyType === type)
    .map(({ AttributeName }) => String(AttributeName));

/**
 * Flattening allows for both cases: a list ["a", "b"] is wrapped as [["a", "b"]] and comes out as
 * it was, and a missing one becomes an empty list.
 */
const listIncluded = ({ Projection }: Values): readonly string[] =>
  [getFirstRow(Projection)['NonKeyAttributes'] ?? []].flat().map(String);

/**
 * Used for the table and for its global indexes. DynamoDB reports 0 units for tables that are
 * billed on demand, so zero and missing numbers both lead to "On-demand".
 */
const readCapacity = ({ ProvisionedThroughput }: Values): Values => {
  const { ReadCapacityUnits: read, WriteCapacityUnits: write } = getFirstRow(ProvisionedThroughput);

  return read && write
    ? { capacityMode: 'Provisioned', readCapacity: read, writeCapacity: write }
    : { capacityMode: 'On-demand' };
};

const readSettings = ({ StreamSpecification, SSEDescription, TableClassSummary }: Values): Values => {
  const { StreamEnabled, StreamViewType } = getFirstRow(StreamSpecification);
  const { TableClass } = getFirstRow(TableClassSummary);
  // The lookup runs backwards, from the database's name of the view to the key it has in
  // streamViewTypes. An unknown name leaves the view type undefined.
  const [streamViewType] = Object.entries(streamViewTypes).find(([, own]) => own === StreamViewType) ?? [];

  // Settings that the description leaves out add no keyword, except for encryption, which is
  // "Default" then.
  return {
    ...(StreamEnabled === true && { streamEnabled: true, streamViewType }),
    ...(SSEDescription
      ? { encryptionType: 'KMS - AWS managed CMK', encryptionKeyId: getFirstRow(SSEDescription)['KMSMasterKeyArn'] }
      : { encryptionType: 'Default' }),
    ...(TableClass !== undefined && { tableClass: TableClass }),
  };
};
