import { constraintFields } from './constraintFields.ts';
import { documentationFields } from './documentationFields.ts';
import { keyFields } from './keyFields.ts';
import { namingFields, referenceFields } from './namingFields.ts';
import { schemaFields } from './schemaFields.ts';
import { typeFields } from './typeFields.ts';

/**
 * The properties that fields of all built-in targets share. The lists of each field type refer to entries by name, in
 * the order of the properties pane. Several entries may be for the same property: a list uses the one that suits its
 * type.
 */
export const sharedField = {
  ...namingFields,
  ...typeFields,
  ...documentationFields,
  ...constraintFields,
  ...schemaFields,
  ...keyFields,
  ...referenceFields,
};
