import { isRecord } from '../../model/objects.ts';
import { fileChecks } from './fileChecks.ts';
import { findFaults, type Shape } from './findFaults.ts';
import type { PluginConfigTree } from './pluginTree.ts';

/**
 * Throws a sentence that names file and place where a folder has something that the window can't show. Whatever slips
 * through here would fail only when a person selects an item that has the property.
 */
export const checkPluginTree = (tree: Partial<PluginConfigTree>): void => {
  const { properties_pane: pane = {}, types = {}, snippets = {} } = tree;
  for (const [name, type] of Object.entries(types)) report(findFaults(type, typeShape, 'The type'), `types/${name}`);
  for (const [name, snippet] of Object.entries(snippets))
    report(findFaults(snippet, snippetShape, 'The snippet'), `snippets/${name}`);
  for (const [path, check] of Object.entries(fileChecks)) {
    const content = path
      .split('/')
      .reduce<unknown>((folder, name) => (isRecord(folder) ? folder[name] : undefined), tree);
    if (content !== undefined) report(check(content), path);
  }

  for (const [folder, files] of Object.entries(pane).filter(([name]) => name.endsWith('_level'))) {
    for (const [file, tabs] of Object.entries<unknown>(files)) {
      const faults = [tabs].flat().flatMap((tab, index) => checkTab(tab, `Tab ${index + 1}`, folder === 'field_level'));
      report(faults, `properties_pane/${folder}/${file}`);
    }
  }
};

/** A person's folder may say less of a type than its plugin has to. */
export const checkTypesAreWhole = ({ types = {} }: PluginConfigTree): void => {
  for (const [name, type] of Object.entries(types)) {
    if (!type.defaultValues) report(['The type has no "defaultValues".'], `types/${name}`);
  }
};

const report = ([fault]: readonly string[], file: string): void => {
  if (fault) throw new Error(`${fault}\nFile: ${file}.json`);
};

const checkTab = (tab: unknown, place: string, isOfFields: boolean): readonly string[] => {
  if (!isRecord(tab)) return findFaults(tab, tabShape, place);

  const { structure = [], containerLevelKeys = [] } = tab;
  // Among the lists of the types stand their headings.
  const lists =
    isOfFields && isRecord(structure)
      ? Object.values(structure).filter((list) => typeof list !== 'string')
      : [structure];
  return [
    ...findFaults(tab, tabShape, place),
    ...lists.flatMap((list) => checkProperties(list, place)),
    ...[containerLevelKeys].flat().flatMap((key) => findFaults(key, containerKeyShape, `${place}, a container key`)),
  ];
};

const checkProperties = (list: unknown, place: string): readonly string[] => {
  if (!Array.isArray(list)) return [`${place}: "structure" must be a list.`];

  return list.flatMap((property: unknown, index) => {
    const { propertyKeyword: keyword, structure = [] } = isRecord(property) ? property : {};
    const own = `${place}, property ${typeof keyword === 'string' ? `"${keyword}"` : index + 1}`;
    return [...findFaults(property, propertyShape, own), ...checkProperties(structure, own)];
  });
};

const typeShape: Shape = {
  'a text': ['parentType', 'dtdAbbreviation'],
  'a list': ['mode', 'subTypes'],
  'an object': ['defaultValues', 'compatibilityType'],
  'an object of objects': ['subtypes'],
  'an object or a list of them': ['descriptor'],
};

const snippetShape: Shape = { 'a text': ['name', 'parentType'], 'a list of objects': ['properties'] };

const tabShape: Shape = { 'a text': ['lowerTab', 'tab', 'tabName'], 'a list': ['containerLevelKeys'] };

const containerKeyShape: Shape = {
  'a text': ['labelName', 'propertyName', 'propertyKeyword', 'typeName', 'defaultName'],
  'a list': ['typeOptions'],
};

const propertyShape: Shape = {
  'a text': ['propertyName', 'propertyKeyword', 'propertyType', 'fieldName', 'fieldKeyword', 'fieldType', 'abbr'],
  'a list': ['options'],
  'an object': ['templateOptions', 'validation'],
  'a condition': ['dependency', 'disabledOnCondition'],
};
