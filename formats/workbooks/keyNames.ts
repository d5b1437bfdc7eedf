import { memoize, memoizeWith } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { findKeyListsIn, mapKeyRows, type KeyRow } from '../../modelling/keys/keyLinks.ts';
import { getShownContent } from '../importing/derivedEntities.ts';
import type { Column } from './columns.ts';
import { indexPaths, indexPlacedFields } from './fieldPaths.ts';

// Keys and indexes have the ids of their fields. In cells, these have the names of their own rows.

/** Whether the cells of a column name the fields of the same entity or view. */
export const isOfKeys = memoize(
  ({ parentObject, descriptors, keyword }: Column): boolean =>
    !parentObject && findKeyListsIn(descriptors, keyword).length > 0,
);

/** The entity or view with the names of fields in place of their ids, wherever a name means a single field. */
export const withNamedKeys = (target: TargetConfigs, model: Model, { id }: TreeItem): TreeItem | undefined => {
  const owner = findOwner(model, id);
  return owner && nameKeys(getShownContent(model, owner), target, getCategory(model, id));
};

const nameKeys = memoizeWith(
  (owner: TreeItem, target: TargetConfigs, category: ReturnType<typeof getCategory>): TreeItem => {
    const fields = indexPlacedFields(owner);
    const change = (row: KeyRow): KeyRow => {
      const placed = fields.get(row.keyId ?? '');
      const isClear = placed && indexPaths(owner).get(placed.path) === placed.field && !fields.has(placed.path);
      return isClear ? { ...row, keyId: placed.path } : row;
    };
    return mapKeyRows({ target, item: owner, category, change });
  },
);

/** Gives an item with such names the ids. What has no row yet keeps its name. */
export const withKeyIds = <Item extends TreeItem>(
  { target, model }: { readonly target: TargetConfigs; readonly model: Model },
  item: Item,
  findOther: (name: string) => Id | undefined = () => undefined,
): Item => {
  const owner = findOwner(model, item.id);
  const content = owner && getShownContent(model, owner);
  if (!content) return item;
  const change = (row: KeyRow): KeyRow => {
    const { keyId = '' } = row;
    if (!keyId || indexPlacedFields(content).has(keyId)) return row;
    const id = indexPaths(content).get(keyId)?.id ?? findOther(keyId);
    return id ? { ...row, keyId: id } : row;
  };
  return mapKeyRows({ target, item, category: getCategory(model, item.id), change });
};

const findOwner = ({ collections, views }: Model, id: Id): TreeItem | undefined =>
  indexById(collections).get(id) ?? indexById(views).get(id);

const getCategory = ({ views }: Model, id: Id) => (indexById(views).has(id) ? 'view' : 'collection');
