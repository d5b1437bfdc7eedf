import type { FeaturesConfig } from '../target.ts';

/** Where the built-in targets differ from the defaults. */
export const jsonFeatures: FeaturesConfig = {
  discoverRelationships: true,
  // "An object or null" is what most messages have.
  disableMultipleNonScalarTypes: false,
};

export const mongoDbFeatures: FeaturesConfig = {
  discoverRelationships: true,
  views: { enabled: true },
  disableMultipleNonScalarTypes: false,
  fieldLevelEncryption: true,
  forwardEngineering: { jsonData: { enableBson: true } },
};

export const dynamoDbFeatures: FeaturesConfig = {
  discoverRelationships: true,
  views: { enabled: true },
  // Values inside a JSON text have types of their own, which would only be in the way anywhere else.
  hideDisabledAttributeTypes: true,
};

export const couchbaseFeatures: FeaturesConfig = { discoverRelationships: true };
