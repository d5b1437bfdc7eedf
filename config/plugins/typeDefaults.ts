import { mapValues } from '../../common/records.ts';
import { isList } from '../../model/lists.ts';
import { ownValue } from '../../model/objects.ts';
import { renameKeys } from './pluginDescriptors.ts';
import type { PluginDescriptor, PluginFieldLevel, Values } from './pluginTree.ts';

/**
 * What the properties of a type preset, whatever else a field has: a new field asks for itself which conditions hold.
 * What is said for all types wins over what is said for one; else the first.
 */
export const getTypePropertiesDefaultValues = (tabs: readonly PluginFieldLevel[], type: string): Values => {
  const byRank = tabs.toSorted((left, right) => Number(isList(right.structure)) - Number(isList(left.structure)));
  const defaults: Record<string, unknown> = {};
  for (const descriptor of byRank.flatMap((tab) => propertiesOfType(tab, type))) {
    const { fieldKeyword = '', defaultValue, structure, dependency } = renameKeys(descriptor);
    // Lists and blocks get their first rows when a field is made, since those need ids.
    if (defaultValue !== undefined && !structure && !dependency) defaults[fieldKeyword] ??= defaultValue;
  }
  return defaults;
};

/** A new field asks its descriptors, too. So those whose preset has lost to another one give the winner's. */
export const settleTypeDefaults = (tabs: readonly PluginFieldLevel[]): readonly PluginFieldLevel[] =>
  tabs.map((tab) => {
    const settle = (descriptors: readonly PluginDescriptor[], type: string) => {
      const defaults = getTypePropertiesDefaultValues(tabs, type);
      return descriptors.map((descriptor) =>
        descriptor.defaultValue === undefined || descriptor.dependency || descriptor.structure
          ? descriptor
          : { ...descriptor, defaultValue: defaults[renameKeys(descriptor).fieldKeyword ?? ''] },
      );
    };
    const { structure = [] } = tab;
    return {
      ...tab,
      structure: isList(structure)
        ? settle(structure, '')
        : mapValues(structure, (own, type) => (isList(own) ? settle(own, type) : own)),
    };
  });

export const propertiesOfType = ({ structure = [] }: PluginFieldLevel, type: string): readonly PluginDescriptor[] => {
  if (isList(structure)) return structure;
  const properties = ownValue(structure, type);
  return typeof properties === 'object' ? properties : [];
};
