/*
 * Puts together the tabs for the model, the containers, the entities and the views of Couchbase.
 * Mostly it selects shared descriptors and sets their order; the bucket details, the indexes and
 * the two document keys are what is special here. The keys are only declared on the container
 * level, and their inputs are made from these declarations elsewhere.
 */
import type { ContainerLevelKey, LevelConfig } from '../../descriptors/levelConfig.ts';
import { detailsTab, viewDetails } from '../shared/detailLists.ts';
import { entityProperties } from '../shared/entityProperties.ts';
import { dbVendor, dbVersion, modelProperties } from '../shared/modelProperties.ts';
import { relationshipsTab } from '../shared/relationshipProperties.ts';
import { couchbaseContainerDetails } from './containerDetails.ts';
import { couchbaseIndexesTab } from './indexes.ts';

const versions = ['v3.1', 'v4.0', 'v4.1', 'v4.5', 'v4.6', 'v5.0', 'v5.5', 'v6.0', 'v6.5', 'v6.6'];

/**
 * Only the vendor and the list of versions are specific to Couchbase.
 */
export const couchbaseModelLevel: LevelConfig = [
  detailsTab([
    modelProperties.name,
    modelProperties.code,
    modelProperties.description,
    modelProperties.author,
    dbVendor('Couchbase'),
    modelProperties.version,
    dbVersion(versions),
    modelProperties.syncId,
    modelProperties.lineage,
    modelProperties.vodaravoModelPaths,
    modelProperties.comments,
  ]),
  relationshipsTab,
];

/** Every document has a key, which isn't part of it. Each kind of document shows the key as its first field. */
const documentKey: ContainerLevelKey = {
  labelName: 'PROPERTIES_PANE___BUCKET_KEY',
  fieldName: 'PROPERTIES_PANE___BUCKET_KEY_NAME',
  fieldNameFull: 'Key: name',
  fieldKeyword: 'key',
  fieldType: 'text',
  typeName: 'PROPERTIES_PANE___BUCKET_KEY_TYPE',
  typeNameFull: 'Key: type',
  typeOptions: ['string'],
  disabledFieldOption: true,
  fieldPrimaryKey: true,
};

/** The field that tells of which kind a document is. */
const documentKind: ContainerLevelKey = {
  labelName: 'PROPERTIES_PANE___BUCKET_DOC_KIND',
  fieldName: 'PROPERTIES_PANE___BUCKET_DOCUMET_KIND_NAME',
  fieldNameFull: 'Document kind: name',
  fieldKeyword: 'documentKind',
  fieldType: 'text',
  typeName: 'PROPERTIES_PANE___BUCKET_DOCUMET_KIND_TYPE',
  typeNameFull: 'Document kind: type',
  typeOptions: ['string'],
  disabledFieldOption: true,
  isInDocuments: true,
};

/**
 * The keys have to be on the first tab, the only one that `expandContainerLevelKeys` reads. It
 * makes `keyName`, `keyType`, `documentKindName` and `documentKindType` of them. `documentKey` has
 * to stay in front, because the form for a new bucket asks for the first key only.
 */
export const couchbaseContainerLevel: LevelConfig = [
  { ...detailsTab(couchbaseContainerDetails), containerLevelKeys: [documentKey, documentKind] },
  couchbaseIndexesTab,
];

export const couchbaseEntityLevel: LevelConfig = [
  detailsTab([
    entityProperties.name,
    entityProperties.code,
    entityProperties.isActivated,
    entityProperties.description,
    entityProperties.bucketId,
    entityProperties.additionalProperties,
    entityProperties.fakerFunction,
    entityProperties.comments,
    entityProperties.assetUrl,
  ]),
];

export const couchbaseViewLevel: LevelConfig = [detailsTab(viewDetails)];
