import { getProperty } from '../../model/objects.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { getCompositeKeyIds } from './compositeKeys.ts';

interface Sorting<Item> {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly collection: Item;
}

/**
 * The entity with its key fields first, as schemas and scripts have them. The last field of a composite key comes
 * first.
 */
export const sortPrimaryKeys = <Item extends TreeItem>({ target, model, collection }: Sorting<Item>): Item => {
  const compositeKeys = getCompositeKeyIds(target, collection);

  // Each definition is searched once, since those that use each other multiply. A definition inside of itself doesn't
  // count.
  const byDefinition = new Map<Id, number>();

  const getSortIndex = (field: Field): number => {
    if (compositeKeys.includes(field.id)) return 5 + compositeKeys.indexOf(field.id);
    const rank = keyMarks.findLastIndex((marks) => marks.some((mark) => getProperty(field, mark))) + 1;
    if (rank > 0) return rank;
    if (!isReference(field)) return Math.max(0, ...(field.properties ?? []).map(getSortIndex));

    const definition = getDefinitionByReference(field, model, 'shown');
    if (definition && !byDefinition.has(definition.id)) {
      byDefinition.set(definition.id, 0).set(definition.id, getSortIndex(definition));
    }
    return byDefinition.get(definition?.id ?? '') ?? 0;
  };

  const ranked = collection.properties?.map((field) => ({ field, index: getSortIndex(field) }));
  return ranked
    ? { ...collection, properties: ranked.toSorted((one, other) => other.index - one.index).map(({ field }) => field) }
    : collection;
};

/** From the lowest rank to the highest. */
const keyMarks = [['hasERDDivider'], ['primaryKey'], ['sortKey', 'documentKind'], ['partitionKey', 'key']];
