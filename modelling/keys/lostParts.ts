import { memoize } from '../../common/memoize.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { isRecord, listRows, textOrEmpty } from '../../model/objects.ts';
import { findFieldById } from '../fieldIndex.ts';
import { getNameInDatabase } from '../items/idToNames.ts';

type Row = Readonly<Record<string, unknown>>;

/** A part of a key whose column is gone. A person removes it, if the rest is meant as a key. */
export const isLostPart = (row: unknown): row is Row => isRecord(row) && row['isLost'] === true;

/**
 * What stays of a part when its column goes. Without it, the key of a table or an index of MongoDB would only get
 * shorter, and refuse rows that are right. Nothing for other documents, where keys have no such meaning.
 * @param owner an item in which the column can be found, for its name
 */
export const toLostPart = (target: TargetConfigs, owner: TreeItem, { keyId }: Row): Row | undefined =>
  (getWrittenDialect(target) ?? target.target.link === 'MONGODB') && typeof keyId === 'string'
    ? { name: getNameInDatabase(findFieldById(owner, keyId) ?? {}), isLost: true }
    : undefined;

/**
 * Marks an index in the same way when one of its texts names a field that is gone: with a filter that finds nothing, a
 * unique index lets everything in.
 * @param keyword the property that has the text
 */
export const withLostNames = (index: Row, keyword: string, names: readonly string[]): Row => {
  const parts = listRows(index['key']);
  if (index['wildcardOnAllFields'] !== true && parts.every(isLostPart)) return index;
  const lost = names.filter((name) => !parts.some((part) => isLostPart(part) && part['name'] === name));
  return lost.length > 0
    ? { ...index, key: [...parts, ...lost.map((name) => ({ name, isLost: true, namedIn: keyword }))] }
    : index;
};

export const withoutLostNames = (index: Row, keyword: string): Row => {
  const parts = listRows(index['key']);
  const kept = parts.filter(({ namedIn }) => namedIn !== keyword);
  return kept.length < parts.length ? { ...index, key: kept } : index;
};

/** A key that has lost all of its parts has nothing to say any more. */
export const withoutLostAlone = <Part>(parts: readonly Part[]): readonly Part[] =>
  parts.every(isLostPart) ? [] : parts;

/** The name of a column that one of the item's keys or indexes has lost. */
export const findLostColumn = memoize((item: TreeItem): string | undefined => {
  const parts = Object.values(item)
    .flatMap(listRows)
    .flatMap((row) => Object.values(row).flatMap(listRows));
  const lost = parts.find(isLostPart);
  return lost && textOrEmpty(lost['name']);
});
