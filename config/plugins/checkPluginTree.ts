import { findNodeAtLocation, parseTree } from 'jsonc-parser';
import type { TextFile } from '../../common/channels/plugins.ts';
import { getFirstRow, getProperty, isRecord } from '../../model/objects.ts';
import { contentKeys } from '../../model/propertyRoles.ts';
import { inputKinds } from '../descriptors/propertyDescriptor.ts';
import { fieldTypes } from '../types/applicationTypes.ts';
import { checkMeaning } from './checkMeaning.ts';
import { checkAdapter, fileChecks } from './fileChecks.ts';
import {
  type Fault,
  findFaults,
  findUnknown,
  isPattern,
  listParts,
  tell,
  type Place,
  type Shape,
} from './findFaults.ts';
import type { PluginConfigTree } from './pluginTree.ts';

interface Sources {
  /** The files of the tree, for the line numbers in messages. */
  readonly files?: readonly TextFile[];
  /** The types of the target that a person's folder extends. */
  readonly targetTypes?: readonly string[];
}

/**
 * Checks the settings in a plugin's folder. If the window can't show one of them, this throws an error with its file and
 * place. Otherwise, the window would fail later, when a person selects an item with that property.
 *
 * Returns descriptions of harmless faults. Plugins with such faults have always been usable, so they aren't refused.
 */
export const checkPluginTree = (
  tree: Partial<PluginConfigTree>,
  { files = [], targetTypes = [] }: Sources = {},
): readonly string[] => {
  const { properties_pane: pane = {}, types = {}, snippets = {}, adapters = {} } = tree;
  const warnings: string[] = [];
  const report = (faults: readonly Fault[], path: string) => {
    const grave = faults.find(({ isHarmless }) => !isHarmless);
    const descriptions = describeFaults(grave ? [grave] : faults, `${path}.json`, files);
    if (grave) throw new Error(descriptions[0]);
    warnings.push(...descriptions);
  };

  const parentTypes = [...Object.keys(fieldTypes), ...Object.keys(types), ...targetTypes];
  for (const [name, type] of Object.entries(types)) {
    const place = { name: 'The type', at: [] };
    report(
      [...findFaults(type, typeShape, place), ...findUnknown(type, { parentType: parentTypes }, place)],
      `types/${name}`,
    );
  }
  for (const [name, snippet] of Object.entries(snippets))
    report(findFaults(snippet, snippetShape, { name: 'The snippet', at: [] }), `snippets/${name}`);
  for (const [version, adapter] of Object.entries(adapters)) report(checkAdapter(adapter), `adapters/${version}`);
  for (const [path, check] of Object.entries(fileChecks)) {
    const content = path
      .split('/')
      .reduce<unknown>((folder, name) => (isRecord(folder) ? folder[name] : undefined), tree);
    if (content !== undefined) report(check(content), path);
  }

  for (const [folder, levelFiles] of Object.entries(pane).filter(([name]) => name.endsWith('_level'))) {
    for (const [file, tabs] of Object.entries<unknown>(levelFiles)) {
      const faults = listParts(tabs).flatMap(({ value, at }, index) =>
        checkTab(value, { name: `Tab ${index + 1}`, at }, folder === 'field_level'),
      );
      report(faults, `properties_pane/${folder}/${file}`);
    }
  }
  for (const { path, ...fault } of checkMeaning(tree, {
    types: parentTypes,
    files,
    isAddition: targetTypes.length > 0,
  }))
    report([fault], path);
  return warnings;
};

/** A person's folder may describe types less completely than a plugin. */
export const checkTypesAreComplete = ({ types = {} }: PluginConfigTree): void => {
  for (const [name, type] of Object.entries(types)) {
    if (!type.defaultValues) throw new Error(`The type has no "defaultValues".\nFile: types/${name}.json`);
  }
};

const describeFaults = (faults: readonly Fault[], path: string, files: readonly TextFile[]): readonly string[] => {
  if (faults.length === 0) return [];
  const text = files.find((file) => file.path === path)?.text ?? '';
  const root = parseTree(text, [], { allowTrailingComma: true });
  return faults.map(({ message, at }) => {
    const node = root && findNodeAtLocation(root, at);
    const line = node && text.slice(0, node.offset).split('\n').length;
    return `${message}\nFile: ${path}${line === undefined ? '' : `:${line}`}`;
  });
};

const checkTab = (tab: unknown, place: Place, isOfFields: boolean): readonly Fault[] => {
  if (!isRecord(tab)) return findFaults(tab, tabShape, place);

  const { structure = [], containerLevelKeys = [] } = tab;
  const at = [...place.at, 'structure'];
  // The lists by type also contain headings.
  const lists =
    isOfFields && isRecord(structure)
      ? Object.entries(structure)
          .filter(([, list]) => typeof list !== 'string')
          .map(([type, list]) => ({ list, at: [...at, type] }))
      : [{ list: structure, at }];
  return [
    ...findFaults(tab, tabShape, place),
    ...lists.flatMap((each) => checkProperties(each.list, { name: place.name, at: each.at })),
    ...listParts(containerLevelKeys, [...place.at, 'containerLevelKeys']).flatMap(({ value, at: keyAt }) => {
      const own = { name: `${place.name}, a container key`, at: keyAt };
      return [
        ...findFaults(value, containerKeyShape, own),
        ...findTaken(value, own),
        ...findHarmlessFaults(value, own),
      ];
    }),
  ];
};

/** @param taken the keywords that the application itself uses in what has these properties */
const checkProperties = (list: unknown, { name, at }: Place, taken = keysOfItems): readonly Fault[] => {
  if (!Array.isArray(list)) return [{ message: `${name}: "structure" must be a list.`, at }];

  return list.flatMap((property: unknown, index) => {
    const { propertyKeyword: keyword, structure = [] } = isRecord(property) ? property : {};
    const own = {
      name: `${name}, property ${typeof keyword === 'string' ? `"${keyword}"` : index + 1}`,
      at: [...at, index],
    };
    return [
      ...findFaults(property, propertyShape, own),
      ...findTaken(property, own, taken),
      ...findHarmlessFaults(property, own),
      ...checkProperties(structure, { name: own.name, at: [...own.at, 'structure'] }, keysOfRows),
    ];
  });
};

/** Its values would replace those by which the application knows an item, and with them its place and its links. */
const findTaken = (property: unknown, { name, at }: Place, taken = keysOfItems): readonly Fault[] =>
  ['propertyKeyword', 'fieldKeyword'].flatMap((key) => {
    const keyword = getProperty(getFirstRow(property), key);
    return typeof keyword === 'string' && taken.has(keyword)
      ? { message: `${name}: the application uses this keyword itself. Choose another one.`, at: [...at, key] }
      : [];
  });

/** In files, `GUID` stands for `id`. */
const keysOfRows: ReadonlySet<string> = new Set(['id', 'GUID', 'quorvelanMeta']);

const keysOfItems: ReadonlySet<string> = new Set([
  ...keysOfRows,
  ...contentKeys,
  'ref',
  'refIdPath',
  'referenceDiff',
  'definitionRefs',
  'definitionEntityType',
  'collectionIds',
  'childRelationships',
  'parentRelationship',
  'error',
]);

/**
 * Finds mistakes that don't prevent the property from being shown: an unknown kind of input becomes a text box, and the
 * values of all properties without a keyword are stored under the same key.
 */
const findHarmlessFaults = (property: unknown, place: Place): readonly Fault[] => {
  const { propertyKeyword, fieldKeyword, propertyType, fieldType, validation } = getFirstRow(property);
  const { regex } = getFirstRow(validation);
  const isHeading = ['empty', 'title'].includes(String(propertyType ?? fieldType));
  return [
    ...findUnknown(property, { propertyType: inputKinds, fieldType: inputKinds }, place),
    ...(regex === undefined || isPattern(regex)
      ? []
      : [tell(`${place.name}: "regex" must be a regular expression.`, [...place.at, 'validation', 'regex'])]),
    ...(isHeading || propertyKeyword || fieldKeyword
      ? []
      : [tell(`${place.name}: "propertyKeyword" is missing.`, place.at)]),
  ];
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
  'a text, or an object of them': ['fieldTooltip'],
  'a list': ['options'],
  'an object': ['templateOptions', 'validation'],
  'a condition': ['dependency', 'disabledOnCondition'],
};
