import { isRecordOrList } from './records.ts';

/**
 * Leads from one value to another, and holds only what the second has for itself. A patch in place of an old state lets
 * that state be collected, with everything that was computed from it.
 */
export type Patch = ValuePatch | RecordPatch | ListPatch;

interface ValuePatch {
  readonly value: unknown;
}

interface RecordPatch {
  /** As long as somebody still holds the value that the patch leads to, that very object comes back. */
  readonly original: WeakRef<object>;
  /** Missing where both records have the same keys in the same order. */
  readonly keys: readonly string[] | undefined;
  readonly changes: ReadonlyMap<string, Patch>;
}

interface ListPatch {
  readonly original: WeakRef<object>;
  readonly parts: readonly Part[];
}

/** A part of the second list: entries of the first one that are the same, an entry that was changed, or a new one. */
type Part = { readonly start: number; end: number } | { readonly at: number; readonly patch: Patch };

type PlainRecord = Readonly<Record<string, unknown>>;

/** Answers nothing where both values are the same. Neither may ever change in place. */
export const createPatch = (from: unknown, to: unknown): Patch | undefined => {
  if (from === to) return undefined;
  if (Array.isArray(from) && Array.isArray(to)) return patchList(from, to);
  return isPlainRecord(from) && isPlainRecord(to) ? patchRecord(from, to) : { value: to };
};

export const applyPatch = <Value>(from: Value, patch: Patch | undefined): Value =>
  patch ? (applyAnyPatch(from, patch) as Value) : from;

const applyAnyPatch = (from: unknown, patch: Patch): unknown => {
  if ('value' in patch) return patch.value;
  const original = patch.original.deref();
  if (original) return original;
  return 'parts' in patch
    ? applyListPatch(from as readonly unknown[], patch)
    : applyRecordPatch(from as PlainRecord, patch);
};

const patchRecord = (from: PlainRecord, to: PlainRecord): Patch => {
  const keys = Object.keys(to);
  const known = Object.keys(from);
  const hasSameKeys = keys.length === known.length && keys.every((key, place) => key === known[place]);
  const changes = new Map<string, Patch>();
  for (const key of keys) {
    const patch = createPatch(from[key], to[key]);
    if (patch) changes.set(key, patch);
  }
  return { original: new WeakRef(to), keys: hasSameKeys ? undefined : keys, changes };
};

const applyRecordPatch = (from: PlainRecord, { keys = Object.keys(from), changes }: RecordPatch): PlainRecord =>
  Object.fromEntries(keys.map((key) => [key, applyPatch(from[key], changes.get(key))]));

const patchList = (from: readonly unknown[], to: readonly unknown[]): Patch => {
  const parts: Part[] = [];
  let places: ReadonlyMap<unknown, number> | undefined;
  let next = 0;
  let run: { readonly start: number; end: number } | undefined;
  for (const entry of to) {
    if (next >= from.length || !isPartner(from[next], entry)) {
      places ??= new Map(from.map((each, place) => [getIdentity(each), place]));
      next = places.get(getIdentity(entry)) ?? from.length;
    }
    const patch = next < from.length ? createPatch(from[next], entry) : { value: entry };
    if (patch) {
      parts.push({ at: next, patch });
      run = undefined;
    } else if (run?.end === next) run.end += 1;
    else parts.push((run = { start: next, end: next + 1 }));
    next += 1;
  }
  return { original: new WeakRef(to), parts };
};

const applyListPatch = (from: readonly unknown[], { parts }: ListPatch): readonly unknown[] => {
  const list: unknown[] = [];
  for (const part of parts) {
    if ('patch' in part) list.push(applyAnyPatch(from[part.at], part.patch));
    else for (let place = part.start; place < part.end; place += 1) list.push(from[place]);
  }
  return list;
};

/** Whether both are states of the same entry. Entries without an id are paired by their places alone. */
const isPartner = (one: unknown, other: unknown): boolean =>
  one === other || (isRecordOrList(one) && isRecordOrList(other) && one['id'] === other['id']);

const getIdentity = (entry: unknown): unknown => (isRecordOrList(entry) && entry['id']) || entry;

const isPlainRecord = (value: unknown): value is PlainRecord =>
  isRecordOrList(value) && Object.getPrototypeOf(value) === Object.prototype;
