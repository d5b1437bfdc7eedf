import { getProperty } from '../../model/objects.ts';
import type { Field } from '../../model/field.ts';
import { isChoice, isMultipleStructureField, isSubschema } from '../fieldTypes/fieldTypes.ts';
import { getObjectName, type NameKind } from './objectName.ts';

/** The label of a field in the tree: its name, or its role where it needs none. */
export const getFieldName = ({
  field,
  place,
  displayName,
}: {
  readonly field: Field;
  /** The place among its siblings, by which items of arrays are identified. */
  readonly place: number;
  readonly displayName: NameKind;
}): string => {
  const named = getProperty(field, field.quorvelanMeta?.displayNameFromField ?? '');
  if (typeof named === 'string' && named) return field.displayName || named;

  const name = getObjectName(field, displayName);
  if (isMultipleStructureField(field)) return name;
  if (isChoice(field)) return field.choice ?? name;
  if (field.conditional) return field.conditional;

  return field.arrayItem || isSubschema(field) ? `[${place}] ${field.displayName || name}`.trim() : name;
};
