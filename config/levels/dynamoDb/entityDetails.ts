/*
 * Builds the list of inputs for the details of a DynamoDB table. Small functions make the
 * descriptors that recur, such as those for the read and the write side, and callers spread the
 * results and add what differs. Conditions refer to other inputs by their keyword, so a keyword or
 * an option can't be renamed without the conditions that compare it. Everything is built once,
 * when the module loads, so the constants must stand above the lists that use them. The replicas
 * reuse the capacity inputs of the table, but send their changes to another action.
 */
import { allOf, equals, noneOf } from '../../descriptors/conditions.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { entityProperties } from '../shared/entityProperties.ts';

/**
 * Has the name of the descriptor's key so that it can be put in by shorthand. The two keys of the
 * table pass their own actions instead, and the replicas overwrite it for each property of their
 * structure.
 */
const changeAction = 'changeCollectionProperty';
/** New tables have capacity units, but no mode yet. */
const isProvisioned = noneOf(equals('capacityMode', 'On-demand'));

/**
 * Returns a text input that is marked as a number, without any condition. The callers add the
 * dependency, and for the capacity units also the validation.
 */
const wholeNumber = (fieldKeyword: string, fieldName: string): PropertyDescriptor => ({
  fieldName,
  fieldKeyword,
  fieldType: 'text',
  number: true,
  changeAction,
});

/** The capacity for reading or writing, which a table is paid for, with its auto scaling. */
const capacity = (side: 'read' | 'write', name: 'Read' | 'Write'): readonly PropertyDescriptor[] => {
  // The key is put together from the side: 'read' gives readAutoscaleEnabled, which must stay the
  // keyword of the checkbox below. Both parts are needed, because a table that is switched to
  // On-demand may still have the checkbox set, and its limits must not be offered then.
  const isScaled = allOf(isProvisioned, equals(`${side}AutoscaleEnabled`, true));
  // The capacity units must stay first, because the replicas drop them with slice(1). For 'read'
  // the list is readCapacity, readAutoscaleEnabled, readMinCapacity, readMaxCapacity and
  // readTargetUtilization, and a replica gets the last four.
  return [
    { ...wholeNumber(`${side}Capacity`, `${name} capacity units`), shouldValidate: true, dependency: isProvisioned },
    {
      fieldName: `${name} auto scaling`,
      fieldKeyword: `${side}AutoscaleEnabled`,
      fieldType: 'checkbox',
      changeAction,
      dependency: isProvisioned,
    },
    { ...wholeNumber(`${side}MinCapacity`, `Minimum ${side} capacity`), dependency: isScaled },
    { ...wholeNumber(`${side}MaxCapacity`, `Maximum ${side} capacity`), dependency: isScaled },
    { ...wholeNumber(`${side}TargetUtilization`, `Target ${side} utilization (%)`), dependency: isScaled },
  ];
};

/** A key of the table: a field at the top level that can be compared. */
const keyOfTable = (fieldKeyword: 'partitionKey' | 'sortKey', action: string): PropertyDescriptor => ({
  fieldName: fieldKeyword === 'partitionKey' ? 'PROPERTIES_PANE___PARTITION_KEY' : 'PROPERTIES_PANE___SORT_KEY',
  fieldKeyword,
  fieldType: 'detailshashed',
  template: 'topLevelProperties',
  changeAction: action,
  disabledItemStrategy: [
    { type: 'nested' },
    { type: 'allowTypes', parameters: ['string', 'numeric', 'binary'] },
    // A table needs a partition key, but no sort key, so the sort key may become the partition key.
    ...(fieldKeyword === 'sortKey' ? [{ type: 'chosenAs', parameters: ['partitionKey'] }] : []),
  ],
});

/** The attribute that tells when an item expires, in seconds since 1970. */
const timeToLive: PropertyDescriptor = {
  fieldName: 'PROPERTIES_PANE___TIME_TO_LIVE',
  fieldTooltip: 'TOOLTIPS___TIME_TO_LIVE',
  fieldKeyword: 'timeToLive',
  fieldType: 'tagInput',
  template: 'collectiontree',
  changeAction,
  templateOptions: { maxFields: 1 },
  disabledItemStrategy: [{ type: 'inOtherFields' }, { type: 'allowTypes', parameters: ['numeric'] }],
};

/**
 * Used for the table and again inside each replica. The option 'On-demand' is compared as text in
 * isProvisioned, so a new spelling here without one there would keep the capacity inputs in place
 * for such tables.
 */
const capacityMode: PropertyDescriptor = {
  fieldName: 'Read/write capacity mode',
  fieldKeyword: 'capacityMode',
  fieldType: 'select',
  changeAction,
  options: ['Provisioned', 'On-demand'],
};

/** Copies of the table in other regions. They have limits, but no capacity units of their own. */
const replicas: PropertyDescriptor = {
  fieldName: 'Replicas',
  fieldKeyword: 'replicas',
  fieldType: 'group',
  removeAction: 'removeCollectionGroupItem',
  moveAction: 'moveCollectionGroupItem',
  structure: [
    { fieldName: 'Region', fieldKeyword: 'replicaRegion', fieldType: 'text' } as const,
    capacityMode,
    ...capacity('read', 'Read').slice(1),
    ...capacity('write', 'Write').slice(1),
  ].map((property) => ({ ...property, changeAction: 'changeCollectionGroupProperty', parentType: 'replicas' })),
};

/**
 * Some inputs depend on an earlier one in this list: the stream view type on the stream checkbox,
 * and the encryption key on the exact text of the second encryption option. The view type is also
 * marked to be preserved when dependent values are cleaned up, unlike the encryption key.
 */
export const dynamoDbEntityDetails: readonly PropertyDescriptor[] = [
  entityProperties.name,
  entityProperties.code,
  entityProperties.isActivated,
  entityProperties.schemaId,
  entityProperties.description,
  entityProperties.bucketId,
  keyOfTable('partitionKey', 'changePartitionKey'),
  keyOfTable('sortKey', 'changeSortKey'),
  timeToLive,
  {
    fieldName: 'PROPERTIES_PANE___COLLECTION_TABLE_CLASS',
    fieldKeyword: 'tableClass',
    fieldType: 'select',
    changeAction,
    options: ['', 'STANDARD', 'STANDARD_INFREQUENT_ACCESS'],
  },
  capacityMode,
  ...capacity('read', 'Read'),
  ...capacity('write', 'Write'),
  { fieldName: 'Stream enabled', fieldKeyword: 'streamEnabled', fieldType: 'checkbox', changeAction },
  {
    fieldName: 'Stream view type',
    fieldKeyword: 'streamViewType',
    fieldType: 'select',
    changeAction,
    options: ['Keys only', 'New image', 'Old image', 'New and old images'],
    preserveOnCleanDependencies: true,
    dependency: equals('streamEnabled', true),
  },
  {
    fieldName: 'Encryption type',
    fieldKeyword: 'encryptionType',
    fieldType: 'select',
    changeAction,
    options: ['Default', 'KMS - AWS managed CMK'],
  },
  {
    fieldName: 'Encryption key',
    fieldKeyword: 'encryptionKeyId',
    fieldType: 'text',
    changeAction,
    dependency: equals('encryptionType', 'KMS - AWS managed CMK'),
  },
  replicas,
  entityProperties.additionalProperties,
  entityProperties.fakerFunction,
  entityProperties.comments,
  entityProperties.assetUrl,
  entityProperties.collibraMetadata,
];
