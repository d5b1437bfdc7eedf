import type { Field } from '../../model/field.ts';
import { isStructureType } from './fieldTypes.ts';

/**
 * Two lists of fields as one. Fields of the same name are the same field: the first list's values win. Structures are
 * merged into those of the same name, and never added.
 */
export const mergeFieldsByName = (
  first: readonly Field[],
  second: readonly Field[],
  keepsDuplicates = false,
): readonly Field[] => {
  if (first.length === 0) return second;

  let merged = first;
  for (const field of second) {
    if (isStructureType(field)) {
      merged = merged.map((own) => (isSameField(own, field) ? mergeStructures(own, field, keepsDuplicates) : own));
    } else if (keepsDuplicates || !merged.some((own) => isSameField(own, field))) {
      merged = [...merged, field];
    }
  }
  return merged;
};

const mergeStructures = (own: Field, other: Field, keepsDuplicates: boolean): Field => ({
  ...other,
  ...own,
  properties: mergeFieldsByName(own.properties ?? [], other.properties ?? [], keepsDuplicates),
});

const isSameField = (first: Field, second: Field): boolean =>
  (Boolean(first.code) && first.code === second.code) || (Boolean(first.name) && first.name === second.name);
