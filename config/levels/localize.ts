/*
 * Puts the captions of tabs and property descriptors into the words of a target. Nothing is
 * changed in place: the functions return copies, so one configuration can serve several targets
 * with different wording. Tabs pass their descriptors to localizeDescriptors, which handles them
 * one by one and is called again for nested structures, so captions at any depth are reached. A
 * text that findText has no entry for stays as it is.
 */
import { isList } from '../../model/lists.ts';
import type { FieldConfigTab } from '../descriptors/fieldLevelConfig.ts';
import type { ConfigTab } from '../descriptors/levelConfig.ts';
import type { DescriptorTooltip, PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { findText, type Wording } from '../texts/getText.ts';

/** Captions are texts, or keys of the string table, for which the target may have its own words. */
const localizeText = (target: Wording, text: string): string => findText(target, text) ?? text;

export const localizeTab = (target: Wording, tab: ConfigTab): ConfigTab => ({
  ...tab,
  tabName: localizeText(target, tab.tabName),
  structure: localizeDescriptors(target, tab.structure),
});

/**
 * The structure is either one list or a record with a list for each type, and isList tells them
 * apart.
 */
export const localizeFieldTab = (target: Wording, tab: FieldConfigTab): FieldConfigTab => ({
  ...tab,
  tabName: localizeText(target, tab.tabName),
  structure: isList(tab.structure)
    ? localizeDescriptors(target, tab.structure)
    : localizeDescriptorsByType(target, tab.structure),
});

export const localizeDescriptorsByType = (
  target: Wording,
  descriptorsByType: Readonly<Record<string, readonly PropertyDescriptor[]>>,
): Readonly<Record<string, readonly PropertyDescriptor[]>> =>
  Object.fromEntries(
    Object.entries(descriptorsByType).map(([type, descriptors]) => [type, localizeDescriptors(target, descriptors)]),
  );

export const localizeDescriptors = (
  target: Wording,
  descriptors: readonly PropertyDescriptor[],
): readonly PropertyDescriptor[] => descriptors.map((descriptor) => localizeDescriptor(target, descriptor));

const localizeDescriptor = (target: Wording, descriptor: PropertyDescriptor): PropertyDescriptor => {
  const { fieldName, fieldTooltip, propertyNameFull, options, structure } = descriptor;
  // The first spread keeps what isn't a caption, such as fieldKeyword and changeAction. Spreading
  // undefined or an empty string adds nothing, so a descriptor without a tooltip doesn't get a
  // fieldTooltip key with the value undefined.
  return {
    ...descriptor,
    ...(fieldName && { fieldName: localizeText(target, fieldName) }),
    ...(fieldTooltip && { fieldTooltip: localizeTooltip(target, fieldTooltip) }),
    ...(propertyNameFull && { propertyNameFull: localizeText(target, propertyNameFull) }),
    ...(options && { options: options.map((option) => localizeOption(target, option)) }),
    ...(structure && { structure: localizeDescriptors(target, structure) }),
  };
};

const localizeTooltip = (target: Wording, tooltip: DescriptorTooltip): DescriptorTooltip => {
  if (typeof tooltip === 'string') return localizeText(target, tooltip);
  // A tooltip that isn't a text is a record by place. A place has one text or a list of entries,
  // and of an entry only its tooltip is translated.
  return Object.fromEntries(
    Object.entries(tooltip).map(([place, text]) => [
      place,
      typeof text === 'string'
        ? localizeText(target, text)
        : text.map((entry) => ({ ...entry, tooltip: localizeText(target, entry.tooltip) })),
    ]),
  );
};

/** Models store the values of plain options, so only options with a separate name are translated. */
const localizeOption = (
  target: Wording,
  option: NonNullable<PropertyDescriptor['options']>[number],
): NonNullable<PropertyDescriptor['options']>[number] =>
  typeof option === 'object' ? { ...option, name: localizeText(target, option.name) } : option;
