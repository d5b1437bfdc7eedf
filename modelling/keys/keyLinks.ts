import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { mapPropertyByStructurePaths, type StructurePath } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, textOf, textOrEmpty } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { isLostPart, toLostPart, toRestingPart, withoutLostAlone } from './lostParts.ts';

/** A place that names a field: a key, an index, or a property whose value is a field. */
export interface KeyLink {
  /** The path of the item that has the key. */
  readonly path: IdPath;
  /** The property that lists the parts of the key, or the group that this list is in. */
  readonly parentFieldKeyword: string;
  /** Inside of a group: the id of the row, and the row's property. */
  readonly groupItemId?: Id;
  readonly fieldKeyword?: string;
  readonly logicType: 'tagInput' | 'groupInput' | 'mongoDbIndex' | 'propertySourceInput';
  /** The whole path to the field, where the key has it: in a container, and for a second use of a definition. */
  readonly keyPath?: IdPath;
}

/**
 * All keys, indexes and properties of the model that name a field. They are read from the items, each only once until
 * it changes, so no table has to be kept up to date by edits and undo.
 */
export const getKeyLinks = (target: TargetConfigs, model: Model, fieldId: Id): readonly KeyLink[] => {
  const linksOf = linksByItem(target);
  const owners: readonly (readonly [ItemCategory, readonly TreeItem[] | undefined])[] = [
    ['collection', model.collections],
    ['view', model.views],
    ['bucket', model.buckets],
    ['relationship', model.relationships],
  ];

  return owners.flatMap(([category, items]) =>
    (items ?? []).flatMap((item) => linksOf(item, category).get(fieldId) ?? []),
  );
};

/** The keys and indexes of one item, and of the fields in it, by the id of the field that they name. */
export const getKeyLinksOf = (
  target: TargetConfigs,
  item: TreeItem,
  category: ItemCategory = 'collection',
): ReadonlyMap<Id, readonly KeyLink[]> => linksByItem(target)(item, category);

const linksByItem = memoize((target: TargetConfigs) => {
  const known = new WeakMap<TreeItem, ReadonlyMap<Id, readonly KeyLink[]>>();

  return (item: TreeItem, category: ItemCategory): ReadonlyMap<Id, readonly KeyLink[]> => {
    const links = known.get(item) ?? Map.groupBy(collectLinks(target, item, category), ({ fieldId }) => fieldId);
    known.set(item, links);

    return links;
  };
});

type FoundLink = KeyLink & { readonly fieldId: Id };

const collectLinks = (
  target: TargetConfigs,
  item: TreeItem,
  category: ItemCategory,
  path: IdPath = [item.id],
): readonly FoundLink[] => {
  const descriptors = getConfigStructureByItemAndCategory({ target, item: item, category });
  const own = keyListsOf(descriptors).flatMap((list) => findLinks({ target, value: item, list, path }));
  const { properties = [], definitions } = item;
  const below = properties.flatMap((field) => collectLinks(target, field, 'field', [...path, field.id]));
  const inDefinitions = definitions && collectLinks(target, definitions, 'definitions', [...path, definitions.id]);

  return [...own, ...below, ...(inDefinitions ?? [])];
};

interface KeyList {
  readonly keywords: StructurePath;
  readonly isPropertySource: boolean;
}

interface KeyRowChange<Item> {
  readonly target: TargetConfigs;
  readonly item: Item;
  readonly category: ItemCategory;
  /** An item that still has the fields that are gone. */
  readonly former?: TreeItem;
  /** The ids of fields that another file lacks for now. */
  readonly missingIds?: ReadonlySet<unknown> | undefined;
  /** Gets the id of the index or the item that has the row, too. */
  readonly change: (row: KeyRow, holderId: Id) => KeyRow | undefined;
}

/** The same for all that `getKeyLinksOf` lists: the rows of an item, and those of the fields in it. */
export const mapAllKeyRows = <Item extends TreeItem>({
  item,
  category,
  former = item,
  ...change
}: KeyRowChange<Item>): Item =>
  mapPropertiesWithDefinitions(item, <Any extends TreeItem>(each: Any) =>
    mapKeyRows({ ...change, item: each, category: each.id === item.id ? category : 'field', former }),
  );

/** Changes or removes the rows by which an item names fields: a row for which `change` returns undefined is removed. */
export const mapKeyRows = <Item extends TreeItem>({
  target,
  item,
  category,
  former = item,
  missingIds,
  change,
}: KeyRowChange<Item>): Item => {
  const descriptors = getConfigStructureByItemAndCategory({ target, item: item as object, category });

  return keyListsOf(descriptors)
    .filter(({ isPropertySource }) => !isPropertySource)
    .reduce(
      (changed, { keywords }) =>
        mapPropertyByStructurePaths(changed, keywords, (rows, holder) => {
          if (!Array.isArray(rows)) return rows;
          const holderId = isRecord(holder) ? textOrEmpty(holder['id']) : '';
          const toLost = (row: KeyRow) =>
            (missingIds?.has(row.keyId) ? toRestingPart : toLostPart)(target, former, row);
          const lose = (row: KeyRow) => (keywords.length > 1 ? toLost(row) : undefined);
          // The ends of relationships are paths, which follow by themselves.
          const parts = rows.flatMap((row: KeyRow | IdPath | null): readonly unknown[] => {
            if (!isRecord(row)) return row ? [row] : [];
            const changed = isLostPart(row) ? row : (change(row, holderId) ?? lose(row));
            return changed ? [changed] : [];
          });
          const kept = withoutLostAlone(parts);
          return kept.length === rows.length && kept.every((row, index) => row === rows[index]) ? rows : kept;
        }),
      item,
    );
};

/**
 * A part of a key. It names the field by its id and, where that means another use of its definition, its whole path.
 * In containers, it has the path alone.
 */
export interface KeyRow {
  readonly keyId?: Id;
  readonly path?: IdPath;
  readonly [property: string]: unknown;
}

/** Where an item lists the parts of keys, below the property with this keyword. The list may be that property itself. */
export const findKeyListsIn = (descriptors: readonly PropertyDescriptor[], keyword: string): readonly StructurePath[] =>
  keyListsOf(descriptors).flatMap(({ keywords: [first, ...below], isPropertySource }) =>
    first === keyword && !isPropertySource ? [below] : [],
  );

/** Hardly any property of a type names fields, and a model has a hundred thousand fields. */
const keyListsOf = memoize((descriptors: readonly PropertyDescriptor[]): readonly KeyList[] =>
  findKeyLists(descriptors, []),
);

export const keyListKinds: ReadonlySet<string> = new Set([
  'tagInput',
  'bucketTagInput',
  'fieldList',
  'primaryKeySetter',
]);

const findKeyLists = (descriptors: readonly PropertyDescriptor[], above: StructurePath): readonly KeyList[] => {
  const lists = descriptors.flatMap(({ fieldKeyword, fieldType, propertySource, structure }) => {
    if (fieldKeyword === undefined) return [];
    const keywords = [...above, fieldKeyword];
    const isPropertySource = propertySource !== undefined && propertySource.level !== 'model';
    const isKeyList = keyListKinds.has(fieldType);

    return [
      ...(isKeyList || isPropertySource ? [{ keywords, isPropertySource }] : []),
      ...findKeyLists(structure ?? [], keywords),
    ];
  });

  // Several descriptors may share a keyword, each for items of another kind.
  return [...new Map(lists.map((list) => [list.keywords.join(), list])).values()];
};

interface Search {
  readonly target: TargetConfigs;
  readonly value: unknown;
  readonly list: KeyList;
  readonly path: IdPath;
  readonly depth?: number;
  readonly groupItemId?: Id;
}

const findLinks = (search: Search): readonly FoundLink[] => {
  const { value, list, depth = 0 } = search;
  if (depth === list.keywords.length) return readLinks(search);
  if (Array.isArray(value)) {
    return value.flatMap((row: unknown) =>
      isRecord(row) ? findLinks({ ...search, value: row, groupItemId: textOf(row['id']) }) : [],
    );
  }

  const below = isRecord(value) ? value[list.keywords[depth] ?? ''] : undefined;
  return below === undefined ? [] : findLinks({ ...search, value: below, depth: depth + 1 });
};

const readLinks = ({ target, value, list, path, groupItemId }: Search): readonly FoundLink[] => {
  const [parentFieldKeyword = '', ...rest] = list.keywords;
  const fieldKeyword = rest.at(-1);
  const link = {
    path,
    parentFieldKeyword,
    ...(groupItemId && { groupItemId }),
    ...(fieldKeyword && { fieldKeyword }),
    logicType: getLogicType(target, list),
  };
  if (list.isPropertySource) return typeof value === 'string' && value ? [{ ...link, fieldId: value }] : [];

  return (Array.isArray(value) ? value : []).flatMap((row: KeyRow | null) => {
    const { path: keyPath, keyId: fieldId = keyPath?.at(-1) } = row ?? {};
    return fieldId ? [{ ...link, fieldId, ...(keyPath && { keyPath }) }] : [];
  });
};

const getLogicType = (target: TargetConfigs, { keywords, isPropertySource }: KeyList): KeyLink['logicType'] => {
  if (isPropertySource) return 'propertySourceInput';
  if (keywords.length === 1) return 'tagInput';

  return target.target.link === 'MONGODB' && keywords[0] === 'indexes' ? 'mongoDbIndex' : 'groupInput';
};
