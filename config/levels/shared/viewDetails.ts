import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { viewProperties } from './viewProperties.ts';

/** What views have where the target gives them nothing of its own. */
export const viewDetails: readonly PropertyDescriptor[] = [
  viewProperties.name,
  viewProperties.code,
  viewProperties.isActivated,
  viewProperties.schemaId,
  viewProperties.description,
  viewProperties.bucketId,
  viewProperties.additionalProperties,
  viewProperties.comments,
  viewProperties.assetUrl,
];
