import { isRecord } from '../../model/objects.ts';
import { deserializeValidation } from '../registry/serializeTarget.ts';
import type { PluginConfigTree } from './pluginTree.ts';

/**
 * Throws a sentence that names file and place where a folder has something that the window can't show. Whatever slips
 * through here would fail only when a person selects an item that has the property.
 */
export const checkPluginTree = (tree: Partial<PluginConfigTree>): void => {
  const { properties_pane: pane = {}, types = {}, snippets = {}, validation = {} } = tree;
  if (tree.package) report(checkPackage(tree.package), 'package');
  for (const [name, type] of Object.entries(types)) report(findFaults(type, typeShape, 'The type'), `types/${name}`);
  for (const [name, snippet] of Object.entries(snippets))
    report(findFaults(snippet, snippetShape, 'The snippet'), `snippets/${name}`);
  for (const [name, check] of Object.entries(validationChecks))
    if (validation[name] !== undefined) report(check(validation[name]), `validation/${name}`);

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

const checkPackage = (packageFile: unknown): readonly string[] => {
  const faults = findFaults(packageFile, { 'an object': ['contributes'] }, 'The package');
  if (faults.length > 0 || !isRecord(packageFile)) return faults;
  return findFaults(packageFile['contributes'] ?? {}, { 'an object': ['target', 'features'] }, '"contributes"');
};

const validationChecks: Readonly<Record<string, (value: unknown) => readonly string[]>> = {
  reservedWords: (words) =>
    (isRecord(words) ? Object.values(words) : [words]).every(isListOfTexts)
      ? []
      : ['Reserved words must be a list of texts, or one for "container", "entity" and "attribute" each.'],
  samplesConfig: (rules) => (kinds['a list'](rules) ? [] : ['The rules for samples must be a list.']),
  validationRegularExpressions: (patterns) =>
    isRecord(patterns)
      ? Object.entries(patterns).flatMap(([name, pattern]) =>
          isReadable(pattern) ? [] : `"${name}" must be a regular expression.`,
        )
      : ['Regular expressions must be an object.'],
};

const isListOfTexts = (value: unknown): boolean =>
  Array.isArray(value) && value.every((each) => typeof each === 'string');

const isReadable = (pattern: unknown): boolean => {
  try {
    return Boolean(deserializeValidation({ validationRegularExpressions: { pattern: pattern as string } }));
  } catch {
    return false;
  }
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

const findFaults = (value: unknown, shape: Shape, place: string): readonly string[] => {
  if (!isRecord(value)) return [`${place} must be an object.`];

  return Object.entries(shape).flatMap(([kind, keys]) =>
    keys
      .filter((key) => value[key] !== undefined && !kinds[kind as Kind](value[key]))
      .map((key) => `${place}: "${key}" must be ${kind}.`),
  );
};

const kinds = {
  'a text': (value: unknown) => typeof value === 'string',
  'a list': (value: unknown) => Array.isArray(value) && !value.includes(null),
  'an object': isRecord,
  'an object of objects': (value: unknown) => isRecord(value) && Object.values(value).every(isRecord),
  'an object or a list of them': (value: unknown) => [value].flat().every(isRecord),
  'a condition': (value: unknown) => [value].flat(2).every(isRecord),
};

type Kind = keyof typeof kinds;
type Shape = Readonly<Partial<Record<Kind, readonly string[]>>>;

const typeShape: Shape = {
  'a text': ['parentType', 'dtdAbbreviation'],
  'a list': ['mode', 'subTypes'],
  'an object': ['defaultValues', 'compatibilityType'],
  'an object of objects': ['subtypes'],
  'an object or a list of them': ['descriptor'],
};

const snippetShape: Shape = { 'a text': ['name', 'parentType'], 'a list': ['properties'] };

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
