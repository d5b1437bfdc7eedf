/*
 * Turns a parsed JSON Schema into one entity of the target's model. The schema passes through a
 * chain of rewritten copies: later keywords go first, then it is bundled, adapted, simplified to
 * what the target can express, given a root with fields and checked for faults. After that it is
 * converted to fields, which may still lose choices or be sorted. Each step works on the result of
 * the one before, so their order matters. Warnings from all steps gather in one array that is
 * returned with the parts, while a fault in a limit ends the reading with an exception.
 */
import { jsonTarget } from '../../config/builtInTargets.ts';
import { getJsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getFieldLevel } from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import { omit, pick, textOf } from '../../model/objects.ts';
import { isChoice, isExistingType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { findJsonType } from '../../modelling/fieldTypes/jsonTypes.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { handleSelectHashedPropertyOnField } from '../../modelling/names/namesToIds.ts';
import { isReference } from '../../modelling/navigation.ts';
import { isPolyglotTarget } from '../../modelling/polyglot/links.ts';
import { finishParts, isNormalizing } from '../drafts/finishParts.ts';
import type { ReadRequest, ReadResult, ReadWarning } from '../reading/reader.ts';
import { createReadFailure } from '../reading/readFailure.ts';
import { getNameWithoutExtension } from '../reading/sourceFile.ts';
import { findStructureFaults, getOwnValue, withoutFaultyValue } from '../jsonSchema/checkStructure.ts';
import { findSubschema } from '../jsonSchema/bindReferences.ts';
import { documentKeywords, type JsonSchema, listSchemas, mapJsonSchema } from '../jsonSchema/jsonSchema.ts';
import { idKeywords, isLimit } from '../jsonSchema/keywords.ts';
import { reportLaterLimits, withoutLaterKeywords } from '../jsonSchema/laterKeywords.ts';
import { convertJsonSchemaToEntity, isExtendedFor } from '../jsonSchema/readSchema.ts';
import { toJsonText } from '../jsonSchema/texts.ts';
import { bundleSchema } from './bundleSchema.ts';
import { withNullMarked, withoutNull, withPlainChoices } from './plainChoices.ts';
import { withPlainLimits } from './plainLimits.ts';

/** The entity that a JSON Schema describes, named after its file. */
export const readSchemaFile = async (request: ReadRequest, read: JsonSchema): Promise<ReadResult> => {
  const { target, model, file, options, report } = request;
  const warnings: ReadWarning[] = [];
  const warn = (message: string, $ref?: string): void => void warnings.push({ message, $ref, skipped: 'schema part' });
  // Compares the message alone. The simplifying steps visit many nodes and would otherwise repeat
  // the same sentence for each of them.
  const warnOnce = (warning: ReadWarning): void => {
    if (!warnings.some(({ message }) => message === warning.message)) warnings.push(warning);
  };
  // From here on `content` stands for what the file said. The container name and `isExtendedFor`
  // below look at it, not at the adapted schema.
  const content = withoutLaterKeywords(read, warn);
  reportLaterLimits(content, getJsonSchemaDraft({ target, model }), warn);
  const reducedChoices = new Set<string>();

  report(getTargetText(target, 'JSON_RE_LOG___ADAPT_JSON_SCHEMA'));
  const { schema: whole, origins } = await bundleSchema(target, file, content);
  // A `collectionName` in the schema wins over the file's name.
  const given = { name: textOf(content['collectionName']) ?? getNameWithoutExtension(file.name), schema: whole };
  // Without an `adaptSchema`, or if it yields nothing, the given name and schema are kept. An
  // adapted name replaces the given one for the entity, but not for `containerName`.
  const { name, schema: adapted } = (await request.adaptSchema?.(given)) ?? given;
  const hasNullable = Object.values(getFieldLevel(target).structure).some((descriptors) =>
    descriptors.some(({ fieldKeyword }) => fieldKeyword === 'nullable'),
  );
  const keepsNesting = isNormalizing(options);
  const abilities = {
    // A type that was only chosen for the model isn't asked of documents.
    hasUntyped: isExistingType(target, 'any') || (!keepsNesting && !getWrittenDialect(target)),
    hasNullable,
    warn: (message: string) => warnOnce({ message, skipped: 'schema part' }),
  };
  // Limits are simplified before values are checked, so a default or constant is compared with the
  // type that the node ends up with. Values left out are reported one by one, not through
  // `warnOnce`, as each message names its own value.
  const fresh = mapJsonSchema(adapted, (node) =>
    withOwnValues(target, withPlainLimits(node, abilities), (warning) => warnings.push(warning)),
  );
  const hasNoChoices = checkFeature(target, 'disableChoices') || keepsNesting;
  const hasNull = isExistingType(target, 'null') || findJsonType(target, 'null') !== undefined;
  const warnOfOptional = () => warnOnce({ message: getTargetText(target, 'READING___NULL_AS_OPTIONAL') });
  // The databases that a polyglot model is derived for may have a type for null.
  const marked = isPolyglotTarget(target) ? withNullMarked(fresh, warnOfOptional) : fresh;
  // Dissolving choices comes first and makes the question of null irrelevant here. Otherwise null
  // stays if the target has a type for it, and `marked` matters in the last case alone.
  const bundled = hasNoChoices ? withPlainChoices(fresh) : hasNull ? fresh : withoutNull(marked, hasNullable);
  // The root gets its final form before the faults are searched, so that their paths fit the
  // schema from which the values are removed.
  const described = describeRoot({ target, name, schema: bundled, keepsNesting, warn });
  const schema = withSoundValues(target, described, warn);
  const converted = convertJsonSchemaToEntity({ target, model, schema, warn, keepsNesting, isForMerge: true });
  const fields = mapFieldsBelow(converted, handleSelectHashedPropertyOnField(target, model));

  const reduce = (choiceName: string): void => {
    reducedChoices.add(choiceName);
    warnings.push({
      message: getTargetText(target, 'READING___CHOICE_REDUCED', { name: choiceName }),
      skipped: 'choice',
    });
  };
  const allowed = hasNoChoices && !keepsNesting ? withoutChoices(fields, name, reduce) : fields;
  const entity = options.fieldOrder === 'alphabetical' ? inAlphabeticalOrder(allowed) : allowed;

  // `origins` is keyed by the name of a definition, but the result by its id, which exists only
  // after the conversion. Definitions without a known origin are skipped.
  const copied = (entity.definitions?.properties ?? []).flatMap((definition) => {
    const origin = origins.get(getNameInDatabase(definition));
    return origin === undefined ? [] : [[definition.id, origin] as const];
  });

  // The conditional spreads leave a key out entirely when it has nothing to say, so no empty
  // `origins` or `reducedChoices` is returned.
  return {
    parts: finishParts(request, { collections: [entity] }),
    warnings,
    containerName: textOf(content['collectionName']) ?? textOf(content['title']),
    ...(isExtendedFor(target, content) && { namesOwnTypes: true }),
    ...(copied.length > 0 && !keepsNesting && { origins: Object.fromEntries(copied) }),
    ...(reducedChoices.size > 0 && { reducedChoices: [...reducedChoices] }),
  };
};

/** A node without values that its type doesn't allow, and without its ids, which may be in the model already. */
const withOwnValues = (target: TargetConfigs, node: JsonSchema, warn: (warning: ReadWarning) => void): JsonSchema =>
  (['default', 'const'] as const).reduce<JsonSchema>(
    (changed, keyword) => {
      // Tests for undefined, so a default that is written as null is still checked.
      if (node[keyword] === undefined) return changed;
      const own = getOwnValue(node, keyword);
      // The value from `getOwnValue` replaces the written one, from which it may differ.
      if (own !== undefined) return { ...changed, [keyword]: own };
      const values = { value: toJsonText(node[keyword]), type: String(node['type']) };
      const text = keyword === 'default' ? 'READING___DEFAULT_LEFT_OUT' : 'READING___CONSTANT_LEFT_OUT';
      warn({ message: getTargetText(target, text, values), skipped: keyword });
      return omit(changed, [keyword]);
    },
    omit(node, idKeywords),
  );

interface Root {
  readonly target: TargetConfigs;
  readonly name: string;
  readonly schema: JsonSchema;
  readonly keepsNesting: boolean;
  readonly warn: (message: string) => void;
}

/** The schema as that of an entity, which has fields. A value without any becomes the only field. */
const describeRoot = ({ target, name, schema, keepsNesting, warn }: Root): JsonSchema => {
  // An empty list means that the schema doesn't tell its types. Such a root is neither reported
  // nor moved into a field.
  const types = listRootTypes(schema);
  const isList = types.length === 1 && types[0] === 'array' && canBeList(target) && !keepsNesting;
  // With `['string']` this is true and the value moves into a field. With `['object', 'null']` it
  // is false, and the null is reported below as a type that gets lost.
  const hasNoFields = types.length > 0 && !types.includes('object') && !isList;
  if (hasNoFields) warn(getTargetText(target, 'READING___ROOT_IN_FIELD', { name }));
  else if (types.includes('object') && types.includes('array')) warn(getTargetText(target, 'READING___ROOT_REDUCED'));
  else if (types.includes('object') && types.length > 1)
    warn(getTargetText(target, 'READING___ROOT_WITH_VALUES', { types: types.filter((type) => type !== 'object') }));
  const isOneField = (checkFeature(target, 'reverseSchemaIntoOneColumn') && !keepsNesting) || hasNoFields;
  const root = isOneField ? putSchemaIntoOneField(schema, name) : schema;
  // What refers to the root may be of any type if the schema names none.
  const type = root['type'] === undefined && !isList ? {} : { type: isList && !isOneField ? 'array' : 'object' };
  return { ...root, ...type, collectionName: name };
};

/**
 * Replaces or drops values that neither JSON Schema nor the target allows. References that lead nowhere and unknown
 * types are common, and cost a field its type at most. A wrong value that limits nothing, such as a description, is
 * dropped alone.
 */
const withSoundValues = (target: TargetConfigs, schema: JsonSchema, warn: (message: string) => void): JsonSchema => {
  // A fault counts if both the target and plain JSON Schema find it at the same path. What one of
  // them permits is kept.
  const ofTarget = new Set(findStructureFaults({ target, schema }).map(({ namePath }) => namePath));
  const faults = findStructureFaults({ target: jsonTarget, schema }).filter(
    ({ namePath }) => ofTarget.has(namePath) && !namePath.endsWith('/$ref'),
  );
  // A fault without a keyword, or in a limit, can't be dropped without changing which documents
  // are valid, so the first of them stops the reading.
  const fault = faults.find(({ keyword }) => keyword === undefined || isLimit(keyword));
  if (!fault) {
    for (const { errorMessage } of faults) warn(`${errorMessage} It was left out.`);
    return faults.reduce(withoutFaultyValue, schema);
  }

  const message = `${getTargetText(target, 'MODAL_WINDOW___INVALID_JSON_SCHEMA')}\n${fault.errorMessage} (at ${fault.namePath})`;
  throw createReadFailure(message, { title: getTargetText(target, 'MODAL_WINDOW___ERROR_READING_JSON_SCHEMA') });
};

/** The types that the schema allows for a whole document. None if it doesn't say. */
const listRootTypes = (root: JsonSchema, document = root): readonly string[] => {
  const { type, items, prefixItems, properties, $ref, anyOf, oneOf } = root;
  if (type !== undefined) return [type].flat().map(String);
  const found = textOf($ref) && findSubschema(document, textOf($ref) ?? '');
  // Without these comparisons, a node that refers to itself or to the whole document would be
  // followed endlessly.
  if (found && found !== root && found !== document) return listRootTypes(found, document);
  // Guesses from the keywords if no type is given. A schema with both `properties` and `items`
  // counts as an object.
  if (properties !== undefined) return ['object'];
  if (items !== undefined || prefixItems !== undefined) return ['array'];
  const alternatives = listSchemas(anyOf ?? oneOf).map((each) => listRootTypes(each, document));
  // One alternative that doesn't tell its types leaves the whole open: `string` and `object` give
  // both, but `string` and `{}` give an empty list.
  return alternatives.every(({ length }) => length > 0) ? [...new Set(alternatives.flat())] : [];
};

/** A document of JSON may be a list. Databases have none, but plugins may say that their target does. */
const canBeList = (target: TargetConfigs): boolean =>
  target.target.link === jsonTarget.target.link || checkFeature(target, 'enableArrayCollections');

const putSchemaIntoOneField = (schema: JsonSchema, name: string): JsonSchema => {
  const step = encodeURIComponent(name.replaceAll('~', '~0'));
  const moved = mapJsonSchema(schema, (node) => {
    const { $ref } = node;
    // Matches `#` and paths from the root, except those into `definitions` and `$defs`. Anchors
    // such as `#address` and other documents don't match.
    const isIntoRoot = typeof $ref === 'string' && /^#($|\/(?!definitions\/|\$defs\/))/.test($ref);
    // What stood at the root now stands one property deeper, so references have to follow. For the
    // name `tags`, `#` becomes `#/properties/tags`, and `#/items` becomes
    // `#/properties/tags/items`.
    return isIntoRoot ? { ...node, $ref: `#/properties/${step}${$ref.slice(1)}` } : node;
  });

  return {
    ...pick(moved, documentKeywords),
    type: 'object',
    properties: { [name]: omit(moved, [...documentKeywords, 'collectionName']) },
  };
};

/**
 * Puts the fields of a choice in the place of the choice itself, at all levels. `path` is what
 * `reduce` reports, and fields without a name, such as array items, add nothing to it.
 */
const withoutChoices = <Item extends TreeItem>(item: Item, path: string, reduce: (name: string) => void): Item => {
  const { properties, definitions } = item;
  const dissolve = (field: Field): readonly Field[] => {
    if (!isChoice(field)) return [withoutChoices(field, field.name ? `${path}.${field.name}` : path, reduce)];

    const { choice, properties: subschemas = [] } = field;
    // All parts of an `allOf` hold together, so none has to be dropped.
    if (choice !== 'allOf') reduce(path);
    // Keeps all parts of `allOf`, none of `not` and the first of other choices. A kept reference
    // becomes an ordinary field named after its last step, so `#/definitions/address` gives
    // `address`. A kept part without properties leaves nothing behind.
    return subschemas
      .slice(0, choice === 'allOf' ? undefined : choice === 'not' ? 0 : 1)
      .flatMap((kept) =>
        isReference(kept)
          ? [{ ...omit(kept, ['subschema']), name: kept.$ref?.split('/').at(-1) }]
          : (kept.properties?.flatMap(dissolve) ?? []),
      );
  };
  // Dissolved parts may bring the same name twice, and then the first field wins. Fields without a
  // name are grouped by their id, so they don't displace one another.
  const named = (fields: readonly Field[]): readonly Field[] =>
    [...Map.groupBy(fields, ({ name, id }) => name ?? id).values()].flatMap((same) => same.slice(0, 1));

  return {
    ...item,
    ...(properties && { properties: named(properties.flatMap(dissolve)) }),
    ...(definitions && { definitions: withoutChoices(definitions, path, reduce) }),
  };
};

/** Items of arrays and subschemas get their meaning from their place, and keep it. */
const inAlphabeticalOrder = <Item extends TreeItem>(item: Item): Item => {
  const { properties, definitions } = item;
  const isNamed = ({ name, arrayItem, subschema, conditional, type }: Field): boolean =>
    name !== undefined && !arrayItem && !subschema && !conditional && type !== 'conditional';
  const below = properties?.map(inAlphabeticalOrder);
  // The fixed locale keeps the order the same on every machine.
  const named = below
    ?.filter(isNamed)
    .toSorted((left, right) => (left.name ?? '').localeCompare(right.name ?? '', 'en'));

  // Fields that aren't sorted follow the sorted ones in their old order: `b`, an array item, `a`
  // becomes `a`, `b`, the array item.
  return {
    ...item,
    ...(below && { properties: [...(named ?? []), ...below.filter((field) => !isNamed(field))] }),
    ...(definitions && { definitions: inAlphabeticalOrder(definitions) }),
  };
};
