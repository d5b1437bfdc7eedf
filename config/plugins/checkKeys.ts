/*
 * Compares the keys of a plugin's parsed files with the lists of known keys and pairs the faults
 * with the path of their file. Tabs, properties and form inputs are walked recursively, and each
 * step extends the path "at", so that a fault points to its exact place. Files without faults stay
 * in the result with an empty list.
 */
import type { TextFile } from '../../common/channels/plugins.ts';
import { getFirstRow, isRecord, listRows } from '../../model/objects.ts';
import type { NewItemKind } from '../../model/itemKinds.ts';
import { type Fault, findMistyped, findUnknown, type KeysOf, listParts, type Part, tell } from './findFaults.ts';
import { type DefaultsSection, levelFiles, type PluginConfigTree } from './pluginTree.ts';
import { keysOfInput, keysOfPackage, keysOfProperty, keysOfReading, keysOfTab, keysOfType } from './settingKeys.ts';

/** Finds keys and names that mean nothing, in each file by its path without the extension. */
export const checkKeys = (
  tree: Partial<PluginConfigTree>,
  files: readonly TextFile[],
): readonly (readonly [path: string, faults: readonly Fault[]])[] => {
  // Parts that the tree lacks become empty here, so the checks below run on a partial tree, too.
  const { properties_pane: pane = {}, types = {}, validation = {}, reverse_engineering: reading = {} } = tree;
  const forms = ['connectionConfig', 'connectionSettingsModalConfig'];
  // Gathered from both forms before either is checked, so a condition in one form may ask for an
  // input of the other.
  const inputs = listRows(forms.map((name) => reading[name]).flat()).flatMap(listInputKeywords);
  return [
    ['package', checkPackageKeys(tree.package)],
    ...Object.entries(types).map(([name, type]) => [`types/${name}`, checkType(name, type)] as const),
    ...Object.entries(levelFiles).map(([folder, file]) => {
      // The tree has its files without the extension: fieldLevelConfig.json is read at
      // "fieldLevelConfig".
      const name = file.slice(0, -'.json'.length);
      const tabs = getFirstRow(getFirstRow(pane)[folder])[name] ?? [];
      return [`properties_pane/${folder}/${name}`, listParts(tabs).flatMap(checkTab)] as const;
    }),
    ['properties_pane/defaultData', findStrangeLevels(pane.defaultData, Object.keys(defaultLevels))],
    ['validation/reservedWords', findStrangeLevels(validation['reservedWords'], wordLevels)],
    ['reverse_engineering/config', listParts(reading['config'] ?? []).flatMap((part) => checkReading(part, files))],
    ...forms.map((name) => {
      // Groups hold their inputs in "structure", while nested inputs stand in "inputs", to which
      // checkInputs changes on its way down.
      const faults = listParts(reading[name] ?? []).flatMap((part) => checkInputs(part, 'structure', new Set(inputs)));
      return [`reverse_engineering/${name}`, faults] as const;
    }),
  ];
};

const checkPackageKeys = (file: unknown): readonly Fault[] => [
  // Node.js has a key that resembles one of these.
  ...findMistyped(file, [...Object.keys(keysOfPackage), 'contributors'], []),
  ...findMistyped(getFirstRow(file)['contributes'], ['target', 'features'], ['contributes']),
];

/** A type has the name of its file. */
const checkType = (name: string, type: unknown): readonly Fault[] => {
  // A type that leaves out its name counts as named like its file, so only a different name is a
  // fault.
  const { name: written = name, descriptor = [] } = getFirstRow(type);
  return [
    ...findMistyped(type, Object.keys(keysOfType), []),
    ...(written === name
      ? []
      : [tell(`The type is called "${name}", as its file is, and not "${written}".`, ['name'])]),
    ...listParts(descriptor, ['descriptor']).flatMap(({ value, at }) => findMistyped(value, neutralKeys, at)),
  ];
};

const neutralKeys = ['capacity', 'mode', 'format', 'size', 'encoding'];

const checkTab = ({ value, at }: Part): readonly Fault[] => {
  const { structure = [] } = getFirstRow(value);
  // A record has a list for each type, and the type becomes a step of the path, as in "structure",
  // "string". Otherwise there is one list for the whole tab. Values in a record that aren't lists
  // are passed over below.
  const lists = isRecord(structure)
    ? Object.entries(structure).map(([type, list]) => ({ list, at: [...at, 'structure', type] }))
    : [{ list: structure, at: [...at, 'structure'] }];
  return [
    ...findMistyped(value, Object.keys(keysOfTab), at),
    ...lists.flatMap((each) => (Array.isArray(each.list) ? listParts(each.list, each.at).flatMap(checkProperty) : [])),
  ];
};

/**
 * Calls itself for nested structures, so the properties of groups and blocks are checked at any
 * depth.
 */
const checkProperty = ({ value, at }: Part): readonly Fault[] => [
  ...findMistyped(value, Object.keys(keysOfProperty), at),
  ...listParts(getFirstRow(value)['structure'] ?? [], [...at, 'structure']).flatMap(checkProperty),
];

/**
 * Compares names exactly and lists the known ones in its message. Anything but a record gives no
 * faults.
 */
const findStrangeLevels = (value: unknown, known: readonly string[]): readonly Fault[] =>
  isRecord(value)
    ? Object.keys(value)
        .filter((name) => !known.includes(name))
        .map((name) => tell(`There is no level "${name}" here, only ${known.join(', ')}.`, [name]))
    : [];

const wordLevels = ['container', 'entity', 'attribute'];

/**
 * Only the keys matter: checkKeys takes them through Object.keys as the names that default data
 * may have.
 */
const defaultLevels: KeysOf<Record<DefaultsSection | NewItemKind, true>> = {
  model: true,
  container: true,
  collection: true,
  view: true,
  field: true,
  relationship: true,
  bucket: true,
  nestedCollection: true,
  patternField: true,
  multipleField: true,
  subschema: true,
  arrayItem: true,
  choice: true,
  user: true,
  graphConnection: true,
  conditional: true,
};

const checkReading = ({ value, at }: Part, files: readonly TextFile[]): readonly Fault[] => {
  const { rePluginPath = '' } = getFirstRow(value);
  // Takes off a leading "./" and one trailing slash, so "./database/" becomes "database" and is
  // looked for as "reverse_engineering/database/api.js". An empty path isn't looked for at all.
  const folder = String(rePluginPath).replace(/^\.\/|\/$/g, '');
  const isMissing = folder !== '' && !files.some(({ path }) => path === `reverse_engineering/${folder}/api.js`);
  return [
    ...findMistyped(value, Object.keys(keysOfReading), at),
    ...findUnknown(value, { reType: sourceKinds }, { name: 'The configuration', at }),
    ...(isMissing ? [tell(`There is no api.js in "reverse_engineering/${folder}".`, [...at, 'rePluginPath'])] : []),
  ];
};

const sourceKinds = ['database', 'file', 'cloudStorage', 'schemaRegistry'];

/**
 * "list" is the key under which this value has its inputs. The set "known" is handed down
 * unchanged, so a nested input may depend on one outside its own group.
 */
const checkInputs = ({ value, at }: Part, list: string, known: ReadonlySet<string>): readonly Fault[] =>
  listParts(getFirstRow(value)[list] ?? [], [...at, list]).flatMap((input) => {
    const { key } = getFirstRow(getFirstRow(input.value)['dependency']);
    return [
      ...findMistyped(input.value, Object.keys(keysOfInput), input.at),
      ...(typeof key === 'string' && !known.has(key)
        ? [tell(`A condition asks for "${key}", which is no input.`, [...input.at, 'dependency', 'key'])]
        : []),
      ...checkInputs(input, 'inputs', known),
    ];
  });

/**
 * Goes through "structure" and "inputs" alike, and so finds keywords in groups, in inputs and in
 * inputs within inputs. A value without a text as its keyword adds only those below it.
 */
const listInputKeywords = (value: unknown): readonly string[] => {
  const { inputKeyword, structure, inputs } = getFirstRow(value);
  const own = typeof inputKeyword === 'string' ? [inputKeyword] : [];
  return [...own, ...[structure, inputs].flatMap((list) => listRows(list).flatMap(listInputKeywords))];
};
