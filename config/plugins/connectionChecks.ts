/*
 * Turns the settings for connecting and reading into lists of faults, each with a message and the
 * path to its place in the JSON. Both exported checks accept one record or a list, compare each
 * record with a shape first, and look deeper only if that finds nothing. The form then goes
 * through checkInputs, which calls itself for groups of inputs.
 */
import { isRecord } from '../../model/objects.ts';
import { inputTypes } from '../connections/connection.ts';
import { knownScenarios, type ReConfig } from '../connections/reverseEngineering.ts';
import { type Fault, findFaults, findUnknown, listParts, type Place, type Shape } from './findFaults.ts';

/** Checks the form for a connection. Without this, a tab with a mistake would just be missing. */
export const checkConnectionForm = (tabs: unknown): readonly Fault[] =>
  listParts(tabs).flatMap(({ value, at }, index) => {
    const place = { name: `Tab ${index + 1}`, at };
    const { structure = [] } = isRecord(value) ? value : {};
    const faults = findFaults(value, tabShape, place);
    // The shape already demands a list for `structure`, so going on after a fault would tell the
    // same mistake twice.
    return faults.length > 0 ? faults : checkInputs(structure, 'structure', place);
  });

/** Checks how the plugin reads, in one record or a list. */
export const checkReading = (configs: unknown): readonly Fault[] =>
  listParts(configs).flatMap(({ value, at }) => {
    const faults = findFaults(value, readingShape, { name: 'The configuration', at });
    if (faults.length > 0) return faults;
    // The cast relies on the return above: here `scenarios` is absent or a list of objects.
    const { scenarios = [] } = value as ReConfig;
    // A scenario can stand in the record itself or in its `scenarios`, so both are searched, each
    // with its own path.
    return [{ value, at }, ...listParts(scenarios, [...at, 'scenarios'])].flatMap((each) =>
      findUnknown(each.value, { scenario: knownScenarios }, { name: 'The configuration', at: each.at }),
    );
  });

/**
 * The `keyword` is the key that holds the list, "structure" in a tab and "inputs" in a group. An
 * input "tls" in a group adds 'structure', 0, 'inputs', 0 to the path of its tab.
 */
const checkInputs = (list: unknown, keyword: string, { name, at }: Place): readonly Fault[] => {
  if (!Array.isArray(list)) return [{ message: `${name}: "${keyword}" must be a list.`, at }];

  return list.flatMap((input: unknown, index) => {
    // An input that is no object gets empty defaults, so the recursion ends there and findFaults
    // tells the mistake.
    const { inputKeyword, inputs = [], disabled } = isRecord(input) ? input : {};
    const own = {
      name: `${name}, input ${typeof inputKeyword === 'string' ? `"${inputKeyword}"` : index + 1}`,
      at: [...at, keyword, index],
    };
    // `disabled` may be a boolean or a condition, which no single entry of inputShape expresses,
    // so it is checked apart.
    return [
      ...findFaults(input, inputShape, own),
      ...findUnknown(input, { inputType: inputTypes }, own),
      ...(typeof disabled === 'boolean' ? [] : findFaults({ disabled }, { 'a condition': ['disabled'] }, own)),
      ...checkInputs(inputs, 'inputs', own),
    ];
  });
};

const tabShape: Shape = { 'a text': ['tab', 'lowerTab'], 'a list': ['structure'] };

const inputShape: Shape = {
  'a text': ['inputLabel', 'inputKeyword', 'inputType'],
  'a list': ['options', 'extensions'],
  'an object or a list of them': ['validation'],
  'a condition': ['dependency'],
};

const readingShape: Shape = {
  'a text': ['reType', 'scenario', 'rePluginPath'],
  'a list': ['extensions', 'registries', 'hiddenKeys'],
  'a list of objects': ['options', 'scenarios'],
  'a condition': ['externalBrowser'],
};
