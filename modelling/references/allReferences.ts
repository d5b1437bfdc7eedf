import type { ReferenceType, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { type ChangeItem, mapPropertiesWithDefinitions, type Place, withDifferences } from '../../model/treeWalks.ts';
import { isReference } from '../navigation.ts';

export interface FoundReference {
  readonly reference: TreeItem;
  readonly path: IdPath;
}

/** Every reference below an item, also among its internal definitions and in what references have added. */
export const findAllReferences = (item: TreeItem, path: IdPath = []): readonly FoundReference[] => {
  const found: FoundReference[] = [];
  const visit = <Any extends TreeItem>(below: Any, place: Place): Any => {
    if (isReference(below) && below !== item) found.push({ reference: below, path: place.path });
    return below;
  };
  mapPropertiesWithDefinitions(item, withDifferences(visit), { path });

  return found;
};

/** Whether a reference is listed by its definition. Entities are referred to as well, but have no such list. */
export const isListedUser = (item: TreeItem): item is TreeItem & { readonly refIdPath: IdPath } =>
  isReference(item) && item.refIdPath !== undefined && item.refType !== 'collectionReference';

/** Changes all references of these kinds in the fields and the internal definitions of items. */
export const mapReferencesInPropertiesAndDefinitions = <Item extends TreeItem>(
  items: readonly Item[],
  kinds: readonly ReferenceType[],
  change: ChangeItem,
): readonly Item[] =>
  mapPropertiesWithDefinitions(items, (item, place) =>
    isReference(item) && item.refType && kinds.includes(item.refType) ? change(item, place) : item,
  );
