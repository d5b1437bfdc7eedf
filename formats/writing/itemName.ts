import type { Entity } from '../../model/entity.ts';
import type { View } from '../../model/view.ts';

/** The name that the database knows. */
export const getItemName = ({ code, collectionName, name }: Entity | View): string =>
  code || (typeof collectionName === 'string' ? collectionName : (name ?? ''));
