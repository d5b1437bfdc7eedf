/*
 * Lays the field settings of a folder over those of a finished target. The folder's tabs are split
 * first: the one that matches the target's main tab goes into the properties of the types, and the
 * others become tabs of their own. The resulting `structure` holds old and new types together. The
 * further tabs and the keywords of schemas are derived from it, so it has to be complete before
 * them.
 */
import { mapValues } from '../../common/records.ts';
import { mergeDeep, omit } from '../../model/objects.ts';
import type { FieldLevelConfig, ParentChildMap } from '../descriptors/fieldLevelConfig.ts';
import type { TargetConfigs } from '../target.ts';
import { findText } from '../texts/getText.ts';
import { abbreviate, buildFieldTab, describeType, getTypeDescriptors, listTypes, newField } from './fieldLevel.ts';
import { getParentChildMapConfig } from './fieldTypeMap.ts';
import { entityActions, fieldActions } from './levelActions.ts';
import { adaptDescriptors, mergeDescriptors } from './pluginDescriptors.ts';
import { findTabPlace, getPluginTabs } from './pluginTabs.ts';
import type { PluginConfigTree, PluginFieldType } from './pluginTree.ts';
import { extendSchemaKeywords } from './schemaKeywords.ts';
import { getTypePropertiesDefaultValues, propertiesOfType, alignTypeDefaults } from './typeDefaults.ts';

/** Adds the properties, the tabs and the types of a person's own folder to the fields of a built-in target. */
export const customizeFields = (target: TargetConfigs, tree: Partial<PluginConfigTree>): FieldLevelConfig => {
  const level = target.fieldConfiguration;
  const { field, collection } = getPluginTabs(tree);
  const tabs = alignTypeDefaults(field);
  const names = [findText(target, level.tabName) ?? level.tabName];
  // The list has a single name, so place 0 means the target's main tab. Without a match, the empty
  // object equals no tab in the filter below, and all of the folder's tabs are built as separate
  // ones.
  const details = tabs.find((tab, position) => findTabPlace({ names, tab, position }) === 0) ?? {};

  const types = listTypes(tree);
  const newTypes = types.filter(({ name }) => !Object.hasOwn(level.structure, name));
  const added = Object.fromEntries(newTypes.map((type) => [type.name, describeType(type, details)]));
  const structure = {
    ...mapValues(level.structure, (known, type) =>
      mergeDescriptors(known, adaptDescriptors(propertiesOfType(details, type), fieldActions)),
    ),
    ...added,
  };
  // Built-in types are included, since a tab may have properties for `string` even if `tree.types`
  // doesn't mention it.
  const allTypes = Object.keys(structure).map((name) => ({ ...tree.types?.[name], name }));
  const ownTabs = tabs.filter((tab) => tab !== details).map((tab) => buildFieldTab(tab, allTypes));

  // In `defaultsValue`, later spreads win: a type's `defaultValues` replace the target's, and the
  // defaults of single properties replace both.
  return {
    ...level,
    structure,
    tabs: [...ownTabs, ...(level.tabs ?? [])],
    options: { ...level.options, ...added },
    abbreviations: { ...level.abbreviations, ...abbreviate(newTypes, tree) },
    defaultsValue: {
      ...mapValues(level.defaultsValue, (values, type) => ({
        ...values,
        ...omit(tree.types?.[type]?.defaultValues ?? {}, ['childValueType']),
        ...getTypePropertiesDefaultValues(tabs, type),
      })),
      ...Object.fromEntries(newTypes.map((type) => [type.name, newField(type, tabs)])),
    },
    parentChildMap: addToTypeMap(level.parentChildMap, types),
    typeDescriptors: [...(level.typeDescriptors ?? []), ...getTypeDescriptors(types)],
    jsonSchemaProps: extendSchemaKeywords(level.jsonSchemaProps, {
      entity: collection.flatMap((tab) => adaptDescriptors(tab.structure ?? [], entityActions)),
      structure,
      additions: tree.jsonSchemaProperties,
      newTypes: Object.keys(added),
    }),
  };
};

/** A new type of a family comes behind the existing ones, and is only the default if it says so. */
const addToTypeMap = (known: ParentChildMap, types: readonly PluginFieldType[]): ParentChildMap => {
  // `parentTo` stays out of the deep merge because its lists are joined without duplicates, known
  // types first. If the target has no list for a family, the family itself starts it: `iban` under
  // `string` then gives ['string', 'iban']. The folder's `jsonTypes` are left out, and the
  // target's stay.
  const { parentTo, jsonTypes: _jsonTypes, ...own } = getParentChildMapConfig(types);
  const families = mapValues(parentTo, (members, family) => [
    ...new Set([...(known.parentTo[family] ?? [family]), ...members]),
  ]);
  return { ...(mergeDeep(known, own) as unknown as ParentChildMap), parentTo: { ...known.parentTo, ...families } };
};
