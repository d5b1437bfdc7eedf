/*
 * Builds the form for a new bucket from the descriptors of the container level, so that both offer
 * the same settings. The bucket type and the document key come first, the other settings follow in
 * their usual order.
 */
import { omit } from '../../../model/objects.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import type { ModalForm } from '../../target.ts';
import { getContainerKeysProperties } from '../containerLevelKeys.ts';
import { containerProperties } from '../shared/containerProperties.ts';
import { couchbaseContainerDetails } from './containerDetails.ts';
import { couchbaseContainerLevel } from './couchbaseLevels.ts';

/**
 * Compared by identity: a copy of a shared descriptor would not be filtered out.
 */
const common: ReadonlySet<unknown> = new Set(Object.values(containerProperties));
/**
 * Relies on `bucketType` being the first descriptor that isn't shared.
 */
const [bucketType, ...settings] = couchbaseContainerDetails.filter((descriptor) => !common.has(descriptor));
/**
 * Takes the first declared key only and drops its heading, which leaves the name at index 0 and
 * the type at index 1.
 */
const [, ...key] = getContainerKeysProperties(couchbaseContainerLevel[0]?.containerLevelKeys?.slice(0, 1) ?? []);

const fitToForm = (descriptor: PropertyDescriptor): PropertyDescriptor => {
  if (descriptor.fieldKeyword === 'ramQuota') return { ...descriptor, fieldName: 'MODAL_WINDOW___RAM_QUOTA' };
  return descriptor.fieldKeyword === 'cacheMetadata' ? omit(descriptor, ['dependency']) : descriptor;
};

/** Asks for the properties of a new bucket, many of which can't be changed once it exists in a cluster. */
export const couchbaseBucketForm: ModalForm = {
  modalName: 'Bucket',
  structure: [
    { ...containerProperties.name, fieldName: 'PROPERTIES_PANE___BUCKET_NAME', requiredProperty: true },
    ...(bucketType ? [bucketType] : []),
    { fieldName: 'MODAL_WINDOW___REQUIRED_PROPERTIES', fieldType: 'empty' },
    ...key.map((descriptor, index) => ({
      ...descriptor,
      fieldName: index === 0 ? 'MODAL_WINDOW___KEY_NAME' : 'MODAL_WINDOW___KEY_TYPE',
      requiredProperty: true,
    })),
    ...settings.map(fitToForm),
  ],
};
