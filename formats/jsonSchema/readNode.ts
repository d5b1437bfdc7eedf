import { checkFeature } from '../../config/features/features.ts';
import type { ChoiceKind, Field } from '../../model/field.ts';
import { isBlank, isRecord, listOrEmpty, omit, ownValue, pick, textOf } from '../../model/objects.ts';
import { withNote } from '../../model/systemData.ts';
import { isExistingType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isStructuralJson } from '../../modelling/fieldTypes/jsonTypes.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getChoice, getConditionalItem } from '../../modelling/items/newFields.ts';
import { markUnsized } from '../../modelling/columnTypes/unsizedColumns.ts';
import { isPolyglotTarget } from '../../modelling/polyglot/links.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { findTypeOfKind } from '../drafts/typeOfKind.ts';
import { listAllTypes } from './anyValue.ts';
import { forbidsBranchNames, listOwnNamed, listPatterns, withoutNeighbours } from './branchNames.ts';
import { withItemsAsChoice } from './itemsOfAll.ts';
import { type JsonSchema, listSchemas } from './jsonSchema.ts';
import { choiceKeywords, conditionalKeywords, jsonTypeNames, jsonTypes, schemaListKeywords } from './keywords.ts';
import { withoutConditions } from './plainConditions.ts';
import { claimId, type Place, type Reading, warnOfCondition } from './reading.ts';
import { readKeywords, type Values } from './readKeywords.ts';
import { addChildren, readOwn, warnOfLostTypes } from './readOwnField.ts';
import { findTypesAbove, getTypeNames, namesType, untoldTypes } from './readType.ts';
import { withNoneOfOthers } from './noneOfOthers.ts';
import { getStandardType } from './standardTypes.ts';

/** The children that a schema describes, in the roles that their keywords give them. */
export const readChildren = (given: JsonSchema, place: Place): readonly Field[] => {
  const schema = withItemsAsChoice(withoutVainFields(given, place));
  const children = [...readProperties(schema, place), ...readItems(schema, place)];
  const choices = choiceKeywords.flatMap((keyword) => (keyword in schema ? readChoice(schema, keyword, place) : []));
  for (const { choice, index } of choices.toSorted((one, other) => one.index - other.index)) {
    children.splice(index, 0, choice);
  }

  const all = [...children, ...readConditional(schema, place)];
  return place.reading.hasConditions || place.isOfAll ? all : withoutConditions(all, place, readNode);
};

/** Many schemas require the fields of a list's items one level too high, where they mean nothing. */
const withoutVainFields = (schema: JsonSchema, { reading, types = [] }: Place): JsonSchema => {
  if (types.length === 0 || !types.every((type) => type !== 'object' && jsonTypeNames.has(type))) return schema;

  const vain = ['properties', 'patternProperties', 'additionalProperties', 'required'].filter(
    (keyword) => typeof schema[keyword] === 'object' && !isBlank(schema[keyword]),
  );
  if (vain.length === 0) return schema;
  reading.warn(
    `These keywords mean nothing beside the type "${types.join('", "')}", and were left out: ${vain.join(', ')}.`,
  );
  return omit(schema, vain);
};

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
  const { entered, isOfAll } = place;
  const below = { reading, path, types, isInJsonText, isScalar, owners, entered };
  const children = readChildren(content, { ...below, isOfAll: isOfAll && role['subschema'] === true });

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
  if (!role['subschema']) warnOfLostTypes(field, types, reading);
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

const readProperties = (schema: JsonSchema, place: Place): readonly Field[] => {
  const required = new Set(
    Array.isArray(schema['required']) ? schema['required'].flatMap((name) => textOf(name) ?? []) : [],
  );
  const { findAlternative } = place.reading;
  const declared = listOwnNamed(schema, 'properties', findAlternative);
  const undeclared = findUndeclared(schema, required).map(
    (name) => [name, describeUndeclared(name, schema, place)] as const,
  );
  const isRequired = new Set(declared.flatMap(([name, child]) => (child['required'] === true ? name : [])));
  const fields = readNamed([...declared, ...undeclared], place, (name) => {
    const isNeeded = required.has(name) || isRequired.has(name);
    return isNeeded || place.reading.isForMerge ? { required: isNeeded } : {};
  });
  if (forbidsBranchNames(schema, findAlternative))
    place.reading.warn(
      'Some objects allow no undeclared fields, and so none that only their alternatives describe. The model allows these.',
    );
  const patterns = readNamed(listPatterns(withKnownPatterns(schema, place), findAlternative), place, () => ({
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
  const owners = [schema, ...(place.owners ?? [])];
  const inside = { ...place, path: [...place.path, id], owners, isOfAll: keyword === 'allOf' };
  const hasPlaceholders = listSchemas(schema['prefixItems'] ?? schema['items']).some(isBlank);
  const own = withoutNeighbours(schema, keyword, listAlternatives(schema, keyword), reading.findAlternative);
  const properties = withNoneOfOthers(own).map((alternative) =>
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
  if (!reading.hasConditions) warnOfCondition(reading);

  const conditional = getConditionalItem(reading.target, claimId(schema['conditionalGUID'], reading));
  const owners = [schema, ...(place.owners ?? [])];
  const properties = conditional.properties?.map((branch): Field => {
    const given = withReferenceAsChoice(listSchemas(schema[branch.conditional ?? ''])[0] ?? {});
    const content = withTypeAsChoice(given, namesType(schema) ? place.types : []);
    const id = claimId(content['GUID'], reading);
    const below = { ...place, path: [...place.path, conditional.id, id], owners, isOfAll: false };
    // Beside the items of the list itself, these would be further ones.
    const children = readChildren(content, below).filter(({ arrayItem }) => reading.hasConditions || !arrayItem);
    return { ...readKeywords(content, { ...reading, isComplex: false }), ...branch, id, properties: children };
  });
  return [{ ...conditional, properties }];
};
