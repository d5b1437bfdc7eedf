import type { Field, TreeItem } from '../../model/field.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import { omit } from '../../model/objects.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { findFieldById } from '../fieldIndex.ts';
import { isReference } from '../navigation.ts';

/** Marks the plain fields in place of references to files that couldn't be read. Copies keep the mark. */
export const markUnreadFields = <Item extends TreeItem>(item: Item): Item =>
  mapFieldsBelow(item, (field) =>
    !isReference(field) && /^[^#]/.test(field.$ref ?? '') ? { ...field, isUnread: true } : field,
  );

/**
 * Restores the former content of such fields in a definition that was read again, and removes the marks. Fields have
 * the same ids in both.
 */
export const restoreUnreadFields = (
  before: Field,
  fresh: Field,
): { readonly field: Field; readonly hasGaps: boolean } => {
  let hasGaps = false;
  const restore = (field: Field): Field => {
    if (!field.isUnread) return field;
    hasGaps = true;
    const old = field.id === before.id ? before.type && before : findFieldById(before, field.id);
    return old || omit(field, ['isUnread']);
  };
  const [field = fresh] = mapProperties([fresh], restore);

  return { field, hasGaps };
};
