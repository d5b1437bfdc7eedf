import { mapValues } from '../common/records.ts';
import type { Id, IdMap } from './ids.ts';
import type { Model } from './model.ts';
import { isBlank, isRecord, ownValue } from './objects.ts';
import { withNote } from './systemData.ts';

// What a source has said of an object stands in the model as a short text, since the next import has to know what is
// new. Each value takes eight characters: four for its place in the object, and four for what was said there. Each source
// has its own text, since it may take back only what it has said itself.

/** What was said of an object, by the source. */
export type SourceNotes = Readonly<Record<string, string>>;

/** What sources have said of an object of the model, or of the model itself. */
export const getSourceNotes = ({ quorvelanMeta }: Model, id: Id): SourceNotes =>
  readSourceNotes(ownValue(quorvelanMeta?.sourceDigests ?? {}, id));

/** Earlier versions had one text for all sources, with the name of the last script. */
export const readSourceNotes = (notes: SourceNotes | string = {}): SourceNotes =>
  typeof notes === 'string' ? { [findEntry(notes, '/ source').slice(placeLength)]: notes } : notes;

/** The source of notes that name none, in models of earlier versions. */
export const unknownSource = '';

export const withSourceDigests = (model: Model, sourceDigests?: Readonly<Record<Id, SourceNotes | string>>): Model =>
  withNote(model, 'sourceDigests', sourceDigests);

/** When a reading has changed the model last. Earlier versions didn't note that. */
export const getLastReading = ({ quorvelanMeta }: Model): string => quorvelanMeta?.lastReading ?? '';

export const withLastReading = (model: Model, time: string): Model => withNote(model, 'lastReading', time);

/** The model with these notes in place of those that it has of the same objects. */
export const withSourceNotes = (model: Model, notes: readonly (readonly [Id, SourceNotes])[]): Model =>
  notes.length === 0
    ? model
    : withSourceDigests(model, { ...model.quorvelanMeta?.sourceDigests, ...Object.fromEntries(notes) });

/** Copies of the fields of objects are known to their sources like the originals. */
export const copyNotesOfFields = (model: Model, ownerIds: readonly Id[], idMap: IdMap): Model => {
  if (isBlank(idMap)) return model;
  const copies = new Map(
    Object.entries(idMap).map(([id, copyId]) => [digestPlace(placeOfField(id)), digestPlace(placeOfField(copyId))]),
  );
  const copy = (text: string): string => {
    const copied = splitDigest(text).flatMap((entry) => {
      const place = copies.get(getPlaceOfEntry(entry));
      return place ? place + entry.slice(placeLength) : [];
    });
    return joinDigests(text, copied.join(''));
  };
  const noted = ownerIds.flatMap((id) => {
    const notes = getSourceNotes(model, id);
    return isBlank(notes) ? [] : [[id, mapValues(notes, copy)] as const];
  });
  return withSourceNotes(model, noted);
};

/** Where it is noted what a source calls a field of the model. */
export const placeOfField = (id: Id): string => placeOfNote(`id ${id}`);

/** Where something is noted that no source says in these words, such as the name of an object. No field has such a place. */
export const placeOfNote = (subject: string): string => `/ ${subject}`;

/** Where a table has a column, as `listPlaces` of imports names it. */
export const placeOfColumn = (name: string): string => `/field ${name.toLowerCase()}`;

/** Says that notes come from a polyglot model, and are in its words until the source is read here, too. */
export const toldToPolyglot = { place: placeOfNote('told to polyglot model'), value: true };

/**
 * The model with what sources have told either of two versions of it. It says nothing that a person could decide. What only
 * the earlier of two readings has brought is forgotten where the later one says something else: it is news when it is read
 * again.
 */
export const withJoinedNotes = (
  model: Model,
  { sides, base }: { readonly sides: readonly [Model, Model]; readonly base: Model | undefined },
): Model => {
  const [earlier, later] =
    getLastReading(sides[1]) < getLastReading(sides[0]) ? ([sides[1], sides[0]] as const) : sides;
  const isOrderKnown = getLastReading(earlier) !== getLastReading(later);
  const [known = {}, added = {}] = [earlier, later].map(({ quorvelanMeta }) => quorvelanMeta?.sourceDigests);
  const join = (id: Id): SourceNotes => {
    const before = base && isOrderKnown ? getSourceNotes(base, id) : undefined;
    const notes = getSourceNotes(earlier, id);
    const joined = Object.entries(getSourceNotes(later, id)).map(([source, text]) => {
      const said = notes[source] ?? '';
      return [source, joinDigests(before ? withoutReplaced(said, text, before[source]) : said, text)];
    });
    return { ...notes, ...Object.fromEntries(joined) };
  };
  const joined = Object.entries(added).map(([id, notes]) => [id, Object.hasOwn(known, id) ? join(id) : notes]);
  return withLastReading(withSourceDigests(model, { ...known, ...Object.fromEntries(joined) }), getLastReading(later));
};

/** The text without what another one has said anew in the same places since the common version. */
const withoutReplaced = (text: string, other: string, base = ''): string => {
  const before = new Set(splitDigest(base));
  return withoutPlacesOf(
    text,
    splitDigest(other)
      .filter((entry) => !before.has(entry))
      .join(''),
  );
};

export interface Statement {
  /** The place of the value in the object, as its source names it: "field note description". */
  readonly place: string;
  /** Undefined takes back what was said there. */
  readonly value: unknown;
  /** Whether the value is noted itself. It has the length of a digest. */
  readonly isLegible?: boolean;
}

/** What was said of an object so far. Nothing is known of objects that no source has described. */
export interface Digest {
  readonly isEmpty: boolean;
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
  const values = new Map([...entries].map((entry) => [getPlaceOfEntry(entry), entry.slice(placeLength)]));
  let places: ReadonlyMap<string, readonly string[]> | undefined;
  const listPlaces = () =>
    new Map(
      [...Map.groupBy(entries, (entry) => entry.slice(placeLength))].map(([value, found]) => [
        value,
        found.map(getPlaceOfEntry),
      ]),
    );
  return {
    isEmpty: entries.size === 0,
    has: (place) => values.has(digestPlace(place)),
    hasSaid: (statement) => entries.has(digestStatement(statement)),
    find: (place) => values.get(digestPlace(place)),
    findPlaces: (value) => (places ??= listPlaces()).get(digestValue(value)) ?? [],
  };
};

/** What was said in this place of the object, to be compared with `digestStatement`. Empty if nothing was. */
export const findEntry = (text: string, place: string): string => {
  const wanted = digestPlace(place);
  const length = placeLength + valueLength;
  let start = text.indexOf(wanted);
  while (start % length > 0) start = text.indexOf(wanted, start + 1);
  return start < 0 ? '' : text.slice(start, start + length);
};

/** The text with only those of its entries whose places the other one lacks. */
export const withoutPlacesOf = (text: string, other: string): string => {
  if (!text || !other) return text;
  const places = new Set(splitDigest(other).map(getPlaceOfEntry));
  return splitDigest(text)
    .filter((entry) => !places.has(getPlaceOfEntry(entry)))
    .join('');
};

interface Extension {
  /**
   * The places that the model has a value for, if the source tells everything. What neither of them has any more is
   * forgotten, since it would be news again.
   */
  readonly listHeld?: (() => readonly string[]) | undefined;
  /** What others have said. What this source doesn't say any more is theirs then, and not noted twice. */
  readonly others?: SourceNotes;
}

/**
 * Adds what a source says now. It replaces what was said in the same places. All else stays, since a diagram says less
 * of a table than its database.
 */
export const extendDigest = (
  text: string,
  statements: readonly Statement[],
  { listHeld, others = {} }: Extension = {},
): string => {
  const said = statements.map((each) => (each.value === undefined ? digestPlace(each.place) : digestStatement(each)));
  const entries = new Set(said.filter((entry) => entry.length > placeLength));
  const places = new Set(said.map(getPlaceOfEntry));
  const known = splitDigest(text);
  const isOther = (entry: string): boolean => !places.has(getPlaceOfEntry(entry));
  const held = listHeld && known.some(isOther) ? new Set(listHeld().map(digestPlace)) : undefined;
  const ofOthers = new Set(held && Object.values(others).flatMap(splitDigest));
  const isLeft = (entry: string): boolean =>
    isOther(entry) && (!held || (held.has(getPlaceOfEntry(entry)) && !ofOthers.has(entry)));
  // In their old order, so that a source without news leaves the text as it is.
  return [...new Set([...known.filter((entry) => entries.has(entry) || isLeft(entry)), ...entries])].join('');
};

/** Whether sources have said something, of any object, that the notes of the model don't have yet. */
export const hasNewNotes = (model: Model, before: Model): boolean =>
  Object.keys(model.quorvelanMeta?.sourceDigests ?? {}).some((id) => {
    const known = getSourceNotes(before, id);
    return Object.entries(getSourceNotes(model, id)).some(
      ([source, text]) => joinDigests(known[source] ?? '', text) !== known[source],
    );
  });

export const joinDigests = (one: string, other: string): string =>
  one === other ? one : [...new Set([...splitDigest(one), ...splitDigest(other)])].join('');

const placeLength = 4;
const valueLength = 4;

export const splitDigest = (text = ''): readonly string[] =>
  text.match(new RegExp(`.{${placeLength + valueLength}}`, 'g')) ?? [];

/** All places in which sources have said something, of any object. */
export const listNotedPlaces = (model: Model): ReadonlySet<string> => {
  const places = new Set<string>();
  for (const id of Object.keys(model.quorvelanMeta?.sourceDigests ?? {})) {
    for (const text of Object.values(getSourceNotes(model, id))) {
      for (let start = 0; start < text.length; start += placeLength + valueLength)
        places.add(text.slice(start, start + placeLength));
    }
  }
  return places;
};

export const getPlaceOfEntry = (entry: string): string => entry.slice(0, placeLength);

export const digestPlace = (place: string): string => digest(place, placeLength);

export const digestStatement = ({ place, value, isLegible }: Statement): string =>
  digestPlace(place) + (isLegible ? String(value) : digestValue(value));

/** Notes a text itself, in pieces, for those who will only know its digest. */
export const spellOut = (text: string): readonly Statement[] => {
  // Notes are one line, in which others may stand between two halves of a character.
  const line = text.replaceAll(/[\n\r\u2028\u2029\ud800-\udfff]/g, '?');
  const pieces = line.match(new RegExp(`.{1,${valueLength}}`, 'g')) ?? [];
  return pieces.map((piece, index) => ({
    place: placeOfPiece(digestValue(text), index),
    value: piece.padEnd(valueLength),
    isLegible: true,
  }));
};

/** The text that was spelled out and has this digest. */
export const findText = ({ find }: Digest, digested: string): string | undefined => {
  const pieces: string[] = [];
  for (let piece = find(placeOfPiece(digested, 0)); piece; piece = find(placeOfPiece(digested, pieces.length)))
    pieces.push(piece);
  const text = pieces.join('').trimEnd();
  return digestValue(text) === digested ? text : undefined;
};

const placeOfPiece = (digested: string, index: number): string => placeOfNote(`text ${digested} ${index}`);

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
