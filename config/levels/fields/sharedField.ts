import { constraintFields } from './constraintFields.ts';
import { documentationFields } from './documentationFields.ts';
import { keyFields } from './keyFields.ts';
import { namingFields, referenceFields } from './namingFields.ts';
import { schemaFields } from './schemaFields.ts';
import { typeFields } from './typeFields.ts';

/**
 * Every property that fields of the built-in targets share. Lists by field type take entries from here by name, in the
 * order of their pane. Several entries may edit one property: a list takes those that fit its type.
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
