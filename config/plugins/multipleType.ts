/*
 * Works out which properties a field of several types can show. A property is common if each type
 * has it with the same identity, either among its own or in a custom tab. The same lists by type
 * then decide when a property is disabled, both for the common ones and for those the field had
 * already.
 */
import { uniqueByContent } from '../../common/records.ts';
import type { DependencyCondition } from '../descriptors/dependencyCondition.ts';
import type { DescriptorsByType, FieldConfigTab } from '../descriptors/fieldLevelConfig.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { getPropertiesOfTab } from '../levels/itemProperties.ts';

type Properties = readonly PropertyDescriptor[];

/** Adds the properties that all types have in common to fields of several types, just before the last of their own. */
export const addCommonPropertiesToMultipleType = ({
  multiple,
  ownTypes,
  tabs,
}: {
  readonly multiple: Properties;
  readonly ownTypes: DescriptorsByType;
  readonly tabs: readonly FieldConfigTab[];
}): Properties => {
  // Custom tabs can have different properties for each type, so they are read per type and added
  // to that type's list.
  const customTabs = tabs.filter(({ customTab }) => customTab);
  const lists = Object.entries(ownTypes).map(([type, properties]) => [
    ...properties,
    ...customTabs.flatMap((tab) => getPropertiesOfTab(tab, type)),
  ]);
  // The first type sets the order of the common properties, and the others only confirm them.
  // Without types nothing is common; with one type, all of its properties pass this test.
  const [first = [], ...others] = lists;
  const known = new Set(multiple.map(identify));
  const identities = others.map((list) => new Set(list.map(identify)));
  const common = first.filter((descriptor) => {
    const identity = identify(descriptor);
    // These types have their own input.
    const isType = descriptor.fieldKeyword === 'type' || descriptor.fieldKeyword === 'childType';
    return !isType && !known.has(identity) && identities.every((each) => each.has(identity));
  });

  // For example, a, b and z with the common property c become a, b, c, z. If the list is empty,
  // only the common ones remain.
  return [...multiple.slice(0, -1), ...common, ...multiple.slice(-1)].map((descriptor) => {
    const conditions = mergeDisabledOnCondition(descriptor.fieldKeyword, lists);
    return conditions.length === 0
      ? descriptor
      : {
          ...descriptor,
          disabledOnCondition: uniqueByContent([...toList(descriptor.disabledOnCondition), ...conditions]),
        };
  });
};

/**
 * The same keyword with another name or input type is a different property, so it isn't common.
 */
const identify = ({ fieldKeyword, fieldName, fieldType }: PropertyDescriptor): string =>
  JSON.stringify([fieldKeyword, fieldName, fieldType]);

/**
 * The condition for disabling a property: if every type disables it, any of their conditions counts. Otherwise it is
 * never disabled.
 */
const mergeDisabledOnCondition = (
  keyword: string | undefined,
  lists: readonly Properties[],
): readonly DependencyCondition[] => {
  // Each list gives at most one descriptor, so the count below is the number of types that disable
  // the property.
  const conditions = lists.flatMap(
    (list) =>
      list.find(({ fieldKeyword, disabledOnCondition }) => fieldKeyword === keyword && disabledOnCondition) ?? [],
  );
  // If two of three types have a condition, the counts differ and none is added.
  return conditions.length === lists.length
    ? uniqueByContent(conditions.flatMap(({ disabledOnCondition }) => toList(disabledOnCondition)))
    : [];
};

const toList = (condition: DependencyCondition | undefined): readonly DependencyCondition[] => {
  if (condition === undefined) return [];
  return Array.isArray(condition) ? condition : [condition];
};
