import type { Field, TreeItem } from '../../model/field.ts';
import { getProperty, isBlank, listOrEmpty, omit, pick, recordOrEmpty } from '../../model/objects.ts';
import { parseMarkedJson } from '../../common/bson/longNumbers.ts';
import { isChoice } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { takesEveryValue } from '../jsonSchema/anyValue.ts';
import { groupChildren } from '../jsonSchema/children.ts';
import { findDefinition } from '../jsonSchema/findDefinition.ts';
import { countKeywords, numberKeywords } from '../jsonSchema/keywords.ts';
import { isNoneOfOthers } from '../jsonSchema/noneOfOthers.ts';
import { readSchemaText } from '../jsonSchema/readSchema.ts';
import { getKindOfValue } from '../../modelling/fieldTypes/jsonTypes.ts';
import { deleteWrongValues } from '../jsonSchema/validValues.ts';
import { avoid, pickAlternative } from './alternatives.ts';
import { getOnlyValues, mergeFields } from './mergeFields.ts';
import { type Condition, type EffectiveField, isExhausted, type Sampling } from './sampling.ts';

/**
 * Merges everything that applies to a field. Conditions come last, since one in an alternative depends on the fields of
 * the whole.
 */
export const getEffectiveField = (item: TreeItem, entered: readonly TreeItem[], around: Sampling): EffectiveField => {
  let whole = resolve(item, entered, around);
  // Branches may add further conditions.
  for (let place = 0; !isExhausted(around); place += 1) {
    const condition = whole.conditions[place];
    if (!condition) break;
    const branches = pickBranches(condition, whole, around);
    whole = branches.map((branch) => resolve(branch, condition.entered, around)).reduce(join, whole);
  }

  return { ...whole, field: whole.avoided.reduce(avoid, whole.field) };
};

/** The item with its definition instead of a reference, and with one alternative of each of its choices. */
const resolve = (marked: TreeItem, entered: readonly TreeItem[], around: Sampling): EffectiveField => {
  around.spent.fields += 1;
  const item = deleteWrongValues(around, marked);
  if (isReference(item)) return enterDefinition(item, entered, around);
  // A definition may consist of a choice only.
  if (isChoice(item)) return resolve({ id: item.id, type: 'any', properties: [item as Field] }, entered, around);

  const { named, items, choices, conditionals } = groupChildren(around.target, item);
  const dependent = Object.entries(recordOrEmpty(parseMarkedJson(item.dependentSchemas)));
  const conditions = [
    ...conditionals.map((conditional) => ({ conditional, entered })),
    ...dependent.map(([name, schema]) => ({ name, schema, entered })),
  ];
  const field = item.properties ? { ...item, properties: [...named, ...items] } : item;
  const own: EffectiveField = { ...plain(field, entered), conditions };

  return choices.reduce((whole, choice) => choose(whole, choice, { entered, around }), own);
};

const plain = (field: TreeItem, entered: readonly TreeItem[]): EffectiveField => ({
  field,
  entered,
  isCut: false,
  avoided: [],
  conditions: [],
});

const choose = (
  whole: EffectiveField,
  { choice: kind, properties = [] }: Field,
  { entered, around }: { readonly entered: readonly TreeItem[]; readonly around: Sampling },
): EffectiveField => {
  const alternatives = properties.filter((each) => !isNoneOfOthers(each)).map((each) => resolve(each, entered, around));
  const avoiding = (some: EffectiveField, others: readonly EffectiveField[]): EffectiveField => ({
    ...some,
    avoided: [...some.avoided, ...others.map(({ field }) => field)].slice(0, mostAvoided),
  });
  if (kind === 'not') {
    // Schemas only have the first subschema of a "not".
    const isForbidden = properties.slice(0, 1).some((first) => takesEveryValue(around.target, first, whole.field));
    return { ...avoiding(whole, alternatives), isCut: whole.isCut || isForbidden };
  }
  if (alternatives.length === 0) return whole;
  if (kind === 'allOf') return append(whole, alternatives.reduce(join));

  const isExclusive = kind === 'oneOf';
  const chosen = pickAlternative({ owner: whole.field, alternatives, isExclusive }, around);
  const others = isExclusive ? alternatives.filter((each) => each !== chosen) : [];
  return avoiding(chosen ? append(whole, chosen) : whole, others);
};

const mostAvoided = 100;
const mostConditions = 500;

const join = (one: EffectiveField, other: EffectiveField): EffectiveField => ({
  field: mergeFields(one.field, other.field),
  entered: [...new Set([...one.entered, ...other.entered])],
  isCut: one.isCut || other.isCut,
  avoided: [...one.avoided, ...other.avoided].slice(0, mostAvoided),
  conditions: [...one.conditions, ...other.conditions].slice(0, mostConditions),
});

/** Adds an alternative. The items of an array's alternative come behind the array's own. */
const append = (whole: EffectiveField, alternative: EffectiveField): EffectiveField => {
  const { items = [], named = [] } = Object.groupBy(whole.field.properties ?? [], ({ arrayItem }) =>
    arrayItem ? 'items' : 'named',
  );
  const joined = join({ ...whole, field: { ...whole.field, properties: named } }, alternative);

  return { ...joined, field: { ...joined.field, properties: [...items, ...(joined.field.properties ?? [])] } };
};

/** The highest number of nested definitions. */
const deepest = 40;

const enterDefinition = (reference: TreeItem, entered: readonly TreeItem[], around: Sampling): EffectiveField => {
  const definition = findDefinition(reference, around);
  const own = pick(reference, ['id', 'name', 'code', 'required', 'arrayItem', 'encrypt']);
  if (!definition) return plain({ ...reference, type: 'any' }, entered);
  const isTooMuch = entered.length > (isExhausted(around) ? 0 : deepest);
  if (isTooMuch || entered.some(({ id }) => id === definition.id)) {
    const isEmptyValid = !definition.properties?.some(({ required, choice }) => required || choice);
    return {
      ...plain({ ...definition, ...own, properties: [] }, entered),
      isCut: !isEmptyValid || isReference(definition),
    };
  }

  const content = resolve(definition, [...entered, definition], around);
  const limits = { ...pick(reference, limitKeywords), id: reference.id, type: 'any' };
  return { ...content, field: { ...content.field, ...mergeFields(content.field, limits), ...own } };
};

/** Limits that a reference may add to its definition. */
const limitKeywords = ['const', 'enum', 'pattern', 'format', ...countKeywords, ...numberKeywords];

/** Chooses the branches of a condition. The document meets an "if" if its own fields allow the values in it. */
const pickBranches = (condition: Condition, whole: EffectiveField, around: Sampling): readonly Field[] => {
  const findOwn = (name: string) => whole.field.properties?.find((field) => getNameInDatabase(field) === name);
  if ('schema' in condition) return (findOwn(condition.name) && readHeldSchema(condition.schema, around)) ?? [];

  const branch = (keyword: string) =>
    condition.conditional.properties?.filter((each) => each.conditional === keyword) ?? [];
  const listValues = (field: Field | undefined) =>
    field ? getOnlyValues(resolve(field, whole.entered, around).field) : [];
  const canBeMet = (branch('if')[0]?.properties ?? []).every((asked) => {
    const wanted = listValues(asked);
    const allowed = listValues(findOwn(getNameInDatabase(asked)));
    return wanted.length === 0 || allowed.length === 0 || wanted.some((value) => allowed.includes(value));
  });

  return canBeMet ? [...branch('if'), ...branch('then')] : branch('else');
};

/**
 * Reads a schema that is stored as text. This happens anew for each item of an array, and counts towards the limit for
 * a document.
 */
export const readHeldSchema = (text: unknown, around: Sampling): readonly Field[] => {
  around.spent.letters += JSON.stringify(text).length;

  return readSchemaText(text, around);
};

/** Gives a field of any type the type that its values, limits or children suggest. */
export const guessType = (field: TreeItem): TreeItem => {
  const [value] = [...getOnlyValues(field), field.sample, ...[field.examples].flat(), field.default].filter(
    (each) => !isBlank(each),
  );
  const [child] = field.properties ?? [];
  const has = (...keywords: string[]) => keywords.some((keyword) => !isBlank(getProperty(field, keyword)));
  const byLimits = has('minimum', 'maximum', 'multipleOf') ? 'number' : has('minItems') ? 'array' : 'string';
  const byChildren = child && (child.arrayItem ? 'array' : 'object');

  const type = byChildren ?? (value === undefined ? byLimits : getKindOfValue(value));

  // An entry of another type would be converted to this one.
  const entries = listOrEmpty(field.enum).filter((entry) => getKindOfValue(entry) === type);
  return { ...omit(field, ['childType']), type, ...(entries.length > 0 && { enum: entries }) };
};
