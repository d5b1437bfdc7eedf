import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getName } from '../items/idToNames.ts';
import { getItemByPath } from '../navigation.ts';

/** Whether the window shows the business or the technical names. */
export type NameKind = 'business' | 'technical';

/** The technical name falls back to the business name where an item has none. */
export const getObjectName = (item: TreeItem, displayName: NameKind = 'business'): string =>
  ((displayName === 'technical' && item.code) || getName(item)).trim();

/** The name of the field that a field of a view shows. */
export const getNameOfShownField = (model: Model, { refIdPath }: TreeItem, displayName: NameKind): string => {
  const shown = refIdPath && getItemByPath(model, refIdPath);

  return shown ? getObjectName(shown, displayName) : '';
};
