/*
 * Describes the inputs for a bucket, from its name to the flush setting. The list is flat: a
 * heading is a descriptor beside the inputs under it and doesn't contain them, so a heading and
 * its inputs each carry their own condition. Conditions refer to other inputs by keyword and
 * compare the stored value, so `bucketType` and `accessControl` have to keep the option values
 * that are tested here. The container level shows the whole list, and the form for a new bucket
 * reuses a part of it.
 */
import { equals } from '../../descriptors/conditions.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { containerProperties } from '../shared/containerProperties.ts';

/** Nested under a heading. */
const labelOffset = 50;

/** Buckets of the other kind keep their data in memory only. */
const isStored = equals('bucketType', 'Couchbase');

/**
 * Sets no condition. A heading whose inputs all depend on the bucket type has to get the same
 * `dependency` where it is used, or it would be left standing above nothing for a Memcached
 * bucket.
 */
const heading = (fieldKeyword: string, fieldName: string): PropertyDescriptor => ({
  fieldName,
  fieldKeyword,
  fieldType: 'empty',
  changeAction: '',
});

/**
 * The form for a new bucket depends on this list in two ways. It recognises the shared descriptors
 * by identity, so they have to be listed as they are: a spread copy of `containerProperties.name`
 * would pass its filter and be taken for the bucket type. It also expects `bucketType` before all
 * other descriptors that aren't shared. With the type `Memcached`, the conditions leave the RAM
 * quota, the access control and the flush setting, besides the shared properties and the type
 * itself.
 */
export const couchbaseContainerDetails: readonly PropertyDescriptor[] = [
  containerProperties.name,
  containerProperties.code,
  containerProperties.isActivated,
  containerProperties.description,
  containerProperties.comments,
  {
    fieldName: 'PROPERTIES_PANE___BUCKET_TYPE',
    fieldTooltip: 'bucket type',
    fieldKeyword: 'bucketType',
    fieldType: 'select',
    changeAction: 'changeBucketType',
    options: ['Couchbase', 'Memcached'],
  },

  heading('type', 'PROPERTIES_PANE___BUCKET_MEMORY_SIZE'),
  {
    fieldName: 'PROPERTIES_PANE___BUCKET_RAM_QUOTA',
    fieldTooltip: 'Per node RAM quota',
    fieldKeyword: 'ramQuota',
    fieldType: 'text',
    number: true,
    changeAction: 'changeBucketRamQuota',
    shouldValidate: true,
    labelOffset,
  },
  {
    fieldName: 'PROPERTIES_PANE___BUCKET_CASH_METADATA',
    fieldTooltip: 'cache metadata',
    fieldKeyword: 'cacheMetadata',
    fieldType: 'select',
    changeAction: 'changeBucketCashMetadata',
    options: ['Value ejection', 'Full ejection'],
    labelOffset,
    dependency: isStored,
  },

  {
    fieldName: 'PROPERTIES_PANE___BUCKET_ACCESS_CONTROL',
    fieldKeyword: 'accessControl',
    fieldType: 'select',
    changeAction: 'changeBucketAccessControl',
    // The second spelling is wrong, but stored models have it.
    options: [{ name: 'Standard port', value: 'Standart port' }, 'Dedicated port'],
  },
  {
    fieldName: 'PROPERTIES_PANE___BUCKET_PROTOCOL_PORT',
    fieldKeyword: 'protocolPort',
    fieldType: 'text',
    changeAction: 'changeBucketProtocolPort',
    labelOffset,
    dependency: equals('accessControl', 'Dedicated port'),
  },
  {
    fieldName: 'PROPERTIES_PANE___BUCKET_CONFLICT_RESOLUTION',
    fieldKeyword: 'conflictResolution',
    fieldType: 'select',
    changeAction: 'changeBucketConflictResolution',
    options: ['Sequence number', 'Timestamp'],
    dependency: isStored,
  },

  { ...heading('replicas', 'PROPERTIES_PANE___BUCKET_REPLICAS'), dependency: isStored },
  {
    fieldName: 'PROPERTIES_PANE___BUCKET_REPLICAS_ENABLE',
    propertyNameFull: 'Replicas: Enable',
    fieldKeyword: 'replicasEnable',
    fieldType: 'checkbox',
    changeAction: 'setBucketReplicasEnable',
    dependency: isStored,
  },
  {
    fieldName: 'PROPERTIES_PANE___BUCKET_REPLICAS_NUMBER',
    propertyNameFull: 'Replicas: Number',
    fieldKeyword: 'replicasNumber',
    fieldType: 'text',
    number: true,
    changeAction: 'changeBucketReplicasNumber',
    dependency: isStored,
  },
  {
    fieldName: 'PROPERTIES_PANE___BUCKET_REPLICAS_VIEW_INDEX',
    fieldKeyword: 'replicasViewIndex',
    fieldType: 'checkbox',
    changeAction: 'setBucketReplicasViewIndex',
    dependency: isStored,
  },

  { ...heading('diskOptimisation', 'PROPERTIES_PANE___BUCKET_DISK_OPTIMISATION'), dependency: isStored },
  {
    fieldName: 'PROPERTIES_PANE___BUCKET_IO_PRIORITY',
    fieldTooltip: 'bucket I/O priority',
    fieldKeyword: 'bucketIOPriority',
    fieldType: 'select',
    changeAction: 'changeBucketIOPriority',
    options: ['Low (Default)', 'High'],
    labelOffset,
    dependency: isStored,
  },

  { ...heading('autoCompaction', 'PROPERTIES_PANE___BUCKET_AUTO_COMPACTION'), dependency: isStored },
  {
    fieldName: 'PROPERTIES_PANE___BUCKET_OVERRIDE_DEFAULT',
    fieldKeyword: 'overrideDefault',
    fieldType: 'checkbox',
    changeAction: 'setBucketOverrideDefault',
    dependency: isStored,
  },

  heading('flush', 'PROPERTIES_PANE___BUCKET_FLUSH'),
  {
    fieldName: 'PROPERTIES_PANE___BUCKET_FLUSH_ENABLE',
    propertyNameFull: 'FLUSH: Enable',
    fieldKeyword: 'flushEnable',
    fieldType: 'checkbox',
    changeAction: 'setBucketFlushEnable',
  },
  containerProperties.assetUrl,
];
