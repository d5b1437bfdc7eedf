import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { omit, pick } from '../../model/objects.ts';
import { isChoice } from '../fieldTypes/fieldTypes.ts';
import { getField, getSubschema } from '../items/newFields.ts';

// Plugins say "or null" by a flag on a field or by an alternative of a choice, and some have changed from one to the
// other.

/** Replaces the flag by an alternative, for each name that has none yet. */
export const removeNullAllowedInChoices = (choice: Field, target: TargetConfigs): Field => {
  if (!isChoice(choice)) return choice;

  const fields = listAlternatives(choice);
  const withNull = new Set(
    fields.filter((field) => [field, ...(field.multipleTypes ?? [])].some(isNull)).map(({ name }) => name),
  );
  const nullable = new Map(
    fields.filter((field) => field.nullAllowed && !withNull.has(field.name)).map((field) => [field.name, field]),
  );
  const cleaned = removeNullAllowedFromChoice(choice);
  if (nullable.size === 0) return cleaned;

  const added = [...nullable.values()].map((field) => ({
    ...getSubschema({ target }),
    properties: [getField({ target, type: 'null', data: pick(field, ['name', 'code']) })],
  }));
  // The default has to be of the first type.
  return { ...cleaned, properties: [...added, ...(cleaned.properties ?? [])] };
};

/** Replaces the flag by a default of null. */
export const removeNullAllowedFromChoice = (choice: Field): Field => {
  const fields = [choice, ...listAlternatives(choice)];
  if (!fields.some((field) => 'nullAllowed' in field)) return choice;

  const properties = choice.properties?.map((option) => ({
    ...option,
    properties: option.properties?.map(addDefaultNull) ?? [],
  }));
  return { ...addDefaultNull(choice), ...(properties && { properties }) };
};

const addDefaultNull = (field: Field): Field => ({
  ...omit(field, ['nullAllowed']),
  ...(field.nullAllowed === true && { default: null }),
});

/** Replaces the alternative by the flag. A choice that has one field left becomes that field. */
export const removeNullFromOneOfChoice = (choice: Field): Field => {
  if (choice.choice !== 'oneOf' || !listAlternatives(choice).some(isNull)) return choice;

  const [first, ...others] = (choice.properties ?? [])
    .map((option) => ({ ...option, properties: option.properties?.filter((field) => !isNull(field)) ?? [] }))
    .filter(({ properties }) => properties.length > 0);
  const [field, ...siblings] = first?.properties ?? [];
  if (!first || !field) return choice;

  const nullable = { ...field, nullAllowed: true };
  return others.length + siblings.length === 0
    ? nullable
    : { ...choice, properties: [{ ...first, properties: [nullable, ...siblings] }, ...others] };
};

const listAlternatives = ({ properties = [] }: Field): readonly Field[] =>
  properties.flatMap((option) => option.properties ?? []);

const isNull = ({ type }: Field): boolean => type === 'null';
