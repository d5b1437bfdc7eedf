/*
 * Accepts items other than fields at once, and rules out fields by their type, their flags and the
 * way they are named.
 */
import type { TreeItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { isChoice, isStructureType, isSubschema, typeOf } from '../fieldTypes/fieldTypes.ts';

/** Whether one of an item's names can be derived from the other by the naming conventions. */
export const canEntityBeCoupled = (item: TreeItem, category: ItemCategory): boolean => {
  if (category !== 'field' && category !== 'patternField') return true;
  if (isStructureType(item) || item.isPatternField || item.containerLevelKey) return false;
  if (uncoupledTypes.has(typeOf(item)) || uncoupledTypes.has(item.type ?? '')) return false;

  // Such items usually count by position, so they qualify just when they have a key for a name. An
  // empty name is enough, since "in" tests the key and not its value.
  const isNamedByPlace = item.arrayItem === true || isChoice(item) || isSubschema(item);
  return !isNamedByPlace || 'name' in item || 'code' in item;
};

const uncoupledTypes: ReadonlySet<string> = new Set([
  'conditional',
  'conditionalItem',
  'multipleDocument',
  'multipleArray',
]);
