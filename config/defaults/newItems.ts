import type { NewItemKind } from '../../model/itemKinds.ts';
import { couchbaseTexts } from '../texts/targets/couchbase.ts';
import { dynamoDbTexts } from '../texts/targets/dynamoDb.ts';
import { jsonTexts } from '../texts/targets/json.ts';
import { mongoDbTexts } from '../texts/targets/mongoDb.ts';

/** By kind: what a new item starts with. A kind that is missing doesn't exist in the target. */
export type NewItems = { readonly [Kind in NewItemKind]?: Readonly<Record<string, unknown>> };

interface NewNames {
  readonly NEW___MODEL_NAME: string;
  readonly NEW___BUCKET_NAME: string;
  readonly NEW___COLLECTION_NAME: string;
  readonly NEW___FIELD_NAME: string;
  readonly NEW___PATTERN_FIELD_NAME: string;
}

/** What all built-in targets have in common, named in the target's words. */
const createNewItems = (names: NewNames) => ({
  model: { modelName: names.NEW___MODEL_NAME },
  bucket: { name: names.NEW___BUCKET_NAME },
  collection: { collectionName: names.NEW___COLLECTION_NAME },
  field: { name: names.NEW___FIELD_NAME },
  patternField: { name: names.NEW___PATTERN_FIELD_NAME },
  subschema: {},
  arrayItem: {},
  choice: {},
  relationship: {},
  user: {},
  graphConnection: {},
  conditional: { isActivated: true },
});

const json = createNewItems(jsonTexts);
const mongoDb = createNewItems(mongoDbTexts);
const dynamoDb = createNewItems(dynamoDbTexts);
const couchbase = createNewItems(couchbaseTexts);

export const jsonNewItems = {
  ...json,
  model: { ...json.model, dbVendor: 'JSON', dbVersion: '2019-09' },
} satisfies NewItems;

export const mongoDbNewItems = {
  ...mongoDb,
  model: { ...mongoDb.model, dbVersion: 'v7.x', dbVendor: 'MongoDB' },
  collection: {
    ...mongoDb.collection,
    validationLevel: 'Off',
    validationAction: 'Warn',
    storageEngineName: 'WiredTiger',
    collectionUsers: [],
    indexes: [],
    collation: {},
    // The text, not an absent value: it is one of the choices.
    sharding: { unique: true, collation: 'null' },
  },
  view: {},
} satisfies NewItems;

export const dynamoDbNewItems = {
  ...dynamoDb,
  model: { ...dynamoDb.model, dbVendor: 'AWS DynamoDB' },
  collection: {
    ...dynamoDb.collection,
    collectionUsers: [],
    indexes: [],
    readCapacity: 1,
    writeCapacity: 1,
    streamViewType: 'Keys only',
  },
} satisfies NewItems;

export const couchbaseNewItems = {
  ...couchbase,
  model: { ...couchbase.model, dbVendor: 'Couchbase', dbVersion: 'v6.0' },
  // A password is a person's own setting. Whoever makes the bucket adds it, and only where it is set.
  bucket: {
    ...couchbase.bucket,
    keyName: couchbaseTexts.NEW___FIELD_NAME,
    keyType: 'string',
    bucketType: 'Couchbase',
    ramQuota: 100,
    cacheMetadata: 'Value ejection',
    // Spelt as stored models have it.
    accessControl: 'Standart port',
    conflictResolution: 'Sequence number',
    replicasNumber: 1,
    bucketIOPriority: 'Low (Default)',
  },
  multipleField: {},
} satisfies NewItems;
