import { mapValues } from '../../common/records.ts';
import { isList } from '../../model/lists.ts';
import { ownValue } from '../../model/objects.ts';
import { renameKeys } from './pluginDescriptors.ts';
import type { PluginDescriptor, PluginFieldLevel, Values } from './pluginTree.ts';

/**
 * The initial values of a type's properties that don't depend on other properties: those are evaluated for each new
 * field. Values for all types win over those for one type, or else the first counts.
 */
export const getTypePropertiesDefaultValues = (tabs: readonly PluginFieldLevel[], type: string): Values => {
  const byRank = tabs.toSorted((left, right) => Number(isList(right.structure)) - Number(isList(left.structure)));
  const defaults: Record<string, unknown> = {};
  for (const descriptor of byRank.flatMap((tab) => propertiesOfType(tab, type))) {
    const { fieldKeyword = '', defaultValue, structure, dependency } = renameKeys(descriptor);
    // The first rows of lists and blocks are added when a field is created, since they need ids.
    if (defaultValue !== undefined && !structure && !dependency) defaults[fieldKeyword] ??= defaultValue;
  }
  return defaults;
};

/** Gives descriptors of the same property the same initial value, since a new field uses its descriptors, too. */
export const alignTypeDefaults = (tabs: readonly PluginFieldLevel[]): readonly PluginFieldLevel[] =>
  tabs.map((tab) => {
    const alignDefaults = (descriptors: readonly PluginDescriptor[], type: string) => {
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
        ? alignDefaults(structure, '')
        : mapValues(structure, (own, type) => (isList(own) ? alignDefaults(own, type) : own)),
    };
  });

export const propertiesOfType = ({ structure = [] }: PluginFieldLevel, type: string): readonly PluginDescriptor[] => {
  if (isList(structure)) return structure;
  const properties = ownValue(structure, type);
  return typeof properties === 'object' ? properties : [];
};
