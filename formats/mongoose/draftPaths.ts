import { mapValues } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { isRecord, omit, ownValue, pick } from '../../model/objects.ts';
import { isExistingType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { type FieldDraft, type Values, withValues } from '../drafts/draft.ts';
import { mergeByName, nest } from '../drafts/locate.ts';
import { isNumberKind, type ValueKind } from '../drafts/valueKinds.ts';
import type { ReadWarning } from '../reading/reader.ts';
import { getResult, memberOf, quote, toData, type Value } from './evaluate.ts';
import { findLostOptions, isNow, listAllowed, withoutMessage } from './options.ts';

export interface Drafting {
  readonly target: TargetConfigs;
  /** Creates a reference to the definition of a schema inside of another one. */
  readonly refer: (schema: Value, name: string) => FieldDraft;
  readonly warn: (at: Value, warning: ReadWarning) => void;
  /** Options that concern more than their field, by the id of the field. */
  readonly marks: Map<Id, Marks>;
  /** What all documents with these fields have in common. Mongoose limits their indexes to it. */
  readonly filter?: Values;
  /**
   * The number of fields that may still be created. A few lines of constants that refer to each other could describe
   * billions.
   */
  readonly budget: { fields: number };
  /** The key with a field's type, if the schema has chosen another than "type". */
  readonly typeKey?: string;
}

export interface Marks {
  readonly at: Value;
  /** The name of the model that the field refers to. */
  readonly ref?: string;
  readonly index?: Values;
}

export const isSchema = (value: Value | undefined): value is Value & { readonly is: 'call' } =>
  value?.is === 'call' && value.callee === 'Schema';

/** The fields in the argument of `new Schema` or `add`. */
export const draftPaths = (drafting: Drafting, definition: Value): readonly FieldDraft[] => {
  if (definition.is === 'list') return definition.items.flatMap((item) => draftPaths(drafting, item));

  const unread = definition.is === 'record' && drafting.budget.fields > 0 ? definition.unread : [definition];
  for (const value of unread) warnOfUnread(drafting, value, 'field group');
  if (definition.is !== 'record' || drafting.budget.fields <= 0) return [];

  return mergeByName(
    [...definition.members]
      .filter(([, value]) => toData(value, 0) !== false)
      .map(([name, value]) => markParts(nest(name, draftPath(drafting, value, name)), name)),
  );
};

/** The documents around the last part of a dotted name. */
const markParts = (draft: FieldDraft, name: string): FieldDraft => {
  const below = name.slice(name.indexOf('.') + 1);
  return below === name
    ? draft
    : { ...draft, isAlwaysThere: true, children: draft.children?.map((child) => markParts(child, below)) };
};

/**
 * The fields with their documents without a schema marked as required where something in these is: Mongoose looks for it
 * in each document.
 */
export const withRequiredParents = (fields: readonly FieldDraft[]): readonly FieldDraft[] =>
  fields.map((field) => {
    const children = field.children && withRequiredParents(field.children);
    const isRequired =
      field.kind === 'document' &&
      field.isAlwaysThere &&
      children?.some((child) => child.values?.['required'] === true);
    return { ...(isRequired ? withValues(field, { required: true }) : field), ...(children && { children }) };
  });

/** Mongoose gives each document of a list, and each one with a schema of its own, an id. */
export const withOwnKey = (children: readonly FieldDraft[]): readonly FieldDraft[] =>
  children.some(({ name }) => name === '_id') ? children : [{ kind: 'objectId', name: '_id' }, ...children];

export const warnOfUnread = ({ target, warn }: Drafting, value: Value, skipped: string): void =>
  warn(value, { message: getTargetText(target, 'READING_MONGOOSE___UNREADABLE', { code: quote(value) }), skipped });

const quoteMember = (record: Value, name: string): string => {
  const member = memberOf(record, name);
  return member ? quote(member) : '';
};

const draftPath = (drafting: Drafting, value: Value, name: string): FieldDraft => {
  drafting.budget.fields -= 1;
  const { typeKey = 'type' } = drafting;
  const type = memberOf(value, typeKey);
  // In `{ type: { type: String } }`, "type" is the name of a field.
  if (!type || value.is !== 'record' || memberOf(type, typeKey)) return draftType(drafting, value, name);

  const id = getNewGuid();
  const draft = draftType(drafting, type, name);
  const options = mapValues(Object.fromEntries(value.members), (option) => toData(option, 2));
  const [ref, preset] = ['ref', 'default'].map((key) => memberOf(value, key));
  drafting.marks.set(id, {
    at: value,
    ref: getModelName(ref && getResult(ref)),
    index: withFilter(drafting, getIndex(options)),
  });
  const { lost, unknown } = findLostOptions(value.members, draft.kind);
  warnOfLost(drafting, value, { name, lost });
  for (const option of unknown) warnOfUnread(drafting, option, 'option');

  const of = type.is === 'name' && type.name === 'Map' ? memberOf(value, 'of') : undefined;
  const children = of && [withValues({ ...draftPath(drafting, of, name), name: '^.+$' }, { isPatternField: true })];
  const values: Values = {
    ...readOptions(draft, options),
    // A text that may be empty is written as required only where it is missing.
    ...(/^function \(\) \{ return this\.get\(\w+\) == null; \}$/.test(quoteMember(value, 'required')) && {
      required: true,
    }),
    ...(preset && isNow(preset) && { now: true }),
  };
  // In an array of plain values, options about values apply to the items.
  const items =
    draft.kind === 'array' && values['enum']
      ? draft.children?.map((item) => withValues(item, pick(values, ['enum'])))
      : undefined;
  const below = children ?? items;
  const path = { ...draft, id, ...(below && { children: below }), isAlwaysThere: isListAtFirst(draft, preset) };
  const described = withValues(path, items ? omit(values, ['enum']) : values);
  return options['default'] === null || (!items && listAllowed(options)?.includes(null))
    ? orNull(described)
    : described;
};

/** Mongoose gives each new document a list, unless the default is none. */
const isListAtFirst = ({ kind }: FieldDraft, preset: Value | undefined): boolean =>
  kind === 'array' && (!preset || Array.isArray(toData(getResult(preset))));

/** A field that Mongoose fills with null. */
const orNull = (draft: FieldDraft): FieldDraft => {
  const { id, kind, values = {} } = draft;
  if (draft.isTypeUntold) return draft;
  // As one of several types, it couldn't take part in relationships with what is in it.
  if (draft.children?.length) return { ...draft, isTypeUntold: true };

  const none: FieldDraft = { kind: 'null' };
  const whole: FieldDraft = { id, kind: 'multiple', values: { ...values, default: values['default'] ?? null } };
  return kind === 'reference'
    ? {
        ...whole,
        children: [{ kind: 'document' }, none],
        choices: [{ kind: 'choice', choice: 'anyOf', children: [omit(draft, ['id', 'values']), none] }],
      }
    : { ...whole, children: [omit(draft, ['id']), none] };
};

export const warnOfLost = (
  { target, warn }: Drafting,
  value: Value,
  { name, lost }: { readonly name: string; readonly lost: readonly string[] },
): void => {
  if (lost.length === 0) return;
  warn(value, {
    message: getTargetText(target, 'READING_MONGOOSE___OPTIONS', { name, options: lost.join(', ') }),
    skipped: 'option',
    count: lost.length,
    names: lost.map((option) => `${option} of ${name}`),
  });
};

const draftType = (drafting: Drafting, value: Value, name: string): FieldDraft => {
  if (isSchema(value)) return drafting.refer(value, name);
  if (value.is === 'record') {
    const isMixed = value.members.size + value.unread.length === 0;
    return { kind: 'document', isTypeUntold: isMixed, isAlwaysThere: !isMixed, children: draftPaths(drafting, value) };
  }
  if (value.is === 'list') {
    const isMixed = (item: Value): boolean =>
      getTypeName(memberOf(item, drafting.typeKey ?? 'type') ?? item) === 'mixed';
    const items = drafting.budget.fields > 0 ? value.items.filter((item) => !isMixed(item)) : [];
    return { kind: 'array', isAlwaysThere: true, children: items.map((item) => draftItem(drafting, item, name)) };
  }

  const kind = ownValue(kinds, getTypeName(value));
  // The database stores the bytes of a UUID. Where it is modelled, a text would refuse them.
  if (kind === 'uuid' && isExistingType(drafting.target, 'objectId')) {
    const message = getTargetText(drafting.target, 'READING_MONGOOSE___UUID', { name });
    drafting.warn(value, { message, skipped: 'type' });
    return { kind: 'binary' };
  }
  if (kind)
    return { kind, isAlwaysThere: kind === 'array', isTypeUntold: /^(?:mixed|object)$/.test(getTypeName(value)) };

  const message = getTargetText(drafting.target, 'READING_MONGOOSE___UNKNOWN_TYPE', { name, code: quote(value) });
  drafting.warn(value, { message, skipped: 'type' });
  return { kind: 'any' };
};

const draftItem = (drafting: Drafting, value: Value, name: string): FieldDraft => {
  const item = draftPath(drafting, value, name);
  const isKeyless = toData(memberOf(value, '_id'), 0) === false;
  const children = item.kind === 'document' && !isKeyless ? item.children && withOwnKey(item.children) : undefined;
  return { ...item, isAlwaysThere: false, ...(children && { children }) };
};

const getTypeName = (value: Value): string =>
  (value.is === 'name' ? value.name : String(toData(value, 0))).toLowerCase();

const getModelName = (ref: Value | undefined): string | undefined => {
  const name = toData(ref?.is === 'call' && ref.callee === 'model' ? ref.parameters[0] : ref);

  return typeof name === 'string' ? name : undefined;
};

/** The indexes of one kind of documents don't concern the others of their collection. */
export const withFilter = <Index extends Values>({ filter }: Drafting, index: Index | undefined): Index | undefined =>
  index && filter && !('sparse' in index)
    ? {
        ...index,
        partialFilterExpression: {
          ...(isRecord(index['partialFilterExpression']) && index['partialFilterExpression']),
          ...filter,
        },
      }
    : index;

const getIndex = ({ index, unique, sparse, expires }: Values): Values | undefined => {
  const given = Object.entries({ unique, sparse }).filter(([, value]) => withoutMessage(value) === true);
  if (!index && given.length === 0 && expires === undefined) return undefined;

  return {
    ...Object.fromEntries(given),
    ...(isRecord(index) && index),
    ...(expires !== undefined && { expireAfterSeconds: toSeconds(expires) }),
    kind: typeof index === 'string' ? index : 1,
  };
};

/** Reads a number of seconds, or a text such as "7d" or "15 minutes". */
const toSeconds = (span: unknown): number | undefined => {
  const [, count, unit = ''] = /^([\d.]+) *(ms|[smhdwy]|$)/i.exec(String(span)) ?? [];
  const factor = unit ? secondsIn[unit.toLowerCase()] : typeof span === 'number' ? 1 : secondsIn['ms'];

  return count && factor ? Math.round(Number(count) * factor) : undefined;
};

const secondsIn: Readonly<Record<string, number>> = {
  ms: 0.001,
  s: 1,
  m: 60,
  h: 3600,
  d: 86_400,
  w: 604_800,
  y: 31_557_600,
};

const readOptions = ({ kind }: FieldDraft, options: Values): Values => {
  const numberOf = (...names: readonly string[]): number | undefined =>
    names.map((name) => Number(withoutMessage(options[name]) ?? Number.NaN)).find(Number.isFinite);
  const listed = listAllowed(options);
  const preset = typeof options['default'] === 'object' ? undefined : options['default'];
  const isRequired = withoutMessage(options['required']) === true || typeof options['required'] === 'string';

  return {
    required: isRequired,
    description: options['description'],
    default: isNumberKind(kind)
      ? numberOf('default')
      : kind === 'boolean' && preset !== undefined
        ? String(preset) === 'true'
        : preset,
    enum: listed?.filter((item) => item != null),
    pattern: withoutMessage(options['match']),
    minimum: numberOf('min'),
    maximum: numberOf('max'),
    // Mongoose counts an empty text as missing.
    minLength: numberOf('minlength', 'minLength') ?? (kind === 'string' && isRequired ? 1 : undefined),
    maxLength: numberOf('maxlength', 'maxLength'),
  };
};

const kinds: Readonly<Record<string, ValueKind>> = {
  string: 'string',
  // Mongoose stores a whole number as such.
  number: 'number',
  double: 'double',
  int32: 'int32',
  bigint: 'int64',
  long: 'int64',
  decimal128: 'decimal',
  boolean: 'boolean',
  bool: 'boolean',
  date: 'dateTime',
  buffer: 'binary',
  uuid: 'uuid',
  objectid: 'objectId',
  oid: 'objectId',
  array: 'array',
  mixed: 'document',
  object: 'document',
  map: 'document',
};
