import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { listRows, omit } from '../../model/objects.ts';

// Messages name a value that differs from a definition as the properties pane does.

interface Property {
  readonly item: TreeItem;
  readonly category: ItemCategory;
  readonly key: string;
}

export const getPropertyName = (target: TargetConfigs, { item, category, key }: Property): string =>
  getConfigStructureByItemAndCategory({ target, item, category }).find(({ fieldKeyword }) => fieldKeyword === key)
    ?.fieldName ?? key;

/** Keys, checks and other rows by what they are called, or by what they say. */
export const writeValue = (value: unknown): string =>
  typeof value === 'object'
    ? listRows(value)
        .map((row) => Object.values(omit(row, ['id'])).find((each) => typeof each === 'string' && each !== '') ?? '')
        .join(', ')
    : String(value);
