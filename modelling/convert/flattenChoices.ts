import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { omit, pick } from '../../model/objects.ts';
import { isSubschema } from '../fieldTypes/fieldTypes.ts';
import { isReference } from '../navigation.ts';

export interface Flattening {
  /** What a reference shows, for alternatives that are definitions. */
  readonly resolve: (item: TreeItem) => TreeItem;
  /** Choices that stay, where only conditions have no place. */
  readonly isKept?: (field: Field) => boolean;
  /** Alternatives may be definitions that contain each other. Those that have been entered are added. */
  readonly passed?: Set<Id>;
}

/**
 * Fields with all that their choices and conditions say of the same object beside them, for targets that have none. A
 * row or a document has only one of several alternatives, so their fields are optional. Of two with one name, the first
 * stays, and those that stand beside the choices come before any of these.
 */
export const flattenChoices = (fields: readonly Field[], flattening: Flattening): readonly Field[] => {
  const { isKept = () => false, passed = new Set<Id>() } = flattening;
  if (fields.every((field) => !isOfChoice(field) || isKept(field))) return fields;

  const flat = fields.map((field) =>
    isOfChoice(field) && !isKept(field) ? listInside(field, { ...flattening, passed }) : [field],
  );
  const names = new Set(flat.flatMap((own, index) => (own[0] === fields[index] ? (own[0]?.name ?? []) : [])));
  return flat.flatMap((own, index) =>
    own[0] === fields[index] ? own : own.filter(({ name }) => !name || (!names.has(name) && names.add(name))),
  );
};

type Walk = Flattening & Required<Pick<Flattening, 'passed'>>;

const listInside = (field: Field, walk: Walk): readonly Field[] => {
  if (field.choice === 'not' || field.conditional === 'if') return [];

  const id = (isReference(field) && field.ref) || field.id;
  if (walk.passed.has(id)) return [];
  walk.passed.add(id);
  const parts = (walk.resolve(field).properties ?? []).map((each): readonly Field[] => {
    const isValue = field.choice && !each.properties && !isReference(each);
    // The alternatives of an item or of a field with a name are its values.
    if (isValue || field.arrayItem)
      return field.name || field.arrayItem
        ? [{ ...omit(each, ['subschema']), ...pick(field, ['name', 'code', 'arrayItem']) }]
        : [];
    return field.choice || isOfChoice(each) ? listInside(each, walk) : [each];
  });
  const isOptional = field.type === 'conditional' || (field.type === 'choice' && field.choice !== 'allOf');
  if (!isOptional) return parts.flat();

  const isNull = ({ type }: Field): boolean => type === 'null';
  const isInAll = ({ name }: Field): boolean =>
    field.choice !== undefined &&
    parts.every((part) => part.some((each) => each.name === name && each.required && !isNull(each)));
  // "Null or a text" is a text.
  return parts
    .flat()
    .toSorted((one, other) => Number(isNull(one)) - Number(isNull(other)))
    .map((each) => (isInAll(each) ? each : { ...each, required: false }));
};

/** A choice, a condition, or a part of one. It may also stand for a named value, or for an item of a list. */
const isOfChoice = (field: Field): boolean =>
  isSubschema(field) || field.conditional !== undefined || field.type === 'choice' || field.type === 'conditional';
