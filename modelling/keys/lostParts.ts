import { memoize } from '../../common/memoize.ts';
import { mapValues } from '../../common/records.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { getProperty, isRecord, listRows, textOrEmpty, withChanges } from '../../model/objects.ts';
import { findFieldById } from '../fieldIndex.ts';
import { getNameInDatabase, nameInSmallLetters } from '../items/idToNames.ts';

type Row = Readonly<Record<string, unknown>>;

/** A part of a key whose column is gone. A person removes it, if the rest is meant as a key. */
export const isLostPart = (row: unknown): row is Row => isRecord(row) && row['isLost'] === true;

/**
 * What stays of a part when its column goes. Without it, the key of a table or an index of MongoDB would only get
 * shorter, and refuse rows that are right. Nothing for other documents, where keys have no such meaning.
 * @param owner an item in which the column can be found, for its name
 */
export const toLostPart = (target: TargetConfigs, owner: TreeItem, { keyId }: Row): Row | undefined =>
  typeof keyId === 'string' ? nameLostPart(target, getNameInDatabase(findFieldById(owner, keyId) ?? {})) : undefined;

/** The same where another file lacks the field for now. The part rests until that is back, also if it is the only one. */
export const toRestingPart = (target: TargetConfigs, owner: TreeItem, part: Row): Row | undefined => {
  const lost = toLostPart(target, owner, part);
  return lost && { ...lost, resting: part };
};

/** The item with the resting parts of its keys whose fields are there again. */
export const withPartsBack = <Item extends TreeItem>(item: Item, isThere: (fieldId: Id) => boolean): Item =>
  findLostColumn(item) === undefined
    ? item
    : mapParts(item, (_list, part) => {
        const resting = getRestingPart(part);
        return resting && isThere(textOrEmpty(resting['keyId'])) ? resting : part;
      });

/** What a part was before its field went missing, and is again once that is back. */
export const getRestingPart = (part: unknown): Row | undefined =>
  isLostPart(part) && isRecord(part['resting']) ? part['resting'] : undefined;

/** The ids of the fields that such parts have named. */
export const listRestingKeyIds = (item: TreeItem): readonly Id[] => {
  const ids: Id[] = [];
  withPartsBack(item, (id) => {
    ids.push(id);
    return false;
  });
  return ids;
};

/** The same for a part of which only the name is known. */
export const nameLostPart = (target: TargetConfigs, name: string): Row | undefined =>
  (getWrittenDialect(target) ?? target.target.link === 'MONGODB') ? { name, isLost: true } : undefined;

/** A key that has lost all of its parts has nothing to say any more. */
export const withoutLostAlone = <Part>(parts: readonly Part[]): readonly Part[] =>
  parts.every((part) => isLostPart(part) && !part['resting']) ? [] : parts;

/** The item with the columns in its keys and indexes that have come back. Another version has these, and the keys, too. */
export const withReturnedParts = <Item extends TreeItem>(item: Item, other: TreeItem): Item => {
  if (findLostColumn(item) === undefined) return item;

  const names = new Set(item.properties?.map(nameInSmallLetters));
  const returned = new Map(
    other.properties?.flatMap((field) => {
      const name = nameInSmallLetters(field);
      return names.has(name) ? [] : [[name, field.id] as const];
    }),
  );
  const partsOf = (list: string): readonly Row[] =>
    listRows(getProperty(other, list)).flatMap((row) => Object.values(row).flatMap(listRows));
  const restore = (list: string, part: Row): Row => {
    const id = isLostPart(part) ? returned.get(textOrEmpty(part['name']).toLowerCase()) : undefined;
    return (id !== undefined && partsOf(list).find(({ keyId }) => keyId === id)) || part;
  };
  return mapParts(item, restore);
};

/** Changes the parts of all keys and indexes of an item. */
const mapParts = <Item extends TreeItem>(item: Item, change: (list: string, part: Row) => Row): Item => {
  const changes = Object.entries(item).flatMap(([list, value]) => {
    const rows = list === 'properties' ? [] : listRows(value);
    const changed = mapList(rows, (row) =>
      withChanges<Row>(
        row,
        mapValues(row, (parts) =>
          listRows(parts).some(isLostPart) ? listRows(parts).map((part) => change(list, part)) : parts,
        ),
      ),
    );
    return changed === rows ? [] : [[list, changed] as const];
  });
  return changes.length > 0 ? { ...item, ...Object.fromEntries(changes) } : item;
};

/** The name of a column that one of the item's keys or indexes has lost. */
export const findLostColumn = memoize((item: TreeItem): string | undefined => {
  const parts = Object.values(item)
    .flatMap(listRows)
    .flatMap((row) => Object.values(row).flatMap(listRows));
  const lost = parts.find(isLostPart);
  return lost && textOrEmpty(lost['name']);
});
