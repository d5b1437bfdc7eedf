import type { Field } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { omit, pick } from '../../model/objects.ts';

/**
 * A view's fields after its definition has changed. Fields that had the same name before keep their ids, which keys
 * name, and what was entered for them by hand.
 */
export const mergeViewFields = (before: readonly Field[] = [], fields: readonly Field[]): readonly Field[] => {
  // Fields that are still there are found by their ids: alternatives of a choice have no names, and two fields may
  // share one.
  const known = new Map(
    before.flatMap((field, place) => (indexById(fields).has(field.id) ? [] : [[getKey(field, place), field] as const])),
  );

  return fields.map((field, place) => {
    if (indexById(before).has(field.id)) return field;

    const old = known.get(getKey(field, place));
    known.delete(getKey(field, place));
    return old ? keepViewField(old, field) : field;
  });
};

/** A field that stays, though the definition of its view has changed. */
export const keepViewField = (old: Field, field: Field): Field => {
  const below = field.properties && { properties: mergeViewFields(old.properties, field.properties) };
  return isSameContent(old, field)
    ? { ...omit(old, lookupKeys), ...pick(field, lookupKeys), ...below }
    : { ...field, ...pick(old, notes), ...below };
};

const getKey = ({ code, name, arrayItem }: Field, place: number): string | number =>
  arrayItem ? place : code || (name ?? '');

/** The type of a computed field may have been corrected by hand. */
const isSameContent = (old: Field, field: Field): boolean =>
  old.refIdPath?.join() === field.refIdPath?.join() &&
  old.pipeline === field.pipeline &&
  (field.pipeline !== undefined || field._fallbackType === true || old.type === field.type);

/** Where the field of a lookup belongs in the pipeline. The paths are those of the two fields that its stage names. */
export const lookupKeys = ['isLookupRef', 'stage', 'localFieldPath', 'foreignFieldPath'];

const notes = ['id', 'name', 'code', 'isActivated', 'description', 'refDescription', 'comments'];
