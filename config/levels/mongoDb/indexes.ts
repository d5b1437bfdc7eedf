/*
 * Builds the tab for the indexes of a MongoDB collection: a single group, whose structure is
 * joined from the lists below and the collation properties with the prefix "changeIndex". What an
 * index offers depends on its own values. The checkbox wildcard decides which form of the property
 * key is used, and the types of the key fields decide on the options for text, 2D, geoHaystack and
 * 2DSphere indexes.
 */
import { getCollationConfig } from './collation.ts';
import { allOf, equals, noneOf, ofModel } from '../../descriptors/conditions.ts';
import type { ConfigTab } from '../../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { commonProperties } from '../shared/commonProperties.ts';
import { firstWithWildcardIndexes, listVersionsBefore } from './versions.ts';

/**
 * Looks at the version of the model, not at the index. It fails for the versions before
 * firstWithWildcardIndexes, which hides both wildcard checkboxes.
 */
const allowsWildcards = noneOf(ofModel({ key: 'dbVersion', value: listVersionsBefore(firstWithWildcardIndexes) }));
const isWildcard = equals('wildcard', true);
/**
 * As a negation, this also holds for an index in which wildcardOnAllFields was never set.
 */
const isOnSomeFields = noneOf(equals('wildcardOnAllFields', true));
/**
 * The path leads through the entries of the key to their types. The type must be spelled as in the
 * types of keyProperties, for example "2DSphere" with a capital S.
 */
const hasKeyOfType = (type: string) => equals('key.*.type', type);

/** An index on all fields names no key of its own. */
const needsKey = { indexKey: 'key', disableForIndexKeys: ['wildcardOnAllFields'] };

/**
 * The base for the three forms of the key. They share the keyword and the actions, so they edit
 * the same value, whichever form is shown.
 */
const indexKey = {
  fieldName: 'PROPERTIES_PANE___KEY',
  fieldKeyword: 'key',
  fieldType: 'tagInput',
  template: 'collectiontree',
  changeAction: 'addIndexKey',
  removeAction: 'removeIndexKey',
  multiple: true,
} satisfies PropertyDescriptor;

/**
 * All three parameters are strings, so the compiler doesn't notice if they are swapped: first the
 * keyword, then the caption, then the action.
 */
const number = (fieldKeyword: string, fieldName: string, changeAction: string): PropertyDescriptor => ({
  fieldName,
  fieldKeyword,
  fieldType: 'text',
  number: true,
  changeAction,
  shouldValidate: true,
});

/**
 * Takes its parameters in the same order as number, but doesn't ask for validation. The entries
 * hashed and unique add that themselves.
 */
const flag = (fieldKeyword: string, fieldName: string, changeAction: string): PropertyDescriptor => ({
  fieldName,
  fieldKeyword,
  fieldType: 'checkbox',
  changeAction,
});

/**
 * The conditions of the first three entries exclude each other, so the key is shown once at most.
 * Without wildcard, the first form applies and offers a type for each field. With wildcard, the
 * count decides: 0 or 1 keys give the second form, where a document or an array ends in "$**", and
 * 2 or more give the third, which has no endings. The limits 1 and 2 must stay next to each other,
 * or some count would match no form or two. With wildcardOnAllFields, neither wildcard form
 * applies.
 */
const keyProperties: readonly PropertyDescriptor[] = [
  {
    ...indexKey,
    shouldValidate: true,
    requiredProperty: true,
    types: ['ascending', 'descending', 'hashed', 'text', '2DSphere', '2D', 'geoHaystack'],
    uniqueFieldKey: 'templateOptions',
    dependency: noneOf(isWildcard),
  },
  {
    ...indexKey,
    templateOptions: {
      divider: '.',
      rootTemplate: '$**',
      ending: { document: '$**', array: '$**', default: '' },
    },
    dependency: allOf(isWildcard, { key: 'key', minLength: 0, maxLength: 1 }, isOnSomeFields),
  },
  {
    ...indexKey,
    templateOptions: { divider: '.', rootTemplate: '$**' },
    dependency: allOf(isWildcard, { key: 'key', minLength: 2 }, isOnSomeFields),
  },
  {
    fieldName: 'PROPERTIES_PANE___WILDCARD_INDEX',
    fieldTooltip: 'PROPERTIES_PANE___WILDCARD_INDEX',
    fieldKeyword: 'wildcard',
    fieldType: 'checkbox',
    changeAction: 'changeCollectionGroupProperty',
    parentType: 'indexes',
    shouldValidate: true,
    validation: {
      indexKey: 'wildcard',
      enableForIndexKeys: ['hashed', 'unique', 'dropDups', 'sparse', 'background', 'expireAfterSeconds'],
    },
    dependency: allowsWildcards,
  },
  {
    fieldName: 'PROPERTIES_PANE___ALL_FIELDS',
    fieldTooltip: 'PROPERTIES_PANE___ALL_FIELDS',
    fieldKeyword: 'wildcardOnAllFields',
    fieldType: 'checkbox',
    changeAction: 'changeCollectionGroupProperty',
    parentType: 'indexes',
    dependency: allOf(allowsWildcards, isWildcard),
  },
];

/**
 * None of these has a condition, so they don't depend on the types of the key fields. Six of the
 * keywords are repeated in enableForIndexKeys of the property wildcard and have to be kept in step
 * with it.
 */
const generalOptions: readonly PropertyDescriptor[] = [
  { ...flag('hashed', 'PROPERTIES_PANE___HASHED', 'changeIndexHashed'), shouldValidate: true },
  { ...flag('unique', 'PROPERTIES_PANE___UNIQUE', 'changeIndexUnique'), shouldValidate: true },
  flag('dropDups', 'PROPERTIES_PANE___DROP_DUPLICATES', 'changeIndexDropDuplicates'),
  flag('sparse', 'PROPERTIES_PANE___SPARSE', 'changeIndexSparse'),
  flag('background', 'PROPERTIES_PANE___BACKGROUND_INDEXING', 'changeIndexBackgroundIndexing'),
  {
    fieldName: 'PROPERTIES_PANE___PARTIAL_FILTER_EXP',
    fieldKeyword: 'partialFilterExpression',
    fieldType: 'details',
    template: 'textAreaJson',
    changeAction: 'changeIndexPartialFilterExpression',
  },
  number('expireAfterSeconds', 'PROPERTIES_PANE___EXPIRE_AFTER', 'changeIndexExpireAfterSeconds'),
  {
    fieldName: 'PROPERTIES_PANE___STORAGE_ENGINE',
    fieldKeyword: 'storageEngineName',
    fieldType: 'select',
    changeAction: 'changeIndexStorageEngineName',
    options: ['WiredTiger', 'MMAPv1', 'In-Memory'],
  },
];

/**
 * Each option has the condition itself, since the list is spread into the group without a parent
 * that could carry it. The keywords with underscores are the names that MongoDB uses for these
 * options.
 */
const textOptions: readonly PropertyDescriptor[] = [
  {
    fieldName: 'PROPERTIES_PANE___WEIGHTS',
    fieldKeyword: 'weights',
    fieldType: 'details',
    template: 'textAreaJson',
    changeAction: 'changeIndexWeights',
    dependency: hasKeyOfType('text'),
  },
  {
    fieldName: 'PROPERTIES_PANE___DEFAULT_LANGUAGE',
    fieldKeyword: 'default_language',
    fieldType: 'text',
    changeAction: 'changeIndexDefaultLanguage',
    dependency: hasKeyOfType('text'),
  },
  {
    fieldName: 'PROPERTIES_PANE___LANGUAGE_OVERRIDE',
    fieldKeyword: 'language_override',
    fieldType: 'text',
    changeAction: 'changeIndexLanguageOverride',
    dependency: hasKeyOfType('text'),
  },
];

/**
 * Two types share this list: bits, min and max go with a "2D" key, bucketSize with a "geoHaystack"
 * one. The condition is added after spreading the result of number, which has none.
 */
const flatMapOptions: readonly PropertyDescriptor[] = [
  {
    ...number('bits', 'PROPERTIES_PANE___BITS', 'change2DIndexBitPrecision'),
    dependency: hasKeyOfType('2D'),
  },
  { ...number('min', 'PROPERTIES_PANE___MIN', 'change2DIndexLowerBound'), dependency: hasKeyOfType('2D') },
  { ...number('max', 'PROPERTIES_PANE___MAX', 'change2DIndexUpperBound'), dependency: hasKeyOfType('2D') },
  {
    ...number('bucketSize', 'PROPERTIES_PANE___BUCKET_SIZE', 'changeGeoHaystackBucketSize'),
    dependency: hasKeyOfType('geoHaystack'),
  },
];

/**
 * The first entry has the type "empty" and no action, so it changes no value. The version below it
 * is the only thing to choose here.
 */
const sphereOptions: readonly PropertyDescriptor[] = [
  {
    fieldName: '2D Sphere',
    fieldKeyword: '2dsphere',
    fieldType: 'empty',
    changeAction: '',
    dependency: hasKeyOfType('2DSphere'),
  },
  {
    fieldName: 'Index Version',
    fieldKeyword: '2dsphereIndexVersion',
    fieldType: 'select',
    changeAction: 'change2DSphereIndexVersion',
    options: ['default', 'Version 2', 'Version 1'],
    dependency: hasKeyOfType('2DSphere'),
  },
];

/**
 * The order of the spreads is the order of the properties in an index. Shared properties get the
 * actions for indexes here. For isActivated this includes the parentType "indexes", because
 * changeCollectionGroupProperty serves other groups too, such as timeseriesOptions. The rule
 * needsKey applies to the group as well as to the name of an index.
 */
export const mongoDbIndexesTab: ConfigTab = {
  tabName: 'PROPERTIES_PANE___TAB_INDEXES',
  structure: [
    {
      fieldName: 'PROPERTIES_PANE___INDEXES',
      fieldTooltip: 'TOOLTIPS___INDEX',
      fieldKeyword: 'indexes',
      fieldType: 'group',
      removeAction: 'removeIndex',
      moveAction: 'moveCollectionGroupItem',
      erdIndexAbbr: 'I',
      validation: needsKey,
      structure: [
        {
          fieldName: 'PROPERTIES_PANE___NAME_INDEX',
          fieldTooltip: 'TOOLTIPS___INDEX',
          fieldKeyword: 'name',
          fieldType: 'text',
          changeAction: 'renameIndex',
          validation: needsKey,
        },
        {
          ...commonProperties.isActivated,
          changeAction: 'changeCollectionGroupProperty',
          parentType: 'indexes',
        },
        ...keyProperties,
        ...generalOptions,
        ...textOptions,
        ...flatMapOptions,
        ...getCollationConfig('changeIndex'),
        ...sphereOptions,
        { ...commonProperties.comments, changeAction: 'changeIndexProperty' },
      ],
    },
  ],
};
