import type { TreeItem } from '../../model/field.ts';
import { getName } from '../items/idToNames.ts';

/** Which of an item's two names the window shows. */
export type NameKind = 'business' | 'technical';

/** An item without a technical name goes by the other one. */
export const getObjectName = (item: TreeItem, displayName: NameKind = 'business'): string =>
  ((displayName === 'technical' && item.code) || getName(item)).trim();
