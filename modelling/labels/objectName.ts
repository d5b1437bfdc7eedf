import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getName } from '../items/idToNames.ts';
import { getItemByPath } from '../navigation.ts';

/** Which of an item's two names the window shows. */
export type NameKind = 'business' | 'technical';

/** An item without a technical name goes by the other one. */
export const getObjectName = (item: TreeItem, displayName: NameKind = 'business'): string =>
  ((displayName === 'technical' && item.code) || getName(item)).trim();

/** What the field is called that a field of a view shows. */
export const getNameOfShownField = (model: Model, { refIdPath }: TreeItem, displayName: NameKind): string => {
  const shown = refIdPath && getItemByPath(model, refIdPath);

  return shown ? getObjectName(shown, displayName) : '';
};
