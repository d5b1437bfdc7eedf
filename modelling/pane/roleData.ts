/*
 * Builds what the pane needs to show the other side of a comparison. The role stored on the item
 * supplies the values, and its `roleType` decides which level of the target supplies the tabs.
 * Each property is then disabled and, where it is a picker, given its own value as an option.
 */
import { disableField } from '../../config/levels/shared/fieldSources.ts';
import type { LevelConfig } from '../../config/descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import {
  getContainerLevel,
  getEntityLevel,
  getModelLevel,
  getPropertiesOfType,
  getViewLevel,
} from '../../config/levels/levelConfigs.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Role, TreeItem } from '../../model/field.ts';

/** The other version of a compared item: its properties, all of them read-only, and their values. */
export const getRoleData = (
  target: TargetConfigs,
  item: Pick<TreeItem, 'type' | 'role'> & { readonly childType?: unknown },
): { readonly config: LevelConfig; readonly data: Role } => {
  // An item without a role gives empty data, and its tabs are then those of a field.
  const data = item.role ?? {};
  const config = getLevelOfRole(target, item).map((tab) => ({
    ...tab,
    structure: tab.structure.map((descriptor) => showOwnValue(disableField(descriptor), data)),
  }));
  return { config, data };
};

const getLevelOfRole = (
  target: TargetConfigs,
  { role, type, childType }: Parameters<typeof getRoleData>[1],
): LevelConfig => {
  switch (role?.roleType) {
    case 'container':
      return getContainerLevel(target);
    case 'entity':
      return getEntityLevel(target);
    case 'view':
      return getViewLevel(target);
    // The second tab of the model level holds groups, so their inner properties are lifted out to
    // stand directly in the tab. With fewer than two tabs, the result is empty.
    case 'relationship':
      return getModelLevel(target)
        .slice(1, 2)
        .map((tab) => ({ ...tab, structure: tab.structure.flatMap(({ structure = [] }) => structure) }));
    // The type comes from the item, not from its role. A `childType` goes first; an empty one
    // falls back to `type`.
    default:
      return [
        {
          tabName: getTargetText(target, 'PROPERTIES_PANE___TAB_DETAILS'),
          structure: getPropertiesOfType(target, String(childType || type)),
        },
      ];
  }
};

/** Pickers only know the items of this model, so a property of the other one is shown as text. */
const showOwnValue = (descriptor: PropertyDescriptor, data: Role): PropertyDescriptor => {
  const value = descriptor.fieldKeyword && data[descriptor.fieldKeyword];
  return descriptor.fieldType === 'selecthashed' && typeof value === 'string'
    ? { ...descriptor, options: [value] }
    : descriptor;
};
