/*
 * Carries the spelling of names from one model over to another where the target folds both to the
 * same name. Items are paired by id, list by list and block by block, then field by field down
 * each tree. A paired item first has its own name settled, then the names in its rows. What has no
 * partner, or a name that folds differently, keeps its name, so a real rename still shows up as a
 * difference.
 */
import type { TargetConfigs } from '../../config/target.ts';
import { withNamesOf } from '../../formats/importing/namesOfModel.ts';
import { findNameKeyword, isRow, isRows, type Row } from '../../formats/importing/pairIds.ts';
import { foldName } from '../../formats/sql/dialectNames.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, itemLists } from '../../model/modelParts.ts';
import { getProperty, withChanges } from '../../model/objects.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';

/**
 * The right model with the names of the left one, wherever a database takes both for the same: it spells them in its own
 * way, and knows no business names. The ids of both models must be those of the same objects.
 */
export const spellNamesAs = (target: TargetConfigs, left: Model, right: Model): Model => {
  const spell = <Item extends TreeItem>(own: TreeItem | undefined, item: Item): Item =>
    own ? spellRows(target, own, spellName(target, own, item)) : item;
  // Fields are looked up by id and not by position, so a reordered one still finds its partner.
  // Without a left item the whole tree stays as it is.
  const spellTree = <Item extends TreeItem>(own: TreeItem | undefined, item: Item): Item =>
    own ? mapFieldsBelow(spell(own, item), (field) => spell(indexFields(own).get(field.id)?.field, field)) : item;
  const spellList = (name: (typeof itemLists)[number]): readonly TreeItem[] | undefined => {
    const owns = indexById(left[name] as readonly TreeItem[] | undefined);
    const items = right[name] as readonly TreeItem[] | undefined;
    return items && mapList(items, (item) => spellTree(owns.get(item.id), item));
  };
  const lists = itemLists.flatMap((name) => (right[name] ? [[name, spellList(name)] as const] : []));
  const blocks = definitionBlocks.flatMap((name) =>
    right[name] ? [[name, spellTree(left[name], right[name])] as const] : [],
  );
  return withChanges(right, { ...Object.fromEntries(lists), ...Object.fromEntries(blocks) });
};

const spellName = <Item extends TreeItem>(target: TargetConfigs, own: TreeItem, item: Item): Item => {
  const [present, code] = [own, item].map((each) => getObjectName(each, 'technical')) as [string, string];
  // Where the target folds case, `Orders` and `ORDERS` go on from here, while `Orders` and `Order`
  // are a real rename and stay apart.
  if (!code || foldName(target, present) !== foldName(target, code)) return item;
  // Only a person gives a name that the database doesn't have.
  const hasBusinessName = foldName(target, getName(item)) !== foldName(target, code);
  // The given name stays and only `code` takes the left spelling: an item named `Customer orders`
  // with code `ORDERS`, against `Orders`, ends up with code `Orders`.
  if (hasBusinessName) return present === code ? item : { ...item, code: present };
  return getName(own) === getName(item) && own.code === item.code ? item : withNamesOf(own, item);
};

/** Indexes, checks and keys have names as well. */
const spellRows = <Item extends TreeItem>(target: TargetConfigs, own: TreeItem, item: Item): Item => {
  const spell = (before: Row | undefined, row: Row): Row => {
    const ofName = findNameKeyword(target, row) ?? '';
    const [present, name] = [before?.[ofName], row[ofName]];
    // A missing or empty name on the left replaces nothing. This also covers rows without a
    // partner.
    const isSame = present && present !== name && foldName(target, present) === foldName(target, name);
    return isSame ? { ...row, [ofName]: present } : row;
  };
  const spellValue = (keyword: string, value: unknown): unknown => {
    const before = getProperty(own, keyword);
    // Fields aren't rows: `spellTree` visits them one by one, each with its own partner.
    if (keyword === 'properties' || keyword === 'definitions') return value;
    if (isRow(value) && isRow(before)) return spell(before, value);
    if (!isRows(value) || !isRows(before)) return value;
    return mapList(value, (row) => spell(indexById(before).get(row.id), row));
  };
  const spelt = Object.entries(item).map(([keyword, value]) => [keyword, spellValue(keyword, value)] as const);
  return withChanges<object>(item, Object.fromEntries(spelt)) as Item;
};
