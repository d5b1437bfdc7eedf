import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isRecord, textOrEmpty, withChanges } from '../../model/objects.ts';
import { mapDependentSchemas, renameInDependentSchemas } from '../following/followInDependentSchemas.ts';
import { type Origin, type TextKind, textKinds } from '../following/textKinds.ts';

type Rename = (text: string, origin: Origin) => string;
type Change = (text: string, rename: Rename) => string;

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
      mapTexts(own, (text, rename) => {
        const translated = rename(text, recalling);
        ownTexts.set(translated, text);
        return translated;
      }),
    toModel: <Item extends TreeItem>(item: Item): Item =>
      mapTexts(item, (text, rename) => ownTexts.get(text) ?? rename(text, reading)),
  };
};

const keep = <Item extends TreeItem>(item: Item): Item => item;

const mapTexts = <Item extends TreeItem>(item: Item, change: Change): Item =>
  mapDependentSchemas(
    textKinds.reduce((changed, kind) => mapTextsOfKind(changed, kind, change), item),
    (rules, id) =>
      typeof rules === 'string'
        ? change(rules, (text, origin) => textOrEmpty(renameInDependentSchemas(text, id, origin)))
        : rules,
  );

const mapTextsOfKind = <Item extends TreeItem>(item: Item, kind: TextKind, change: Change): Item => {
  const rows = getProperty(item, kind.list);
  const rename: Rename = (text, origin) => kind.rename(text, origin).text;
  const changeRow = (row: Readonly<Record<string, unknown>>) => {
    const text = row[kind.keyword];
    return typeof text === 'string' && text.trim() ? withChanges(row, { [kind.keyword]: change(text, rename) }) : row;
  };
  if (isRecord(rows)) return withChanges<TreeItem>(item, { [kind.list]: changeRow(rows) }) as Item;
  return Array.isArray(rows) ? (withChanges<TreeItem>(item, { [kind.list]: mapList(rows, changeRow) }) as Item) : item;
};
