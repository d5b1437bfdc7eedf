import { memoize, memoizeFew } from '../../common/memoize.ts';
import { isEqual } from '../../common/records.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, ReferenceDiff, ReferenceDiffEntry, TreeItem } from '../../model/field.ts';
import { type IdPath, withIdsOf } from '../../model/ids.ts';
import { getProperty, omit, pick, textOf } from '../../model/objects.ts';
import {
  contentKeys,
  definitionOnlyKeys,
  fieldRoleKeys,
  nameKeys,
  relationshipLinkKeys,
  typeKeys,
} from '../../model/propertyRoles.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import { markUnsized } from '../columnTypes/unsizedColumns.ts';
import { convertMultipleToRegularField } from '../convert/multipleTypes.ts';
import {
  getChildValueTypes,
  getDefaultType,
  getParentType,
  isTechnicalType,
  typeOf,
} from '../fieldTypes/fieldTypes.ts';
import { findJsonType, getJsonTypeName, isJsonType, type JsonKind } from '../fieldTypes/jsonTypes.ts';
import { canContainTypeWhenEmptyParent } from '../fieldTypes/nesting.ts';
import { getFieldByType } from '../items/newFields.ts';
import { getCompositeKeywords } from '../keys/fieldKeys.ts';
import { findType, type FoundType, getHeldType, getModes, type TypeMapping } from './findType.ts';
import { getImpliedValues, withSizesFor } from './sizes.ts';
import { hasTypeWithTimeZone } from './timeZones.ts';

export interface TargetChange extends TypeMapping {
  /** Whether the new target may use a type for a field. */
  readonly checkTypeAllowed?: (field: Field, path: IdPath, type: string) => boolean;
  /** Whether to mark columns without a size, for `fitUnsized`. Otherwise, they have that of a new column. */
  readonly marksUnsized?: boolean;
}

/** Converts fields to the types of another target, at every depth. */
export const convertFieldTypes = (
  change: TargetChange,
  fields: readonly Field[] | undefined,
  path: IdPath = [],
): readonly Field[] =>
  mapProperties(fields, (field, { path: own, parent }) => convertChild(change, { field, parent, path: own }), { path });

/** @param place.parent the converted parent, which may allow only a few types */
const convertChild = (
  change: TargetChange,
  { field, parent, path }: { readonly field: Field; readonly parent: TreeItem | undefined; readonly path: IdPath },
): Field => {
  const { to, checkTypeAllowed = () => true } = change;
  // In a polyglot model, entities are among the definitions. They have no type to convert.
  if (getProperty(field, 'definitionEntityType') && getProperty(field, 'definitionEntityType') !== 'modelDefinition') {
    return withConvertedDefinitions(change, field, path);
  }
  if (isJsonType(to, getHeldType(to, parent))) return convertToJsonType(change, field);

  const allowed = getChildValueTypes(to, typeOf(parent), textOf(parent?.subtype));
  const fits = (type: string): boolean =>
    allowed.length > 0 ? allowed.includes(type) : canContainTypeWhenEmptyParent(to, type);
  const converted = convertFieldType(
    { ...change, checkTypeAllowed: (item, place, type) => fits(type) && checkTypeAllowed(item, place, type) },
    field,
    path,
  );
  const [first] = allowed;
  return first && !isTechnicalType(converted.type) && !fits(typeOf(converted))
    ? withType(to, field, { type: first })
    : detectSubtype(change, field, converted);
};

/** A list without a subtype gets the one that allows its first child, unless that is the default subtype. */
const detectSubtype = (change: TargetChange, original: Field, converted: Field): Field => {
  const subtypes = original.subtype ? [] : getSubtypesChildTypes(change.to, typeOf(converted));
  const first = subtypes.length > 0 && original.properties?.find(({ type }) => !isTechnicalType(type));
  if (!first) return converted;

  const child = convertFieldType(change, first);
  const index = [typeOf(child), child.type]
    .map((type) => subtypes.findIndex(({ childTypes }) => childTypes.includes(type)))
    .find((found) => found >= 0);
  return index ? { ...converted, subtype: subtypes[index]?.subtype } : converted;
};

/** The subtypes of a type, the default first, each with the types that it allows for children. */
const getSubtypesChildTypes = ({ fieldConfiguration }: TargetConfigs, type: string) =>
  Object.entries(fieldConfiguration.parentChildMap.subtypes[type] ?? {}).map(([subtype, { childValueType = [] }]) => ({
    subtype,
    childTypes: childValueType,
  }));

const withConvertedDefinitions = (change: TargetChange, item: Field, path: IdPath): Field => {
  const { definitions }: TreeItem = item;
  if (!definitions?.properties) return item;

  const properties = convertFieldTypes(change, definitions.properties, [...path, definitions.id]);
  return { ...item, definitions: { ...definitions, properties } };
};

/** Converts one field: its type, and the properties that the new type has. Its children stay as they are. */
export const convertFieldType = (change: TargetChange, field: Field, path: IdPath = []): Field => {
  if (field.type === 'multiple')
    return convertAlternatives(withKnownKeys(change.to, field), (each) => convertFieldType(change, each, path));
  if (isTechnicalType(typeOf(field)) || isTechnicalType(field.type)) {
    const { referenceDiff } = field;
    const kept = withKnownKeys(change.to, field);
    return referenceDiff ? { ...kept, referenceDiff: convertDifferences(change, referenceDiff) } : kept;
  }

  const { to, checkTypeAllowed = () => true } = change;
  const found = findType({ ...change, field, isUsable: (type) => checkTypeAllowed(field, path, type) });
  const sized = withType(to, field, found);
  const converted = change.marksUnsized ? markUnsized(to, sized, listSizes(field, sized)) : sized;
  const mode = found.mode ?? textOf(found.values?.['mode']) ?? field.mode;
  const subtype = found.subtype ?? field.subtype ?? converted.subtype;

  const result = withSubtype(to, withMode({ target: to, field: converted, mode, oldType: typeOf(field) }), subtype);
  const whole = withOpenEnds(change, field, { result, found });
  // The target may have no such type, but the table that the field becomes and the key that leads there need this.
  return change.normalization && field.properties ? { ...whole, ...pick(field, ['description', 'required']) } : whole;
};

/** The sizes that a field has, or that its type implies. "Any length" is none: a key needs a limit. */
const listSizes = (field: Field, converted: Field): Readonly<Record<string, unknown>> =>
  omit({ ...getImpliedValues(field.mode || typeOf(field), converted), ...field }, ['hasMaxLength']);

/**
 * Notes on the field which type or mode was only chosen because the new target needs one, while the old field had none.
 */
const withOpenEnds = ({ from }: TargetChange, field: Field, { result, found }: Conversion): Field => {
  const isTypeOpen = field.quorvelanMeta?.untoldType === typeOf(field);
  const { mode } = found.values ?? {};
  const isModeOpen = mode !== undefined && !field.mode && getModes(from, typeOf(field)).length > 0;
  if (!isTypeOpen && !isModeOpen) return result;

  const notes = { ...(isTypeOpen && { untoldType: typeOf(result) }), ...(isModeOpen && { untoldMode: result.mode }) };
  return { ...result, quorvelanMeta: { ...result.quorvelanMeta, ...notes } };
};

interface Conversion {
  readonly result: Field;
  readonly found: FoundType;
}

/** Removes a reference's flags for composite keys that the target doesn't have. */
const withKnownKeys = (target: TargetConfigs, field: Field): Field => {
  const keywords = getCompositeKeywords(field);
  if (keywords.length === 0) return field;

  const { blank } = describeType(target)(getDefaultType(target));
  const known = getCompositeKeywords({ id: '', ...blank });
  const { valid, unknown = [] } = Object.groupBy(keywords, (each) => (known.includes(each) ? 'valid' : 'unknown'));
  return { ...omit(field, ['compositeKey', ...unknown]), ...(valid && { compositeKey: valid }) };
};

/** Converts the differences that a polyglot reference has from its definition. */
export const convertDifferences = <Difference extends ReferenceDiff>(
  change: TargetChange,
  difference: Difference,
): Difference => {
  const { properties, definitions } = difference;
  const convertEntries = (entries: readonly ReferenceDiffEntry[]): readonly ReferenceDiffEntry[] =>
    entries.flatMap((entry): readonly ReferenceDiff[] =>
      isAddedInReference(entry)
        ? convertFieldTypes(change, [entry as ReferenceDiff as Field])
        : [convertDifferences(change, entry)],
    ) as readonly ReferenceDiffEntry[];

  return {
    ...difference,
    ...(properties && { properties: convertEntries(properties) }),
    ...(definitions?.properties && {
      definitions: { ...definitions, properties: convertEntries(definitions.properties) },
    }),
  };
};

/** Two types may be the same one in the other target. A field with a single type left becomes an ordinary one. */
const convertAlternatives = (field: Field, convert: (alternative: Field) => Field): Field => {
  const converted = (field.multipleTypes ?? []).map(convert);
  const multipleTypes = [...Map.groupBy(converted, typeOf).values()].flatMap((same) => same.slice(0, 1));
  const changed = { ...field, ...(field.multipleTypes && { multipleTypes }) };

  return multipleTypes.length === 1 ? convertMultipleToRegularField(changed, multipleTypes[0]) : changed;
};

/** Inside of a JSON text there are only the types of JSON. */
const convertToJsonType = (change: TargetChange, field: Field): Field => {
  const { from, to } = change;
  if (field.type === 'multiple') return convertAlternatives(field, (each) => convertToJsonType(change, each));
  if (isTechnicalType(field.type)) return field;

  const kind = getJsonKind(from, field);
  return withType(to, field, { type: findJsonType(to, kind) ?? kind });
};

/** The JSON type of a field's values. */
export const getJsonKind = (target: TargetConfigs, field: Field): JsonKind => {
  const name = getJsonTypeName(target, getHeldType(target, field));

  return jsonKinds[name] ?? jsonKinds[getParentType(target, name)] ?? 'string';
};

const jsonKinds: Readonly<Record<string, JsonKind | undefined>> = {
  numeric: 'number',
  number: 'number',
  integer: 'number',
  document: 'object',
  object: 'object',
  array: 'array',
  boolean: 'boolean',
  null: 'null',
};

const withType = (target: TargetConfigs, field: Field, { type, mode, values }: FoundType): Field => {
  const { blank, hasIds, keywords } = describeType(target)(type);
  const created = hasIds ? withIdsOf(field.id, () => getFieldByType({ target, type })) : blank;
  const sized = withSizesFor(target, { ...created, ...(mode && { mode }) }, field);
  // The length of a new field would cut values that had no limit.
  const isOpenEnded = sized.hasMaxLength === true && !keywords.includes('hasMaxLength');

  return {
    ...omit(created, ['name', ...(isOpenEnded ? ['length'] : [])]),
    ...pick(sized, keywords),
    ...(keywords.includes('hasTimeZone') && hasTypeWithTimeZone(field) && { hasTimeZone: true }),
    ...values,
    type: created.type,
    id: field.id,
  };
};

/**
 * The properties of a new field of a type, and those that a converted one keeps. Values with ids are created for each
 * field.
 */
const describeType = memoize((target: TargetConfigs) =>
  memoizeFew((type: string) => {
    const create = (id: string) => withIdsOf(id, () => getFieldByType({ target, type }));
    const blank = create('one');
    const properties = getConfigStructureByItemAndCategory({ target, item: blank, category: 'field' });
    const declared = properties.flatMap(({ fieldKeyword }) => fieldKeyword ?? []);
    const shared = Object.keys(target.modelConfigJSON.field ?? {});
    const keywords = new Set([...declared, ...shared, ...keptKeys, ...getCompositeKeywords(blank as Field)]);

    return {
      blank,
      hasIds: !isEqual(blank, create('another')),
      keywords: [...keywords].filter((key) => ![...typeKeys, 'synonym'].includes(key)),
    };
  }),
);

/**
 * Chooses a mode of the new type: the same one, one with the name of the old type, the type's default, or its first.
 */
const withMode = ({
  target,
  field,
  mode,
  oldType,
}: {
  readonly target: TargetConfigs;
  readonly field: Field;
  readonly mode: string | undefined;
  readonly oldType: string;
}): Field => {
  const modes = getModes(target, typeOf(field));
  if (modes.length === 0) return omit(field, ['mode']);
  if (mode && modes.includes(mode)) return { ...field, mode };

  const preset = target.fieldConfiguration.defaultsValue[typeOf(field)]?.['mode'];
  const chosen = modes.find((name) => name.startsWith(oldType)) ?? (typeof preset === 'string' ? preset : modes[0]);
  return { ...field, mode: chosen };
};

const withSubtype = (target: TargetConfigs, field: Field, subtype: string | undefined): Field => {
  const subtypes = Object.keys(target.fieldConfiguration.parentChildMap.subtypes[typeOf(field)] ?? {});
  if (subtypes.length === 0 || !subtype) return omit(field, ['subtype']);
  if (subtypes.includes(subtype)) return { ...field, subtype };

  const [first] = subtypes;
  return first === typeOf(field) ? omit(field, ['subtype']) : { ...field, subtype: first };
};

/** Properties that identify the field and its place. They are declared by no target. */
const keptKeys = [
  ...nameKeys,
  ...contentKeys,
  ...fieldRoleKeys,
  'quorvelanMeta',
  'displayName',
  'primaryKey',
  'sources',
  'multipleTypes',
  ...definitionOnlyKeys,
  ...relationshipLinkKeys,
];
