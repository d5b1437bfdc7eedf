import { checkDependency, type DependencyContext } from '../../config/descriptors/checkDependency.ts';
import type { DescriptorTooltip, PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { Values } from './owner.ts';

type TooltipPlace = 'general' | 'add' | 'delete' | 'select' | 'edit' | 'disabled';

interface TooltipQuestion {
  readonly descriptor: PropertyDescriptor;
  readonly values: Values;
  readonly context: DependencyContext;
  readonly isDisabled?: boolean;
  /** The control of the property that the tooltip belongs to. */
  readonly place?: TooltipPlace;
  /** What the control does: "Add". */
  readonly prefix?: string;
}

/** What is said about a control that the pointer rests on: why it can't be used, what it does, or its whole name. */
export const getInputTooltip = ({
  isDisabled = false,
  place = 'general',
  prefix = '',
  ...question
}: TooltipQuestion): string => {
  const { fieldTooltip, fieldName = '', usePrefix = true, skipTooltipPrefix } = question.descriptor;
  const find = (wanted: TooltipPlace) => findTooltip(fieldTooltip, wanted, question);
  const reason = isDisabled ? find('disabled') : undefined;
  if (reason) return reason;

  const isPrefixed = Boolean(prefix) && usePrefix && !skipTooltipPrefix;
  if (typeof fieldTooltip === 'string' && fieldTooltip) {
    if (!isPrefixed || fieldTooltip.startsWith(prefix)) return fieldTooltip;
    if (!isStatement(fieldTooltip)) return `${prefix} ${fieldTooltip}`;
    // Such a tooltip describes the property, and would say the same on the buttons that add and that delete.
    return place === 'add' || place === 'delete' ? `${prefix} ${fieldName.trim()}` : fieldTooltip;
  }
  const name = fieldName.trim();
  return find(place) || find('general') || (isPrefixed ? `${prefix} ${toRunningText(name)}`.trim() : name);
};

/** What stands in brackets is often the name of a product. */
const toRunningText = (name: string): string => name.replace(/^[^(]+/, (start) => start.toLowerCase());

/** "For keys of your own, describe their parts", where others only name a thing: "index". */
const isStatement = (tooltip: string): boolean => tooltip.endsWith('.') || /^\p{Lu}\S* /u.test(tooltip);

/** Some tooltips depend on the item: the first whose condition holds. */
const findTooltip = (
  tooltip: DescriptorTooltip | undefined,
  place: TooltipPlace,
  { values, context }: Pick<TooltipQuestion, 'values' | 'context'>,
): string | undefined => {
  const text = typeof tooltip === 'object' ? tooltip[place] : undefined;
  if (typeof text !== 'object') return text;
  return text.find(({ dependency }) => !dependency || checkDependency({ condition: dependency, item: values, context }))
    ?.tooltip;
};
