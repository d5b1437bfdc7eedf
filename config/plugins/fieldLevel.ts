import { mapValues } from '../../common/records.ts';
import { isList } from '../../model/lists.ts';
import { isRecord, omit } from '../../model/objects.ts';
import type { DescriptorsByType, FieldConfigTab, FieldLevelConfig } from '../descriptors/fieldLevelConfig.ts';
import type { LevelConfig } from '../descriptors/levelConfig.ts';
import { fieldNameKeywords, moveToFront } from '../descriptors/order.ts';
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
import { setJsonTypesConfig } from '../types/jsonText/setJsonTypesConfig.ts';
import { getCompatibilityTypes } from '../types/plugins/compatibilityType.ts';
import { setFakerProps } from '../types/plugins/fakerProperty.ts';
import { getParentChildMapConfig } from './fieldTypeMap.ts';
import { fieldActions } from './levelActions.ts';
import { addCommonPropertiesToMultipleType } from './multipleType.ts';
import { adaptDescriptors, mergeDescriptors, overlayDescriptor } from './pluginDescriptors.ts';
import { getPluginTabs } from './pluginTabs.ts';
import type { PluginConfigTree, PluginFieldLevel, PluginFieldType, Values } from './pluginTree.ts';
import { buildSchemaKeywords } from './schemaKeywords.ts';
import { findTypeName } from '../texts/getText.ts';
import { buildTexts } from './texts.ts';
import { getTypePropertiesDefaultValues, propertiesOfType, alignTypeDefaults } from './typeDefaults.ts';

/** The fields of a plugin's target: its types, their properties, and how they nest. */
export const buildFieldLevel = (tree: PluginConfigTree, entityLevel: LevelConfig): FieldLevelConfig => {
  const types = listTypes(tree);
  const parentChildMap = getParentChildMapConfig(types);
  const [firstTab = {}, ...otherTabs] = alignTypeDefaults(getPluginTabs(tree).field);

  const ownTypes = Object.fromEntries(types.map((type) => [type.name, describeType(type, firstTab)]));
  const pluginTabs = otherTabs.map((tab) => buildFieldTab(tab, types));
  const multiple = addCommonPropertiesToMultipleType({
    multiple: fieldTypes.multiple,
    ownTypes,
    tabs: [...pluginTabs, ...baseFieldLevel.tabs],
  });
  const tabs = [...pluginTabs.map(withStructuralTypes), ...baseFieldLevel.tabs];
  const customProperties = listSharedCustomProperties(ownTypes);
  const structure = {
    ...mapValues(structuralTypes, (known) => mergeDescriptors(known, customProperties)),
    multiple,
    ...ownTypes,
  };
  const compatibilityTypes = getCompatibilityTypes(types, { types: ownTypes, appTypes: fieldTypes, parentChildMap });

  const level = {
    ...baseFieldLevel,
    tabName: firstTab.tabName ?? baseFieldLevel.tabName,
    structure,
    tabs,
    options: offeredTypes(firstTab, ownTypes),
    defaultsValue: {
      ...baseNewFields,
      ...Object.fromEntries(types.map((type) => [type.name, newField(type, [firstTab, ...otherTabs])])),
    },
    abbreviations: { ...baseAbbreviations, ...abbreviate(types, tree) },
    fieldTypesDescriptions: { ...baseFieldTypesDescriptions, ...firstTab.fieldTypesDescriptions },
    disabledTooltips: { ...firstTab.disabledTooltips },
    parentChildMap,
    typeDescriptors: getTypeDescriptors(types),
    ...(compatibilityTypes && { compatibilityTypes }),
    jsonSchemaProps: buildSchemaKeywords({
      entity: entityLevel.flatMap((tab) => tab.structure),
      structure,
      additions: tree.jsonSchemaProperties,
    }),
  };
  return parentChildMap.jsonTypes.jsonRootTypes.length > 0 ? setJsonTypesConfig(level) : level;
};

export const listTypes = ({ types = {} }: Pick<PluginConfigTree, 'types'>): readonly PluginFieldType[] =>
  Object.entries(types).map(([name, { defaultValues = {}, ...type }]) => {
    // Only documents and arrays can have fields, so a JSON column becomes one of them.
    const holdsJson = isRecord(type.jsonType) && type.jsonType.jsonRoot && !Object.hasOwn(fieldTypes, name);
    return { ...(holdsJson && { parentType: 'document' }), ...type, name, defaultValues };
  });

/** In trees and diagrams, the types of a plugin have the names from its menus. */
export const abbreviate = (
  types: readonly PluginFieldType[],
  tree: Pick<PluginConfigTree, 'localization'>,
): FieldLevelConfig['abbreviations'] => {
  const wording = { enDbJson: buildTexts(tree) };
  return Object.fromEntries(types.map(({ name }) => [name, { abbr: `<${findTypeName(wording, name) ?? name}>` }]));
};

const { choice, subschema, reference, definitions, conditional, conditionalItem, multipleDocument, multipleArray } =
  fieldTypes;

/** No data has these types: they structure a schema. */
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

/**
 * Properties that a person's own folder adds to all types also apply to fields whose type is a definition, and similar
 * ones.
 */
const listSharedCustomProperties = (byType: DescriptorsByType): readonly PropertyDescriptor[] => {
  const [first = [], ...others] = Object.values(byType);
  const isShared = ({ fieldKeyword }: PropertyDescriptor) =>
    others.every((properties) => properties.some((other) => other.fieldKeyword === fieldKeyword));
  return first.filter((property) => property.isCustom && isShared(property));
};

const withStructuralTypes = (tab: PluginFieldTab): PluginFieldTab => {
  const customProperties = listSharedCustomProperties(tab.structure);
  return { ...tab, structure: { ...mapValues(structuralTypes, () => customProperties), ...tab.structure } };
};

/** Properties that every field has, whatever its type and the plugin. */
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

export const describeType = (type: PluginFieldType, firstTab: PluginFieldLevel): readonly PropertyDescriptor[] => {
  const isOwnFamily = Object.hasOwn(fieldTypes, type.name) && !type.parentType;
  const typeSelector = isOwnFamily ? sharedField.type : sharedField.childType;
  const adapted = describeInTab(firstTab, type).filter(
    ({ fieldKeyword }) => fieldKeyword !== 'type' && fieldKeyword !== 'childType',
  );

  // The properties of the type come behind the choice of it.
  const [name, code, isActivated, ...others] = essentials;
  const known = [name, code, isActivated, typeSelector, ...others].filter((descriptor) => descriptor !== undefined);
  return moveToFront(
    fieldNameKeywords,
    setFakerProps(mergeDescriptors(known, [typeSelector, ...adapted]), type.parentType ?? type.name),
  );
};

type TypeInTab = Pick<PluginFieldType, 'name' | 'subTypes' | 'subtypes'>;

const describeInTab = (tab: PluginFieldLevel, type: TypeInTab): readonly PropertyDescriptor[] =>
  adaptDescriptors(propertiesOfType(tab, type.name), fieldActions)
    .map(overlayShared)
    .map((descriptor) => withSubtypes(descriptor, type));

/** A plugin only names a property that the application knows ("primaryKey"). Its behaviour comes from here. */
const overlayShared = (descriptor: PropertyDescriptor): PropertyDescriptor => {
  const keyword = descriptor.fieldKeyword ?? '';
  const shared = Object.hasOwn(sharedField, keyword) ? sharedField[keyword as keyof typeof sharedField] : undefined;
  if (!shared || isShownOnceSet(shared)) return descriptor;
  // The condition for the keyword's drafts of JSON Schema doesn't apply to a target that lists the keyword itself.
  const isOfDrafts = shared.dependency !== undefined && 'jsonSchemaSpec' in shared.dependency;
  return overlayDescriptor(isOfDrafts ? omit(shared, ['dependency']) : shared, descriptor);
};

/** Some targets only show a property ("partitionKey") after it was set elsewhere. In a plugin, a person sets it. */
const isShownOnceSet = ({ fieldKeyword, dependency }: PropertyDescriptor): boolean =>
  dependency !== undefined && 'key' in dependency && dependency.key === fieldKeyword;

/** A `subType` adds the fields of a snippet; a `subtype` describes the field's content. */
const withSubtypes = (descriptor: PropertyDescriptor, { subTypes, subtypes }: TypeInTab): PropertyDescriptor => {
  if (descriptor.fieldKeyword === 'subtype' && subtypes) return { ...descriptor, changeAction: 'changeSubtype' };
  if (descriptor.fieldKeyword !== 'subType' || !subTypes) return descriptor;

  const options = subTypes.map(({ name, snippet }) => ({ name, value: name, snippet }));
  return { ...descriptor, options, changeAction: 'changeSubtypeWithSnippets' };
};

/** The types are offered in the order of the file, with the separators between groups of types. */
const offeredTypes = (
  { structure = [] }: PluginFieldLevel,
  ownTypes: DescriptorsByType,
): FieldLevelConfig['options'] => {
  if (isList(structure)) return ownTypes;
  const listed = Object.keys(structure).filter((key) => key.startsWith('___') || Object.hasOwn(ownTypes, key));
  return { ...Object.fromEntries(listed.map((key) => [key, ownTypes[key] ?? structure[key]])), ...ownTypes };
};

interface PluginFieldTab extends FieldConfigTab {
  readonly structure: DescriptorsByType;
}

export const buildFieldTab = (
  { tabName = '', lowerTab: _lowerTab, tab: _tab, ...tab }: PluginFieldLevel,
  types: readonly TypeInTab[],
): PluginFieldTab => ({
  ...tab,
  tabName,
  structure: Object.fromEntries(types.map((type) => [type.name, describeInTab(tab, type)])),
});

export const newField = (type: PluginFieldType, tabs: readonly PluginFieldLevel[]): Values => {
  const { name, parentType, defaultValues, jsonType } = type;
  const family = parentType ?? name;
  const ofFamily = Object.hasOwn(baseNewFields, family) ? baseNewFields[family as keyof typeof baseNewFields] : {};
  return {
    ...ofFamily,
    type: family,
    ...(parentType && { childType: name }),
    // The content of a JSON column isn't known yet. If it were closed without fields, it would refuse everything.
    ...(isRecord(jsonType) && jsonType.jsonRoot && family === 'document' && { additionalProperties: true }),
    ...omit(defaultValues, ['childValueType']),
    ...getTypePropertiesDefaultValues(tabs, name),
  };
};

/** The kinds of values of each type, in the words of schemas. */
export const getTypeDescriptors = (types: readonly PluginFieldType[]): readonly TypeDescriptor[] =>
  types.flatMap(({ name, descriptor }) =>
    [descriptor ?? []].flat().map((each: Values) => ({ ...each, schema: { ...toValues(each['schema']), type: name } })),
  );

const toValues = (value: unknown): Values => (typeof value === 'object' && value !== null ? (value as Values) : {});
