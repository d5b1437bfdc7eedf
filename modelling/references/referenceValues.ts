/*
 * Selects the part of an item that stays with a reference. The target's configuration decides:
 * descriptors with enableForReference supply the keywords, and these are picked from the item
 * together with its composite keys.
 */
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { pick } from '../../model/objects.ts';
import { getChildType } from '../fieldTypes/fieldTypes.ts';
import type { Values } from '../items/defaults.ts';
import { getCompositeKeywords } from '../keys/fieldKeys.ts';

/** The values that belong to a reference itself, and not to its definition. */
export const getReferenceProperties = (target: TargetConfigs, type: string, item: TreeItem): Values => {
  // A reference to an entity has the properties of a document.
  const fieldType = 'collectionName' in item ? (getChildType(target, 'document') ?? 'document') : type;
  // A descriptor may have one keyword, a list of them or none. flatMap levels the lists, and the
  // empty list drops descriptors without a keyword.
  const keywords = getReferenceDescriptors(target, fieldType).flatMap(({ fieldKeyword }) => fieldKeyword ?? []);

  // Composite keys are named here directly, so they are kept whether or not a descriptor enables
  // them.
  return pick(item, ['compositeKey', ...getCompositeKeywords(item), ...keywords]);
};

/**
 * Passes on just the type, so the result depends on the target and type and not on the item's
 * values.
 */
const getReferenceDescriptors = (target: TargetConfigs, type: string): readonly PropertyDescriptor[] =>
  getConfigStructureByItemAndCategory({ target, item: { type }, category: 'field', includeSystemTabs: false }).filter(
    ({ enableForReference }) => enableForReference,
  );
