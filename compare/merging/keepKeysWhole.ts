import type { StructurePath } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { isRecordOrList, mapValues } from '../../common/records.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, inOrderOf, isRecord, listRows, omit, pick, withChanges } from '../../model/objects.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { changeShownItem, getShownItem } from '../../modelling/edits/shownItems.ts';
import { findFieldById, getItemById, indexFields } from '../../modelling/fieldIndex.ts';
import {
  findKeyListsIn,
  getKeyLinksOf,
  mapAllKeyRows,
  mapKeyRows,
  type KeyRow,
} from '../../modelling/keys/keyLinks.ts';
import { isLostPart, withPartsBack } from '../../modelling/keys/lostParts.ts';
import { getCopyId } from '../../modelling/polyglot/separateObjects.ts';
import { listMissingIds } from '../../modelling/references/missingIds.ts';
import { getShownIds } from '../../modelling/references/shownIds.ts';
import { isAlike } from '../visual/isAlike.ts';
import { openReference } from '../visual/shownItems.ts';
import { haveSameDefinitions } from './mergeItems.ts';
import { createKeyTranslation } from './translateKeys.ts';

/**
 * A key or an index is as one of the sides has it, or it isn't there. Without a column that wasn't taken, it would be
 * another one, and refuse rows that are right. Where one side has deleted a column that a key of the other one names, the
 * key stays with that part marked as lost, as after a deletion in one window.
 * @param base the version that both sides come from
 */
export const keepKeysWhole = ({ target, model }: ModelOfTarget, sides: readonly Model[], base?: Model): Model => {
  const translate = createKeyTranslation({ target, model }, sides);
  const missingIds = new Set(sides.flatMap((side) => [...(listMissingIds(side) ?? [])]));
  // What a side has may name fields of a definition that the other one has changed.
  const isSettled = haveSameDefinitions(model, sides);
  const keepWhole = (merged: Entity): Entity => {
    const entity = withPartsBack(merged, (id) => getShownIds(model, merged).has(id));
    const formers = sides.flatMap((side) => {
      const former = indexById(side.collections).get(entity.id);
      return former ? [getShownItem(side, former)] : [];
    });
    if (isSettled && formers.includes(entity)) return entity;

    const fieldIds = getShownIds(model, entity);
    const isThere = (id: Id): boolean => fieldIds.has(id);
    const ownIds = indexFields(openReference(entity, model).item);
    const isOwn = ({ keyId = '', path }: KeyRow): boolean => !path && ownIds.has(keyId);
    // A field that the model has elsewhere, too, is a copy here.
    const nameField = (row: KeyRow, holderId: Id): KeyRow | undefined => {
      const copyId = row.keyId && !isThere(row.keyId) ? getCopyId(row.keyId) : '';
      if (isThere(copyId)) return { ...row, keyId: copyId };
      return isOwn(row) ? row : translate(entity.id, row, holderId);
    };
    const change = <Item extends TreeItem>(item: Item): Item =>
      mapAllKeyRows({ target, item, category: 'collection', change: nameField });
    return changeShownItem(model, entity, (shown) => {
      const named = change(shown);
      const structure = getConfigStructureByItemAndCategory({ target, item: named, category: 'collection' });
      const getTest = (keyword: string): KeyTest => ({ lists: findKeyListsIn(structure, keyword), isThere });
      const keys = Object.keys(named).filter((key) => isBroken(getProperty(named, key), getTest(key)));
      if (keys.length === 0) return named;

      const versions = formers.map(change);
      const missing = [...getKeyLinksOf(target, named).keys()].filter((id) => !isThere(id));
      const deleted = missing.flatMap((id) => (base && (getItemById(base, id) as Field | undefined)) ?? []);
      const former = { ...named, properties: deleted };
      // As after an edit, an index without its columns stays, but not where these only were in the meantime.
      const before = base && openReference(indexById(base.collections).get(entity.id) ?? { id: '' }, base).item;
      const hasDeletedOwn = before !== undefined && missing.some((id) => findFieldById(before, id));
      const lose = (row: KeyRow): KeyRow | undefined => (indexById(deleted).has(row.keyId ?? '') ? undefined : row);
      const marked = mapKeyRows({ target, item: named, category: 'collection', former, missingIds, change: lose });
      return withChanges(
        named,
        Object.fromEntries(
          keys.map((key) => {
            const others = versions.map((version) => getProperty(version, key));
            const value = getProperty(named, key);
            const test = getTest(key);
            const lost = listRows(getProperty(marked, key)).filter(
              (row) => isWhole(row, test) && (hasDeletedOwn || namesColumns(row)),
            );
            const limit = structure.find(({ fieldKeyword }) => fieldKeyword === key)?.limit ?? Infinity;
            return [key, replaceBroken({ value, others, lost, test, limit })];
          }),
        ),
      );
    }) as Entity;
  };
  return withChanges(model, {
    ...(model.collections && { collections: mapList(model.collections, keepWhole) }),
  });
};

interface KeyTest {
  /**
   * Where the value lists parts of keys. What the target doesn't declare as one, such as the id of a key for encryption,
   * names no field.
   */
  readonly lists: readonly StructurePath[];
  readonly isThere: (id: Id) => boolean;
}

/** Whether all fields that a key names are there. */
const isWhole = (value: unknown, { lists, isThere }: KeyTest): boolean => {
  if (Array.isArray(value)) return value.every((each) => isWhole(each, { lists, isThere }));
  if (!isRecord(value)) return true;
  const { keyId } = value;
  return lists.every(([keyword, ...below]) =>
    keyword === undefined
      ? typeof keyId !== 'string' || keyId === '' || isThere(keyId)
      : isWhole(value[keyword], { lists: [below], isThere }),
  );
};

/** Whether anything is left of a key, if only the name of a deleted column. */
const namesColumns = (value: unknown): boolean =>
  isLostPart(value) ||
  (isRecordOrList(value) && (Object.hasOwn(value, 'keyId') || Object.values(value).some(namesColumns)));

const isBroken = (value: unknown, test: KeyTest): boolean =>
  test.lists.length > 0 && (!isWhole(value, test) || hasLostPart(value));

/** Whether a key has lost a column already. */
export const hasLostPart = (value: unknown): boolean =>
  isLostPart(value) || (isRecordOrList(value) && Object.values(value).some(hasLostPart));

interface BrokenKeys {
  readonly value: unknown;
  /** What the sides have in its place. */
  readonly others: readonly unknown[];
  /** Its rows of which only a deleted column is missing, with that marked. */
  readonly lost: readonly Values[];
  readonly test: KeyTest;
  readonly limit: number;
}

type Values = Readonly<Record<string, unknown>>;

/** Only some of its lists of columns were broken: the others, its name and its settings are merged like all else. */
const withColumnsOf = (row: Values, whole: Values, { lists, isThere }: KeyTest): Values => {
  if (row === whole) return row;
  const broken = lists.flatMap(([keyword, ...below]) =>
    keyword !== undefined && isBroken(row[keyword], { lists: [below], isThere }) ? [keyword] : [],
  );
  return inOrderOf(row, { ...omit(row, broken), ...pick(whole, broken) });
};

/** Who has deleted a column may have taken it out of the key, too. */
const withShortened = (marked: Values, formers: readonly Values[]): Values =>
  mapValues(marked, (value, keyword) => {
    if (!Array.isArray(value) || !value.some(isLostPart)) return value;
    const rest = without(value, isLostPart);
    return formers.map((row) => row[keyword]).find((list) => isAlike(list, rest)) ?? value;
  });

const replaceBroken = ({ value, others, lost, test, limit }: BrokenKeys): unknown => {
  const choose = <Key>(versions: readonly Key[]): Key | undefined => {
    const present = versions.filter((each) => each !== undefined && isWhole(each, test));
    return present.find((each) => !hasLostPart(each)) ?? present[0];
  };
  // The list may be the key itself.
  if (!isGroup(value)) return choose([value, ...others]) ?? (Array.isArray(value) ? [] : undefined);

  const versions = others.map((list) => listRows(list));
  const rows = listRows(value).flatMap((row) => {
    const isSame = ({ id }: Values): boolean => id === row['id'];
    const hasRoom = limit !== 1 || versions.every((list) => list.every(isSame));
    const marked = hasRoom && !isWhole(row, test) && lost.find(isSame);
    const formers = versions.flatMap((list) => list.filter(isSame));
    if (marked) return withShortened(marked, formers);
    const whole = choose([row, ...formers]);
    return whole ? withColumnsOf(row, whole, test) : [];
  });
  if (rows.length > 0 || limit !== 1) return rows;
  // Where an entity can have only one such key, that of the other side had to make room for this one.
  return choose(versions.filter((list) => list.length > 0)) ?? lost;
};
