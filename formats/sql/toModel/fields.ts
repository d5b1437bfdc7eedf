import type { DdlProperties, ParsedRow } from '../parsedDdl.ts';
import { memoize } from '../../../common/memoize.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { validate } from '../../../config/values/checks/validate.ts';
import type { Definition, Field } from '../../../model/field.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { withNote } from '../../../model/systemData.ts';
import { isBlank, isRecord, omit, pick, recordOrEmpty, textOf } from '../../../model/objects.ts';
import { isPresentMoment } from '../../../modelling/fieldTypes/defaultValues.ts';
import { isArray, isDocument, typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { findJsonType, isJsonRootType } from '../../../modelling/fieldTypes/jsonTypes.ts';
import { type FieldValues, getArrayItem, getFieldByType, getReference } from '../../../modelling/items/newFields.ts';
import { isPolyglotTarget } from '../../../modelling/polyglot/links.ts';
import { createRefText } from '../../../modelling/references/definitions.ts';
import { getJsonKind } from '../../../modelling/typeMapping/convertTypes.ts';
import { getImpliedValues } from '../../../modelling/typeMapping/sizes.ts';
import { getWrittenDialect } from '../../../config/writtenDialect.ts';
import { nameOfColumnType, nameOfType } from '../commands/typeHandlers.ts';
import { getTypeOrigin } from '../knownTypes.ts';
import { spellDefault } from '../spellDefault.ts';
import { describeSqlType } from '../sqlTypes.ts';
import { asDefault } from '../writing/defaults.ts';
import {
  findColumnType,
  hasTimeZone,
  isWideBit,
  largeTexts,
  losesOwnType,
  losesRowVersion,
  losesTime,
  needsTimeZone,
} from './columnTypes.ts';
import type { Containers } from './containers.ts';
import { type Conversion, leaveOut } from './conversion.ts';
import { declares, type Descriptors, fitValues, getFieldDescriptors } from './fitValues.ts';
import { countLostOption, countLostOptions } from './lostOptions.ts';
import { inWordsOfTarget } from './wordsOfTarget.ts';

/** A column as a field of the target. Keys are added with the table. */
export const convertRowDataToField = (conversion: Conversion, given: ParsedRow): Field => {
  const { target, types, knownTypes } = conversion;
  const row = inWordsOfTarget(conversion, given);
  const list = asList(target, row);
  if (list) {
    const value = row['default'];
    if (!isBlank(value) && !isNull(value)) leaveOut(conversion, 'default', `${row.name} = ${String(value)}`);
    return convertRowDataToField(conversion, list);
  }
  const isUnknown = getTypeOrigin('', row) === 'unknown';
  const definition = types.find(nameOfColumnType(row)) ?? (isUnknown && knownTypes.find(nameOfColumnType(row)));
  if (definition) return referTo(conversion, definition, row);

  const blank = getBlankField(target, row);
  const descriptors = getFieldDescriptors(target, blank);
  const { name, type: _type, mode: _mode, primaryKey: _key, unique: _unique, ...said } = row;
  const wanted = {
    ...said,
    expression: row['expression'] ?? getGenerated(row)['expression'],
    ...getSizes(row, blank, descriptors),
    ...pick(getImpliedValues(row.type, blank), ['precision', 'scale', 'format']),
    ...getIdentity(row, descriptors),
    default: getDefault(target, row, blank),
    ...(needsTimeZone(row, blank) && { hasTimeZone: true }),
    ...(losesRowVersion(row, blank) && { required: false, isRowVersion: true }),
  };
  const values = fitValues(wanted, descriptors);
  countLostOptions(conversion, wanted, values);
  if (losesOwnType(conversion, row, blank)) countLostOption(conversion, row.type.toUpperCase());
  if (wanted.expression && !('expression' in values || 'generatedDefaultValue' in values)) {
    leaveOut(conversion, 'expression of a computed column', name);
  }
  if (!isBlank(row['enum']) && !declares(descriptors, 'enum')) leaveOut(conversion, 'list of values', name);
  const children = getChildren(conversion, row, typeOf({ id: '', ...blank }));

  const field: Field = {
    id: row.id ?? getNewGuid(),
    ...blank,
    ...values,
    name,
    code: name,
    ...(children
      ? { properties: children }
      : isDocument(target, typeOf({ id: '', ...blank })) && { additionalProperties: true }),
  };
  if (wanted.default === '' && declares(descriptors, 'default')) return { ...field, default: '' };
  // DEFAULT NULL is the same as no default.
  if (field.default === undefined) return field;
  const plain = omit(field, ['default']);
  // In PostgreSQL's exports, this is the default of a serial column.
  const isCounted = !row['isCountedElsewhere'] && /^nextval\(/i.test(String(row['default']));
  const counter = isCounted ? fitValues({ ...getIdentity({ ...row, type: 'serial' }, descriptors) }, descriptors) : {};
  if (counter['identity'] || counter['autoincrement']) return { ...plain, ...counter };
  const isLost =
    hasWrongDefault(target, field, descriptors) || isLostExpression(target, row) || isZeroDate(target, row);
  if (!isLost) return field;
  if (isPresentMoment(row['default']) && declares(descriptors, 'now')) return { ...plain, now: true };
  leaveOut(conversion, 'default', `${name} = ${String(field.default)}`);
  return plain;
};

/** If a default must be a value of the field's type, `now()` isn't valid. In databases of tables, it always is. */
const hasWrongDefault = (target: TargetConfigs, field: Field, descriptors: Descriptors): boolean => {
  const { default: value } = field;
  if (takesExpressions(target)) return false;
  const descriptor =
    value === undefined ? undefined : descriptors.find(({ fieldKeyword }) => fieldKeyword === 'default');
  return Boolean(descriptor && validate({ target, descriptor, data: field, value, category: 'field' })['default']);
};

/** In a document, `uuidv7()` would be a text. */
const isLostExpression = (target: TargetConfigs, { default: text }: ParsedRow): boolean =>
  typeof text === 'string' && !/^\w*'/.test(text) && asDefault(text) !== text && !takesExpressions(target);

/** A plugin's database may know a function of the script's, and polyglot models pass it on. */
const takesExpressions = (target: TargetConfigs): boolean =>
  Boolean(target.target.pluginPath) || isPolyglotTarget(target);

/** MySQL's `'0000-00-00'` isn't a day in other databases: they would refuse each row that gets this default. */
const isZeroDate = (target: TargetConfigs, { type, default: text }: ParsedRow): boolean =>
  getWrittenDialect(target) !== undefined && /^(?:date|timestamp)/i.test(type) && /^'?0000-00-00/.test(String(text));

/**
 * The enumerations, domains and composite types of the script, which columns refer to from now on. A model has each
 * definition once, but a database may have the same type in several schemas.
 */
export const convertUserTypes = (conversion: Conversion, findSchemaId: Containers['findId']): readonly Definition[] => {
  const byContent = new Map<string, Definition>();
  const schemas = new Map<Definition, Set<string>>();
  const names = new Set<string>();
  for (const type of conversion.parsed.userDefinedTypes) {
    const { schemaName, name } = nameOfType(type);
    const content = JSON.stringify({ ...type, schemaName: '' });
    const isTaken = names.has(name.toLowerCase());
    const definition =
      byContent.get(content) ?? convertUserType(conversion, type, isTaken ? `${schemaName}_${name}` : name);
    names.add(name.toLowerCase());
    byContent.set(content, definition);
    schemas.set(
      definition,
      (schemas.get(definition) ?? new Set()).add(schemaName || (conversion.dialect.defaultSchemaName ?? '')),
    );
    conversion.types.add({ schemaName, name }, definition);
  }
  return [...schemas].map(([definition, [schemaName, ...others]]) =>
    schemaName && others.length === 0
      ? withNote(definition, 'schemaOfType', { bucketId: findSchemaId(schemaName), name: schemaName })
      : definition,
  );
};

const convertUserType = (conversion: Conversion, type: DdlProperties, name: string): Definition => {
  const definition = convertRowDataToField(conversion, {
    type: '',
    ...type,
    ...recordOrEmpty(type['underlying']),
    name,
  });
  if (!isBlank(type['checkConstraints']) && !('checkConstraints' in definition)) leaveOut(conversion, 'check', name);
  return definition;
};

const referTo = ({ target, model }: Conversion, definition: Definition, row: ParsedRow): Field =>
  getReference({
    $ref: createRefText('model', [definition.name ?? '']),
    refType: 'model',
    refIdPath: [model.id, model.definitions?.id ?? '', definition.id],
    id: row.id,
    name: row.name,
    required: Boolean(row['required'] ?? definition.required),
    data: {
      code: row.name,
      ...getOwnDefault(target, definition, row),
      ...(textOf(row['description']) && { refDescription: row['description'] }),
    },
  });

/** The default of a column whose type comes from elsewhere, since others of that type have different ones. */
const getOwnDefault = (target: TargetConfigs, type: Field, row: ParsedRow): DdlProperties => {
  const descriptors = getFieldDescriptors(target, type);
  const own = fitValues(
    { ...pick(row, ['defaultConstraintName']), default: getDefault(target, row, type) },
    descriptors,
  );
  return hasWrongDefault(target, { ...type, ...own }, descriptors) ? {} : own;
};

/** Adds what a table says of a column that a query gives it. */
export const withOwnValues = ({ target }: Conversion, field: Field, row: ParsedRow): Field => ({
  ...field,
  ...(row['required'] === true && { required: true }),
  ...getOwnDefault(target, field, row),
  ...fitValues(
    { ...pick(row, ['description']), ...getIdentity(row, getFieldDescriptors(target, field)) },
    getFieldDescriptors(target, field),
  ),
});

/** PostgreSQL's `text[]`, if the target has arrays or JSON, and no other word for it. */
const asList = (target: TargetConfigs, row: ParsedRow): ParsedRow | undefined => {
  if (isBlank(row['array_type'])) return undefined;
  const list = { ...pick(row, ['required', 'description']), name: row.name, type: 'array' };
  const hasArrayType = declares(getFieldDescriptors(target, getBlankField(target, row)), 'array_type');
  const { type } = findColumnType(target, list);
  if (hasArrayType || !(isArray(target, type) || isDocument(target, type))) return undefined;
  return { ...list, itemType: omit(row, ['array_type', 'required', 'description', 'default']) };
};

const getChildren = (conversion: Conversion, row: ParsedRow, type: string): readonly Field[] | undefined => {
  const { itemType, properties } = row;
  if (isArray(conversion.target, type) && isRecord(itemType)) {
    const item = convertRowDataToField(conversion, { type: '', ...itemType, name: '' });
    return [{ ...omit(item, ['name', 'code']), arrayItem: true }];
  }
  const { target } = conversion;
  if (isJsonRootType(target, type) && isRecord(itemType)) {
    const kind = getJsonKind(target, convertRowDataToField(conversion, { type: '', ...itemType, name: '' }));
    return [getArrayItem({ target, type: findJsonType(target, kind) ?? kind })];
  }
  if (!isDocument(conversion.target, type) || !isRecord(properties)) return undefined;
  for (const [what = '', name] of (properties['leftOut'] ?? []) as readonly (readonly string[])[]) {
    leaveOut(conversion, what, name);
  }
  return (properties['rows'] as readonly ParsedRow[]).map((member) => {
    const field = convertRowDataToField(conversion, member);
    // Only a type of rows has keys of its own.
    return {
      ...field,
      ...(member['primaryKey'] === true && { primaryKey: true, required: true }),
      ...(member['unique'] === true && { unique: true }),
    };
  });
};

/** Cached by type: a script may have hundreds of thousands of columns, and has a dozen types. */
const getBlankField = (target: TargetConfigs, row: ParsedRow): FieldValues => {
  const { type, descriptor } = row.quorvelanTypeData ?? {};
  const key = `${row.type} ${row['synonym']} ${row['mode']} ${type} ${descriptor?.['capacity']} ${descriptor?.['mode']} ${isWideBit(row)} ${row['isBitData']} ${hasTimeZone(row)} ${losesTime(target, row)} ${JSON.stringify(row.targetType)}`;
  const known = blankFields(target).get(key);
  if (known) return known;

  const found = findColumnType(target, row);
  const preset = getFieldByType({ target, type: found.type, data: found.values });
  const hasRequired = declares(getFieldDescriptors(target, preset), 'required');
  // If the script gives no size, that of a new field mustn't be added.
  const blank = { ...omit(preset, ['length', 'precision', 'scale']), ...(hasRequired && { required: false }) };
  // Rows of groups have ids, which two fields mustn't share, so such a field isn't cached.
  if (!JSON.stringify(blank).includes('"id":')) blankFields(target).set(key, blank);
  return blank;
};

const blankFields = memoize((_target: TargetConfigs) => new Map<string, FieldValues>());

const getSizes = (row: ParsedRow, { type }: FieldValues, descriptors: Descriptors): DdlProperties => {
  const { type: kind = 'string', descriptor } = row.quorvelanTypeData ?? describeSqlType(row.type) ?? {};
  // Db2's moments are described as texts with a format.
  const family = descriptor?.['format'] ? 'datetime' : kind;
  const isBinary = family === 'binary' || row['isBitData'] === true;
  const hasLength = declares(descriptors, 'length');
  const written = family === 'string' || family === 'binary' ? (row['length'] ?? row['maxLength']) : undefined;
  const isLarge = largeTexts.has(row.type) || largeBinaries.test(row.type);
  // The size of a CLOB is too large for a type that replaces it.
  const isBeyond = isLarge && declares(descriptors, 'hasMaxLength');
  const length = isBeyond ? undefined : (written ?? (hasLength ? getLengthOfValues(row) : undefined));
  // If texts without a length have one in the dialect, it was added earlier.
  const isUnlimited = row['hasMaxLength'] ?? length === undefined;
  return {
    length: hasLength ? length : undefined,
    // A text that holds bytes has more characters than these are.
    maxLength: hasLength || (isBinary && type === 'string') ? undefined : length,
    hasMaxLength: isUnlimited || undefined,
    ...(family === 'datetime' && { precision: row['precision'] ?? row['fractSecPrecision'] ?? row['timePrecision'] }),
    // NUMBER(*,2) has the highest number of digits.
    ...(family === 'numeric' && row['scale'] !== undefined && { precision: row['precision'] ?? 38 }),
  };
};

const largeBinaries = /^(?:(?:medium|long)?blob|image|bytea)$/;

/** The length of a text that replaces an enumeration or a set: that of the longest value, or of all values together. */
const getLengthOfValues = ({ type, enum: values }: ParsedRow): unknown => {
  if (!Array.isArray(values) || values.length === 0) return getImpliedValues(type)['length'];
  if (type === 'set') return values.join().length;
  return values.reduce((longest: number, value) => Math.max(longest, String(value).length), 1);
};

/** Each database has its own way to number a column. The target gets its own. */
const getIdentity = (row: ParsedRow, descriptors: Descriptors): DdlProperties | undefined => {
  const { identity, autoincrement } = row;
  const counter = getGenerated(row)['identity'] ?? identity ?? autoincrement;
  if (!counter && !row.type.endsWith('serial')) return undefined;

  const { start_num, step_num, identityStart, increment } = recordOrEmpty(counter);
  const start = start_num ?? identityStart ?? 1;
  const step = step_num ?? increment ?? 1;
  const record = { start_num: start, step_num: step, identitySeed: start, identityIncrement: step };
  const isIdentity = declares(descriptors, 'identity') && (identity || !declares(descriptors, 'autoincrement'));
  return isIdentity
    ? { defaultOption: 'Identity', identity: record, autoincrement: undefined }
    : { defaultOption: 'Autoincrement', autoincrement: record };
};

/** Oracle and Db2 describe in one record how a column is filled: by numbering, or by an expression. */
const getGenerated = ({ generatedDefaultValue, identity }: ParsedRow): DdlProperties =>
  [generatedDefaultValue, identity].find(isRecord) ?? {};

const getDefault = (target: TargetConfigs, row: ParsedRow, field: FieldValues): unknown => {
  const text = row['default'];
  if (typeof text !== 'string') return text;
  return isNull(text) ? undefined : spellDefault(target, field, text);
};

const isNull = (text: unknown): boolean => /^null(?:::.*)?$/i.test(String(text));
