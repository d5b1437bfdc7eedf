import { encode } from '../../common/bson/encode.ts';
import { parseMarkedJson } from '../../common/bson/longNumbers.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { breaksFormat } from '../../config/values/checks/formats.ts';
import type { TreeItem } from '../../model/field.ts';
import { getProperty, deepPickBy, isBlank, isRecord, omit, ownValue, pick, textOf } from '../../model/objects.ts';
import { rewordForDraft } from '../../modelling/adapters/jsonSchemaDraft.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getPlainDefault, isPresentMoment, readTruth } from '../../modelling/fieldTypes/defaultValues.ts';
import { getName, getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { type KeyRow, mapKeyRows } from '../../modelling/keys/keyLinks.ts';
import { isPolyglotTarget } from '../../modelling/polyglot/links.ts';
import { getOwnPointer } from './definitionPointers.ts';
import { getPointerSteps, type JsonSchema } from './jsonSchema.ts';
import {
  countKeywords,
  getProperKeysBySpec,
  isOfLaterDraft,
  modelOnlyKeys,
  numberKeywords,
  renamedKeywords,
  valueKeywords,
} from './keywords.ts';
import { getKeyName } from './keyNames.ts';
import { getStandardType } from './standardTypes.ts';
import { toCount, toFullNumber } from './validValues.ts';
import type { Writing } from './writing.ts';

type Keywords = Record<string, unknown>;

/** Adds an item's own values to its schema: all but the name, the type and the children. */
export const addKeywords = (node: Keywords, item: TreeItem, writing: Writing): void => {
  const { schemaDraftVersion: draft, schemaType, unneededProps, allowedCustomProperties } = writing;
  const known = getProperKeysBySpec(draft);
  const values = prepare(item, writing);
  const isModeUntold = writing.omitsUntoldTypes && item.quorvelanMeta?.untoldMode === item.mode;

  for (const key in values) {
    if (modelOnlyKeys.has(key) || unneededProps.includes(key) || (key === 'mode' && isModeUntold)) continue;
    const renamed = ownValue(renamedKeywords, key);
    const keyword = renamed && known.has(renamed) ? renamed : key;
    if (isOfLaterDraft(keyword, draft)) {
      if (isLostLimit(keyword, getProperty(values, key))) warnOfLoss(keyword, writing);
      continue;
    }
    if (schemaType === 'standard' && !known.has(keyword) && !allowedCustomProperties.includes(keyword)) continue;

    const value = key === 'default' ? writeDefault(values, writing) : writeFilled(key, values, writing);
    if (value !== undefined) node[keyword] ??= value;
  }
  if (schemaType !== 'extended' && hasLengthOfText(writing.target, item)) node['maxLength'] ??= toCount(item.length);
};

/**
 * Whether a limit is lost in this draft, or what a program would go by. Other keywords of later drafts have a replacement
 * in the earlier ones, or say little.
 */
const isLostLimit = (keyword: string, value: unknown): boolean => {
  if (keyword === 'propertyNames') return isRecord(value) && !isBlank(writePropertyNames(value));
  const isClosing = ['unevaluatedProperties', 'unevaluatedItems'].includes(keyword) && value === false;
  const isMark = ['readOnly', 'writeOnly', 'deprecated'].includes(keyword) && value === true;
  return (
    isClosing || isMark || (['contains', 'minContains', 'maxContains', 'examples'].includes(keyword) && !isBlank(value))
  );
};

const warnOfLoss = (keyword: string, { root, schemaDraftVersion, warn }: Writing): void =>
  warn(`"${keyword}" was left out of "${getName(root)}": ${schemaDraftVersion} has no such keyword.`);

/** Whether the length of a column is the number of letters that it can hold. */
const hasLengthOfText = (target: TargetConfigs, item: TreeItem): boolean => {
  if (!toCount(item.length) || item.hasMaxLength === true) return false;
  const { type, format, contentEncoding } = getStandardType(target, item);
  return type === 'string' && !format && !contentEncoding;
};

const prepare = (item: TreeItem, writing: Writing): TreeItem => {
  const { target, modelDraft, schemaDraftVersion: draft, schemaType } = writing;
  const isReworded = modelDraft !== draft || 'exclusiveMinimum' in item || 'exclusiveMaximum' in item;
  const reworded = isReworded && rewordedKeys.some((key) => key in item) ? rewordForDraft(item, draft) : item;
  const named = schemaType === 'standard' ? reworded : nameKeyFields(reworded, writing);
  const { customProperties } = named;

  return isRecord(customProperties) && target.featuresConfigJSON['hasCustomProperties'] === true
    ? { ...customProperties, ...omit(named, ['customProperties']) }
    : named;
};

const rewordedKeys = ['exclusiveMinimum', 'exclusiveMaximum', 'const', 'examples', 'sample'];

/** Keys and indexes have their fields by ids, which mean nothing to readers of the schema. So those become names. */
const nameKeyFields = (item: TreeItem, { target, model, root, schemaType, forScripts }: Writing): TreeItem => {
  const change = (row: KeyRow): KeyRow => {
    if (row.keyId === undefined) return row;
    // A target's own writer expects the name of the field alone.
    const field = indexFields(root).get(row.keyId)?.field;
    const alone = field ? getNameInDatabase(field) : model.idToNameHashTable?.[row.keyId];
    const name = forScripts ? alone : (getKeyName(model, root, row) ?? alone);
    return name === undefined
      ? row
      : { name, ...omit(row, ['name', 'path', ...(schemaType === 'extended' ? [] : ['keyId'])]) };
  };

  return mapKeyRows({ target, item, category: item.id === root.id ? 'collection' : 'field', change });
};

const writeFilled = (key: string, item: TreeItem, writing: Writing): unknown => {
  const value = isBlank(getProperty(item, key)) ? undefined : writeValue(key, item, writing);
  return isBlank(value) ? undefined : value;
};

/** Only a schema for the application itself, or for a plugin, has the default of a column as it is stored. */
const writeDefault = (item: TreeItem, writing: Writing): unknown => {
  const { target, schemaType } = writing;
  const { default: stored } = item;
  const value = schemaType === 'standard' ? getPlainDefault(target, item) : stored;
  if (value === '') return schemaType === 'standard' && isPlainText(target, item) ? value : undefined;
  const written = isBlank(value) ? undefined : toValueOfType(value, item, writing);
  const isVain = schemaType === 'standard' && isExpressionOf(target, item, { stored, written });
  return isBlank(written) || isVain ? undefined : written;
};

const isPlainText = (target: TargetConfigs, item: TreeItem): boolean =>
  (item.multipleTypes ?? [item]).some((each) => {
    const { type, ...limits } = getStandardType(target, each);
    return type === 'string' && isBlank(limits);
  });

/** Nothing for a value that the keyword can't have: one wrong value makes validators refuse a whole schema. */
const writeValue = (key: string, item: TreeItem, writing: Writing): unknown => {
  const value = getProperty(item, key);
  if (countKeywords.has(key)) return toCount(value);
  if (numberKeywords.has(key)) return key === 'multipleOf' && !(Number(value) > 0) ? undefined : toFullNumber(value);
  if (valueKeywords.has(key)) return toValueOfType(value, item, writing);

  switch (key) {
    case 'exclusiveMinimum':
    case 'exclusiveMaximum':
      if (writing.schemaDraftVersion !== 'draft-04') return toFullNumber(value);
      return isBlank(item[key === 'exclusiveMinimum' ? 'minimum' : 'maximum']) ? undefined : Boolean(value);
    case 'enum':
      return Array.isArray(value) ? [...new Set(toValuesOfType(value, item, writing))] : undefined;
    case 'examples':
      return Array.isArray(value) ? toValuesOfType(value, item, writing) : [parseMarkedJson(value)].flat();
    case 'contains':
    case 'dependentSchemas':
      return writeSchemaText(value, writing);
    case 'propertyNames':
      return isRecord(value) ? writePropertyNames(value) : undefined;
    case 'additionalItems':
      // The newest draft uses `items` for this.
      return writing.schemaDraftVersion === '2020-12' ? undefined : value;
    case 'mode':
      return writing.schemaType === 'full' && value === 'int' ? undefined : value;
    default:
      return writing.removeIds && typeof value === 'object' ? deepPickBy(value, (_, name) => name !== 'id') : value;
  }
};

/**
 * Subschemas that a model holds as text. The definitions that they name are added to the schema, under this draft's
 * keyword.
 */
export const writeSchemaText = (text: unknown, writing: Writing): JsonSchema | undefined => {
  const schema = parseMarkedJson(text);
  const repoint = (key: string, value: unknown): unknown => {
    const [start] = (key === '$ref' && /^#\/(?:definitions|\$defs)\/[^/]+/.exec(String(value))) || [];
    const name = start && getPointerSteps(start)[1];
    const find = ({ definitions }: Pick<TreeItem, 'definitions'>) =>
      definitions?.properties?.find((each) => getNameInDatabase(each) === name);
    const definition = name && (find(writing.root) ?? find(writing.model));
    return definition ? getOwnPointer(definition, writing) + String(value).slice(start.length) : value;
  };

  return isRecord(schema) ? JSON.parse(JSON.stringify(schema, repoint)) : undefined;
};

const toValuesOfType = (values: readonly unknown[], item: TreeItem, writing: Writing): readonly unknown[] =>
  values.map((value) => toValueOfType(value, item, writing));

/** The properties pane stores what a person types as text. */
const toValueOfType = (value: unknown, item: TreeItem, { target, schemaType }: Writing): unknown => {
  if (typeof value !== 'string' || item.type === 'multiple') return value;

  const { type, format } = getStandardType(target, item);
  switch (type) {
    case 'number':
    case 'integer':
      // A JavaScript number would lose digits that these types are meant to keep.
      return schemaType === 'extended' && item.mode === 'decimal128' ? value : (toFullNumber(value) ?? value);
    case 'boolean':
      return readTruth(value) ?? false;
    case 'object':
    case 'array':
    case 'null':
      return parseMarkedJson(value);
    default:
      return schemaType === 'extended' ? encode({ type: item.type, data: value }) || value : asMoment(value, format);
  }
};

/** Adds what a database leaves out and the format needs: a zone, and midnight as the time of a day. */
const asMoment = (value: string, format: string | undefined): string => {
  const [, day, minute = '00:00', second = ':00', zone = 'Z'] =
    (format === 'date-time' &&
      /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d)(:\d\d(?:\.\d+)?)?\s*(Z|[+-]\d\d:?\d\d)?)?$/i.exec(value)) ||
    [];
  return day ? `${day}T${minute}${second}${zone}` : value;
};

/** The default of a column is often an expression: `now()`, `nextval('lot')`. */
const isExpressionOf = (
  target: TargetConfigs,
  item: TreeItem,
  { stored, written }: { readonly stored: unknown; readonly written: unknown },
): boolean => {
  const { type, format } = getStandardType(target, item);
  if (typeof written !== 'string' || !(target.target.pluginPath || isPolyglotTarget(target))) return false;
  return type === 'string'
    ? breaksFormat(format, written) || isPresentMoment(stored) || /^[\w.]+\(.*\)$/s.test(String(stored))
    : type === 'number' || type === 'integer';
};

export const writePropertyNames = (rules: Readonly<Keywords>): Keywords => {
  const rows = Array.isArray(rules['enum']) ? rules['enum'] : [];
  const written = {
    minLength: toCount(rules['minLength']),
    maxLength: toCount(rules['maxLength']),
    ...pick(rules, ['format', 'pattern', 'const']),
    enum: rows.flatMap((row: unknown) => (isRecord(row) && textOf(row['enumItem'])) || []),
  };

  return Object.fromEntries(Object.entries(written).filter(([, value]) => !isBlank(value)));
};
