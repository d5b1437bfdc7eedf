import type { FeaturesConfig } from '../target.ts';

/** The features of built-in targets that differ from the defaults. */
export const jsonFeatures: FeaturesConfig = {
  discoverRelationships: true,
  // Most messages have a field that is "an object or null".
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
  // Values inside of a JSON text have their own types, which aren't needed anywhere else.
  hideDisabledAttributeTypes: true,
};

export const couchbaseFeatures: FeaturesConfig = { discoverRelationships: true };
