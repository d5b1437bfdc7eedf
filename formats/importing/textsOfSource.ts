import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isRecord, withChanges } from '../../model/objects.ts';
import { type Origin, type TextKind, textKinds } from '../following/textKinds.ts';

type Change = (text: string, kind: TextKind) => string;

/**
 * Checks, filters and computed fields name fields, which may be called otherwise in the model than in the file. What the
 * file says anew is only seen where both use its words. After that, all texts get the names of the model.
 * @param read an object of the file, with the names that its fields have there
 * @param named the same with the names of the model
 */
export const createTranslation = (model: Model, read: TreeItem, named: TreeItem) => {
  const hasOtherNames = named !== read && 'collectionName' in read;
  const [inSource, inModel] = [read, named].map((item) => ({ ...model, collections: [item as Entity] }));
  if (!hasOtherNames || !inSource || !inModel) return { toSource: keep, toModel: keep };

  const [old, now] = [read as Entity, named as Entity];
  const reading: Origin = { before: inSource, model: inModel, old, now };
  const recalling: Origin = { before: inModel, model: inSource, old: now, now: old };
  // Translating a text there and back could change how a person has written it.
  const ownTexts = new Map<string, string>();
  return {
    toSource: <Item extends TreeItem>(own: Item): Item =>
      mapTexts(own, (text, kind) => {
        const translated = kind.rename(text, recalling).text;
        ownTexts.set(translated, text);
        return translated;
      }),
    toModel: <Item extends TreeItem>(item: Item): Item =>
      mapTexts(item, (text, kind) => ownTexts.get(text) ?? kind.rename(text, reading).text),
  };
};

const keep = <Item extends TreeItem>(item: Item): Item => item;

const mapTexts = <Item extends TreeItem>(item: Item, change: Change): Item =>
  textKinds.reduce((changed, kind) => {
    const rows = getProperty(changed, kind.list);
    const changeRow = (row: Readonly<Record<string, unknown>>) => {
      const text = row[kind.keyword];
      return typeof text === 'string' && text.trim() ? withChanges(row, { [kind.keyword]: change(text, kind) }) : row;
    };
    if (isRecord(rows)) return withChanges<TreeItem>(changed, { [kind.list]: changeRow(rows) }) as Item;
    return Array.isArray(rows)
      ? (withChanges<TreeItem>(changed, { [kind.list]: mapList(rows, changeRow) }) as Item)
      : changed;
  }, item);
