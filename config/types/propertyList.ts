import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { sharedField } from '../levels/fields/sharedField.ts';

export type SharedFieldKey = keyof typeof sharedField;

/**
 * A type's properties in the order of the properties pane: names of shared ones, and descriptors that only one target
 * has.
 */
export const propertyList = (
  ...entries: readonly (SharedFieldKey | PropertyDescriptor)[]
): readonly PropertyDescriptor[] => entries.map((entry) => (typeof entry === 'string' ? sharedField[entry] : entry));

// Groups of properties that most types have, in this order.
export const naming = ['name', 'code', 'displayName', 'isActivated', 'sampleName', 'schemaId'] as const;
export const definitionPath = ['refPath', 'externalRefPath'] as const;
export const meaning = ['description', 'referenceDescription', 'dependencies'] as const;
export const relationship = [
  'foreignCollection',
  'foreignField',
  'relationshipType',
  'relationshipName',
  'cardinality',
] as const;
export const notes = ['comments', 'assetUrl'] as const;

// Limits for the values of a type.
export const stringLimits = ['minLength', 'maxLength', 'pattern', 'format', 'enum'] as const;
export const numberLimits = [
  'minimum',
  'exclusiveMinimum',
  'maximum',
  'exclusiveMaximum',
  'multipleOf',
  'divisibleBy',
] as const;
export const arrayLimits = ['minItems', 'maxItems', 'uniqueItems', 'additionalItems'] as const;
export const documentLimits = ['minProperties', 'maxProperties', 'additionalProperties'] as const;
