import type { TreeItem } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, treeLists } from '../../model/modelParts.ts';
import { omit, withChanges } from '../../model/objects.ts';
import type { SystemData } from '../../model/systemData.ts';
import { mapPropertiesWithDefinitions, withDifferences } from '../../model/treeWalks.ts';
import { getNameInDatabase } from '../items/idToNames.ts';

/**
 * The name by which checks, filters and queries call an item. It is another one than the item's own while a sibling has
 * that, too: a text with that name wouldn't tell any more which of them it means.
 */
export const getNameInTexts = (item: Parameters<typeof getNameInDatabase>[0] & Noted): string =>
  item.quorvelanMeta?.nameInTexts ?? getNameInDatabase(item);

interface Noted {
  readonly quorvelanMeta?: SystemData;
}

/**
 * The model with the names that its texts have for its items, which note their own names meanwhile. Done again, it takes
 * that back. Most models have no such notes and come back as they are.
 */
export const exchangeNames = (model: Model): Model =>
  exchange(model, () =>
    withChanges<Model>(model, {
      ...Object.fromEntries(
        [...treeLists, 'buckets' as const].flatMap((name) => {
          const list = model[name] as readonly TreeItem[] | undefined;
          return list ? [[name, exchange(list, () => mapList(list, exchangeInTree))]] : [];
        }),
      ),
      ...Object.fromEntries(
        definitionBlocks.flatMap((name) => {
          const block = model[name];
          const properties = block?.properties;
          if (!properties) return [];
          const changed = exchange(properties, () => mapList(properties, exchangeInTree));
          return [[name, withChanges(block, { properties: changed })]];
        }),
      ),
    }),
  );

/** Both forms of each object, so that what stays the same also stays the same object. */
const counterparts = new WeakMap<object, object>();

const exchange = <Value extends object>(value: Value, compute: () => Value): Value => {
  const known = counterparts.get(value);
  if (known) return known as Value;

  const changed = compute();
  counterparts.set(value, changed);
  counterparts.set(changed, value);
  return changed;
};

const exchangeInTree = <Item extends TreeItem>(tree: Item): Item =>
  exchange(tree, () => (hasNote(tree) ? mapPropertiesWithDefinitions(tree, withDifferences(exchangeOwnNames)) : tree));

const hasNote = (item: TreeItem): boolean =>
  item.quorvelanMeta?.nameInTexts !== undefined ||
  (item.properties?.some(hasNote) ?? false) ||
  (item.referenceDiff !== undefined && hasNote(item.referenceDiff as TreeItem)) ||
  (item.definitions !== undefined && hasNote(item.definitions));

const exchangeOwnNames = <Item extends TreeItem>(item: Item): Item => {
  const { nameInTexts } = item.quorvelanMeta ?? {};
  const keyword = ['code', 'collectionName', 'name'].find((key) => item[key as keyof Item]);
  if (nameInTexts === undefined || !keyword) return item;
  return {
    ...item,
    [keyword]: nameInTexts,
    quorvelanMeta: { ...omit(item.quorvelanMeta ?? {}, ['nameInTexts']), nameInTexts: item[keyword as keyof Item] },
  };
};
