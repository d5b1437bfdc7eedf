import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { getCompositeKeyIds } from './compositeKeys.ts';

interface Sorting<Item> {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly collection: Item;
}

/** The entity with its keys first, as schemas and scripts have them. Of a composite key, the last field leads. */
export const sortPrimaryKeys = <Item extends TreeItem>({ target, model, collection }: Sorting<Item>): Item => {
  const compositeKeys = getCompositeKeyIds(target, collection);

  const getSortIndex = (field: Field, entered: IdPath): number => {
    if (compositeKeys.includes(field.id)) return 5 + compositeKeys.indexOf(field.id);
    const rank = keyMarks.findLastIndex((marks) => marks.some((mark) => field[mark])) + 1;
    if (rank > 0) return rank;
    if (!isReference(field))
      return Math.max(0, ...(field.properties ?? []).map((child) => getSortIndex(child, entered)));

    const definition = getDefinitionByReference(field, model);
    return definition && !entered.includes(definition.id) ? getSortIndex(definition, [...entered, definition.id]) : 0;
  };

  const ranked = collection.properties?.map((field) => ({ field, index: getSortIndex(field, []) }));
  return ranked
    ? { ...collection, properties: ranked.toSorted((one, other) => other.index - one.index).map(({ field }) => field) }
    : collection;
};

/** From the lowest rank to the highest. */
const keyMarks = [['hasERDDivider'], ['primaryKey'], ['sortKey', 'documentKind'], ['partitionKey', 'key']];
