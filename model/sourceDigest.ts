import type { Id } from './ids.ts';
import type { Model } from './model.ts';
import { isRecord, ownValue } from './objects.ts';
import { withNote } from './systemData.ts';

// What a source has said of an object stands in the model as a short text, since the next import has to know what is
// new. Each value takes eight characters: four for its place in the object, and four for what was said there.

/** What sources have said of an object of the model, or of the model itself. */
export const getSourceDigest = ({ quorvelanMeta }: Model, id: Id): string | undefined =>
  ownValue(quorvelanMeta?.sourceDigests ?? {}, id);

export const withSourceDigests = (model: Model, sourceDigests?: Readonly<Record<Id, string>>): Model =>
  withNote(model, 'sourceDigests', sourceDigests);

/** What either of two versions of a model knows. It says nothing that a person could decide. */
export const joinSourceDigests = (one: Model, other: Model): Readonly<Record<Id, string>> => {
  const [known = {}, added = {}] = [one, other].map(({ quorvelanMeta }) => quorvelanMeta?.sourceDigests);
  const joined = Object.entries(added).map(([id, digest]) => [id, joinDigests(ownValue(known, id) ?? '', digest)]);
  return { ...known, ...Object.fromEntries(joined) };
};

export interface Statement {
  /** The place of the value in the object, as its source names it: "field note description". */
  readonly place: string;
  /** Undefined takes back what was said there. */
  readonly value: unknown;
}

/** What was said of an object so far. Nothing is known of objects that no source has described. */
export interface Digest {
  /** Whether a value was given for the place. Those that say nothing, as an empty text, aren't in the digest. */
  readonly has: (place: string) => boolean;
  readonly hasSaid: (statement: Statement) => boolean;
  /** What was said in this place last, as `digestValue` gives it. */
  readonly find: (place: string) => string | undefined;
  /** The places where this was said, as `digestPlace` gives them. */
  readonly findPlaces: (value: unknown) => readonly string[];
}

export const readDigest = (text = ''): Digest => {
  const entries = new Set(splitDigest(text));
  const values = new Map([...entries].map((entry) => [getPlace(entry), entry.slice(placeLength)]));
  let places: ReadonlyMap<string, readonly string[]> | undefined;
  const listPlaces = () => Map.groupBy(values.keys(), (place) => values.get(place) ?? '');
  return {
    has: (place) => values.has(digestPlace(place)),
    hasSaid: (statement) => entries.has(digestStatement(statement)),
    find: (place) => values.get(digestPlace(place)),
    findPlaces: (value) => (places ??= listPlaces()).get(digestValue(value)) ?? [],
  };
};

/** What was said in this place of the object, to be compared with `digestStatement`. Empty if nothing was. */
export const findStatement = (model: Model, id: Id, place: string): string => {
  const wanted = digestPlace(place);
  const text = getSourceDigest(model, id) ?? '';
  const length = placeLength + valueLength;
  let start = text.indexOf(wanted);
  while (start % length > 0) start = text.indexOf(wanted, start + 1);
  return start < 0 ? '' : text.slice(start, start + length);
};

/**
 * Adds what a source says now, as statements or as `findStatement` has found them. It replaces what was said in the same
 * places. All else stays, since a diagram says less of a table than its database.
 * @param listHeld the places that the model has a value for, if the source tells everything. What neither of them has any
 *   more is forgotten, since it would be news again.
 */
export const extendDigest = (
  text = '',
  statements: readonly (Statement | string)[],
  listHeld?: () => readonly string[],
): string => {
  const said = statements.map((each) => {
    if (typeof each === 'string') return each;
    return each.value === undefined ? digestPlace(each.place) : digestStatement(each);
  });
  const entries = new Set(said.filter((entry) => entry.length > placeLength));
  const places = new Set(said.map(getPlace));
  const known = splitDigest(text);
  const isOther = (entry: string): boolean => !places.has(getPlace(entry));
  const held = listHeld && known.some(isOther) ? new Set(listHeld().map(digestPlace)) : undefined;
  const isLeft = (entry: string): boolean => isOther(entry) && (held?.has(getPlace(entry)) ?? true);
  // In their old order, so that a source without news leaves the text as it is.
  return [...new Set([...known.filter((entry) => entries.has(entry) || isLeft(entry)), ...entries])].join('');
};

/** Whether sources have said something, of any object, that the notes of the model don't have yet. */
export const hasNewNotes = ({ quorvelanMeta }: Model, before: Model): boolean =>
  Object.entries(quorvelanMeta?.sourceDigests ?? {}).some(([id, digest]) => {
    const known = getSourceDigest(before, id);
    return digest !== known && joinDigests(known ?? '', digest) !== known;
  });

const joinDigests = (one: string, other: string): string =>
  one === other ? one : [...new Set([...splitDigest(one), ...splitDigest(other)])].join('');

const placeLength = 4;
const valueLength = 4;

const splitDigest = (text = ''): readonly string[] =>
  text.match(new RegExp(`.{${placeLength + valueLength}}`, 'g')) ?? [];

const getPlace = (entry: string): string => entry.slice(0, placeLength);

export const digestPlace = (place: string): string => digest(place, placeLength);

export const digestStatement = ({ place, value }: Statement): string => digestPlace(place) + digestValue(value);

export const digestValue = (value: unknown): string =>
  digest(typeof value === 'object' ? printInOrder(value) : String(value), valueLength);

/** Edits may have changed the order of a record's keys. */
const printInOrder = (value: unknown): string => {
  if (Array.isArray(value)) return `[${value.map(printInOrder).join()}]`;
  if (!isRecord(value)) return JSON.stringify(value) ?? '';
  const keys = Object.keys(value).toSorted();
  return `{${keys.map((key) => `${key}:${printInOrder(value[key])}`).join()}}`;
};

const digits = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_';

/** A few characters that differ for nearly all texts (MurmurHash's steps, which are fast and spread well). */
const digest = (text: string, length: number): string => {
  let hash = text.length;
  for (let index = 0; index < text.length; index += 1) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 0x5bd1e995);
    hash ^= hash >>> 15;
  }
  hash = Math.imul(hash ^ (hash >>> 16), 0x85ebca6b);
  hash = Math.imul(hash ^ (hash >>> 13), 0xc2b2ae35);
  hash ^= hash >>> 16;
  let printed = '';
  for (let index = 0; index < length; index += 1) printed += digits[(hash >>> (index * 6)) & 63];
  return printed;
};
