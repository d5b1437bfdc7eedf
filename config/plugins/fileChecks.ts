/*
 * Checks the content of a plugin's files and reports mistakes as faults, with a message and the
 * path to the spot inside of the file. The table picks the check by the file's path, and an empty
 * list means that no fault was found. Expected forms are described as a `Shape`, which
 * `findFaults` compares with the content. Nested content is checked from the outside in, so a
 * wrong outer form is reported without faults about its parts.
 */
import { getFirstRow, isRecord, isTextList, omit, pick } from '../../model/objects.ts';
import { deserializeValidation } from '../registry/serializeTarget.ts';
import { checkConnectionForm, checkReading } from './connectionChecks.ts';
import { type Fault, findFaults, isPattern, kinds, listParts, type Shape, tell } from './findFaults.ts';
import { checkScriptKeys } from './scriptKeys.ts';

/** Functions that find the faults in the content of a plugin's file, by its path. */
export const fileChecks: Readonly<Record<string, (content: unknown) => readonly Fault[]>> = {
  package: (content) => checkPackage(content),
  'validation/reservedWords': (words) =>
    (isRecord(words) ? Object.values(words) : [words]).every(isTextList)
      ? []
      : [aboutFile('Reserved words must be a list of texts, or one for "container", "entity" and "attribute" each.')],
  'validation/samplesConfig': (rules) =>
    kinds['a list of objects'](rules)
      ? listParts(rules).flatMap(({ value, at }) =>
          findFaults({ dependency: null, ...getFirstRow(value) }, ruleShape, { name: 'A rule', at }),
        )
      : [aboutFile('The rules for samples must be a list of objects.')],
  'validation/validationRegularExpressions': (patterns) =>
    isRecord(patterns)
      ? Object.entries(patterns).flatMap(([name, pattern]) => checkPattern(name, pattern))
      : [aboutFile('Regular expressions must be an object.')],
  'central_pane/generalCentralPaneConfig': (config) =>
    listParts(getFirstRow(config)['entityIcon'] ?? [], ['entityIcon']).flatMap(({ value, at }) =>
      findFaults(value, iconShape, { name: 'An icon', at }),
    ),
  'central_pane/styleConfig': (config) => {
    const cells = getFirstRow(getFirstRow(config)['field'])['erd'];
    // Cells given as plain texts have no properties to check, so only the others are compared with
    // the shape. The path is passed along so that a fault points to its cell and not to the whole
    // file.
    return listParts(Array.isArray(cells) ? cells : [], ['field', 'erd'], 5)
      .filter(({ value }) => typeof value !== 'string')
      .flatMap(({ value, at }) => findFaults(value, cellShape, { name: 'A cell', at }));
  },
  'config/object_browser/objectBrowserConfig': (config) => {
    const at = ['entities'];
    const entities = getFirstRow(getFirstRow(config)['entities']);
    const faults = findFaults(entities, { 'a list of objects': ['categories'] }, { name: '"entities"', at });
    // The categories are only gone through if they are known to be in a list.
    if (faults.length > 0) return faults;
    // A category without a condition is checked with null in its place, and the spread overwrites
    // the null if there is one. The rules for samples do the same with `dependency`.
    return listParts(entities['categories'] ?? [], [...at, 'categories']).flatMap((category) =>
      findFaults({ condition: null, ...getFirstRow(category.value) }, categoryShape, {
        name: 'A category',
        at: category.at,
      }),
    );
  },
  'forward_engineering/config': (config) => checkScriptKeys(config),
  'jsonSchemaProperties/fieldsTypes': (types) =>
    isTextList(types) ? [] : [aboutFile('The types of fields in schemas must be a list of texts.')],
  'reverse_engineering/config': (configs) => checkReading(configs),
  'reverse_engineering/connectionConfig': (tabs) => checkConnectionForm(tabs),
  'reverse_engineering/connectionSettingsModalConfig': (tabs) => checkConnectionForm(tabs),
  'vodaravo/adapter': (adapter) => checkAdapter(adapter),
  'vodaravo/convertAdapter': (adapter) => checkAdapter(adapter),
};

const aboutFile = (message: string): Fault => ({ message, at: [] });

const checkPackage = (packageFile: unknown): readonly Fault[] => {
  const faults = findFaults(packageFile, { 'an object': ['contributes'] }, { name: 'The package', at: [] });
  if (faults.length > 0 || !isRecord(packageFile)) return faults;
  const place = { name: '"contributes"', at: ['contributes'] };
  // If `contributes` is missing, an empty object is checked instead. The path starts with its key,
  // so that faults in `target` and `features` are located from the top of the file.
  return findFaults(packageFile['contributes'] ?? {}, { 'an object': ['target', 'features'] }, place);
};

/** A pattern with flags that is wrong can't be loaded. Without flags, it would accept every name. */
const checkPattern = (name: string, pattern: unknown): readonly Fault[] => {
  const fault = tell(`"${name}" must be a regular expression.`, [name]);
  try {
    // The pattern is read in the same way as in `customizeTarget`, so the check judges what will
    // be used, not the raw text. The cast only satisfies the types: the value may be anything.
    const read = deserializeValidation({ validationRegularExpressions: { pattern: pattern as string } });
    const expression = read.validationRegularExpressions?.['pattern'];
    return expression instanceof RegExp || isPattern(expression) ? [] : [fault];
  } catch {
    // Reading has thrown, and would do so again when the plugin is loaded, so the fault must not
    // carry the mark of a harmless one.
    return [omit(fault, ['isHarmless'])];
  }
};

/** Checks how models of another version, or of another target, are converted to the plugin's. */
export const checkAdapter = (adapter: unknown): readonly Fault[] => {
  const steps = pick(getFirstRow(adapter), ['add', 'delete', 'modify']);
  // The shapes are built from the keys in the content, because the names inside a step are free.
  // For { modify: { x: [], y: 'z' } }, the first pass asks for an object at `modify`, and the
  // second one for a list at both `x` and `y`.
  const faults = findFaults(steps, { 'an object': Object.keys(steps) }, { name: 'The rules', at: [] });
  return faults.length > 0
    ? faults
    : Object.entries(steps).flatMap(([step, rules]) =>
        findFaults(rules, { 'a list': Object.keys(getFirstRow(rules)) }, { name: `"${step}"`, at: [step] }),
      );
};

/**
 * In a shape, the key is the kind of value that is expected, and the list names the properties
 * that must be of this kind.
 */
const ruleShape: Shape = { 'a condition': ['dependency'] };

const iconShape: Shape = { 'a text': ['icon', 'tooltip'], 'a condition': ['dependency'] };

const cellShape: Shape = {
  'a list': ['orderingNumbersBy'],
  'a condition': ['dependency'],
  'a text, or an object with a "key"': ['value'],
};

const categoryShape: Shape = { 'a text': ['name'], 'a condition': ['condition'] };
