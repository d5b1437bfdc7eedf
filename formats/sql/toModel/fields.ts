import type { DdlProperties, ParsedRow } from '../parsedDdl.ts';
import { memoize } from '../../../common/memoize.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { validate } from '../../../config/values/checks/validate.ts';
import type { Definition, Field } from '../../../model/field.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { isBlank, isRecord, omit, pick, recordOrEmpty, textOf } from '../../../model/objects.ts';
import { getParentType, isArray, isDocument, typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { type FieldValues, getFieldByType, getReference } from '../../../modelling/items/newFields.ts';
import { isPolyglotTarget } from '../../../modelling/polyglot/links.ts';
import { createRefText } from '../../../modelling/references/definitions.ts';
import { getImpliedValues } from '../../../modelling/typeMapping/sizes.ts';
import { readNumber } from '../commands/readNumber.ts';
import { getWrittenDialect } from '../dialectNames.ts';
import { describeSqlType } from '../sqlTypes.ts';
import { readBinaryLiteral, readTextLiteral } from '../textLiterals.ts';
import { asDefault } from '../writing/defaults.ts';
import {
  findColumnType,
  hasTimeZone,
  isWideBit,
  largeTexts,
  losesRowVersion,
  losesTime,
  losesTimeZone,
} from './columnTypes.ts';
import { type Conversion, leaveOut } from './conversion.ts';
import { declares, type Descriptors, fitValues, getFieldDescriptors } from './fitValues.ts';
import { noteLostOptions } from './lostOptions.ts';

/** A column as a field of the target. Its keys are the table's business. */
export const convertRowDataToField = (conversion: Conversion, given: ParsedRow): Field => {
  const { target, types } = conversion;
  const row = keepSign(conversion, given);
  const list = asList(target, row);
  if (list) {
    const value = row['default'];
    if (!isBlank(value) && !isNull(value)) leaveOut(conversion, 'default', `${row.name} = ${String(value)}`);
    return convertRowDataToField(conversion, list);
  }
  const definition = types.get(row.type.toLowerCase());
  if (definition) return referTo(conversion, definition, row);

  const blank = getBlankField(target, row);
  const descriptors = getFieldDescriptors(target, blank);
  const { name, type: _type, mode: _mode, primaryKey: _key, unique: _unique, ...said } = row;
  const wanted = {
    ...said,
    expression: row['expression'] ?? getGenerated(row)['expression'],
    ...getSizes(row, descriptors),
    ...pick(getImpliedValues(row.type, blank), ['precision', 'scale', 'format']),
    ...getIdentity(row, descriptors),
    default: getDefault(target, row, blank),
    ...(losesRowVersion(row, blank) && { required: false, isRowVersion: true }),
  };
  const values = fitValues(wanted, descriptors);
  noteLostOptions(conversion, { ...wanted, hasTimeZone: losesTimeZone(row, blank) }, values);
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
  // DEFAULT NULL says nothing.
  if (field.default === undefined) return field;
  const isLost =
    hasWrongDefault(target, field, descriptors) || isLostExpression(target, row) || isZeroDate(target, row);
  if (!isLost) return field;
  const plain = omit(field, ['default']);
  // PostgreSQL's exports have made that of a serial column.
  const isCounted = /^nextval\(/i.test(String(row['default']));
  const counter = isCounted ? fitValues({ ...getIdentity({ ...row, type: 'serial' }, descriptors) }, descriptors) : {};
  if (counter['identity'] || counter['autoincrement']) return { ...plain, ...counter };
  leaveOut(conversion, 'default', `${name} = ${String(field.default)}`);
  return plain;
};

/** SQL Server alone has a TINYINT without numbers below 0. */
const keepSign = ({ dialect, target }: Conversion, row: ParsedRow): ParsedRow =>
  row.type === 'tinyint' && row['signed'] !== false && dialect.key !== 'mssql' && getWrittenDialect(target) === 'mssql'
    ? { ...omit(row, ['synonym', 'quorvelanTypeData']), type: 'smallint' }
    : row;

/** Where a default must be a value of the field's type, `now()` is none. */
const hasWrongDefault = (target: TargetConfigs, field: Field, descriptors: Descriptors): boolean => {
  const { default: value } = field;
  const descriptor =
    value === undefined ? undefined : descriptors.find(({ fieldKeyword }) => fieldKeyword === 'default');
  return Boolean(descriptor && validate({ target, descriptor, data: field, value, category: 'field' })['default']);
};

/** In a document, `uuidv7()` would be a text. A plugin's database may know it, and polyglot models pass it on. */
const isLostExpression = (target: TargetConfigs, { default: text }: ParsedRow): boolean =>
  typeof text === 'string' &&
  !/^\w*'/.test(text) &&
  asDefault(text) !== text &&
  !target.target.pluginPath &&
  !isPolyglotTarget(target);

/** MySQL's `'0000-00-00'` is no day in other databases: each row that relies on it would be refused. */
const isZeroDate = (target: TargetConfigs, { type, default: text }: ParsedRow): boolean =>
  getWrittenDialect(target) !== undefined && /^(?:date|timestamp)/i.test(type) && /^'?0000-00-00/.test(String(text));

/** An enumeration, a domain or a composite type of the script, which columns refer to from now on. */
export const convertUserType = (conversion: Conversion, type: DdlProperties): Definition => {
  const name = String(type['name']);
  const definition = convertRowDataToField(conversion, { type: '', ...type, ...readUnderlyingType(type), name });
  conversion.types.set(name.toLowerCase(), definition);
  if (!isBlank(type['checkConstraints']) && !('checkConstraints' in definition)) leaveOut(conversion, 'check', name);
  return definition;
};

/** A domain keeps its type as it was written: `numeric(5,2)`. */
const readUnderlyingType = ({ underlyingType }: DdlProperties): DdlProperties => {
  const [, written, size, scale] = /^([^(]+)(?:\((\d+)(?:,(\d+))?)?/.exec(textOf(underlyingType) ?? '') ?? [];
  if (!written) return {};
  const type = written.trim().toLowerCase();
  const quorvelanTypeData = describeSqlType(type);
  const sizeKeyword = quorvelanTypeData?.type === 'numeric' ? 'precision' : 'length';
  return { type, quorvelanTypeData, [sizeKeyword]: size && Number(size), scale: scale && Number(scale) };
};

/** The default is the column's own: other columns of the type have others. */
const referTo = ({ target, model }: Conversion, definition: Definition, row: ParsedRow): Field => {
  const descriptors = getFieldDescriptors(target, definition);
  const own = fitValues(
    { ...pick(row, ['defaultConstraintName']), default: getDefault(target, row, definition) },
    descriptors,
  );
  return getReference({
    $ref: createRefText('model', [definition.name ?? '']),
    refType: 'model',
    refIdPath: [model.id, model.definitions?.id ?? '', definition.id],
    id: row.id,
    name: row.name,
    required: Boolean(row['required']),
    data: {
      code: row.name,
      ...(!hasWrongDefault(target, { ...definition, ...own }, descriptors) && own),
      ...(textOf(row['description']) && { refDescription: row['description'] }),
    },
  });
};

/** PostgreSQL's `text[]`, where the target has arrays or JSON, and no other way to say it. */
const asList = (target: TargetConfigs, row: ParsedRow): ParsedRow | undefined => {
  if (isBlank(row['array_type'])) return undefined;
  const list = { ...pick(row, ['required', 'description']), name: row.name, type: 'array' };
  const isTold = declares(getFieldDescriptors(target, getBlankField(target, row)), 'array_type');
  const { type } = findColumnType(target, list);
  if (isTold || !(isArray(target, type) || isDocument(target, type))) return undefined;
  return { ...list, itemType: omit(row, ['array_type', 'required', 'description', 'default']) };
};

const getChildren = (conversion: Conversion, row: ParsedRow, type: string): readonly Field[] | undefined => {
  const { itemType, properties } = row;
  if (isArray(conversion.target, type) && isRecord(itemType)) {
    const item = convertRowDataToField(conversion, { type: '', ...itemType, name: '' });
    return [{ ...omit(item, ['name', 'code']), arrayItem: true }];
  }
  if (!isDocument(conversion.target, type) || !isRecord(properties)) return undefined;
  return (properties['rows'] as readonly ParsedRow[]).map((member) => convertRowDataToField(conversion, member));
};

/** A script has columns by the hundred thousand, and a dozen types. */
const getBlankField = (target: TargetConfigs, row: ParsedRow): FieldValues => {
  const { type, descriptor } = row.quorvelanTypeData ?? {};
  const key = `${row.type} ${row['synonym']} ${row['mode']} ${type} ${descriptor?.['capacity']} ${descriptor?.['mode']} ${isWideBit(row)} ${row['isBitData']} ${hasTimeZone(row)} ${losesTime(target, row)} ${JSON.stringify(row.targetType)}`;
  const known = blankFields(target).get(key);
  if (known) return known;

  const found = findColumnType(target, row);
  const preset = getFieldByType({ target, type: found.type, data: found.values });
  const hasRequired = declares(getFieldDescriptors(target, preset), 'required');
  // A size that the script doesn't give is not the one that a new field is offered.
  const blank = { ...omit(preset, ['length', 'precision', 'scale']), ...(hasRequired && { required: false }) };
  // Rows of groups have ids, which no two fields may share.
  if (!JSON.stringify(blank).includes('"id":')) blankFields(target).set(key, blank);
  return blank;
};

const blankFields = memoize((_target: TargetConfigs) => new Map<string, FieldValues>());

const getSizes = (row: ParsedRow, descriptors: Descriptors): DdlProperties => {
  const family = row.quorvelanTypeData?.type ?? 'string';
  const hasLength = declares(descriptors, 'length');
  const written = family === 'string' || family === 'binary' ? (row['length'] ?? row['maxLength']) : undefined;
  const isLarge = largeTexts.has(row.type) || largeBinaries.test(row.type);
  // The size of a CLOB is beyond what a type that stands in for it can be given.
  const isBeyond = isLarge && declares(descriptors, 'hasMaxLength');
  const length = isBeyond ? undefined : (written ?? (hasLength ? getLengthOfValues(row) : undefined));
  // Where a text without a length has one all the same, the dialect has given it by now.
  const isUnlimited = row['hasMaxLength'] ?? length === undefined;
  return {
    length: hasLength ? length : undefined,
    maxLength: hasLength ? undefined : length,
    hasMaxLength: isUnlimited || undefined,
    ...(family === 'datetime' && { precision: row['precision'] ?? row['fractSecPrecision'] ?? row['timePrecision'] }),
    // NUMBER(*,2) has as many digits as there are.
    ...(family === 'numeric' && row['scale'] !== undefined && { precision: row['precision'] ?? 38 }),
  };
};

const largeBinaries = /^(?:(?:medium|long)?blob|image|bytea)$/;

/** A text that stands in for an enumeration must hold its longest value, and for a set all of them. */
const getLengthOfValues = ({ type, enum: values }: ParsedRow): unknown => {
  if (!Array.isArray(values) || values.length === 0) return getImpliedValues(type)['length'];
  if (type === 'set') return values.join().length;
  return values.reduce((longest: number, value) => Math.max(longest, String(value).length), 1);
};

/** Each database has its own way to count a column up. A target gets it in the way that it knows. */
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

/** Oracle and Db2 tell in one record how a column is filled: by counting, or by an expression. */
const getGenerated = ({ generatedDefaultValue, identity }: ParsedRow): DdlProperties =>
  [generatedDefaultValue, identity].find(isRecord) ?? {};

const getDefault = (target: TargetConfigs, row: ParsedRow, { type, childType = type }: FieldValues): unknown => {
  const text = row['default'];
  if (typeof text !== 'string') return text;
  if (isNull(text)) return undefined;
  const isScript = checkFeature(target, 'enableForwardEngineering.ddl');
  const family = getParentType(target, childType);
  const bytes = isScript && family === 'binary' && text.length < 4000 ? readBinaryLiteral(text) : undefined;
  if (bytes) return bytes;
  const quoted = text.length < 4000 ? readTextLiteral(text) : undefined;
  const value = quoted ?? text;
  // `(0)::numeric` and `0::numeric` are the number, and so is SQL Server's `$0.00`.
  if (family === 'numeric') return readNumber(value.replace(/^[$(]?([-\d.]+)\)?(?:::[\w ]+)?$/, '$1')) ?? value;
  if (family === 'boolean') return truthValues.get(value.toLowerCase()) ?? value;
  return quoted !== undefined && isScript ? asDefault(value) : value;
};

const isNull = (text: unknown): boolean => /^null(?:::.*)?$/i.test(String(text));

const truthValues: ReadonlyMap<string, boolean> = new Map(
  Object.entries({ true: true, t: true, 1: true, "b'1'": true, false: false, f: false, 0: false, "b'0'": false }),
);
