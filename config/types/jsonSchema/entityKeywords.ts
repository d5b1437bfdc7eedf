import type { KeywordKinds } from './jsonSchemaProps.ts';

const sharedKeywords = {
  collectionName: 'string',
  type: 'string',
  id: 'string',
  title: 'string',
  description: 'string',
  comments: 'string',
  $schema: 'string',
  GUID: 'string',
  capped: 'boolean',
  size: 'number',
  max: 'number',
  minProp: 'number',
  maxProp: 'number',
  additionalProperties: ['boolean', 'object'],
  properties: 'object',
  patternProperties: 'object',
  definitions: 'object',
  not: 'object',
  dependencies: 'object',
  customProperties: 'object',
  items: ['array', 'object'],
  oneOf: 'array',
  allOf: 'array',
  anyOf: 'array',
  required: 'array',
} satisfies KeywordKinds;

const storageKeywords = {
  validationLevel: 'string',
  validationAction: 'string',
  storageEngine: 'object',
} satisfies KeywordKinds;

const endPointKeywords = {
  endPoint: 'string',
  mediaType: 'string',
  transaction: 'string',
  method: 'string',
  resources: 'string',
  isRestfulApi: 'boolean',
} satisfies KeywordKinds;

/** The keywords for the root of an entity's schema, by target. */
export const jsonEntityKeywords: KeywordKinds = {
  ...sharedKeywords,
  ...storageKeywords,
  ...endPointKeywords,
  items: ['array', 'object', 'boolean'],
  prefixItems: 'array',
};

export const mongoDbEntityKeywords: KeywordKinds = {
  ...sharedKeywords,
  ...storageKeywords,
  sharding: 'object',
  viewOn: 'string',
  pipeline: 'string',
  childCollection: 'string',
  parentCollection: 'string',
};

export const dynamoDbEntityKeywords: KeywordKinds = {
  ...sharedKeywords,
  ...storageKeywords,
  ...endPointKeywords,
  readCapacity: 'number',
  writeCapacity: 'number',
  streamEnabled: 'boolean',
  streamViewType: 'string',
};

export const couchbaseEntityKeywords: KeywordKinds = sharedKeywords;
