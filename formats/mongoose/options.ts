import { isBlank, isRecord, ownValue } from '../../model/objects.ts';
import type { FieldDraft } from '../drafts/draft.ts';
import { getResult, quote, toData, type Value } from './evaluate.ts';

type Members = ReadonlyMap<string, Value>;

/**
 * The options of a field that don't get into a model: those that it has no place for, since they change, check or hide a
 * value in the program, and values that are only known when that runs. An option with Mongoose's own default says nothing.
 */
export const findLostOptions = (members: Members, kind: FieldDraft['kind']) => {
  const lost = [...members].flatMap(([option, given]) =>
    isLost(option, given, kind) && !writtenHere.test(quote(given)) ? [option] : [],
  );
  const unknown = [...members].flatMap(([option, given]) =>
    !lost.includes(option) && isUnknown(option, given) ? [given] : [],
  );
  return { lost, unknown };
};

const isLost = (option: string, given: Value, kind: FieldDraft['kind']): boolean => {
  if (option === 'default') return isPresetLost(given);
  if (option === 'required') return given.is === 'function';
  // Only numbers have limits in a model.
  if (option === 'min' || option === 'max') return kind === 'dateTime';
  return Object.hasOwn(ownDefaults, option) && !isDefault(given, ownValue(ownDefaults, option));
};

const isUnknown = (option: string, given: Value): boolean => {
  const data = toData(given);
  const value = option === 'enum' ? listAllowed({ enum: data }) : withoutMessage(data);
  return readOptions.has(option) && value === undefined && !isNone(given);
};

/** The options of a schema that a model has no place for. */
export const findLostSchemaOptions = (members: Members): readonly string[] =>
  [...members].flatMap(([option, given]) =>
    readSchemaOptions.has(option) || isDefault(given, ownValue(ownSchemaDefaults, option)) ? [] : [option],
  );

/** The values that a field is limited to. Without those that are only known when the program runs, there is no list. */
export const listAllowed = ({ enum: listed }: { readonly enum?: unknown }): readonly unknown[] | undefined => {
  const values = isRecord(listed) ? (listed['values'] ?? Object.values(listed)) : listed;
  return Array.isArray(values) && !values.includes(undefined) ? values : undefined;
};

/** A limit may come with a message: `min: [1, "Too few"]`. */
export const withoutMessage = (option: unknown): unknown => (Array.isArray(option) ? option[0] : option);

/** A model has defaults for plain values, and none that is computed except the time. */
const isPresetLost = (preset: Value): boolean => {
  if (isNow(preset)) return false;
  const value = toData(getResult(preset));
  // An empty list is what new documents get anyway. An empty document is missing in them.
  if (typeof value === 'object' && value !== null) return !Array.isArray(value) || value.length > 0;
  return value === undefined && !isNone(preset);
};

export const isNow = (preset: Value): boolean => /^(Date\.now\b|new Date(\(\))?$)/.test(quote(getResult(preset)));

const isNone = (value: Value): boolean => quote(value) === 'undefined';

/** Whether an option says what holds without it. Most are off then. */
const isDefault = (given: Value, preset: unknown = false): boolean => {
  const value = toData(given);
  return value === preset || isNone(given) || (preset === false && value !== undefined && isBlank(value));
};

/** The functions of modules that this application writes. What they check is read. */
const writtenHere = /^(?:\(number\) => number == null|\(value\) => \{ const seconds|function \(\) \{ return this\.get)/;

const listWords = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/));

const readOptions = listWords('enum expires index match max maxLength maxlength min minLength minlength sparse unique');

const ownDefaults = {
  alias: false,
  cast: true,
  get: false,
  immutable: false,
  lowercase: false,
  refPath: false,
  select: true,
  set: false,
  text: false,
  transform: false,
  trim: false,
  uppercase: false,
  validate: false,
};

const readSchemaOptions = listWords(
  '_id capped collation collection discriminatorKey expireAfterSeconds timeseries timestamps typeKey',
);

const ownSchemaDefaults = {
  autoCreate: true,
  autoIndex: true,
  bufferCommands: true,
  castNonArrays: true,
  id: true,
  minimize: true,
  selectPopulatedPaths: true,
  storeSubdocValidationError: true,
  strict: true,
  validateBeforeSave: true,
  versionKey: '__v',
};
