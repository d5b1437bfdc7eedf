import type { TreeItem } from '../../model/field.ts';
import { isRecord, ownValue, pick } from '../../model/objects.ts';
import { withNote } from '../../model/systemData.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { isOff, print, unlessEmpty } from '../writing/javaScript.ts';
import { enterMember, type NamesOnServer, type RenamedFields, type SchemaPlace } from './namesOnServer.ts';
import { toShellValue } from './shellValues.ts';

type Values = Readonly<Record<string, unknown>>;

/** What is stored in an entity about the collection on the server from which it was read. */
export interface ValidatorOnServer {
  /** The name that the collection has there. */
  readonly name?: string;
  /** The database that has it. Models of earlier versions don't say that. */
  readonly databaseName?: string;
  /** The names that its fields have there. */
  readonly fieldNames?: NamesOnServer;
  /** The server has no validator for this collection. */
  readonly isMissing?: boolean;
  readonly deviations?: readonly Deviation[];
  /** A shard key of several fields, with their names there, since a model only has keys of one. */
  readonly shardKey?: ShardKey | undefined;
}

export type ShardKey = readonly (readonly [path: string, kind: unknown])[];

export const getOnServer = ({ quorvelanMeta }: TreeItem): ValidatorOnServer | undefined =>
  quorvelanMeta?.validatorOnServer as ValidatorOnServer | undefined;

/**
 * The entity after it was read again, with the names of all its fields: the documents that were found may lack some. What
 * they have and the model hasn't would get another id each time.
 */
export const keepFieldNames = <Item extends TreeItem>(entity: Item, before: TreeItem): Item => {
  const onServer = getOnServer(entity);
  if (!onServer?.fieldNames) return entity;
  const found = pick(onServer.fieldNames, [...indexFields(entity).keys()]);
  const fieldNames = { ...getOnServer(before)?.fieldNames, ...found };
  return withNote(entity, 'validatorOnServer', { ...onServer, fieldNames });
};

/** A place where the validator on the server says otherwise than the model would. */
interface Deviation {
  readonly path: readonly string[];
  /** What the model said when it was read, which shows later edits. Nothing where it said nothing. */
  readonly written?: Outline | undefined;
  /** The server's value, in Extended JSON. Nothing where the server says nothing. */
  readonly told?: unknown;
}

/** A digest. Where the server says nothing, each member has its own, so that an edit of one leaves the others out. */
type Outline = string | { readonly [key: string]: Outline };

/** Compares what a model says of a collection with the validator that was read from the server. */
export const compareWithServer = (written: Values, onServer: Values): ValidatorOnServer =>
  Object.keys(onServer).length === 0 ? { isMissing: true } : { deviations: listDeviations(written, onServer, []) };

/** Conditions on fields are also part of the model's schema. Other queries are only stored beside it. */
export const isQueryValidator = (onServer: Values): boolean =>
  Object.keys(onServer).some((key) => !key.startsWith('$') || key === '$and' || key === '$or');

interface MergedValidator {
  readonly validator: unknown;
  /** Whether something was edited that can't be merged with what the server has. */
  readonly hasUnmerged: boolean;
}

/**
 * The validator on the server with what was edited in the model since it was read, and nothing else. A field with a new
 * name keeps what the server says of it, and what the server leaves open.
 */
export const mergeWithServer = (
  written: unknown,
  { deviations: known = [] }: ValidatorOnServer = {},
  renamed: RenamedFields = new Map(),
): MergedValidator => {
  const deviations = renamed.size > 0 ? known.map((deviation) => renameInDeviation(renamed, deviation)) : known;
  // Models of earlier versions have one digest for a whole query.
  const [whole] = deviations.filter(({ path }) => path.length === 0);
  if (whole) return { validator: toShellValue(whole.told), hasUnmerged: digest(written) !== whole.written };

  const hasQuery = deviations.some(
    ({ path: [key = '', ...below], told }) =>
      told !== undefined && below.length === 0 && isQueryValidator({ [key]: 1 }),
  );
  const conditions = deviations.filter(({ path }) => path[0] !== '$jsonSchema');
  const merging = { hasQuery, hasUnmerged: namesAny(conditions, renamed) };
  return { validator: mergeMembers(merging, written, { deviations }), hasUnmerged: merging.hasUnmerged };
};

/** Whether conditions go on naming a field as it is called on the server. */
const namesAny = (conditions: readonly Deviation[], renamed: RenamedFields): boolean => {
  const names = new Set(JSON.stringify(conditions).split(/["$.]/));
  return [...renamed.keys()].some((path) => names.has(path.slice(path.lastIndexOf('.') + 1)));
};

const renameInDeviation = (
  renamed: RenamedFields,
  { path, written, told }: Deviation,
  place: SchemaPlace = { names: [] },
): Deviation => {
  const [key, ...below] = path;
  if (key === undefined) {
    return {
      path,
      ...(written !== undefined && { written: renameInOutline(renamed, written, place) }),
      ...(told !== undefined && { told: place.requiredName ?? told }),
    };
  }
  const member = enterMember(renamed, place, key);
  const inside = renameInDeviation(renamed, { path: below, written, told }, member.place);
  return { ...inside, path: [member.key, ...inside.path] };
};

const renameInOutline = (renamed: RenamedFields, known: Outline, place: SchemaPlace): Outline => {
  if (typeof known === 'string') return digest(place.requiredName) ?? known;

  return Object.fromEntries(
    Object.entries(known).map(([key, below]) => {
      const member = enterMember(renamed, place, key);
      return [member.key, renameInOutline(renamed, below, member.place)];
    }),
  );
};

interface Merging {
  /** Whether the server also has conditions on fields. A schema beside them can add to these, but not replace any. */
  readonly hasQuery: boolean;
  hasUnmerged: boolean;
}

interface Place {
  readonly deviations: readonly Deviation[];
  readonly keyword?: string;
}

const mergeMembers = (merging: Merging, written: unknown, { deviations, keyword }: Place): unknown => {
  const [own] = deviations.filter(({ path }) => path.length === 0);
  if (own && isTitle(keyword, written)) return own.told;
  if (own && own.told === undefined) return findEdits(merging, written, { known: own.written, keyword });
  if (own) return isOff(written) || digest(written) !== own.written ? written : toShellValue(own.told);

  const members = listMembers(written, keyword);
  if (!members || deviations.length === 0) return written;
  const merged = new Map(members);
  for (const [key = '', same] of Map.groupBy(deviations, ({ path }) => path[0])) {
    const below = same.map((deviation) => ({ ...deviation, path: deviation.path.slice(1) }));
    merged.set(key, mergeMembers(merging, members.get(key), { deviations: below, keyword: key }));
  }
  // The server takes "type" for "bsonType", but not both.
  if (isTypeName(merged.get('bsonType')) && isTypeName(merged.get('type'))) merged.delete('type');
  return joinMembers(merged, written);
};

/** A field may be called "type", too. */
const isTypeName = (value: unknown): boolean => typeof value === 'string' || Array.isArray(value);

/** A collection's title is only its name. Where the server has another title or none, that isn't renamed with it. */
const isTitle = (keyword: string | undefined, value: unknown): boolean =>
  keyword === 'title' && typeof value === 'string';

interface KnownPlace {
  readonly known: Outline | undefined;
  readonly keyword: string | undefined;
}

/** For places where the server says nothing: only what has been edited. */
const findEdits = (merging: Merging, written: unknown, { known, keyword }: KnownPlace): unknown => {
  if (known === undefined) return written;

  const members = listMembers(written, keyword);
  if (typeof known === 'string') {
    if (digest(written) === known || isTitle(keyword, written)) return undefined;
    // Models of earlier versions have one digest for all members, which doesn't tell which of them were edited.
    const isUnclear = members !== undefined || (merging.hasQuery && !/^(title|description)$/.test(keyword ?? ''));
    merging.hasUnmerged ||= isUnclear;
    return isUnclear ? undefined : written;
  }
  merging.hasUnmerged ||= merging.hasQuery && Object.keys(known).some((key) => !members?.has(key));
  if (!members) return undefined;

  const edits = [...members].map(
    ([key, member]) => [key, findEdits(merging, member, { known: ownValue(known, key), keyword: key })] as const,
  );
  return edits.some(([, edit]) => edit !== undefined) ? joinMembers(new Map(edits), written) : undefined;
};

const listDeviations = (written: unknown, onServer: unknown, path: readonly string[]): readonly Deviation[] => {
  const isOnServer = onServer !== undefined;
  if (written !== undefined && isOnServer && print(written) === print(toShellValue(onServer))) return [];

  const keyword = path.at(-1);
  const own = listMembers(written, keyword);
  const others = listMembers(toShellValue(onServer), keyword) && listMembers(onServer, keyword);
  if (!own || !others) {
    const known = isOnServer ? digest(written) : outline(written, keyword);
    return [{ path, ...(known !== undefined && { written: known }), ...(isOnServer && { told: onServer }) }];
  }
  return [...new Set([...own.keys(), ...others.keys()])].flatMap((key) =>
    listDeviations(own.get(key), others.get(key), [...path, key]),
  );
};

const outline = (written: unknown, keyword: string | undefined): Outline | undefined => {
  const members = listMembers(written, keyword);
  return members
    ? Object.fromEntries([...members].map(([key, member]) => [key, outline(member, key) ?? '']))
    : digest(written);
};

/**
 * The members of a plain record, and the names of required fields. Nothing for other lists, for code and for what is
 * deactivated.
 */
const listMembers = (value: unknown, keyword?: string): ReadonlyMap<string, unknown> | undefined => {
  if (value instanceof Map) return value;
  if (keyword === 'required' && Array.isArray(value)) return new Map(value.map((name) => [print(name), name]));
  if (!isRecord(value) || Object.getOwnPropertySymbols(value).length > 0) return undefined;
  return new Map(Object.entries(value).filter(([, member]) => member !== undefined));
};

/** The opposite of `listMembers`. The server refuses an empty list of required fields. */
const joinMembers = (members: ReadonlyMap<string, unknown>, written: unknown): unknown => {
  const given = new Map([...members].filter(([, member]) => member !== undefined));
  return Array.isArray(written) ? unlessEmpty([...given.values()]) : given;
};

/** A short text, since a model may hold thousands. */
const digest = (value: unknown): string | undefined => {
  if (value === undefined) return undefined;

  let low = 0x811c9dc5;
  let high = 0x1b873593;
  for (const letter of print(value)) {
    const code = letter.codePointAt(0) ?? 0;
    low = Math.imul(low ^ code, 0x01000193);
    high = Math.imul(high ^ code, 0x85ebca6b);
  }
  return (low >>> 0).toString(36) + (high >>> 0).toString(36);
};
