import { isRecord, ownValue } from '../../model/objects.ts';
import { checkDependency, type DependencyContext } from './checkDependency.ts';
import type { DescriptorOption, PropertyDescriptor } from './propertyDescriptor.ts';

/**
 * The descriptors that apply to an item, in order, with their choices and disabled states for it. The given descriptors
 * don't change, since all items of a level share them.
 */
export const filterConfig = ({ descriptors, item, context = {} }: FilterRequest): readonly PropertyDescriptor[] => {
  const visible = descriptors
    .filter((descriptor) => isVisible(descriptor, item, context))
    .map((descriptor) => disableByCondition(chooseOptions(descriptor, item), item, context));
  return markLoneNames(visible);
};

export interface FilterRequest {
  readonly descriptors: readonly PropertyDescriptor[];
  readonly item: object | undefined;
  readonly context?: DependencyContext;
}

/**
 * Finds the descriptor for an item at a path of keywords, since several may have the same keyword. If the path
 * continues below a property without a structure, that property is returned.
 */
export const getConfigByFieldKeywords = (
  { descriptors, item, context = {} }: FilterRequest,
  [keyword, ...rest]: readonly string[],
): PropertyDescriptor | undefined => {
  const found = descriptors.find(
    ({ fieldKeyword, dependency }) =>
      fieldKeyword === keyword && (!dependency || checkDependency({ condition: dependency, item, context })),
  );
  return rest.length === 0 || !found?.structure
    ? found
    : getConfigByFieldKeywords({ descriptors: found.structure, item, context }, rest);
};

const isVisible = (
  { hidden, dependency }: PropertyDescriptor,
  item: object | undefined,
  context: DependencyContext,
): boolean => !hidden && (!dependency || checkDependency({ condition: dependency, item, context }));

/** The choices of a property that depends on the value of another. */
export const chooseOptions = (descriptor: PropertyDescriptor, item: object | undefined): PropertyDescriptor => {
  const { dependencyOptions, dependencyOptionsParameter, parentObject } = descriptor;
  if (!dependencyOptions || !dependencyOptionsParameter || !isRecord(item)) return descriptor;

  const owner = parentObject ? item[parentObject] : item;
  if (!isRecord(owner)) return descriptor;
  return { ...descriptor, options: optionsFor(dependencyOptions, owner[dependencyOptionsParameter]) };
};

const optionsFor = (
  optionsByValue: Readonly<Record<string, readonly DescriptorOption[]>>,
  value: unknown,
): readonly DescriptorOption[] => ownValue(optionsByValue, String(value)) ?? [];

const disableByCondition = (
  descriptor: PropertyDescriptor,
  item: object | undefined,
  context: DependencyContext,
): PropertyDescriptor => {
  const condition = descriptor.disabledOnCondition;
  if (!condition || Object.keys(condition).length === 0) return descriptor;
  const disabled = checkDependency({ condition, item, context });
  return disabled === descriptor.disabled ? descriptor : { ...descriptor, disabled };
};

/** A business name and a technical name are shown as a pair. If one is missing, the other is shown alone. */
const markLoneNames = (descriptors: readonly PropertyDescriptor[]): readonly PropertyDescriptor[] => {
  const namesByCoupling = Map.groupBy(
    descriptors.filter(({ fieldType }) => fieldType === 'coupled'),
    ({ coupledBy }) => coupledBy,
  );
  return descriptors.map((descriptor) => {
    const isAlone = descriptor.coupledBy !== undefined && namesByCoupling.get(descriptor.coupledBy)?.length === 1;
    return isAlone ? { ...descriptor, isAlone } : descriptor;
  });
};
