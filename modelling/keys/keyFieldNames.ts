import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { getItemById } from '../fieldIndex.ts';
import { getName } from '../items/idToNames.ts';
import type { Model } from '../../model/model.ts';
import { isReference } from '../navigation.ts';
import { resolveEntityReferenceDiff } from '../references/polyglot.ts';

interface Place {
  readonly fields: readonly TreeItem[] | undefined;
  readonly keyId: Id;
  readonly model: Model;
  /** The whole path to the field, where the key has it. It tells two uses of the same definition apart. */
  readonly path?: IdPath | undefined;
}

interface Search extends Place {
  readonly nameOf?: (item: TreeItem, index: number) => string;
  /** The text after the field's own name, such as the "$**" of a wildcard index. */
  readonly ending?: (item: TreeItem) => string;
  /** Stands between the names; a dot when left out. */
  readonly divider?: string;
}

/**
 * The name of a key's field with those of the fields around it: "address.city". Fields inside of referenced definitions
 * are found, too. A field that is gone has the name that was stored for it.
 */
export const getFieldNameHelper = ({ nameOf = getName, ending, divider = '.', ...place }: Search): string => {
  const way = findWayToKey(place);
  const field = way.at(-1)?.item;
  return field
    ? [...way.map(({ item, index }) => nameOf(item, index)), ending?.(field) ?? ''].filter(Boolean).join(divider)
    : (place.model.idToNameHashTable?.[place.keyId] ?? '');
};

interface Step {
  readonly item: TreeItem;
  /** The place among its siblings. */
  readonly index: number;
}

/** The steps from the top down to a key's field, through the references whose definitions contain it. */
export const findWayToKey = ({ path, ...place }: Place): readonly Step[] =>
  (path && findWay(place, ({ id }) => path.includes(id))) ?? findWay(place, () => true) ?? [];

const findWay = (
  { fields, keyId, model }: Place,
  isOnWay: (item: TreeItem) => boolean,
): readonly Step[] | undefined => {
  // Each definition is searched once: definitions that use each other would multiply, or contain themselves.
  const searched = new Set<TreeItem>();
  const find = (items: readonly TreeItem[], above: readonly Step[], path: IdPath): readonly Step[] | undefined => {
    for (const [index, item] of items.entries()) {
      if (searched.has(item) || path.includes(item.id) || !isOnWay(item)) continue;
      searched.add(item);

      const way = [...above, { item, index }];
      if (item.id === keyId) return way;

      const found = find(childrenOf(item, model), item.role?.roleType === 'entity' ? [] : way, [...path, item.id]);
      if (found) return found;
    }
    return undefined;
  };

  return find(fields ?? [], [], []);
};

/**
 * Whether the id of a field is enough to find it at this path. Where an entity uses a definition twice, an id means the
 * first use.
 */
export const isFoundByKey = (model: Model, path: IdPath): boolean => {
  const [entityId = '', ...below] = path;
  const entity = getItemById(model, entityId);
  const fields = entity && resolveEntityReferenceDiff({ model, reference: entity })?.properties;

  return findWayToKey({ fields, keyId: below.at(-1) ?? '', model }).every(({ item }) => below.includes(item.id));
};

const childrenOf = (item: TreeItem, model: Model): readonly Field[] => {
  if (isReference(item)) return resolveEntityReferenceDiff({ model, reference: item })?.properties ?? [];

  const own = item.properties ?? [];
  const ids = new Set(own.map(({ id }) => id));
  return item.role?.properties ? [...own, ...item.role.properties.filter(({ id }) => !ids.has(id))] : own;
};
