import { memoize } from '../../common/memoize.ts';
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { checkFeature, checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import type { Field, Role, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { isBlank, isRecord, listOrEmpty, omit, ownValue, textOf } from '../../model/objects.ts';
import { definitionOnlyKeys } from '../../model/propertyRoles.ts';
import { isChoice, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getName, getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { asAnyValue } from './anyValue.ts';
import { admitNeighbours } from './branchNames.ts';
import {
  allowsMoreItems,
  type Children,
  countAlternatives,
  groupChildren,
  isInDocument,
  isOneSchemaForAllItems,
} from './children.ts';
import { getOwnPointer, getPointer } from './definitionPointers.ts';
import { findDefinition } from './findDefinition.ts';
import { type JsonSchema, listSchemas, mapSubschemas } from './jsonSchema.ts';
import { draftWords, isOfLaterDraft } from './keywords.ts';
import { describeOthers, isNoneOfOthers } from './noneOfOthers.ts';
import { getStandardType } from './standardTypes.ts';
import { deleteWrongValues } from './validValues.ts';
import { addKeywords, writeSchemaText } from './writeKeywords.ts';
import type { Writing } from './writing.ts';

/** A schema that is still being put together. */
type Node = Record<string, unknown>;

/** The schema of an item, including all items below it. */
export const writeNode = (item: TreeItem, writing: Writing): JsonSchema => {
  const node = writeOwnNode(item, writing);
  // The field may have been made an obligatory one since.
  const mayBeNull = item.quorvelanMeta?.mayBeNull === true && item.required !== true;
  // A target's own writer expects one type.
  return mayBeNull && (writing.omitsUntoldTypes || !writing.forScripts) ? withNull(node) : node;
};

/** Adds null to the allowed values, whatever else limits them. */
const withNull = (node: JsonSchema): JsonSchema => {
  const { type, enum: allowed, $ref, ...beside } = node;
  if ($ref !== undefined) return { ...beside, anyOf: [{ $ref }, { type: 'null' }] };
  const choices = ['oneOf', 'anyOf'].flatMap((keyword) => {
    const alternatives = listSchemas(node[keyword]);
    const isTyped = alternatives.length > 0 && alternatives.every((alternative) => alternative['type'] !== undefined);
    return isTyped ? [[keyword, [...alternatives, { type: 'null' }]] as const] : [];
  });

  return {
    ...node,
    ...(type !== undefined && { type: [...new Set([type, 'null'].flat())] }),
    ...(Array.isArray(allowed) && { enum: [...new Set([...allowed, null])] }),
    ...Object.fromEntries(choices),
  };
};

const writeOwnNode = (marked: TreeItem, writing: Writing): JsonSchema => {
  const item = deleteWrongValues(writing, marked);
  if (isReference(item)) return writeReference(item, writing);
  // A choice or condition that is a definition has no schema around it that could hold its keywords.
  if (isChoice(item) || item.type === 'conditional') {
    return writeNode({ id: item.id, type: 'any', properties: [item as Field] }, writing);
  }

  const node: Node = {};
  const alternatives = item.multipleTypes?.map((each) => deleteWrongValues(writing, each));
  addType(node, item.type === 'multiple' ? (alternatives ?? []) : [item], writing);
  addOwnValues(node, item, writing);
  if (item.type === 'multiple') addAlternatives(node, alternatives ?? [], writing);
  else if (writing.schemaType !== 'extended') addNarrowing(node, item, writing);
  if (item.properties?.some(isInDocument)) addChildren(node, item, writing);
  else if (node['type'] === 'object' && !item.subschema) node['properties'] = {};
  // Only a list of positions leaves others open; strict validators refuse the keyword anywhere else.
  if (writing.schemaType !== 'extended' && !Array.isArray(node['items'])) delete node['additionalItems'];
  addDependentSchemas(node, item, writing);
  // Without a type, a schema with children is taken for an object or an array.
  const looksTyped =
    item.type === 'any' && ['properties', 'patternProperties', 'items', 'prefixItems'].some((key) => key in node);
  if (looksTyped && writing.schemaType === 'extended') node['childType'] = 'any';

  // A target's own writer would take the added names for fields.
  return writing.forScripts ? node : admitNeighbours(node, ($ref) => writeBelow(writing.referents.get($ref), writing));
};

const addType = (node: Node, alternatives: readonly TreeItem[], writing: Writing): void => {
  const types = [...new Set(alternatives.map((item) => getTypeName(item, writing)))];
  if (types.length === 0 || types.includes(undefined)) return;
  node['type'] = types.length === 1 ? types[0] : types;

  const [item] = alternatives;
  const keepsFamily = item?.childType && checkFeature(writing.target, 'forwardEngineering.jsonSchema.keepParentType');
  if (keepsFamily && writing.schemaType === 'extended' && types.length === 1) {
    Object.assign(node, { type: item.type === 'document' ? 'object' : item.type, childType: item.childType });
  }
};

const getTypeName = (item: TreeItem, { target, schemaType, omitsUntoldTypes }: Writing): string | undefined => {
  const own = typeOf(item);
  if (typeless.has(own) || (omitsUntoldTypes && item.quorvelanMeta?.untoldType === own)) return undefined;
  if (schemaType === 'extended' && own === 'numeric' && item.mode === 'integer64')
    return omitsUntoldTypes && item.quorvelanMeta?.untoldMode === 'integer64' ? 'integer' : 'long';

  return schemaType === 'extended' && !families.has(own) ? own : getStandardType(target, item).type;
};

const typeless: ReadonlySet<string> = new Set(['any', 'conditionalItem', '']);
const families: ReadonlySet<string> = new Set(['numeric', 'document', 'subschema']);

const addOwnValues = (node: Node, item: TreeItem, writing: Writing): void => {
  const isNameless = item.arrayItem || item.subschema;
  const title = isNameless ? item.displayName : item.code && item.name;
  if (title) node['title'] = title;
  if (item.schemaId) Object.assign(node, writeId(item.schemaId, writing.schemaDraftVersion));
  addKeywords(node, item, writing);
  if (!writing.removeIds) node['GUID'] = item.id;
  if (writing.forScripts && item.arrayItem) addForScripts(node, item, writing);
  if (writing.forScripts && item.role?.roleType) node['role'] = writeRole(item.role, writing);
};

/** Newer drafts have their own keyword for the name of a part. A pointer to the part isn't such a name. */
const writeId = (id: string, draft: JsonSchemaDraft): Node => {
  if (!id.startsWith('#') || isOfLaterDraft('$anchor', draft)) return { [draftWords[draft].id]: id };
  return /^#[a-z_][\w.-]*$/i.test(id) ? { $anchor: id.slice(1) } : {};
};

/** The role of a node in a delta model. If it has fields, it is the object as it was before. */
const writeRole = (role: Role, writing: Writing): Node => {
  const { id, properties, ...values } = role;
  const fields = properties?.map((field) => [getNameInDatabase(field), writeNode(field, writing)]);
  return { ...omit(values, ['definitions']), GUID: id, ...(fields && { properties: Object.fromEntries(fields) }) };
};

const addForScripts = (node: Node, { required, name, code }: TreeItem, { target }: Writing): void => {
  if (required === true) node['required'] = true;
  if (checkFeature(target, 'enableArrayItemName')) Object.assign(node, name && { name }, code && { code });
};

/** Adds the limits of the target's type that JSON's type doesn't have, unless the field has them itself. */
const addNarrowing = (node: Node, item: TreeItem, { target, schemaDraftVersion }: Writing): void => {
  const standard = getStandardType(target, item);
  for (const keyword of ['format', 'pattern', 'contentEncoding'] as const) {
    if (standard[keyword] && !isOfLaterDraft(keyword, schemaDraftVersion)) node[keyword] ??= standard[keyword];
  }
};

/** An enumeration holds for all types of a schema, so it gets the values of them all. */
const addAlternatives = (node: Node, alternatives: readonly TreeItem[], writing: Writing): void => {
  const lists = alternatives.map((alternative) => {
    const own: Node = {};
    addKeywords(own, omit(alternative, ['sample']), writing);
    for (const [keyword, value] of Object.entries(own)) node[keyword] ??= value;
    // If other values are all that is allowed, none of this type's remain.
    return Array.isArray(alternative.enum) ? listOrEmpty(own['enum']) : undefined;
  });
  if (!lists.some((list) => list && list.length > 0)) return;

  const values = alternatives.flatMap((alternative, index): readonly unknown[] => {
    const { type = '' } = getStandardType(writing.target, alternative);
    return lists[index] ?? ownValue(allValues, type) ?? [];
  });
  node['enum'] = [...new Set(values)];
};

/** All values of the types that have only a few. */
const allValues: Readonly<Record<string, readonly unknown[]>> = { null: [null], boolean: [true, false] };

const addChildren = (node: Node, item: TreeItem, writing: Writing): void => {
  const children = groupChildren(writing.target, item);
  addProperties(node, { item, fields: children.named }, writing);
  addItems(node, { item, children }, writing);
  addChoices(node, { item, children }, writing);
  if (isOfLaterDraft('if', writing.schemaDraftVersion)) {
    if (children.conditionals.some(({ properties }) => properties?.some((branch) => branch.properties?.length)))
      writing.warn(
        `The conditions ("if", "then", "else") of "${getName(writing.root)}" were left out: ${writing.schemaDraftVersion} has none.`,
      );
    return;
  }

  for (const conditional of children.conditionals) {
    const branches = writeConditional(conditional, writing);
    if (!('if' in node)) Object.assign(node, branches);
    else if (!isBlank(branches)) node['allOf'] = [...listSchemas(node['allOf']), branches];
  }
};

const addProperties = (
  node: Node,
  { item, fields }: { readonly item: TreeItem; readonly fields: readonly Field[] },
  writing: Writing,
): void => {
  const [properties, patterns]: [[string, JsonSchema][], [string, JsonSchema][]] = [[], []];
  const required = new Set<string>();
  const isClosed = [node['additionalProperties'], node['unevaluatedProperties']].includes(false);
  const isBranch = Boolean(item.subschema ?? (item as Field).conditional);
  const isValidator = writing.omitsUntoldTypes && writing.forScripts;
  for (const field of fields) {
    const name = getNameInDatabase(field);
    const definition = isReference(field) ? findDefinition(field, writing) : undefined;
    const isPattern = field.isPatternField ?? definition?.isPatternField;
    const isRequired = !isPattern && (field.required ?? definition?.required) === true;
    if (isRequired) required.add(name);
    // For such a field, the list of required names is enough in a validator that doesn't forbid undeclared ones. Other
    // schemas declare it for programs that make types of them, unless that would allow what the source forbids.
    const isUntold = field.quorvelanMeta?.isOnlyRequired === true;
    const isBrief = isValidator ? !isClosed : isUntold && (isBranch || isClosed);
    const anyValue = isRequired && (isBrief || isUntold) ? asAnyValue(writing.target, field) : undefined;
    if (anyValue && isBrief && saysNothing(writeNode(anyValue, writing))) continue;
    (isPattern ? patterns : properties).push([name, writeNode(isUntold && anyValue ? anyValue : field, writing)]);
  }

  if (properties.length > 0) node['properties'] = Object.fromEntries(properties);
  if (patterns.length > 0) node['patternProperties'] = Object.fromEntries(patterns);
  if (required.size > 0) node['required'] = [...required];
  addDependencies(node, fields, writing);
};

const saysNothing = (schema: JsonSchema): boolean =>
  Object.entries(schema).every(
    ([key, value]) => value === true && ['isActivated', 'additionalProperties'].includes(key),
  );

/** Writes which fields require others. A field lists those siblings by their ids, and in older files by name. */
const addDependencies = (node: Node, fields: readonly Field[], { schemaDraftVersion }: Writing): void => {
  const entries = fields.flatMap((field) => {
    const { dependencies } = field;
    if (!Array.isArray(dependencies)) return [];
    const siblings = fields.filter(({ id, name }) => dependencies.includes(id) || dependencies.includes(name));
    return siblings.length > 0
      ? [[getNameInDatabase(field), [...new Set(siblings.map(getNameInDatabase))]] as const]
      : [];
  });
  if (entries.length > 0) node[draftWords[schemaDraftVersion].dependencies] = Object.fromEntries(entries);
};

/** Older drafts have one keyword for dependent names and dependent schemas. */
const addDependentSchemas = (node: Node, item: TreeItem, writing: Writing): void => {
  const schemas =
    isOfLaterDraft('dependentSchemas', writing.schemaDraftVersion) && writeSchemaText(item.dependentSchemas, writing);
  if (!schemas) return;

  node['dependencies'] = { ...schemas, ...(isRecord(node['dependencies']) && node['dependencies']) };
};

interface Parent {
  readonly item: TreeItem;
  readonly children: Children;
}

const addItems = (node: Node, { item, children }: Parent, writing: Writing): void => {
  const draft = writing.schemaDraftVersion;
  const schemas = children.positions.map((field) => (field ? writeNode(field, writing) : {}));
  if (schemas.length === 0) return;
  if (isOneSchemaForAllItems(item, children, draft)) {
    node['items'] = schemas[0];
    return;
  }

  node[draftWords[draft].positions] = schemas;
  if (draft === '2020-12' && allowsMoreItems(item) !== undefined) node['items'] = Boolean(allowsMoreItems(item));
};

const addChoices = (node: Node, { item, children }: Parent, writing: Writing): void => {
  const repeated: JsonSchema[] = [];
  const siblings = children.choices.length > 0 ? (item.properties ?? []).filter(isInDocument) : [];
  for (const choice of children.choices) {
    const keyword = choice.choice ?? 'oneOf';
    const index = siblings.indexOf(choice);
    const before = children.items.length > 0 ? countPositions(siblings.slice(0, index)) : 0;
    // The copy of a definition is whole by itself.
    const alternatives = writeAlternatives(choice, writing).map((schema, place) =>
      isReference(choice.properties?.[place]) ? schema : shiftItems(schema, before, writing),
    );
    // "Not anything" would forbid every value.
    if (keyword === 'not' && alternatives.length === 0) continue;

    const written = {
      [keyword]: keyword === 'not' ? alternatives[0] : alternatives.length > 0 ? alternatives : [{}],
      ...describeChoice({ choice, keyword, index, isLast: index === siblings.length - 1 }, writing),
    };
    if (keyword in node) repeated.push(written);
    else Object.assign(node, written);
  }
  // A schema has each keyword once.
  if (repeated.length > 0) node['allOf'] = [...listSchemas(node['allOf']), ...repeated];
};

const writeAlternatives = ({ properties = [] }: Field, writing: Writing): readonly JsonSchema[] => {
  const schemas = properties.map((field) => writeNode(field, writing));

  return properties.map((field, place) => {
    const not = isNoneOfOthers(field) && describeOthers(schemas);
    return {
      ...schemas[place],
      ...(not && { not, ...(!writing.removeIds && { notGUID: field.properties?.[0]?.id }) }),
    };
  });
};

const countPositions = (fields: readonly Field[]): number =>
  fields.reduce((count, field) => count + (isChoice(field) ? countAlternatives(field) : 1), 0);

/** The items of an array's alternative come behind those that stand before the choice. */
const shiftItems = (alternative: JsonSchema, count: number, { schemaDraftVersion }: Writing): JsonSchema => {
  const { positions } = draftWords[schemaDraftVersion];
  const keyword = positions in alternative ? positions : 'items';
  const items = count > 0 ? listSchemas(alternative[keyword]) : [];
  if (items.length === 0) return alternative;

  return { ...omit(alternative, [keyword]), [positions]: [...Array.from({ length: count }, () => ({})), ...items] };
};

interface PlacedChoice {
  readonly choice: Field;
  readonly keyword: string;
  readonly index: number;
  readonly isLast: boolean;
}

/** A choice has no schema of its own, so its own values stand beside its keyword. */
const describeChoice = ({ choice, keyword, index, isLast }: PlacedChoice, writing: Writing): JsonSchema => {
  const { schemaType, removeIds, forScripts } = writing;
  const meta: Node = {};
  if (schemaType !== 'standard') addKeywords(meta, choice, writing);
  const isWorthIt = schemaType !== 'standard' && (forScripts || !isLast || !saysNothing(meta));

  return {
    ...(!removeIds && { [`${keyword}GUID`]: choice.id }),
    ...(isWorthIt && { [`${keyword}_meta`]: { ...meta, ...(choice.name && { name: choice.name }), index } }),
  };
};

const writeConditional = (conditional: Field, writing: Writing): JsonSchema => {
  const branches = (conditional.properties ?? [])
    .map((branch) => [branch.conditional ?? 'if', writeNode(branch, writing)] as const)
    .filter(([keyword, schema]) => keyword === 'if' || !isBlank(schema));

  return { ...Object.fromEntries(branches), ...(!writing.removeIds && { conditionalGUID: conditional.id }) };
};

const writeReference = (reference: TreeItem, writing: Writing): JsonSchema => {
  const { definitionsRender, schemaDraftVersion, schemaType, root } = writing;
  // The writer of a duality view follows references itself.
  if (root.duality === true && schemaType === 'extended') {
    return { ...omit(reference, ['id', 'error', 'quorvelanMeta']), ...(!writing.removeIds && { GUID: reference.id }) };
  }

  const definition = findDefinition(reference, writing);
  const pointer = definition && definitionsRender !== 'resolved' ? getPointer(reference, writing) : undefined;
  const content = definition && pointer === undefined ? copyDefinition(definition, writing) : undefined;

  const own: Node = {};
  const description = textOf(reference.refDescription);
  // Before 2019, everything beside `$ref` is ignored.
  const isDescribed = description && (content || !isOfLaterDraft('$defs', schemaDraftVersion));
  addOwnValues(own, omit(reference, ['$ref', ...(isDescribed ? ['refDescription'] : [])]), writing);
  if (isDescribed) own['description'] = description;

  if (content && definition) {
    return {
      ...omit(schemaType === 'extended' ? content : withoutAddresses(content), ['title', ...definitionOnlyKeys]),
      ...own,
      ...describeSource(reference, definition, writing),
    };
  }
  // A definition that can't be written in this place goes into the schema's own block.
  const $ref = pointer ?? (definition ? getOwnPointer(definition, writing) : reference.$ref);
  if (definition && $ref) writing.referents.set($ref, definition);
  return $ref === undefined ? own : { $ref, ...own };
};

/** A copy of a definition. Addresses must be unique, in a schema and among all that a validator has loaded. */
export const withoutAddresses = memoize((schema: JsonSchema): JsonSchema =>
  omit(mapSubschemas(schema, withoutAddresses), ['id', '$id', '$anchor']),
);

/**
 * Copies a definition in place of a reference. Copies that hold copies double the text with each level, so a schema has
 * limited room for large ones. Nothing for a definition inside of itself, and when that room is used up.
 */
const copyDefinition = (definition: TreeItem, writing: Writing): JsonSchema | undefined => {
  const { copies } = writing;
  const schema = writeBelow(definition, writing);
  const letters = schema ? measureText(schema).letters : 0;
  if (letters <= smallCopy) return schema;
  if (copies.letters + letters > roomForCopies) return undefined;

  copies.letters += letters;
  return schema;
};

const writeBelow = (definition: TreeItem | undefined, writing: Writing): JsonSchema | undefined => {
  const { copies } = writing;
  if (!definition || copies.depth > deepestCopy) return undefined;

  copies.depth += 1;
  const schema = writeDefinition(definition, writing);
  copies.depth -= 1;
  return schema;
};

const deepestCopy = 40;
const smallCopy = 5000;
const roomForCopies = 5_000_000;

/** About how long the text of a value will be. Each level indents all lines below it. */
export const measureText = memoize((value: object): { readonly lines: number; readonly letters: number } => {
  let lines = 2;
  let letters = 2;
  for (const each of Object.values(value)) {
    const inner = each && typeof each === 'object' ? measureText(each) : { lines: 1, letters: String(each).length };
    lines += inner.lines;
    letters += inner.letters + 4 * inner.lines + 12;
  }
  return { lines, letters };
});

/** The schema of a definition. Nothing while it is being written. */
export const writeDefinition = (definition: TreeItem, writing: Writing): JsonSchema | undefined => {
  const { written } = writing;
  if (!written.has(definition)) {
    written.set(definition, undefined);
    written.set(definition, writeNode(definition, writing));
  }

  return written.get(definition);
};

/** Tells writers of views which field of which entity a column shows. */
const describeSource = (reference: TreeItem, shown: TreeItem, writing: Writing): JsonSchema => {
  const { target, model, schemaType, removeIds } = writing;
  if (reference.refType !== 'collectionReference' || schemaType === 'standard' || removeIds) return {};

  const ids = { GUID: shown.id, refId: reference.id, ref: reference.ref };
  const entity = indexById(model.collections).get(reference.refIdPath?.[0] ?? '');
  if (!entity || checkStrictlyFeatureByPath(target, 'enableEntitiesForModelDefinitions') !== true) return ids;

  const container = indexById(model.buckets).get(entity.bucketId ?? '');
  return {
    ...ids,
    parentCollectionName: getNameInDatabase(entity),
    parentCollection: omit<TreeItem>(entity, ['properties', 'definitions']),
    ...(container && { parentBucketName: getNameInDatabase(container) }),
  };
};
