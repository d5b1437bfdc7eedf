import { isList } from '../../model/lists.ts';
import { ownValue } from '../../model/objects.ts';
import type { DescriptorsByType, FieldConfigTab, FieldLevelConfig } from '../descriptors/fieldLevelConfig.ts';
import type { LevelConfig } from '../descriptors/levelConfig.ts';
import { fieldNameKeywords, leadWith } from '../descriptors/order.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import type { TypeDescriptor } from '../descriptors/typeDescriptor.ts';
import { sharedField } from '../levels/fields/sharedField.ts';
import { fieldTypes } from '../types/applicationTypes.ts';
import {
  baseAbbreviations,
  baseFieldLevel,
  baseFieldTypesDescriptions,
  baseNewFields,
} from '../types/baseFieldLevel.ts';
import { setFakerProps } from '../types/plugins/fakerProperty.ts';
import { getParentChildMapConfig } from './fieldTypeMap.ts';
import { fieldActions } from './levelActions.ts';
import { addCommonPropertiesToMultipleType } from './multipleType.ts';
import { adaptDescriptors, mergeDescriptors, overlayDescriptor } from './pluginDescriptors.ts';
import type { PluginConfigTree, PluginDescriptor, PluginFieldLevel, PluginFieldType, Values } from './pluginTree.ts';
import { buildSchemaKeywords } from './schemaKeywords.ts';

/** The fields of a plugin's target: its types, what each of them has, and how they nest. */
export const buildFieldLevel = (tree: PluginConfigTree, entityLevel: LevelConfig): FieldLevelConfig => {
  const types = Object.entries(tree.types ?? {}).map(([name, type]): PluginFieldType => ({ ...type, name }));
  const parentChildMap = getParentChildMapConfig(types);
  const [firstTab = {}, ...otherTabs] = [tree.properties_pane?.field_level?.fieldLevelConfig ?? []].flat();

  const describeType = (type: PluginFieldType): readonly PropertyDescriptor[] =>
    completeProperties({ type, own: propertiesOfType(firstTab, type.name) });
  const ownTypes = Object.fromEntries(types.map((type) => [type.name, describeType(type)]));
  const typeNames = types.map(({ name }) => name);
  const tabs = [...otherTabs.map((tab) => buildFieldTab(tab, typeNames)), ...baseFieldLevel.tabs];
  const multiple = addCommonPropertiesToMultipleType({ multiple: fieldTypes.multiple, ownTypes, tabs });
  const structure = { ...structuralTypes, multiple, ...ownTypes };

  return {
    ...baseFieldLevel,
    tabName: firstTab.tabName ?? baseFieldLevel.tabName,
    structure,
    tabs,
    options: offeredTypes(firstTab, ownTypes),
    defaultsValue: {
      ...baseNewFields,
      ...Object.fromEntries(types.map((type) => [type.name, newField(type, ownTypes)])),
    },
    abbreviations: {
      ...baseAbbreviations,
      ...Object.fromEntries(types.map(({ name }) => [name, { abbr: `<${name}>` }])),
    },
    fieldTypesDescriptions: baseFieldTypesDescriptions,
    parentChildMap,
    typeDescriptors: getTypeDescriptors(types),
    jsonSchemaProps: buildSchemaKeywords({
      entity: entityLevel.flatMap((tab) => tab.structure),
      structure,
      additions: tree.jsonSchemaProperties,
    }),
  };
};

const { choice, subschema, reference, definitions, conditional, conditionalItem, multipleDocument, multipleArray } =
  fieldTypes;

/** No data have these types: they hold the parts of a schema together. */
const structuralTypes: DescriptorsByType = {
  choice,
  subschema,
  reference,
  definitions,
  conditional,
  conditionalItem,
  multipleDocument,
  multipleArray,
};

const propertiesOfType = ({ structure = [] }: PluginFieldLevel, type: string): readonly PluginDescriptor[] => {
  if (isList(structure)) return structure;
  const properties = ownValue(structure, type);
  return typeof properties === 'object' ? properties : [];
};

/** What a field has whatever its type is, and whatever the plugin says. */
const essentials = [
  sharedField.name,
  sharedField.code,
  sharedField.isActivated,
  sharedField.refPath,
  sharedField.externalRefPath,
  sharedField.description,
  sharedField.referenceDescription,
  sharedField.comments,
  sharedField.assetUrl,
];

const completeProperties = ({
  type,
  own,
}: {
  readonly type: PluginFieldType;
  readonly own: readonly PluginDescriptor[];
}): readonly PropertyDescriptor[] => {
  const isOwnFamily = Object.hasOwn(fieldTypes, type.name) && !type.parentType;
  const typeSelector = isOwnFamily ? sharedField.type : sharedField.childType;
  const adapted = adaptDescriptors(own, fieldActions)
    .filter(({ fieldKeyword }) => fieldKeyword !== 'type' && fieldKeyword !== 'childType')
    .map(overlayShared)
    .map((descriptor) => (descriptor.fieldKeyword === 'subType' ? withSubtypes(descriptor, type) : descriptor));

  const [name, code, isActivated, ...others] = essentials;
  const known = [name, code, isActivated, typeSelector, ...others].filter((descriptor) => descriptor !== undefined);
  return leadWith(fieldNameKeywords, setFakerProps(mergeDescriptors(known, adapted), type.parentType ?? type.name));
};

/** A plugin only names a property that the application knows ("primaryKey"); how it works comes from here. */
const overlayShared = (descriptor: PropertyDescriptor): PropertyDescriptor => {
  const keyword = descriptor.fieldKeyword ?? '';
  const shared = Object.hasOwn(sharedField, keyword) ? sharedField[keyword as keyof typeof sharedField] : undefined;
  return shared ? overlayDescriptor(shared, descriptor) : descriptor;
};

const withSubtypes = (descriptor: PropertyDescriptor, { subTypes = [] }: PluginFieldType): PropertyDescriptor => ({
  ...descriptor,
  options: subTypes.map(({ name, snippet }) => ({ name, value: name, snippet })),
});

/** The order of the file is that of the type selector, with the separators between groups of types. */
const offeredTypes = (
  { structure = [] }: PluginFieldLevel,
  ownTypes: DescriptorsByType,
): FieldLevelConfig['options'] => {
  if (isList(structure)) return ownTypes;
  const listed = Object.keys(structure).filter((key) => key.startsWith('___') || Object.hasOwn(ownTypes, key));
  return { ...Object.fromEntries(listed.map((key) => [key, ownTypes[key] ?? structure[key]])), ...ownTypes };
};

export const buildFieldTab = (
  { tabName = '', ...tab }: PluginFieldLevel,
  types: readonly string[],
): FieldConfigTab => ({
  ...tab,
  tabName,
  structure: Object.fromEntries(
    types.map((type) => [type, adaptDescriptors(propertiesOfType({ ...tab, tabName }, type), fieldActions)]),
  ),
});

const newField = ({ name, parentType, defaultValues }: PluginFieldType, ownTypes: DescriptorsByType): Values => {
  const family = parentType ?? name;
  const ofFamily = Object.hasOwn(baseNewFields, family) ? baseNewFields[family as keyof typeof baseNewFields] : {};
  return {
    ...ofFamily,
    type: family,
    ...(parentType && { childType: name }),
    ...defaultValues,
    ...getDefaultValues(ownTypes[name] ?? []),
  };
};

/** Lists and blocks get their first rows when a field is made, since those need ids. */
const getDefaultValues = (descriptors: readonly PropertyDescriptor[]): Values =>
  Object.fromEntries(
    descriptors
      .filter(({ defaultValue }) => defaultValue !== undefined)
      .filter(({ fieldType }) => fieldType !== 'group' && fieldType !== 'block')
      .map(({ fieldKeyword = '', defaultValue }) => [fieldKeyword, defaultValue]),
  );

/** The kinds of value that a type can hold, as schemas know them. */
const getTypeDescriptors = (types: readonly PluginFieldType[]): readonly TypeDescriptor[] =>
  types.flatMap(({ name, descriptor }) =>
    [descriptor ?? []].flat().map((each: Values) => ({ ...each, schema: { ...toValues(each['schema']), type: name } })),
  );

const toValues = (value: unknown): Values => (typeof value === 'object' && value !== null ? (value as Values) : {});
