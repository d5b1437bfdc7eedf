/*
 * Describes the tab on which the indexes of a bucket are edited. A bucket has a group of indexes,
 * and every index has the same list of descriptors, of which `indxType` selects the ones that
 * apply. Partial descriptors at the top hold what several inputs have in common, and each input
 * spreads one of them and adds its own keyword, texts and condition. The options of an index are
 * nested two levels deeper: a block, which has a group of nodes in it.
 */
import { allOf, equals, isOneOf, noneOf } from '../../descriptors/conditions.ts';
import type { ConfigTab } from '../../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { commonProperties } from '../shared/commonProperties.ts';

/**
 * `parentType` repeats the keyword of the group around the inputs, here `indexes`. Where a shared
 * property is reused, `row` is spread after it, so that this action and parent replace any that
 * the property brings along.
 */
const row = {
  changeAction: 'changeBucketSubProperty',
  parentType: 'indexes',
} satisfies Partial<PropertyDescriptor>;

/**
 * For expressions that are typed in as text. It has no keyword, so each use has to add one.
 */
const expression = { ...row, fieldType: 'details', template: 'textarea', markdown: false } satisfies PropertyDescriptor;

/**
 * For lists of fields picked from the tree. The index keys add `types` for their direction, while
 * the keys of the hash partition have none.
 */
const keyList = {
  ...row,
  fieldType: 'bucketTagInput',
  template: 'collectiontree',
  addTagAction: 'selectBucketTagSubProperty',
  removeTagAction: 'removeBucketTagSubProperty',
  moveTagUpAction: 'moveBucketTagSubPropertyUp',
  moveTagDownAction: 'moveBucketTagSubPropertyDown',
  changeTagTypeAction: 'changeBucketTagSubPropertyType',
  editCustomValueAction: 'changeBucketTagSubPropertyCustomValue',
  isCompositeKey: false,
  templateOptions: { entityName: false },
} satisfies PropertyDescriptor;

const isSecondary = equals('indxType', 'Secondary');
/**
 * Leaves out `Metadata`, so an index of that type has neither `usingGSI` nor `withOptions`. The
 * WHERE clause has a narrower condition, without `Primary`.
 */
const hasStorageOptions = isOneOf('indxType', ['Primary', 'Secondary', 'Array']);

/**
 * The parents change with the depth: the block belongs to `indexes`, its direct inputs to
 * `withOptions`, and a node's name to `nodes`. The actions change too: the flag and the number use
 * `changeBucketBlockProperty`, a node's name the action for sub-properties. An input that is moved
 * to another depth needs both adapted.
 */
const withOptions: PropertyDescriptor = {
  ...row,
  fieldName: 'PROPERTIES_PANE___WITH_OPTIONS',
  fieldTooltip: 'Specifies additional options for index.',
  fieldKeyword: 'withOptions',
  fieldType: 'block',
  addAction: 'addBucketBlockItem',
  removeAction: 'removeBucketBlockItem',
  dependency: hasStorageOptions,
  structure: [
    {
      fieldName: 'PROPERTIES_PANE___NODES',
      fieldTooltip: 'An array of strings, each of which represents a node name.',
      fieldKeyword: 'nodes',
      fieldType: 'group',
      parentType: 'withOptions',
      addAction: 'addBucketGroupItem',
      removeAction: 'removeBucketGroupItem',
      moveAction: 'moveBucketGroupItem',
      structure: [
        {
          fieldName: 'PROPERTIES_PANE___NODE_NAME',
          fieldTooltip:
            'A node name passed to the nodes property must include the cluster administration port, by default 8091.',
          fieldKeyword: 'nodeName',
          fieldType: 'text',
          changeAction: 'changeBucketSubProperty',
          parentType: 'nodes',
          inputPlaceholder: '<node_name>:<port_number>',
        },
      ],
    },
    {
      fieldName: 'PROPERTIES_PANE___DEFER_BUILD',
      fieldTooltip: 'Deferring building of the index with multiple indexes can optimize the expensive scan operation.',
      fieldKeyword: 'defer_build',
      fieldType: 'checkbox',
      changeAction: 'changeBucketBlockProperty',
      parentType: 'withOptions',
      defaultValue: true,
    },
    {
      fieldName: 'PROPERTIES_PANE___NUMBER_OF_REPLICAS',
      fieldTooltip: 'Should be less than the number of index nodes in the cluster',
      fieldKeyword: 'num_replica',
      fieldType: 'numeric',
      valueType: 'number',
      changeAction: 'changeBucketBlockProperty',
      parentType: 'withOptions',
      allowNegative: false,
    },
  ],
};

/**
 * The base of two descriptors with the same keyword, so the name is stored in one place whatever
 * the type is. They differ in their pattern and in their condition.
 */
const indexName = {
  ...row,
  fieldName: 'PROPERTIES_PANE___NAME',
  fieldTooltip: 'The unique name that identifies the index. Optional for primary, required for secondary.',
  fieldKeyword: 'indxName',
  fieldType: 'text',
} satisfies PropertyDescriptor;

/**
 * Used as it is and negated, so that exactly one of the two name inputs applies. For a primary
 * index, an empty name and `#primary` are valid; for the others both fail, while `idx_1` passes
 * either pattern.
 */
const isPrimary = equals('indxType', 'Primary');

/**
 * `indxType` decides what follows it. `Secondary` brings keys, a function expression and
 * partitioning; `Array` and `Metadata` bring one expression each; `Primary` has nothing but the
 * storage options. The inputs for a partition test the type again, besides `partitionByHash`:
 * nothing in these descriptors clears that choice when the type changes, so `Keys` alone wouldn't
 * prove that the index is still secondary. The first option of `partitionByHash` is empty, which
 * matches neither condition and so means no partition input.
 */
const indexProperties: readonly PropertyDescriptor[] = [
  { ...indexName, validation: { regex: '^[A-Za-z][A-Za-z0-9#_]*$' }, dependency: noneOf(isPrimary) },
  // A server gives a primary index without a name the name "#primary".
  { ...indexName, validation: { regex: '^(#primary|[A-Za-z][A-Za-z0-9#_]*)?$' }, dependency: isPrimary },
  { ...commonProperties.isActivated, ...row },
  { ...commonProperties.description, ...row, fieldKeyword: 'indxDescription' },
  {
    ...row,
    fieldName: 'PROPERTIES_PANE___TYPE',
    fieldKeyword: 'indxType',
    fieldType: 'select',
    options: ['Primary', 'Secondary', 'Array', 'Metadata'],
  },
  {
    ...keyList,
    fieldName: 'PROPERTIES_PANE___KEYS',
    fieldKeyword: 'indxKey',
    types: ['ascending', 'descending'],
    dependency: isSecondary,
  },
  { ...expression, fieldName: 'Function expression', fieldKeyword: 'functionExpr', dependency: isSecondary },
  {
    ...expression,
    fieldName: 'PROPERTIES_PANE___ARRAY_EXPRESSION',
    fieldTooltip:
      'Lets you map and filter the elements or attributes of a collection, object, or objects. It evaluates to an ' +
      'array of the operand expression that satisfies the WHEN clause, if specified.',
    fieldKeyword: 'arrayExpr',
    dependency: equals('indxType', 'Array'),
  },
  {
    ...expression,
    fieldName: 'PROPERTIES_PANE___METADATA_EXPRESSION',
    fieldTooltip:
      'Enables you to return the metadata for a keyspace or document. To index a selected metadata field, you must ' +
      'use a nested expression containing the META() function and the required property, for example META().id.',
    fieldKeyword: 'metadataExpr',
    dependency: equals('indxType', 'Metadata'),
  },
  {
    ...row,
    fieldName: 'PROPERTIES_PANE___PARTITION_BY_HASH',
    fieldKeyword: 'partitionByHash',
    fieldType: 'select',
    options: ['', 'Keys', 'Expression'],
    dependency: isSecondary,
  },
  {
    ...keyList,
    fieldName: 'PROPERTIES_PANE___PARTITION_BY_HASH_KEYS',
    fieldKeyword: 'partitionByHashKeys',
    dependency: allOf(isSecondary, equals('partitionByHash', 'Keys')),
  },
  {
    ...expression,
    fieldName: 'PROPERTIES_PANE___PARTITION_BY_HASH_CLAUSE',
    fieldTooltip: 'A field or an expression over a field representing a partition key. ',
    fieldKeyword: 'partitionByHashExpr',
    dependency: allOf(isSecondary, equals('partitionByHash', 'Expression')),
  },
  {
    ...expression,
    fieldName: 'PROPERTIES_PANE___WHERE_CLAUSE',
    fieldTooltip: 'Specifies predicates to qualify the subset of documents to include in the index.',
    fieldKeyword: 'whereClause',
    dependency: isOneOf('indxType', ['Secondary', 'Array']),
  },
  {
    ...row,
    fieldName: 'PROPERTIES_PANE___USING_GSI',
    fieldTooltip:
      'In Couchbase Server 6.5 and later, the index type  must be Global Secondary Index (GSI). The USING GSI ' +
      'keywords are optional and may be omitted.',
    fieldKeyword: 'usingGSI',
    fieldType: 'checkbox',
    dependency: hasStorageOptions,
  },
  withOptions,
  { ...commonProperties.comments, ...row, fieldKeyword: 'indxComments', addTimestampButton: false },
];

/**
 * The keyword `indexes` is the one that `row` names as the parent, so the two can only be renamed
 * together. The group's own actions add, remove and move whole indexes.
 */
export const couchbaseIndexesTab: ConfigTab = {
  tabName: 'PROPERTIES_PANE___TAB_INDEXES',
  structure: [
    {
      fieldName: 'PROPERTIES_PANE___TAB_INDEXES',
      fieldTooltip: 'Press the + sign to add an index.',
      fieldKeyword: 'indexes',
      fieldType: 'group',
      addAction: 'addBucketGroupItem',
      removeAction: 'removeBucketGroupItem',
      moveAction: 'moveBucketGroupItem',
      structure: indexProperties,
    },
  ],
};
