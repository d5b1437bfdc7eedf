/*
 * Describes the indexes tab of a table: one group whose items are the indexes, each of them global
 * or local. The LSI checkbox steers most of an item, as a local index has its partition key locked
 * and gets no inputs for capacity. Two more values open further inputs: includeSortKey the sort
 * key, and the projection type 'Include' the non key attributes. The inputs that pick fields share
 * a common base, which is spread and then narrowed.
 */
import { allOf, equals, isOff } from '../../descriptors/conditions.ts';
import type { ConfigTab } from '../../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { commonProperties } from '../shared/commonProperties.ts';

/** A local index shares the table's partition key and its capacity. */
const isLocal = equals('lsi', true);
/**
 * Reads the same checkbox as isLocal, so a change of the keyword must be made in both.
 */
const isGlobal = isOff('lsi');
/**
 * With 'Provisioned' and LSI set, this fails, so a mode left over from the time when the index was
 * global brings up no units. With LSI off, 'Provisioned' passes and 'On-demand' fails. The mode
 * has to be chosen explicitly here, while a table without a mode counts as provisioned.
 */
const hasCapacity = allOf(isGlobal, equals('capacityMode', 'Provisioned'));

/**
 * The base of the partition key, the sort key and the non key attributes. It sets no limit on
 * types, which is why the non key attributes take it directly and the two keys take the narrower
 * variant below.
 */
const indexKey = {
  fieldType: 'tagInput',
  template: 'collectiontree',
  changeAction: 'addCollectionGroupKeyProperty',
  removeAction: 'removeCollectionGroupKeyProperty',
  parentObject: 'indexes',
  // The database only knows fields at the top level of an item, which include those of a choice.
  disabledItemStrategy: [{ type: 'inOtherFields' }],
} satisfies PropertyDescriptor;

/**
 * A list given after the spread replaces the one from the base and is not merged with it. The
 * strategy 'inOtherFields' is therefore repeated; without it, the keys would lose that
 * restriction. Each key takes at most four fields.
 */
const keyOfScalarType = {
  ...indexKey,
  disabledItemStrategy: [
    { type: 'inOtherFields' },
    { type: 'allowTypes', parameters: ['string', 'numeric', 'binary', 'boolean'] },
  ],
  templateOptions: { maxFields: 4 },
} satisfies PropertyDescriptor;

/**
 * An index name has 3 to 255 letters, digits, underscores, dots or hyphens: "by_date" passes, "ix"
 * is too short and "by date" fails because of the space. The sort key looks at includeSortKey and
 * not at LSI, so for a local index, where that checkbox is locked, its stored value still decides.
 */
export const dynamoDbIndexesTab: ConfigTab = {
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
      structure: [
        {
          fieldName: 'PROPERTIES_PANE___NAME_INDEX',
          fieldTooltip: 'TOOLTIPS___INDEX',
          fieldKeyword: 'name',
          fieldType: 'text',
          changeAction: 'renameIndex',
          validation: { regex: '^[A-Za-z0-9_.-]{3,255}$' },
        },
        { ...commonProperties.isActivated, changeAction: 'changeCollectionGroupProperty', parentType: 'indexes' },
        { fieldName: 'LSI', fieldKeyword: 'lsi', fieldType: 'checkbox', changeAction: 'changeIndexType' },
        {
          ...keyOfScalarType,
          fieldName: 'Partition Key',
          fieldTooltip: 'partition key',
          fieldKeyword: 'partitionKey',
          disabledOnCondition: isLocal,
        },
        {
          fieldName: 'Add sort key',
          fieldKeyword: 'includeSortKey',
          fieldType: 'checkbox',
          changeAction: 'changeCollectionGroupProperty',
          parentObject: 'indexes',
          excludeInDocumentation: true,
          disabledOnCondition: isLocal,
        },
        {
          ...keyOfScalarType,
          fieldName: 'Sort Key',
          fieldTooltip: 'sort key',
          fieldKeyword: 'sortKey',
          dependency: equals('includeSortKey', true),
        },
        {
          fieldName: 'Read/write capacity mode',
          tooltip: '',
          fieldKeyword: 'capacityMode',
          fieldType: 'select',
          changeAction: 'changeIndexProperty',
          options: ['Provisioned', 'On-demand'],
          dependency: isGlobal,
        },
        {
          fieldName: 'Read capacity units',
          fieldKeyword: 'readCapacity',
          fieldType: 'text',
          number: true,
          changeAction: 'changeIndexReadCapacity',
          shouldValidate: true,
          dependency: hasCapacity,
        },
        {
          fieldName: 'Write capacity units',
          fieldKeyword: 'writeCapacity',
          fieldType: 'text',
          number: true,
          changeAction: 'changeIndexWriteCapacity',
          shouldValidate: true,
          dependency: hasCapacity,
        },
        {
          fieldName: 'Projection Type',
          fieldTooltip: 'projection type',
          fieldKeyword: 'projectionType',
          fieldType: 'select',
          changeAction: 'changeProjectionType',
          options: ['All', 'Keys only', 'Include'],
        },
        {
          ...indexKey,
          fieldName: 'Non key attributes',
          fieldTooltip: 'non key attributes',
          fieldKeyword: 'nonKeyAttributes',
          multiple: true,
          shouldValidate: true,
          dependency: equals('projectionType', 'Include'),
        },
      ],
    },
  ],
};
