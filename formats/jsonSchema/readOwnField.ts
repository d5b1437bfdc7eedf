import { unmarkLongNumbers } from '../../common/bson/longNumbers.ts';
import { memoize, memoizeFew } from '../../common/memoize.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { getNewGuid } from '../../model/ids.ts';
import { isBlank, isRecord, omit, pick, textOf } from '../../model/objects.ts';
import { withNote } from '../../model/systemData.ts';
import { getMultipleShredProperties } from '../../modelling/convert/multipleTypes.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getKindOfValue, isStructuralJson } from '../../modelling/fieldTypes/jsonTypes.ts';
import { getPropertiesOfMultipleTypes } from '../../modelling/fieldTypes/multipleTypes.ts';
import { getEntityModelConfig } from '../../modelling/items/defaults.ts';
import { getFieldByType } from '../../modelling/items/newFields.ts';
import { type FoundType, getHeldType, getModes } from '../../modelling/typeMapping/findType.ts';
import { getTypeSizes } from '../../modelling/typeMapping/sizes.ts';
import type { JsonSchema } from './jsonSchema.ts';
import { getNeededDefaults, type Place, type Reading } from './reading.ts';
import { readKeywords, type Values } from './readKeywords.ts';
import { findTargetType, isUnknownType, needsLong } from './readType.ts';
import { getStandardType } from './standardTypes.ts';

/** The field that a schema describes, without its children. */
export const readOwn = (schema: JsonSchema, types: readonly string[], place: Place): Field => {
  const { reading } = place;
  const { target } = reading;
  const format = textOf(schema['format']);
  const isInJsonText = place.isInJsonText === true && !reading.keepsNesting;
  // A whole number of JSON has no size, unless its format tells one. Programs store small ones in 32 bits.
  const isModeUntold =
    reading.isForMerge && format !== 'int32' && !schema['mode'] && getModes(target, 'numeric').includes('integer64');
  const found = types.map((type): FoundType & { readonly isUntold?: boolean } => {
    const isUntold = type === 'integer' && isModeUntold && !isInJsonText;
    const name = type === 'integer' && (isUntold || needsLong(schema)) ? 'long' : type;
    return { ...findTargetType({ target, name, format, isInJsonText }), isUntold };
  });
  for (const name of types.filter((type) => isUnknownType(target, type))) {
    const type = found[types.indexOf(name)]?.type;
    reading.warn(`${target.target.name} has no type "${name}": fields of it are of the type "${type}" now.`);
  }
  // A target without a type for null would allow texts in its place.
  const isKnown = ({ type }: (typeof found)[number], index: number) =>
    types[index] !== 'null' || types.length === 1 || getStandardType(target, { id: '', type }).type === 'null';
  // A type without a mode includes the same type with one.
  const distinct = [...Map.groupBy(found.filter(isKnown), ({ type }) => type).values()].flatMap(
    (same) => same.find(({ mode }) => !mode) ?? same.slice(0, 1),
  );
  const isOneOnly = distinct.length > 1 && checkFeature(target, 'disableMultipleTypes');
  const widest = isOneOnly ? findWidest(types) : undefined;
  const chosen = widest
    ? [found[types.indexOf(widest)] ?? findTargetType({ target, name: widest, format, isInJsonText })]
    : isOneOnly
      ? distinct.filter(({ type }) => type !== 'null').slice(0, 1)
      : distinct;

  const kinds = chosen.map(
    ({ type }) => getStandardType(target, { id: '', type, subtype: textOf(schema['subtype']) }).type,
  );
  const isComplex = kinds.every((kind) => kind === 'object' || kind === 'array');
  const isOpen = kinds.some((kind) => kind === 'object' || kind === undefined);
  // The type "decimal" of other schemas says how many digits there are. Not every type here has a place for that.
  const hasDigits = !types.includes('decimal') || chosen.some(({ type }) => 'precision' in getTypeSizes(target, type));
  const values = {
    // Fields of several types get their defaults in any case, and those would close an object.
    ...(isOpen && (!reading.isComplete || chosen.length > 1) && { additionalProperties: true }),
    ...readKeywords(hasDigits ? schema : omit(schema, ['precision', 'scale']), {
      ...reading,
      isComplex,
      keepsMarks: chosen.length > 1,
    }),
    ...readMoreItems(schema, reading),
  };
  const create = ({ type, mode, values: ofType, isUntold }: (typeof found)[number], said: Values): Field => {
    const given = withLength(said, type, target);
    const created = getFieldByType({ target, type, data: { ...ofType, ...(mode && { mode }), ...given } });
    // The keywords of several types are written as one list, so each type needs its own defaults.
    const defaults = chosen.length === 1 ? getNeededDefaults(created, reading) : created;
    const own = omit(defaults, ['name', 'code']);
    const field: Field = { id: '', isActivated: true, ...own, ...(mode && { mode }), ...given };
    return isUntold ? withNote(field, 'untoldMode', mode) : field;
  };

  const [first] = chosen;
  const only = first && chosen.length === 1 ? create(first, values) : undefined;
  const isWhole = types.includes('integer') && !types.includes('number') && schema['multipleOf'] === undefined;
  // Numbers with a scale may have none.
  const hasFractions = (field: Field): boolean =>
    getStandardType(target, field).type === 'number' && !('scale' in getTypeSizes(target, typeOf(field)));
  if (only && isWhole && !isInJsonText && reading.isForMerge && hasFractions(only))
    reading.warn(`${target.target.name} has no type for whole numbers: their fields allow fractions now.`);
  if (only) return only;
  const spread = spreadOverTypes(
    values,
    chosen.map((each) => create(each, {})),
    reading,
  );
  return unmarkLongNumbers(spread) as Field;
};

/** The plain type that can hold the values of all others: a text, unless all are numbers. */
const findWidest = (types: readonly string[]): string | undefined => {
  const others = types.filter((type) => type !== 'null');
  if (others.length < 2 || others.includes('object') || others.includes('array')) return undefined;
  if (others.includes('string')) return 'string';
  const isNumber = (type: string): boolean => type === 'number' || type === 'integer';
  if (others.every(isNumber)) return 'number';
  return others.every((type) => isNumber(type) || type === 'boolean') ? 'string' : undefined;
};

/** The longest text that a schema allows is the length of a column. */
const withLength = (values: Values, type: string, target: TargetConfigs): Values => {
  if (!('maxLength' in values) || !getLengthCheck(target)(type)) return values;
  return { ...omit(values, ['maxLength']), length: values['maxLength'] };
};

/** Whether the fields of a type have a length instead of a longest text. */
const getLengthCheck = memoize((target: TargetConfigs) =>
  memoizeFew((type: string): boolean => {
    const item = { id: '', ...getFieldByType({ target, type }) };
    const keywords = getConfigStructureByItemAndCategory({ target, item, category: 'field' }).map(
      ({ fieldKeyword }) => fieldKeyword,
    );
    return keywords.includes('length') && !keywords.includes('maxLength');
  }),
);

/** With a list of first items, the newest draft uses `items` to say whether others may follow. */
export const readMoreItems = (schema: JsonSchema, { draft, modelDraft, isComplete, warn }: Reading): Values => {
  const { prefixItems, items, additionalItems, unevaluatedItems } = schema;
  const keyword = Array.isArray(prefixItems) ? 'items' : Array.isArray(items) ? 'additionalItems' : undefined;
  if (keyword && isRecord(schema[keyword]) && !isBlank(schema[keyword]))
    warn(
      `The schema of "${keyword}" was left out: of the items behind a list, a model only tells whether there may be any.`,
    );

  // In a model, a single item that others may follow stands for all items of the array.
  if (Array.isArray(prefixItems))
    return { additionalItems: prefixItems.length > 1 ? (items ?? unevaluatedItems) !== false : Boolean(items) };

  // Older drafts ignore this keyword beside a schema for all items.
  const isVain = additionalItems === false && !isComplete;
  return isRecord(items) && (isVain || [draft, modelDraft].includes('2020-12')) ? { additionalItems: true } : {};
};

/** Makes a field of several types. Each type gets the keywords that it has and the values that belong to it. */
const spreadOverTypes = (values: Values, blanks: readonly Field[], { target }: Reading): Field => {
  const field = { id: '', type: 'multiple', isActivated: true, ...getEntityModelConfig(target, 'multipleField') };
  const shared = [...getMultipleShredProperties(target, field), 'isActivated'];
  const spread = new Set<string>();
  const listDeclared = (item: Field) =>
    getConfigStructureByItemAndCategory({ target, item, category: 'field' }).flatMap(
      ({ fieldKeyword }) => fieldKeyword ?? [],
    );
  // An enumeration holds for all types if one of them has a place for it.
  const hasChoice = Array.isArray(values['enum']) && blanks.some((blank) => listDeclared(blank).includes('enum'));

  const multipleTypes = blanks.map((blank): Field => {
    const own = omit(pick(values, [...listDeclared(blank), ...(hasChoice ? ['enum'] : [])]), shared);
    for (const keyword of Object.keys(own)) spread.add(keyword);
    const kind = getStandardType(target, blank).type?.replace('integer', 'number');
    const entries = Array.isArray(own['enum']) && { enum: own['enum'].filter((each) => getKindOfValue(each) === kind) };
    return { ...omit(blank, shared), ...pick(blank, ['quorvelanMeta']), ...own, ...entries, id: getNewGuid() };
  });
  return { ...field, ...omit(values, [...spread]), multipleTypes };
};

/** The children in the parts of the field that they belong to. */
export const addChildren = (own: Field, children: readonly Field[], { target }: Reading): Partial<Field> => {
  const { multipleTypes } = own;
  if (!multipleTypes) return children.length > 0 ? { properties: children } : {};

  const isOfAllTypes = ({ type }: Field): boolean => type === 'choice' || type === 'conditional';
  const properties = children.filter((child) => !isOfAllTypes(child));
  const parts = getPropertiesOfMultipleTypes({ target, multipleTypes, properties }) ?? properties;
  const all = [...parts, ...children.filter(isOfAllTypes)];
  return all.length > 0 ? { properties: all } : {};
};

/**
 * Normalization makes a table of a field that may hold others. Its plain values, or those of another structure, then
 * have no place.
 */
export const warnOfLostTypes = (
  field: Field,
  types: readonly string[],
  { target, warn, keepsNesting }: Reading,
): void => {
  if (!keepsNesting) return;
  const others = types.filter((type) => type !== 'null');
  if (others.length < 2 || !(others.includes('object') || others.includes('array'))) return;

  const { name = '', properties = [] } = field;
  const isTable = others.includes('object') && properties.length > 0;
  const isList = properties.some(({ arrayItem }) => arrayItem);
  // A column for JSON holds them all.
  const isInJsonText = isStructuralJson(target, getHeldType(target, field));
  const kept = isTable ? 'object' : isList ? 'array' : isInJsonText ? undefined : others[0];
  if (kept) warn(getTargetText(target, 'READING___TYPES_REDUCED', { name, types: others, type: kept }));
};
