/*
 * Lists the properties in the details of a MongoDB collection. General ones come from
 * entityProperties, those special to MongoDB are defined here by name, and the collation is taken
 * from its own configuration with the action replaced. The exported array then brings them into
 * order. Properties influence each other through conditions on keywords, so a renamed keyword has
 * to be renamed in the conditions as well.
 */
import { collationConfig } from './collation.ts';
import { equals, noneOf, ofModel } from '../../descriptors/conditions.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { entityProperties } from '../shared/entityProperties.ts';
import { withChangeAction } from '../shared/withChangeAction.ts';
import { keyAndAlgorithm } from './encryption.ts';
import { firstWithTimeSeries, listVersionsBefore } from './versions.ts';

/**
 * What timeField and metaField have in common: each takes at most one field from the tree of the
 * collection. The parentType is the keyword of the group around them. With "satisfies" the object
 * is checked as a descriptor but keeps its narrower type.
 */
const keyInTimeSeries = {
  fieldType: 'tagInput',
  template: 'collectiontree',
  changeAction: 'addCollectionGroupKeyProperty',
  removeAction: 'removeCollectionGroupKeyProperty',
  parentType: 'timeseriesOptions',
  templateOptions: { maxFields: 1 },
} satisfies PropertyDescriptor;

/**
 * Works in two ways: size and max depend on it, and it disables timeseries. Together with
 * hasTimeSeries, which disables capped, it keeps the two kinds of collections apart: whichever is
 * ticked first blocks the other.
 */
const isCapped = equals('capped', true);
/**
 * Brings up the group timeseriesOptions, besides disabling capped.
 */
const hasTimeSeries = equals('timeseries', true);

/**
 * The first argument is the action for properties that change a value of the collection itself.
 * Members of the group and the block work on nested items instead, so they name their own action
 * and a parentType. The values in conditions must be spelled like the options: configString
 * appears for "WiredTiger" and goes away for "MMAPv1". The property timeseries also depends on the
 * model, whose dbVersion must not be among those before firstWithTimeSeries.
 */
const mongoDbProperties = withChangeAction('changeCollectionProperty', {
  capped: {
    fieldName: 'PROPERTIES_PANE___CAPPED',
    fieldKeyword: 'capped',
    fieldType: 'checkbox',
    disabledOnCondition: hasTimeSeries,
  },
  size: {
    fieldName: 'PROPERTIES_PANE___SIZE',
    fieldKeyword: 'size',
    fieldType: 'text',
    number: true,
    dependency: isCapped,
  },
  max: {
    fieldName: 'PROPERTIES_PANE___MAX',
    fieldKeyword: 'max',
    fieldType: 'text',
    number: true,
    dependency: isCapped,
  },
  timeseries: {
    fieldName: 'PROPERTIES_PANE___TIME_SERIES',
    fieldKeyword: 'timeseries',
    fieldType: 'checkbox',
    dependency: noneOf(ofModel({ key: 'dbVersion', value: listVersionsBefore(firstWithTimeSeries) })),
    disabledOnCondition: isCapped,
  },
  timeseriesOptions: {
    fieldName: 'PROPERTIES_PANE___TIME_SERIES_OPTIONS',
    fieldKeyword: 'timeseriesOptions',
    fieldType: 'group',
    changeAction: '',
    addAction: 'addCollectionGroupItem',
    removeAction: 'removeCollectionGroupItem',
    limit: 1,
    dependency: hasTimeSeries,
    structure: [
      {
        ...keyInTimeSeries,
        fieldName: 'PROPERTIES_PANE___TIME_FIELD',
        fieldTooltip: 'PROPERTIES_PANE___TIME_FIELD_TOOLTIP',
        fieldKeyword: 'timeField',
        requiredProperty: true,
      },
      {
        ...keyInTimeSeries,
        fieldName: 'PROPERTIES_PANE___META_FIELD',
        fieldTooltip: 'PROPERTIES_PANE___META_FIELD_TOOLTIP',
        fieldKeyword: 'metaField',
      },
      {
        fieldName: 'PROPERTIES_PANE___GRANULARITY',
        fieldTooltip: 'PROPERTIES_PANE___GRANULARITY_TOOLTIP',
        fieldKeyword: 'granularity',
        fieldType: 'select',
        changeAction: 'changeCollectionGroupProperty',
        parentType: 'timeseriesOptions',
        options: ['', 'seconds', 'minutes', 'hours'],
      },
      {
        fieldName: 'PROPERTIES_PANE___EXPIRE_AFTER_SECONDS',
        fieldKeyword: 'expireAfterSeconds',
        fieldType: 'numeric',
        changeAction: 'changeCollectionGroupProperty',
        parentType: 'timeseriesOptions',
        valueType: 'number',
        allowNegative: false,
      },
    ],
  },
  storageEngineName: {
    fieldName: 'PROPERTIES_PANE___STORAGE_ENGINE',
    fieldKeyword: 'storageEngineName',
    fieldType: 'select',
    options: ['WiredTiger', 'MMAPv1', 'In-Memory'],
  },
  configString: {
    fieldName: 'Config string',
    fieldKeyword: 'configString',
    fieldType: 'text',
    dependency: equals('storageEngineName', 'WiredTiger'),
  },
  validationLevel: {
    fieldName: 'PROPERTIES_PANE___VALIDATION_LEVEL',
    fieldTooltip: 'TOOLTIPS___VALIDATION_LEVEL',
    fieldKeyword: 'validationLevel',
    fieldType: 'select',
    options: ['Off', 'Strict', 'Moderate'],
  },
  validationAction: {
    fieldName: 'PROPERTIES_PANE___VALIDATION_ACTION',
    fieldTooltip: 'TOOLTIPS___VALIDATION_ACTION',
    fieldKeyword: 'validationAction',
    fieldType: 'select',
    options: ['Error', 'Warn'],
  },
  /** Whether encrypted fields have the key and the algorithm of the collection, unless they have their own. */
  encryptMetadata: {
    fieldName: 'PROPERTIES_PANE___COLLECTION_ENCRYPTION',
    fieldTooltip: 'TOOLTIPS___ENCRYPT_METADATA',
    fieldKeyword: 'encryptMetadata',
    fieldType: 'checkbox',
  },
  encryptMetadataOptions: {
    fieldName: 'PROPERTIES_PANE___ENCRYPTION_OPTIONS',
    fieldTooltip: 'TOOLTIPS___ENCRYPTION_OPTIONS',
    fieldKeyword: 'encryptMetadataOptions',
    fieldType: 'block',
    addAction: 'addCollectionBlockItem',
    removeAction: 'removeCollectionBlockItem',
    dependency: equals('encryptMetadata', true),
    structure: keyAndAlgorithm({
      changeAction: 'changeCollectionBlockProperty',
      parentType: 'encryptMetadataOptions',
    }),
  },
});

/** Indexes and views have separate actions for a collation, but a collection uses its general one. */
const collation = collationConfig.map((descriptor) => ({ ...descriptor, changeAction: 'changeCollectionProperty' }));

/**
 * A property defined above has no effect until it is named here. Those that decide about others
 * come before them: capped before size and max, timeseries before timeseriesOptions,
 * storageEngineName before configString, and encryptMetadata before encryptMetadataOptions. The
 * collation is spread as one block and starts with hasCollation, on which its other properties
 * depend.
 */
export const mongoDbEntityDetails: readonly PropertyDescriptor[] = [
  entityProperties.name,
  entityProperties.code,
  entityProperties.isActivated,
  entityProperties.schemaId,
  entityProperties.description,
  entityProperties.bucketId,
  mongoDbProperties.capped,
  mongoDbProperties.size,
  mongoDbProperties.max,
  mongoDbProperties.timeseries,
  mongoDbProperties.timeseriesOptions,
  mongoDbProperties.storageEngineName,
  mongoDbProperties.configString,
  mongoDbProperties.validationLevel,
  mongoDbProperties.validationAction,
  mongoDbProperties.encryptMetadata,
  mongoDbProperties.encryptMetadataOptions,
  ...collation,
  entityProperties.additionalProperties,
  entityProperties.fakerFunction,
  entityProperties.comments,
  entityProperties.assetUrl,
  entityProperties.collibraMetadata,
];
