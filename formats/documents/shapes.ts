import { isRecord } from '../../model/objects.ts';
import { numberKinds, type ValueKind } from '../drafts/valueKinds.ts';
import { type DateTimeFormat, detectDateTimeFormat } from './dateTimeFormats.ts';
import { readExtendedJson, readMarker, readNumber, type TypedValue } from '../drafts/typedValues.ts';

/**
 * Everything that was seen at one place in many documents. It is extended in place, one document at a time, so no
 * document is kept, and its size depends on the schema, not on the data.
 */
export interface Shape {
  count: number;
  /** In the order in which they were met. All numbers are one variant, of the widest kind. */
  readonly variants: Map<ValueKind | 'number', Variant>;
  /** An example of the keys that this one stands for, if it is a pattern. */
  sampleName?: string;
}

export interface Variant {
  kind: ValueKind;
  count: number;
  /** For numbers: whether several kinds of them were seen. */
  isMixed?: boolean;
  sample?: unknown;
  /**
   * The different texts or numbers, as long as a model may list them: it may allow only some. For arrays, one that has a
   * value twice.
   */
  values?: Set<unknown>;
  /** For binaries: the bytes of the longest. */
  length?: number;
  /** For texts, as long as all of them were dates or times of one kind. */
  format?: DateTimeFormat;
  fields?: Map<string, Shape>;
  items?: Shape;
  /** Set if there was too much to read below this place: too many keys, or too many levels. */
  overflow?: 'keys' | 'depth';
}

export const limits = { keys: 5000, depth: 100, shapes: 200_000 };

export const createShape = (): Shape => ({ count: 0, variants: new Map() });

export interface Inference {
  readonly shape: Shape;
  readonly add: (value: unknown) => void;
}

/** @param isPlainJson whether `{ "$oid": "…" }` is a plain object, not an id */
export const createInference = (isPlainJson = false): Inference => {
  const root = createShape();
  let shapes = 0;

  const add = (shape: Shape, value: unknown, depth: number): void => {
    const typed = readValue(value, isPlainJson);
    const variant = countVariant(shape, typed.kind, 1);
    if (typed.length !== undefined) variant.length = Math.max(variant.length ?? 0, typed.length);
    if (typed.kind !== 'document' && typed.kind !== 'array') return addSample(variant, typed.sample);

    if (Array.isArray(value) && !variant.values) addRepeated(variant, value);
    if (depth >= limits.depth) variant.overflow = 'depth';
    else if (Array.isArray(value)) for (const item of value) add((variant.items ??= createShape()), item, depth + 1);
    else if (isRecord(value)) addFields(variant, value, depth + 1);
  };

  const addFields = (variant: Variant, document: Readonly<Record<string, unknown>>, depth: number): void => {
    const fields = (variant.fields ??= new Map<string, Shape>());
    for (const key in document) {
      let shape = fields.get(key);
      if (!shape && (fields.size >= limits.keys || shapes >= limits.shapes)) {
        variant.overflow = 'keys';
        continue;
      }
      if (!shape) {
        shapes += 1;
        fields.set(key, (shape = createShape()));
      }
      add(shape, document[key], depth);
    }
  };

  return { shape: root, add: (value) => add(root, value, 0) };
};

/** Adds everything to a shape that another one has seen. The other one doesn't change. */
export const mergeShape = (into: Shape, other: Shape): Shape => {
  for (const { kind, count, isMixed, sample, values, length, format, fields, items } of other.variants.values()) {
    const variant = countVariant(into, kind, count);
    if (isMixed) variant.isMixed = true;
    variant.sample ??= sample;
    for (const value of values ?? []) addValue(variant, value);
    if (length !== undefined) variant.length = Math.max(variant.length ?? 0, length);
    variant.format = variant.count === count || variant.format?.kind === format?.kind ? format : undefined;
    if (items) mergeShape((variant.items ??= createShape()), items);
    for (const [key, shape] of fields ?? []) {
      variant.fields ??= new Map();
      variant.fields.set(key, mergeShape(variant.fields.get(key) ?? createShape(), shape));
    }
  }
  return into;
};

const readValue = (value: unknown, isPlainJson: boolean): TypedValue => {
  if (typeof value === 'string') return readMarker(value) ?? { kind: 'string', sample: value };
  if (typeof value === 'number') return readNumber(value);
  if (typeof value === 'boolean') return { kind: 'boolean', sample: value };
  if (Array.isArray(value)) return { kind: 'array' };
  if (value instanceof Date) return { kind: 'dateTime', sample: value.toJSON() };
  if (value instanceof Uint8Array) return { kind: 'binary', length: value.length };

  if (!isRecord(value)) return { kind: 'null' };
  return (isPlainJson ? undefined : readExtendedJson(value)) ?? { kind: 'document' };
};

const countVariant = (shape: Shape, kind: ValueKind, count: number): Variant => {
  const width = numberKinds.indexOf(kind);
  const key = width === -1 ? kind : 'number';
  let variant = shape.variants.get(key);
  if (!variant) shape.variants.set(key, (variant = { kind, count: 0 }));
  if (variant.kind !== kind) variant.isMixed = true;
  if (width > numberKinds.indexOf(variant.kind)) variant.kind = kind;
  shape.count += count;
  variant.count += count;

  return variant;
};

const longestSample = 1000;

// There are lists of all countries, and of all currencies.
const mostValues = 300;
const longestValue = 100;

const addValue = (variant: Variant, value: unknown): void => {
  variant.values ??= new Set();
  if (variant.values.size < mostValues) variant.values.add(value);
};

const addRepeated = (variant: Variant, items: readonly unknown[]): void => {
  if (new Set(items).size === items.length) return;
  const repeated = items.find((item, index) => !(item instanceof Object) && items.indexOf(item) < index);
  if (repeated !== undefined) addValue(variant, [repeated, repeated]);
};

const addSample = (variant: Variant, sample: unknown): void => {
  const isShort = variant.kind === 'string' && typeof sample === 'string' && sample.length <= longestValue;
  if (isShort || typeof sample === 'number') addValue(variant, sample);
  if (typeof sample === 'number') {
    if (Number.isFinite(sample)) variant.sample = chooseNumber(variant.sample, sample);
    return;
  }
  if (variant.kind === 'string' && typeof sample === 'string') narrowFormat(variant, sample);
  const isTelling = sample !== undefined && sample !== '' && String(sample).length <= longestSample;
  if (isTelling) variant.sample = sample;
};

/** The number that says most about its field: one with a fraction, or the largest. */
const chooseNumber = (known: unknown, met: number): number => {
  if (typeof known !== 'number') return met;
  if (!Number.isInteger(known)) return known;

  return Number.isInteger(met) ? Math.max(Math.abs(known), Math.abs(met)) : met;
};

const narrowFormat = (variant: Variant, text: string): void => {
  const { count, format } = variant;
  if (count > 1 && (!format || format.accepts(text))) return;

  const met = detectDateTimeFormat(text);
  // The longer notation has room for the values of the shorter one.
  if (!format || met?.kind !== format.kind) variant.format = count === 1 ? met : undefined;
  else if (met.format.length > format.format.length) variant.format = met;
};
