import { assertNever } from '../../common/assertNever.ts';
import { isRecord, listRows } from '../../model/objects.ts';
import { getValueKind } from '../types/jsonSchema/jsonSchemaProps.ts';
import type { Fault } from './findFaults.ts';
import { renameKeys } from './pluginDescriptors.ts';
import { getPluginTabs } from './pluginTabs.ts';
import type { DefaultsSection, PluginConfigTree, PluginDescriptor } from './pluginTree.ts';

/** New items would begin with values that their own inputs can't show. */
export const checkDefaults = (pane: NonNullable<PluginConfigTree['properties_pane']>): readonly Fault[] => {
  const tabsByLevel = getPluginTabs({ properties_pane: pane });
  return Object.entries(tabsByLevel).flatMap(([section, tabs]) => {
    const values: unknown = pane.defaultData?.[section as DefaultsSection] ?? {};
    if (!isRecord(values)) return [{ message: `"${section}" must be an object.`, at: [section] }];

    const properties = (tabs as readonly Tab[]).flatMap(listProperties);
    return Object.entries(values).flatMap(([keyword, value]) => {
      const inputs = properties.filter((each) => renameKeys(each).fieldKeyword === keyword);
      return inputs.length === 0 || inputs.some((input) => fitsInput(input, value))
        ? []
        : { message: `"${section}": "${keyword}" doesn’t fit the kind of the property.`, at: [section, keyword] };
    });
  });
};

interface Tab {
  readonly structure?: unknown;
}

const listProperties = ({ structure }: Tab): readonly PluginDescriptor[] => {
  const lists: readonly unknown[] = isRecord(structure) ? Object.values(structure) : [structure];
  return lists.flatMap((list) => (Array.isArray(list) ? (list as readonly PluginDescriptor[]) : []));
};

/** What is empty presets nothing. Most inputs that store texts take whatever their options or their editor give. */
export const fitsInput = (descriptor: PluginDescriptor, value: unknown): boolean => {
  if (!value) return true;
  // One that depends on the item is written as its possible values, with a condition each.
  if (isRecord(value) && Array.isArray(value['dependencies'])) {
    return listRows(value['dependencies']).every((each) => fitsInput(descriptor, each['value']));
  }
  const property = renameKeys(descriptor);
  const kind = getValueKind(property);
  switch (kind) {
    case 'array':
      // A record of its own is what each added row begins with.
      return Array.isArray(value) || (property.fieldType === 'group' && isRecord(value));
    case 'object':
      return isRecord(value);
    case 'boolean':
      return typeof value === 'boolean';
    case 'number':
      return typeof value === 'number' || (typeof value === 'string' && Number.isFinite(Number(value)));
    case 'string':
      return property.fieldType !== 'text' || typeof value !== 'object';
    case 'asFieldType':
      return true;
    default:
      return assertNever(kind);
  }
};
