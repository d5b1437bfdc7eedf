import type { NewItemKind } from '../../model/itemKinds.ts';
import { getTargetText, type Wording } from '../texts/getText.ts';
import { couchbaseTexts } from '../texts/targets/couchbase.ts';
import { dynamoDbTexts } from '../texts/targets/dynamoDb.ts';
import { jsonTexts } from '../texts/targets/json.ts';
import { mongoDbTexts } from '../texts/targets/mongoDb.ts';

/** The initial values of new items, by kind. If a kind is missing, the target doesn't have it. */
export type NewItems = { readonly [Kind in NewItemKind]?: Readonly<Record<string, unknown>> };

/** Initial values that all targets share, with the target's words in names. */
export const createNewItems = (target: Wording) => ({
  model: { modelName: getTargetText(target, 'NEW___MODEL_NAME') },
  bucket: { name: getTargetText(target, 'NEW___BUCKET_NAME') },
  collection: { collectionName: getTargetText(target, 'NEW___COLLECTION_NAME') },
  field: { name: getTargetText(target, 'NEW___FIELD_NAME') },
  patternField: { name: getTargetText(target, 'NEW___PATTERN_FIELD_NAME') },
  subschema: {},
  arrayItem: {},
  choice: {},
  relationship: {},
  user: {},
  graphConnection: {},
  conditional: { isActivated: true },
});

const json = createNewItems({ enDbJson: jsonTexts });
const mongoDb = createNewItems({ enDbJson: mongoDbTexts });
const dynamoDb = createNewItems({ enDbJson: dynamoDbTexts });
const couchbase = createNewItems({ enDbJson: couchbaseTexts });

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
    // The text "null" is one of the choices for the collation.
    sharding: { collation: 'null' },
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
  // A bucket gets no password here, since that is a person's own setting. It is added when the bucket is created.
  bucket: {
    ...couchbase.bucket,
    keyName: couchbaseTexts.NEW___FIELD_NAME,
    keyType: 'string',
    documentKindType: 'string',
    bucketType: 'Couchbase',
    ramQuota: 100,
    cacheMetadata: 'Value ejection',
    // The spelling is that of stored models.
    accessControl: 'Standart port',
    conflictResolution: 'Sequence number',
    replicasNumber: 1,
    bucketIOPriority: 'Low (Default)',
  },
  multipleField: {},
} satisfies NewItems;
