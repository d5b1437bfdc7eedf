import { getFirstRow, isRecord, listRows, pick } from '../../model/objects.ts';
import { deserializeValidation } from '../registry/serializeTarget.ts';
import { findFaults, kinds, type Shape } from './findFaults.ts';

/** By path, what is wrong with the content of a plugin's file. */
export const fileChecks: Readonly<Record<string, (content: unknown) => readonly string[]>> = {
  package: (content) => checkPackage(content),
  'validation/reservedWords': (words) =>
    (isRecord(words) ? Object.values(words) : [words]).every(isListOfTexts)
      ? []
      : ['Reserved words must be a list of texts, or one for "container", "entity" and "attribute" each.'],
  'validation/samplesConfig': (rules) =>
    kinds['a list of objects'](rules) ? [] : ['The rules for samples must be a list of objects.'],
  'validation/validationRegularExpressions': (patterns) =>
    isRecord(patterns)
      ? Object.entries(patterns).flatMap(([name, pattern]) =>
          isReadable(pattern) ? [] : `"${name}" must be a regular expression.`,
        )
      : ['Regular expressions must be an object.'],
  'central_pane/generalCentralPaneConfig': (config) =>
    [getFirstRow(config)['entityIcon'] ?? []].flat().flatMap((icon) => findFaults(icon, iconShape, 'An icon')),
  'central_pane/styleConfig': (config) => {
    const cells = getFirstRow(getFirstRow(config)['field'])['erd'];
    return (Array.isArray(cells) ? cells.flat(5) : [])
      .filter((cell) => typeof cell !== 'string')
      .flatMap((cell) => findFaults(cell, cellShape, 'A cell'));
  },
  'config/object_browser/objectBrowserConfig': (config) => {
    const entities = getFirstRow(getFirstRow(config)['entities']);
    return [
      ...findFaults(entities, { 'a list of objects': ['categories'] }, '"entities"'),
      ...listRows(entities['categories']).flatMap((category) => findFaults(category, categoryShape, 'A category')),
    ];
  },
  'vodaravo/adapter': (adapter) => checkAdapter(adapter),
  'vodaravo/convertAdapter': (adapter) => checkAdapter(adapter),
};

const checkPackage = (packageFile: unknown): readonly string[] => {
  const faults = findFaults(packageFile, { 'an object': ['contributes'] }, 'The package');
  if (faults.length > 0 || !isRecord(packageFile)) return faults;
  return findFaults(packageFile['contributes'] ?? {}, { 'an object': ['target', 'features'] }, '"contributes"');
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

const checkAdapter = (adapter: unknown): readonly string[] => {
  const steps = pick(getFirstRow(adapter), ['add', 'delete', 'modify']);
  const faults = findFaults(steps, { 'an object': Object.keys(steps) }, 'The rules');
  return faults.length > 0
    ? faults
    : Object.entries(steps).flatMap(([step, rules]) =>
        findFaults(rules, { 'a list': Object.keys(getFirstRow(rules)) }, `"${step}"`),
      );
};

const iconShape: Shape = { 'a text': ['icon', 'tooltip'], 'a condition': ['dependency'] };

const cellShape: Shape = {
  'a list': ['orderingNumbersBy'],
  'a condition': ['dependency'],
  'a text, or an object with a "key"': ['value'],
};

const categoryShape: Shape = { 'a text': ['name'], 'a condition': ['condition'] };
