import type { Definitions, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { inheritIndex } from '../../model/indexById.ts';
import { changeById, mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, treeLists } from '../../model/modelParts.ts';
import { withChanges } from '../../model/objects.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { isForeignReference } from '../references/referenceKinds.ts';

type Change = (item: TreeItem) => TreeItem;

/**
 * Changes the entity, view, field or block of definitions at an id path, and copies only what lies on the way.
 * What is shown below a reference belongs to its definition, so it changes there. A path that leads nowhere changes
 * nothing.
 */
export const changeItemAt = (model: Model, path: IdPath, change: Change): Model => {
  const [first = '', second = '', ...rest] = getStoredPath(model, path);

  if (first === model.id) {
    const name = definitionBlocks.find((key) => model[key]?.id === second);
    const block = name && model[name];
    return name && block ? withProperty(model, name, changeBelow(block, rest, change) as Definitions) : model;
  }

  for (const name of treeLists) {
    const list: readonly TreeItem[] = model[name] ?? [];
    const below = second ? [second, ...rest] : [];
    const changed = changeById(list, first, (item) => changeBelow(item, below, change));
    if (changed !== list) return { ...model, [name]: changed };
  }
  return model;
};

export interface ChangeAt {
  readonly path: IdPath;
  readonly change: Change;
}

/** Changes many items at once. One by one, each change would copy every list on the way to its item. */
export const changeItemsAt = (model: Model, changes: readonly ChangeAt[]): Model => {
  const stored = changes.map(({ path, change }) => ({ path: getStoredPath(model, path), change }));
  const inLists = createChanger(stored, 0);
  const inBlocks = createChanger(
    stored.filter(({ path }) => path[0] === model.id),
    1,
  );

  return withChanges(model, {
    ...Object.fromEntries(treeLists.map((name) => [name, changeEach(model[name], inLists)])),
    ...Object.fromEntries(definitionBlocks.map((name) => [name, model[name] && inBlocks(model[name])])),
  });
};

/** Changes an item whose id these paths have at a depth, and what they name below it. */
const createChanger = (changes: readonly ChangeAt[], depth: number): Change => {
  const byId = Map.groupBy(changes, ({ path }) => path[depth]);

  return (item) => {
    const own = byId.get(item.id);
    if (!own) return item;

    const below = createChanger(own, depth + 1);
    const definitions = item.definitions && (below(item.definitions) as Definitions);
    const properties = changeEach(item.properties, below) as TreeItem['properties'];
    return own
      .filter(({ path }) => path.length === depth + 1)
      .reduce((changed, { change }) => change(changed), withChanges(item, { definitions, properties }));
  };
};

const changeEach = (list: readonly TreeItem[] | undefined, change: Change): readonly TreeItem[] | undefined => {
  if (!list) return undefined;

  const changed = mapList(list, change);
  inheritIndex(changed, list);
  return changed;
};

/**
 * The path where an item is stored that is shown at another path, below a reference. What is shown of another model or
 * file is stored in the reference itself, so its path stays.
 */
export const getStoredPath = (model: Model, path: IdPath): IdPath => {
  const passed = new Set<string>();
  let stored = path;

  for (let length = 1; length < stored.length; length += 1) {
    const item = getItemByPath(model, stored.slice(0, length));
    if (!isReference(item)) continue;
    // A path that ends at the definition means the reference that shows it.
    if (length + 1 === stored.length) return stored.slice(0, length);
    if (isForeignReference(item, model)) continue;
    // Definitions of a damaged file may lead back to themselves.
    if (!item?.refIdPath || passed.has(item.id)) return stored;

    passed.add(item.id);
    stored = [...item.refIdPath, ...stored.slice(length + 1)];
    length = 0;
  }
  return stored;
};

const changeBelow = (item: TreeItem, below: IdPath, change: Change): TreeItem => {
  const [next, ...rest] = below;
  if (next === undefined) return change(item);

  const { definitions, properties } = item;
  if (definitions?.id === next) {
    return withProperty(item, 'definitions', changeBelow(definitions, rest, change) as Definitions);
  }
  return properties
    ? withProperty(
        item,
        'properties',
        changeById<TreeItem>(properties, next, (field) => changeBelow(field, rest, change)),
      )
    : item;
};

const withProperty = <Item extends object>(item: Item, key: string, value: unknown): Item =>
  Reflect.get(item, key) === value ? item : { ...item, [key]: value };
