import { couchbaseNewItems, dynamoDbNewItems, jsonNewItems, mongoDbNewItems } from './defaults/newItems.ts';
import { couchbaseFeatures, dynamoDbFeatures, jsonFeatures, mongoDbFeatures } from './features/builtInFeatures.ts';
import {
  couchbaseContainerLevel,
  couchbaseEntityLevel,
  couchbaseModelLevel,
  couchbaseViewLevel,
} from './levels/couchbase/couchbaseLevels.ts';
import {
  dynamoDbContainerLevel,
  dynamoDbEntityLevel,
  dynamoDbModelLevel,
  dynamoDbViewLevel,
} from './levels/dynamoDb/dynamoDbLevels.ts';
import { jsonContainerLevel, jsonEntityLevel, jsonModelLevel, jsonViewLevel } from './levels/json/jsonLevels.ts';
import { mongoDbLookupForm } from './levels/mongoDb/lookupForm.ts';
import {
  mongoDbContainerLevel,
  mongoDbEntityLevel,
  mongoDbModelLevel,
  mongoDbViewLevel,
} from './levels/mongoDb/mongoDbLevels.ts';
import { polyglotFieldLevel } from './levels/polyglot/fieldLevel.ts';
import {
  polyglotContainerLevel,
  polyglotEntityLevel,
  polyglotModelLevel,
  polyglotViewLevel,
} from './levels/polyglot/polyglotLevels.ts';
import type { FeaturesConfig, TargetConfigs } from './target.ts';
import { couchbaseTexts } from './texts/targets/couchbase.ts';
import { dynamoDbTexts } from './texts/targets/dynamoDb.ts';
import { jsonTexts } from './texts/targets/json.ts';
import { mongoDbTexts } from './texts/targets/mongoDb.ts';
import { polyglotTexts } from './texts/targets/polyglot.ts';
import { couchbaseFieldLevel } from './types/couchbase/fieldLevel.ts';
import { dynamoDbFieldLevel } from './types/dynamoDb/fieldLevel.ts';
import { jsonFieldLevel } from './types/json/fieldLevel.ts';
import { mongoDbFieldLevel } from './types/mongoDb/fieldLevel.ts';
import {
  couchbaseCentralPane,
  dynamoDbCentralPane,
  jsonCentralPane,
  mongoDbCentralPane,
} from './values/centralPane.ts';
import { polyglotTargetKey } from './polyglotTargetKey.ts';
import { couchbaseValidation, dynamoDbValidation, jsonValidation, mongoDbValidation } from './values/validation.ts';
import { couchbaseBucketForm } from './levels/couchbase/bucketForm.ts';

const vodaravoFeatures: FeaturesConfig = {
  discoverRelationships: true,
  views: { enabled: true },
  // Supertypes and their subtypes. A target without nesting gets them as fields, or as tables that share a key.
  nestedCollections: { subclassRelationships: true, hasMultipleParents: true, standAlone: true },
  relationships: { compositeRelationships: { allowRelationshipsForNonPrimaryKey: true } },
  // A target that doesn't support these types gets a choice instead.
  disableMultipleNonScalarTypes: false,
  vodaravo: { disableDeriveFromVodaravoModel: true, disableConvertToVodaravoModel: true },
};

export const jsonTarget: TargetConfigs = {
  target: { link: 'JSON', name: 'JSON', title: 'JSON', applicationTarget: 'JSON' },
  dbLevelConfigJSON: jsonModelLevel,
  bucketLevelConfigJSON: jsonContainerLevel,
  collectionLevelConfigJSON: jsonEntityLevel,
  viewLevelConfigJSON: jsonViewLevel,
  fieldConfiguration: jsonFieldLevel,
  modelConfigJSON: jsonNewItems,
  featuresConfigJSON: jsonFeatures,
  enDbJson: jsonTexts,
  validationConfigJSON: jsonValidation,
  centralPaneConfigJSON: jsonCentralPane,
};

export const mongoDbTarget: TargetConfigs = {
  target: { link: 'MONGODB', name: 'MongoDB', title: 'MongoDB', applicationTarget: 'MONGODB' },
  dbLevelConfigJSON: mongoDbModelLevel,
  bucketLevelConfigJSON: mongoDbContainerLevel,
  collectionLevelConfigJSON: mongoDbEntityLevel,
  viewLevelConfigJSON: mongoDbViewLevel,
  fieldConfiguration: mongoDbFieldLevel,
  modelConfigJSON: mongoDbNewItems,
  featuresConfigJSON: mongoDbFeatures,
  enDbJson: mongoDbTexts,
  validationConfigJSON: mongoDbValidation,
  centralPaneConfigJSON: mongoDbCentralPane,
  modalConfigJSON: { lookup: mongoDbLookupForm },
};

export const dynamoDbTarget: TargetConfigs = {
  target: { link: 'DYNAMODB', name: 'DynamoDB', title: 'DynamoDB', applicationTarget: 'DYNAMODB' },
  dbLevelConfigJSON: dynamoDbModelLevel,
  bucketLevelConfigJSON: dynamoDbContainerLevel,
  collectionLevelConfigJSON: dynamoDbEntityLevel,
  viewLevelConfigJSON: dynamoDbViewLevel,
  fieldConfiguration: dynamoDbFieldLevel,
  modelConfigJSON: dynamoDbNewItems,
  featuresConfigJSON: dynamoDbFeatures,
  enDbJson: dynamoDbTexts,
  validationConfigJSON: dynamoDbValidation,
  centralPaneConfigJSON: dynamoDbCentralPane,
};

export const couchbaseTarget: TargetConfigs = {
  target: { link: 'COUCHBASE', name: 'Couchbase', title: 'Couchbase', applicationTarget: 'COUCHBASE' },
  dbLevelConfigJSON: couchbaseModelLevel,
  bucketLevelConfigJSON: couchbaseContainerLevel,
  collectionLevelConfigJSON: couchbaseEntityLevel,
  viewLevelConfigJSON: couchbaseViewLevel,
  fieldConfiguration: couchbaseFieldLevel,
  modelConfigJSON: couchbaseNewItems,
  featuresConfigJSON: couchbaseFeatures,
  enDbJson: couchbaseTexts,
  validationConfigJSON: couchbaseValidation,
  centralPaneConfigJSON: couchbaseCentralPane,
  modalConfigJSON: { container: couchbaseBucketForm },
};

/**
 * The target for models without a database. Models of other targets derive from them, and are kept up to date with
 * them. Its key is written like this in stored models. Plugins have keys in capitals, so none can have the same.
 */
export const polyglotTarget: TargetConfigs = {
  target: { link: polyglotTargetKey, name: 'Vodaravo', title: 'Vodaravo', applicationTarget: 'Vodaravo' },
  dbLevelConfigJSON: polyglotModelLevel,
  bucketLevelConfigJSON: polyglotContainerLevel,
  collectionLevelConfigJSON: polyglotEntityLevel,
  viewLevelConfigJSON: polyglotViewLevel,
  fieldConfiguration: polyglotFieldLevel,
  modelConfigJSON: {
    ...jsonNewItems,
    model: { modelName: polyglotTexts.NEW___MODEL_NAME, dbVendor: 'Vodaravo' },
    bucket: { name: polyglotTexts.NEW___BUCKET_NAME },
    collection: { collectionName: polyglotTexts.NEW___COLLECTION_NAME },
    view: {},
    field: { name: polyglotTexts.NEW___FIELD_NAME },
  },
  featuresConfigJSON: vodaravoFeatures,
  enDbJson: polyglotTexts,
  validationConfigJSON: {},
  centralPaneConfigJSON: jsonCentralPane,
};

/** The targets that need no plugin, in the order in which they are offered. */
export const builtInTargets: readonly TargetConfigs[] = [
  jsonTarget,
  mongoDbTarget,
  dynamoDbTarget,
  couchbaseTarget,
  polyglotTarget,
];
