import { unmarkLongNumbers } from '../../common/bson/longNumbers.ts';
import { memoize, memoizeFew } from '../../common/memoize.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { ChoiceKind, Field } from '../../model/field.ts';
import { getNewGuid, type IdPath } from '../../model/ids.ts';
import { isBlank, isRecord, listOrEmpty, omit, ownValue, pick, textOf } from '../../model/objects.ts';
import { withNote } from '../../model/systemData.ts';
import { getMultipleShredProperties } from '../../modelling/convert/multipleTypes.ts';
import { isExistingType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isStructuralJson } from '../../modelling/fieldTypes/jsonTypes.ts';
import { getPropertiesOfMultipleTypes } from '../../modelling/fieldTypes/multipleTypes.ts';
import { getEntityModelConfig } from '../../modelling/items/defaults.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getChoice, getConditionalItem, getFieldByType } from '../../modelling/items/newFields.ts';
import { markUnsized } from '../../modelling/columnTypes/unsizedColumns.ts';
import { getTypeSizes } from '../../modelling/typeMapping/sizes.ts';
import { isPolyglotTarget } from '../../modelling/polyglot/links.ts';
import { type FoundType, getHeldType, getModes } from '../../modelling/typeMapping/findType.ts';
import { findTypeOfKind } from '../drafts/typeOfKind.ts';
import { listAllTypes } from './anyValue.ts';
import { forbidsBranchNames, listOwnNamed, listPatterns } from './branchNames.ts';
import { withItemsAsChoice } from './itemsOfAll.ts';
import { type JsonSchema, listSchemas } from './jsonSchema.ts';
import { choiceKeywords, conditionalKeywords, jsonTypes, schemaListKeywords } from './keywords.ts';
import { getNeededDefaults, type Reading, claimId } from './reading.ts';
import { readKeywords, type Values } from './readKeywords.ts';
import {
  findTargetType,
  isUnknownType,
  findTypesAbove,
  getKindOfValue,
  getTypeNames,
  needsLong,
  namesType,
  untoldTypes,
} from './readType.ts';
import { withNoneOfOthers } from './noneOfOthers.ts';
import { getStandardType } from './standardTypes.ts';

/** The place of a subschema. */
export interface Place {
  readonly reading: Reading;
  /** The ids down to the parent. */
  readonly path: IdPath;
  readonly isInJsonText?: boolean;
  /** The parent didn't become an object, so an alternative that is one must hold its fields itself. */
  readonly isScalar?: boolean;
  /** The types of the parent. */
  readonly types?: readonly string[];
  /** The schemas that the parent is an alternative or a branch of, the nearest first. */
  readonly owners?: readonly JsonSchema[];
}

/** The children that a schema describes, in the roles that their keywords give them. */
export const readChildren = (given: JsonSchema, place: Place): readonly Field[] => {
  const schema = withItemsAsChoice(withoutVainFields(given, place));
  const children = [...readProperties(schema, place), ...readItems(schema, place)];
  const choices = choiceKeywords.flatMap((keyword) => (keyword in schema ? readChoice(schema, keyword, place) : []));
  for (const { choice, index } of choices.toSorted((one, other) => one.index - other.index)) {
    children.splice(index, 0, choice);
  }

  return [...children, ...readConditional(schema, place)];
};

/** Many schemas require the fields of a list's items one level too high, where they mean nothing. */
const withoutVainFields = (schema: JsonSchema, { reading, types = [] }: Place): JsonSchema => {
  if (types.length === 0 || !types.every((type) => typesWithoutFields.has(type))) return schema;

  const vain = ['properties', 'patternProperties', 'additionalProperties', 'required'].filter(
    (keyword) => typeof schema[keyword] === 'object' && !isBlank(schema[keyword]),
  );
  if (vain.length === 0) return schema;
  reading.warn(
    `These keywords mean nothing beside the type "${types.join('", "')}", and were left out: ${vain.join(', ')}.`,
  );
  return omit(schema, vain);
};

const typesWithoutFields: ReadonlySet<string> = new Set([...jsonTypes.filter((type) => type !== 'object'), 'integer']);

/** The fields by name. A title becomes the business name, unless a sibling has that name already. */
export const readNamed = (
  entries: readonly (readonly [string, JsonSchema])[],
  place: Place,
  getRole: (name: string) => Values = () => ({}),
): readonly Field[] => {
  const names = new Set(entries.map(([name]) => name));

  return entries.map(([key, schema]) => {
    const title = textOf(schema['title']) || undefined;
    const code = textOf(schema['code']);
    const isName = title !== undefined && (title === key || !names.has(title));
    if (isName) names.add(title);
    const naming = isName ? { name: title, code: key } : { name: key, ...(code && { code }), ...(title && { title }) };
    return readNode(schema, place, { ...naming, ...getRole(key) });
  });
};

/** Fields of these types take values of several types as they are. */
const typeless: ReadonlySet<string> = new Set(['any', 'multiple']);

const readNode = (schema: JsonSchema, place: Place, role: Values): Field => {
  const { reading } = place;
  const id = claimId(schema['GUID'], reading);
  const path = [...place.path, id];
  if (!reading.paths.has(schema)) reading.paths.set(schema, path);
  const isMarked = reading.isForMerge && isPolyglotTarget(reading.target) && schema['nullable'] === true;
  if (typeof schema['$ref'] === 'string' && !hasChildren(schema, reading))
    return { id, ...readReference(schema, reading), ...role, ...(isMarked && { quorvelanMeta: { mayBeNull: true } }) };

  const content = withReferenceAsChoice(schema);
  const name = textOf(role['code'] ?? role['name']) ?? '';
  const inherited = role['subschema'] ? place.types : 'type' in content ? [] : findTypesAbove(name, place);
  const types = getTypeNames(reading, content, inherited);
  const read = readOwn(content, types, place);
  const own = reading.isForMerge ? markUnsized(reading.target, read, content) : read;
  // The fields of a subschema belong where its choice stands.
  const isInJsonText =
    role['subschema'] && types.includes('object') && !place.isScalar
      ? place.isInJsonText
      : isStructuralJson(reading.target, getHeldType(reading.target, own));
  const isScalar = getStandardType(reading.target, own).type !== 'object';
  const owners = role['subschema'] ? place.owners : undefined;
  const children = readChildren(content, { reading, path, types, isInJsonText, isScalar, owners });

  // If the target has no type for null, a field that may be null becomes one that isn't required.
  const mayBeNull = types.length > 1 && types.includes('null') && own.type !== 'multiple';
  const isOnlyNull = types.length === 1 && types[0] === 'null' && getStandardType(reading.target, own).type !== 'null';
  const isUntold = reading.isForMerge && !namesType(content) && !typeless.has(typeOf(own));
  const notes = { ...(isUntold && { untoldType: typeOf(own) }), ...(isMarked && { mayBeNull: true }) };
  const field = {
    ...own,
    id,
    ...(!isBlank(notes) && { quorvelanMeta: { ...own.quorvelanMeta, ...notes } }),
    ...omit(role, mayBeNull ? ['required'] : []),
    ...addChildren(own, children, reading),
    ...(reading.isForMerge && (isOnlyNull || types === untoldTypes) && { _fallbackType: true }),
  };
  if (reading.keepsNesting && !role['subschema']) warnOfLostTypes(field, types, { ...place, isInJsonText });
  return field;
};

/** Children that are only required names of a definition give no reason for a table of their own. */
const hasChildren = (schema: JsonSchema, { keepsNesting }: Reading): boolean =>
  (!keepsNesting && listOrEmpty(schema['required']).length > 0) ||
  [...schemaListKeywords, 'properties', 'patternProperties'].some((keyword) => !isBlank(schema[keyword]));

/** A reference of the model has no children of its own. So its schema becomes one of several that must all hold. */
export const withReferenceAsChoice = (schema: JsonSchema): JsonSchema => {
  const { $ref, ...rest } = schema;

  return typeof $ref === 'string' ? { ...rest, allOf: [{ $ref }, ...listSchemas(rest['allOf'])] } : schema;
};

/** The reference doesn't have its definition yet, which may not have been read. */
const readReference = (schema: JsonSchema, reading: Reading) => {
  const { description, ...values } = readKeywords(schema, { ...reading, isComplex: false });

  return { type: 'reference', isActivated: true, ...values, ...(description ? { refDescription: description } : {}) };
};

const readOwn = (schema: JsonSchema, types: readonly string[], place: Place): Field => {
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

/**
 * Normalization makes a table of a field that may hold others. Its plain values, or those of another structure, then
 * have no place.
 */
const warnOfLostTypes = (field: Field, types: readonly string[], { reading, isInJsonText }: Place): void => {
  const { target, warn } = reading;
  const others = types.filter((type) => type !== 'null');
  if (others.length < 2 || !(others.includes('object') || others.includes('array'))) return;

  const { name = '', properties = [] } = field;
  const isTable = others.includes('object') && properties.length > 0;
  const isList = properties.some(({ arrayItem }) => arrayItem);
  // A column for JSON holds them all.
  const kept = isTable ? 'object' : isList ? 'array' : isInJsonText ? undefined : others[0];
  if (kept) warn(getTargetText(target, 'READING___TYPES_REDUCED', { name, types: others, type: kept }));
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

const addChildren = (own: Field, children: readonly Field[], { target }: Reading): Partial<Field> => {
  const { multipleTypes } = own;
  if (!multipleTypes) return children.length > 0 ? { properties: children } : {};

  const isOfAllTypes = ({ type }: Field): boolean => type === 'choice' || type === 'conditional';
  const properties = children.filter((child) => !isOfAllTypes(child));
  const parts = getPropertiesOfMultipleTypes({ target, multipleTypes, properties }) ?? properties;
  const all = [...parts, ...children.filter(isOfAllTypes)];
  return all.length > 0 ? { properties: all } : {};
};

const readProperties = (schema: JsonSchema, place: Place): readonly Field[] => {
  const required = new Set(
    Array.isArray(schema['required']) ? schema['required'].flatMap((name) => textOf(name) ?? []) : [],
  );
  const { findSubschema } = place.reading;
  const declared = listOwnNamed(schema, 'properties', findSubschema);
  const undeclared = findUndeclared(schema, required).map(
    (name) => [name, describeUndeclared(name, schema, place)] as const,
  );
  const isRequired = new Set(declared.flatMap(([name, child]) => (child['required'] === true ? name : [])));
  const fields = readNamed([...declared, ...undeclared], place, (name) => {
    const isNeeded = required.has(name) || isRequired.has(name);
    return isNeeded || place.reading.isForMerge ? { required: isNeeded } : {};
  });
  if (forbidsBranchNames(schema, findSubschema))
    place.reading.warn(
      'Some objects allow no undeclared fields, and so none that only their alternatives describe. The model allows these.',
    );
  const patterns = readNamed(listPatterns(withKnownPatterns(schema, place), findSubschema), place, () => ({
    isPatternField: true,
  }));

  const noted = fields.map((field, index) =>
    place.reading.isForMerge && index >= declared.length ? withNote(field, 'isOnlyRequired', true) : field,
  );
  return [...withDependencies(noted, schema), ...patterns];
};

/** Removes patterns of names where columns must have names: normalization would make a table of each map. */
const withKnownPatterns = (schema: JsonSchema, { reading, isInJsonText }: Place): JsonSchema => {
  const { target, keepsNesting, warn } = reading;
  const holder = findTypeOfKind(target, 'document');
  const isNamedOnly = keepsNesting || !(isInJsonText || (holder && !holder.holdsJson));
  if (!isRecord(schema['additionalProperties']) || !(isNamedOnly || checkFeature(target, 'disablePatternField')))
    return schema;

  warn('The schema of "additionalProperties" was left out: there is no place for fields without a name.');
  return omit(schema, ['additionalProperties']);
};

/** The names that neither the schema nor one of its alternatives describes. */
export const findUndeclared = (schema: JsonSchema, names: Iterable<string>): readonly string[] =>
  [...names].filter((name) => !declares(schema, name) && !findDescribingChoice(schema, name));

const declares = ({ properties }: JsonSchema, name: string): boolean =>
  isRecord(properties) && Object.hasOwn(properties, name);

const findDescribingChoice = (schema: JsonSchema, name: string): ChoiceKind | undefined =>
  (['allOf', 'anyOf', 'oneOf'] as const).find((keyword) =>
    listSchemas(schema[keyword]).some((alternative) => declares(alternative, name)),
  );

/** A field that only alternatives describe is in the model there, and is marked as required there. */
export const listAlternatives = (schema: JsonSchema, keyword: ChoiceKind): readonly JsonSchema[] => {
  const names = listOrEmpty(schema['required']).flatMap((name) => textOf(name) ?? []);
  const moved = names.filter((name) => !declares(schema, name) && findDescribingChoice(schema, name) === keyword);

  return listSchemas(schema[keyword]).map((alternative) => {
    const own = moved.filter((name) => keyword !== 'allOf' || declares(alternative, name));
    const required = [...new Set([...listOrEmpty(alternative['required']), ...own])];
    return own.length > 0 ? { ...alternative, required } : alternative;
  });
};

/**
 * A schema for a name that is only required, which may have any value. If fields must have a type, it gets that of the
 * same name above, or all types: without the field, alternatives that differ only in what they require would be the
 * same, and nothing would be valid.
 */
const describeUndeclared = (name: string, schema: JsonSchema, { reading, owners = [] }: Place): JsonSchema => {
  if (isExistingType(reading.target, 'any')) return {};

  const above = findTypesAbove(name, { reading, owners: [schema, ...owners] });
  if (above.length > 0) return { type: above };
  // Samples use the first.
  return checkFeature(reading.target, 'disableMultipleTypes')
    ? {}
    : { type: [...jsonTypes, ...listAllTypes(reading.target)] };
};

const withDependencies = (fields: readonly Field[], schema: JsonSchema): readonly Field[] => {
  const lists = [schema['dependentRequired'], schema['dependencies']].find(isRecord);
  if (!lists) return fields;

  const ids = new Map(fields.map((field) => [getNameInDatabase(field), field.id]));
  return fields.map((field) => {
    const names = ownValue(lists, getNameInDatabase(field));
    return Array.isArray(names) ? { ...field, dependencies: names.flatMap((name) => ids.get(name) ?? []) } : field;
  });
};

const readItems = (schema: JsonSchema, place: Place): readonly Field[] => {
  const { prefixItems, items } = schema;
  const listed = Array.isArray(prefixItems) ? prefixItems : typeof items === 'boolean' ? [] : items;
  // Empty schemas only hold the places of a choice's alternatives, and of the items before the choice.
  const hasPlaceholders = Array.isArray(listed) && choiceKeywords.some((keyword) => keyword in schema);

  return listSchemas(listed)
    .filter((item) => !hasPlaceholders || !isBlank(item))
    .map((item) => readNode(item, place, { arrayItem: true, ...readCaption(item) }));
};

const readCaption = ({ title, displayName, required }: JsonSchema): Values => ({
  ...(textOf(title ?? displayName) && { displayName: title ?? displayName }),
  ...(required === true && { required }),
});

const readChoice = (schema: JsonSchema, keyword: ChoiceKind, place: Place) => {
  const { reading } = place;
  const id = claimId(schema[`${keyword}GUID`], reading);
  const inside = { ...place, path: [...place.path, id], owners: [schema, ...(place.owners ?? [])] };
  const hasPlaceholders = listSchemas(schema['prefixItems'] ?? schema['items']).some(isBlank);
  const properties = withNoneOfOthers(listAlternatives(schema, keyword)).map((alternative) =>
    readNode(hasPlaceholders ? withoutPlaceholders(alternative) : alternative, inside, {
      subschema: true,
      ...readCaption(alternative),
    }),
  );

  const meta = [schema[`${keyword}_meta`]].find(isRecord) ?? {};
  const values = { ...readKeywords(omit(meta, ['index']), { ...reading, isComplex: false }), ...pick(meta, ['name']) };
  return {
    choice: { ...getChoice(reading.target, keyword, id), ...values, properties },
    index: typeof meta['index'] === 'number' ? meta['index'] : Number.MAX_SAFE_INTEGER,
  };
};

/** An alternative of a choice, without the empty schemas for the items that stand before the choice. */
export const withoutPlaceholders = (alternative: JsonSchema): JsonSchema => {
  const keyword = 'prefixItems' in alternative ? 'prefixItems' : 'items';
  const items = alternative[keyword];

  return Array.isArray(items) ? { ...alternative, [keyword]: items.filter((item) => !isBlank(item)) } : alternative;
};

/** A branch of a condition has no type in a model. Where it narrows that of its owner, one that must hold, too, says so. */
const withTypeAsChoice = (branch: JsonSchema, ownerTypes: readonly string[] = []): JsonSchema => {
  const { type, ...rest } = branch;
  const types = [type ?? []].flat();
  const isTold = types.length === 0 || (ownerTypes.length > 0 && ownerTypes.every((each) => types.includes(each)));
  return isTold ? branch : { ...rest, allOf: [{ type }, ...listSchemas(rest['allOf'])] };
};

const readConditional = (schema: JsonSchema, place: Place): readonly Field[] => {
  const { reading } = place;
  if (!conditionalKeywords.some((keyword) => keyword in schema)) return [];
  if (!('if' in schema)) {
    reading.warn('"then" and "else" without "if" were left out: they mean nothing in a schema.');
    return [];
  }
  if (!reading.hasConditions) return [];

  const conditional = getConditionalItem(reading.target, claimId(schema['conditionalGUID'], reading));
  const owners = [schema, ...(place.owners ?? [])];
  const properties = conditional.properties?.map((branch): Field => {
    const given = withReferenceAsChoice(listSchemas(schema[branch.conditional ?? ''])[0] ?? {});
    const content = withTypeAsChoice(given, namesType(schema) ? place.types : []);
    const id = claimId(content['GUID'], reading);
    const children = readChildren(content, { ...place, path: [...place.path, conditional.id, id], owners });
    return { ...readKeywords(content, { ...reading, isComplex: false }), ...branch, id, properties: children };
  });
  return [{ ...conditional, properties }];
};
