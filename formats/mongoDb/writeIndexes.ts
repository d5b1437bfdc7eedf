/*
 * Turns the indexes of a collection into shell statements, in two steps. `describeIndexes` first
 * resolves keys to document paths, builds keys and options, and collects what speaks against the
 * index. `writeIndex` then prints one such description, with its reasons as comments above it. The
 * description stands between them because sharding in writeCollection.ts reads it to see whether
 * an index already begins with the shard key, and also builds one of its own for `writeIndex`.
 */
import { parseMarkedJson } from '../../common/bson/longNumbers.ts';
import { parseJsonText } from '../../common/parseJson.ts';
import { getText } from '../../config/texts/getText.ts';
import { findFaultsOfRow } from '../../config/values/checks/indexKeys.ts';
import type { Entity, GroupRow } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, isRecord, listRows, ownValue, textOf, textOrEmpty } from '../../model/objects.ts';
import { type DocumentPath, findKeyInDocument } from '../../modelling/keys/documentPaths.ts';
import { isLostPart } from '../../modelling/keys/lostParts.ts';
import { toNumber } from '../jsonSchema/validValues.ts';
import { commentLines } from '../writing/comments.ts';
import { joinStatements, offWhen, statement } from '../writing/javaScript.ts';
import { writeCollation } from './collation.ts';
import { printCollection, toShellValue } from './shellValues.ts';

type Values = Readonly<Record<string, unknown>>;

/**
 * One index, ready to print. Doubts about it are kept as data here, and it is `writeIndex` that
 * words them and decides whether the statement is active.
 */
export interface IndexDefinition {
  /**
   * The order counts: a compound index is sorted by its first key first, and `beginsWith` in
   * writeCollection.ts compares just that first entry with the shard key.
   */
  readonly keys: ReadonlyMap<string, unknown>;
  readonly options: Values;
  readonly isActivated: boolean;
  /** A field that the index has lost, for which it is deactivated: a shorter one would refuse documents that are right. */
  readonly lost: string | undefined;
  /** What its filter names and the model doesn't have. Documents may have it all the same. */
  readonly unknownNames: readonly string[];
  /** The reasons why the server would refuse the index. */
  readonly faults: readonly string[];
}

/** An index is deactivated when all of its fields are. */
export const describeIndexes = (model: Model, entity: Entity): readonly IndexDefinition[] =>
  (entity.indexes ?? []).map((index) => {
    // `key` may be one row or a list of them. Rows that aren't records or lead to no path drop out
    // here, so `lost` has to look at the rows themselves.
    const parts = [index.key].flat().flatMap((key): readonly KeyPart[] => {
      const path = isRecord(key) ? findKeyInDocument(model, entity, key) : undefined;
      return isRecord(key) && path
        ? [{ ...path, type: String(key['type']), isWildcard: key['wildcard'] === true }]
        : [];
    });
    const isOnAll = index.wildcard === true && index.wildcardOnAllFields === true;
    // A row without a `keyId` was never filled in and doesn't count as lost; one whose `keyId`
    // finds no path does.
    const leadsNowhere = (key: Values): boolean => !isBlank(key['keyId']) && !findKeyInDocument(model, entity, key);
    const lost = isOnAll ? undefined : listRows(index.key).find((key) => isLostPart(key) || leadsNowhere(key));
    // An index without keys is a fault of its own, unless it covers all fields or a lost field
    // already explains the gap. It passes as activated below, and its fault turns it off in
    // `writeIndex`.
    const lacksKeys = parts.length === 0 && !isOnAll && !lost;
    const { keys, wildcardProjection } = writeKeys(index, isOnAll ? [] : parts);
    // Just the first unreadable option is named, even if both are.
    const unreadable = jsonOptions.find((key) => !isBlank(index[key]) && !isRecord(parseJsonText(index[key])));
    return {
      keys,
      options: { ...writeOptions(index, new Set(parts.map(({ type }) => type))), wildcardProjection },
      isActivated:
        index.isActivated !== false && !lost && (lacksKeys || isOnAll || parts.some(({ isActivated }) => isActivated)),
      lost: lost && (textOf(lost['name']) || '?'),
      unknownNames: listRows(index['lostNames']).map(({ name }) => textOrEmpty(name)),
      faults: [
        ...(lacksKeys ? ['It has no keys'] : []),
        ...(unreadable ? [`Its ${unreadable} is no JSON object`] : []),
        ...Object.values(findFaultsOfRow(index, model.dbVersion)).flatMap((fault) => fault ?? []),
      ],
    };
  });

/** What a comment says before the reason why a server would refuse an index. */
export const refusedIndex = 'The server would refuse this index: ';

export const writeIndex = (
  collectionName: string,
  { keys, options, isActivated, lost, unknownNames, faults }: IndexDefinition,
  isUpdate = false,
): string => {
  // The two calls take different arguments: `updateIndex` gets the collection's name first, while
  // `createIndex` is a method of the printed collection.
  const written = isUpdate
    ? statement('updateIndex', collectionName, keys, options)
    : statement(`${printCollection(collectionName)}.createIndex`, keys, options);

  const reasons = [
    ...(lost === undefined ? [] : [explainLostField(lost)]),
    ...(unknownNames.length > 0
      ? [getText('SCRIPTS___UNKNOWN_NAMES_IN_FILTER', { names: unknownNames.join(', ') })]
      : []),
    ...faults.map((fault) => refusedIndex + fault),
  ];
  const notes = reasons.map((reason) => `${commentLines(reason)}\n`);
  // A faulty index is still printed, but not as an active statement. Unknown names in a filter add
  // a note and leave the index active.
  return notes.join('') + joinStatements([written], isActivated && faults.length === 0);
};

/** A comment on an index that is left out since one of its fields is gone. */
export const explainLostField = (name: string): string => getText('SCRIPTS___LOST_FIELD_OF_INDEX', { name });

interface KeyPart extends DocumentPath {
  readonly type: string;
  /** Whether the key stands for all fields below its own, beside plain keys. */
  readonly isWildcard: boolean;
}

const writeKeys = (index: GroupRow, parts: readonly KeyPart[]) => {
  // A Map keeps the keys in the order of the index, where a plain object would move a name like
  // "1" to the front. Two parts with the same path become one entry with the later value.
  const byPath = (valueOf: (part: KeyPart) => unknown, hasEnding = (_part: KeyPart) => false) =>
    new Map(
      parts.map((part) => [
        part.names.join('.') + (hasEnding(part) ? '.$**' : ''),
        offWhen(!part.isActivated, valueOf(part)),
      ]),
    );
  const directionOf = ({ type }: KeyPart): number => (type === 'descending' ? -1 : 1);

  if (index.wildcard !== true) {
    // The flag on the index hashes its first key unless some key is hashed by its own type: with
    // the flag, ascending `a` and `b` give `a: 'hashed', b: 1`.
    const isHashed = index.hashed === true && !parts.some(({ type }) => type === 'hashed');
    return { keys: byPath((part) => (isHashed && part === parts[0] ? 'hashed' : (ownValue(kinds, part.type) ?? 1))) };
  }
  // A single key `address` becomes `address.$**`, whether or not the key itself is marked as a
  // wildcard.
  if (parts.length === 1) return { keys: byPath(directionOf, () => true) };
  if (parts.some(({ isWildcard }) => isWildcard)) {
    return { keys: byPath(directionOf, ({ isWildcard }) => isWildcard) };
  }
  // Several plain keys can't each be a wildcard, so the index covers everything and the projection
  // narrows it: `a` and `b` give the key `$**` with the projection `a: 1, b: 1`. On all fields
  // there are no parts, and so no projection.
  return { keys: new Map([['$**', 1]]), wildcardProjection: parts.length > 0 ? byPath(() => 1) : undefined };
};

/**
 * Types that aren't listed, ascending among them, fall back to 1 in `writeKeys`.
 */
const kinds: Readonly<Record<string, unknown>> = {
  descending: -1,
  hashed: 'hashed',
  text: 'text',
  '2DSphere': '2dsphere',
  '2D': '2d',
  geoHaystack: 'geoHaystack',
};

const jsonOptions = ['partialFilterExpression', 'weights'];

/** New indexes have presets for every kind of key. Only those for the index's own kinds are written. */
const writeOptions = (index: GroupRow, types: ReadonlySet<string>): Values => {
  // Blank options come out as undefined without reaching `read`, so a converter such as `String`
  // can't turn a missing name into the text "undefined".
  const readOptions = (keys: readonly string[], read: (value: unknown) => unknown): Values =>
    Object.fromEntries(keys.map((key) => [key, isBlank(index[key]) ? undefined : read(index[key])]));
  const readJson = (value: unknown): unknown => toShellValue(parseMarkedJson(value));

  // Flags are written when true and otherwise left undefined. The version of a 2dsphere index is
  // the first digit found in its text, so "Version 3" gives 3.
  return {
    ...readOptions(['name'], String),
    ...readOptions(['unique', 'sparse', 'hidden', 'background'], (value) => value === true || undefined),
    ...readOptions(['partialFilterExpression'], readJson),
    ...readOptions(['expireAfterSeconds'], toNumber),
    ...(types.has('text') && {
      ...readOptions(['weights'], readJson),
      ...readOptions(['default_language', 'language_override'], String),
    }),
    ...(types.has('2D') && readOptions(['bits', 'min', 'max'], toNumber)),
    ...(types.has('geoHaystack') && readOptions(['bucketSize'], toNumber)),
    ...(types.has('2DSphere') &&
      readOptions(['2dsphereIndexVersion'], (value) => toNumber(/\d/.exec(String(value))?.[0]))),
    collation: writeCollation(index),
  };
};
