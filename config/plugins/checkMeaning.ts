/*
 * Looks through a plugin's parsed tree for names that nothing answers to, and returns faults with
 * their file and place. Each check gives a list of its own, and checkMeaning joins them, so a
 * fault in one doesn't hide those of another. Known names come from built-in targets, from the
 * plugin's descriptors and default values, and from the surroundings that the caller passes. For a
 * folder that only adds to a target, the keys in conditions and those set by rules aren't looked
 * up.
 */
import type { JSONPath } from 'jsonc-parser';
import gt from 'semver/functions/gt.js';
import valid from 'semver/functions/valid.js';
import type { TextFile } from '../../common/channels/plugins.ts';
import { rememberLast } from '../../common/memoize.ts';
import { isRecordOrList } from '../../common/records.ts';
import { getFirstRow, isRecord, listRows } from '../../model/objects.ts';
import {
  builtInTargets,
  couchbaseTarget,
  dynamoDbTarget,
  jsonTarget,
  mongoDbTarget,
  polyglotTarget,
} from '../builtInTargets.ts';
import { defaultFeatures } from '../features/defaultFeatures.ts';
import { checkFeature, checkStrictlyFeatureByPath } from '../features/features.ts';
import { sharedField } from '../levels/fields/sharedField.ts';
import type { FeaturesConfig } from '../target.ts';
import { sharedTexts } from '../texts/shared.ts';
import { buildTarget } from './buildTarget.ts';
import { checkKeys } from './checkKeys.ts';
import { listTypes } from './fieldLevel.ts';
import { type Fault, findMistyped, findUnknown, tell } from './findFaults.ts';
import { adapterLevels } from './modelAdapters.ts';
import { isInLevelFolder, levelFiles, type PluginConfigTree } from './pluginTree.ts';
import { checkLevel } from './propertyChecks.ts';

interface FaultInFile extends Fault {
  /** Without its extension. */
  readonly path: string;
}

interface Surroundings {
  /** The names of all types that fields can have. */
  readonly types: readonly string[];
  /**
   * Needed beside the tree to see under which names files really lie: misnamed level files and a
   * missing api.js are found by path.
   */
  readonly files: readonly TextFile[];
  /** Whether the folder only adds to a target, which then has further properties. */
  readonly isAddition: boolean;
}

/**
 * Finds names that lead nowhere: of features, files, types, and properties in conditions. The plugin works, but not as
 * its author means.
 */
export const checkMeaning = (tree: Partial<PluginConfigTree>, around: Surroundings): readonly FaultInFile[] => [
  ...checkPackageWords(tree),
  ...checkLevelFiles(tree, around),
  ...checkLevels(tree, around),
  ...checkDefaultTypes(tree),
  ...checkTexts(tree, around),
  ...checkKeys(tree, around.files).flatMap(([path, faults]) => inFile(path, faults)),
  ...(around.isAddition ? [] : [...checkConditions(tree), ...checkNewKeys(tree)]),
  ...Object.entries(tree.adapters ?? {}).flatMap(([version, adapter]) =>
    inFile(`adapters/${version}`, [...checkVersion(version, tree.package?.version), ...checkSteps(adapter)]),
  ),
  ...Object.entries(tree.vodaravo ?? {}).flatMap(([name, adapter]) => inFile(`vodaravo/${name}`, checkSteps(adapter))),
];

/**
 * An adapter must not be newer than its plugin: with the plugin at 1.3.0, a file 1.4.0 is a fault,
 * while 1.3.0 and 1.2.0 are not. Without a valid plugin version there is nothing to compare with,
 * and only the file's name is checked.
 */
const checkVersion = (version: string, ofPlugin = ''): readonly Fault[] => {
  if (!valid(version)) return [tell('The name of this file must be a version, such as 1.3.0.', [])];
  if (!valid(ofPlugin) || !gt(version, ofPlugin)) return [];
  return [tell(`The plugin has the version ${ofPlugin}, so models get these changes each time they are opened.`, [])];
};

/**
 * The checks know only the place within a file. This adds which file it is.
 */
const inFile = (path: string, faults: readonly Fault[]): readonly FaultInFile[] =>
  faults.map((fault) => ({ ...fault, path }));

/**
 * A feature is known by its default or as one that only some targets have. Members are compared
 * just where both the default and the plugin's value are records, so a group that is set to true
 * or false as a whole passes.
 */
const checkPackageWords = ({ package: file }: Partial<PluginConfigTree>): readonly FaultInFile[] => {
  const { target, features = {} } = file?.contributes ?? {};
  const at = ['contributes', 'features'];
  const unknown = Object.entries(features).flatMap(([name, value]) => {
    const known = Reflect.get(defaultFeatures, name) as unknown;
    if (known === undefined && !featuresOfSomeTargets.has(name))
      return [tell(`The feature "${name}" is unknown.`, [...at, name])];
    if (!isRecord(known) || !isRecord(value) || openGroups.has(name)) return [];
    return Object.keys(value)
      .filter((member) => !Object.hasOwn(known, member))
      .map((member) => tell(`The feature "${name}.${member}" is unknown.`, [...at, name, member]));
  });
  // A package without any target isn't reported here, only a target that lacks a title in words.
  const hasNoTitle = isRecord(target) && typeof target['title'] !== 'string';
  return inFile('package', [
    ...(hasNoTitle ? [tell('"contributes": "target" has no "title".', ['contributes', 'target'])] : []),
    ...unknown,
    ...checkGraph(features).map(({ name, message }) => tell(message, [...at, name])),
  ]);
};

/** A graph takes three features. With only some of them, its lines join nothing, or nobody can add fields to them. */
const checkGraph = (features: FeaturesConfig): readonly { readonly name: string; readonly message: string }[] => {
  // Wrapped as the owner of features that checkFeature expects, as no target has been built yet.
  const target = { featuresConfigJSON: features };
  // At most one fault comes out of these cases, and their order decides which: where "hasData" and
  // "graphDB" are both on without lines between entities, only "hasData" is reported.
  const joinsNodes = checkFeature(target, 'relationships.connectOnEntityLevel');
  const isGraph = checkFeature(target, 'graphDB');
  if (!joinsNodes && checkFeature(target, 'relationships.hasData')) {
    const message = 'Only lines between entities have data: "hasData" needs "relationships.connectOnEntityLevel".';
    return [{ name: 'relationships', message }];
  }
  if (!joinsNodes && isGraph)
    return [{ name: 'graphDB', message: 'The lines of a graph need "relationships.connectOnEntityLevel".' }];
  // A graph may have edges without fields.
  const isSaid = checkStrictlyFeatureByPath(target, 'relationships.hasData') !== undefined;
  // Being left out differs from false here. A graph that joins entities but says nothing of
  // "hasData" gets this fault, and one with "hasData": false doesn't.
  const message = 'Edges have no fields without "relationships.hasData". If yours have none, set it to false.';
  return isGraph && !isSaid ? [{ name: 'graphDB', message }] : [];
};

/** Features without a default. `FeaturePath` has them, too. */
const featuresOfSomeTargets: ReadonlySet<string> = new Set([
  'apiTarget',
  'enableEntitiesForModelDefinitions',
  'enableKeysMultipleAbrr',
]);

/** These have a member for each menu command, or for each kind of source. */
const openGroups: ReadonlySet<string> = new Set(['enableForwardEngineering', 'enableReverseEngineering']);

const checkLevelFiles = (
  { properties_pane: pane = {} }: Partial<PluginConfigTree>,
  { types, files }: Surroundings,
): readonly FaultInFile[] => {
  const paths = new Set(files.map(({ path }) => path));
  // The second step of the path is the folder, for which levelFiles has the one right name. If the
  // right file is there as well, its neighbours aren't reported; this also lets the right file
  // itself pass.
  const misnamed = [...paths].filter(isInLevelFolder).flatMap((path) => {
    const [, folder = ''] = path.split('/');
    const right = `properties_pane/${folder}/${levelFiles[folder]}`;
    const fault = tell(`Nobody reads this file. Its name must be ${levelFiles[folder]}.`, []);
    return paths.has(right) ? [] : inFile(path.slice(0, -'.json'.length), [fault]);
  });
  // Works on the tree and not on the paths, since what matters is a folder's name. Only names
  // ending in "_level" count, which leaves out defaultData.
  const inWrongFolders = Object.entries(pane).flatMap(([folder, content]) =>
    folder.endsWith('_level') && !Object.hasOwn(levelFiles, folder)
      ? Object.keys(isRecord(content) ? content : {}).flatMap((name) =>
          inFile(`properties_pane/${folder}/${name}`, [
            tell(`Nobody reads this file. Its folder must be one of ${Object.keys(levelFiles).join(', ')}.`, []),
          ]),
        )
      : [],
  );
  const path = 'properties_pane/field_level/fieldLevelConfig';
  return [...misnamed, ...inWrongFolders, ...inFile(path, checkTypes(pane.field_level?.fieldLevelConfig, types))];
};

/** Fields have a list of properties for each type. Headings among these are texts. */
const checkTypes = (tabs: unknown, types: readonly string[]): readonly Fault[] =>
  [tabs].flat().flatMap((tab, index) => {
    // A file may hold one tab or a list of them. The index belongs to the path only for a list:
    // [1, "structure", "text"] against ["structure", "text"].
    const { structure } = getFirstRow(tab);
    const at = [...(Array.isArray(tabs) ? [index] : []), 'structure'];
    return isRecord(structure)
      ? Object.entries(structure)
          .filter(([type, list]) => Array.isArray(list) && !types.includes(type))
          .map(([type]) => tell(`There is no type "${type}" for these properties.`, [...at, type]))
      : [];
  });

const checkLevels = (
  { properties_pane: pane }: Partial<PluginConfigTree>,
  { isAddition }: Surroundings,
): readonly FaultInFile[] =>
  Object.entries(levelFiles).flatMap(([folder, file]) => {
    const name = file.slice(0, -'.json'.length);
    const tabs = getFirstRow(getFirstRow(pane)[folder])[name];
    // Tells checkLevel which keywords it may meet without a full description. For an addition that
    // is any keyword, as the target may describe it; otherwise the keyword must be among the
    // shared ones.
    const describedElsewhere = (keyword: string) => isAddition || listSharedKeywords().has(keyword);
    return inFile(`properties_pane/${folder}/${name}`, checkLevel(tabs, { name: folder, describedElsewhere }));
  });

const checkDefaultTypes = (tree: Partial<PluginConfigTree>): readonly FaultInFile[] => {
  // Grouped by parent below, where a type without a parent goes under its own name and so shares
  // the group with its children. The first of a group is accepted and each further one gets a
  // fault. If "char" and "varchar" are both defaults of "string", in this order, the fault is in
  // types/varchar and names "char".
  const defaults = listTypes(tree).filter((type) => type.default);
  return [...Map.groupBy(defaults, ({ name, parentType = name }) => parentType)].flatMap(
    ([parent, [first, ...others]]) =>
      others.flatMap(({ name }) =>
        inFile(`types/${name}`, [
          tell(`"${first?.name}" is the default of "${parent}", too. Only one type can be it.`, ['default']),
        ]),
      ),
  );
};

/** A plugin may have texts of its own for its captions. */
const checkTexts = (
  { localization = {}, ...others }: Partial<PluginConfigTree>,
  { types }: Surroundings,
): readonly FaultInFile[] => {
  // Searches all the tree but the localization, in which each key would find itself.
  // JSON.stringify puts quotes around the key, so only a whole text or key matches: "NAME" isn't
  // found within "FULL_NAME".
  const isCaption = ({ at }: Fault) => JSON.stringify(others).includes(JSON.stringify(at.at(-1)));
  return Object.entries(localization).flatMap(([name, texts]) =>
    inFile(`localization/${name}`, [
      ...findMistyped(texts, textKeys, []).filter((fault) => !isCaption(fault)),
      ...findMistyped(texts?.['TYPE'], types, ['TYPE']),
    ]),
  );
};

/**
 * Object.keys ignores the index that flatMap passes as well, so it can stand here directly. The
 * set drops keys that several targets share.
 */
const textKeys: readonly string[] = [
  ...new Set([sharedTexts, ...builtInTargets.map(({ enDbJson = {} }) => enDbJson)].flatMap(Object.keys)),
  // Only plugins have these.
  'COLLECTION_SCHEMA_ROOT_TYPE',
  'GRAPH_RELATIONSHIP_ROOT_TYPE',
];

/**
 * Conditions may ask for the properties that each plugin's target has, and for those of any level, also where only new
 * objects get them, such as the kind of an entity.
 */
const checkConditions = (tree: Partial<PluginConfigTree>): readonly FaultInFile[] => {
  // New items may begin with values for which no level has an input, so the keys of default data
  // count as known, too.
  const defaults = listRows(Object.values(getFirstRow(tree.properties_pane?.defaultData)));
  const own = listKeywords([tree.properties_pane, tree.types]);
  const known = new Set([...listCommonKeywords(), ...own, ...defaults.flatMap((each) => Object.keys(each))]);
  // Once below "dependency" or "disabledOnCondition", isCondition stays true all the way down, so
  // conditions nested in lists are checked as well. Outside these, a "key" means something else
  // and is passed over. Object.entries gives the indexes of lists as texts; they become numbers
  // again, as a JSON path needs them.
  const walk = (value: unknown, at: JSONPath, isCondition: boolean): readonly Fault[] => {
    if (!isRecordOrList(value)) return [];
    const { key } = value;
    // One known step is enough for a path: "options.size" passes if either "options" or "size" is
    // a keyword.
    const isUnknown = isCondition && typeof key === 'string' && !key.split('.').some((step) => known.has(step));
    return [
      ...(isUnknown ? [tell(`A condition asks for "${key}", which is no property.`, [...at, 'key'])] : []),
      ...Object.entries(value).flatMap(([name, each]) =>
        walk(each, [...at, Array.isArray(value) ? Number(name) : name], isCondition || conditions.has(name)),
      ),
    ];
  };
  // defaultData has values and no tabs, so there are no conditions to walk through.
  return Object.entries(tree.properties_pane ?? {}).flatMap(([folder, files]) =>
    folder === 'defaultData'
      ? []
      : Object.entries(isRecord(files) ? files : {}).flatMap(([name, tabs]) =>
          inFile(`properties_pane/${folder}/${name}`, walk(tabs, [], false)),
        ),
  );
};

/**
 * For the keys that rules set. Conditions are held against listCommonKeywords instead, which draws
 * on other targets.
 */
const listKnownKeywords = (tree: Partial<PluginConfigTree>): ReadonlySet<string> =>
  new Set([...listOwnKeywords(), ...listKeywords([tree.properties_pane, tree.types])]);

const conditions: ReadonlySet<string> = new Set(['dependency', 'disabledOnCondition']);

/** All keywords of properties, and the keys of default values. */
const listKeywords = (
  value: unknown,
  found = new Set<string>(),
  // Targets share most of what they are made of.
  seen = new Set<object>(),
): ReadonlySet<string> => {
  // What was seen is skipped, which saves walking through shared parts again and ends the
  // recursion if an object contains itself. Nested calls fill the same "found", so their results
  // needn't be merged.
  if (!isRecordOrList(value) || seen.has(value)) return found;
  seen.add(value);
  for (const [key, each] of Object.entries(value)) {
    // Descriptors come in two spellings: plugin files write "propertyKeyword", and built targets
    // have "fieldKeyword". Both count alike.
    if ((key === 'propertyKeyword' || key === 'fieldKeyword') && typeof each === 'string') found.add(each);
    if (key === 'defaultValues' && isRecord(each)) for (const name of Object.keys(each)) found.add(name);
    listKeywords(each, found, seen);
  }
  return found;
};

/** Those of all targets, for which the application has what can be chosen. */
const listSharedKeywords = rememberLast(() => listKeywords([polyglotTarget, sharedField]));

/**
 * Building a target from a bare name yields the properties that a plugin has before its own files
 * add any.
 */
const listCommonKeywords = rememberLast(
  () =>
    new Set([
      ...listKeywords([buildTarget({ package: { name: 'none' } }), polyglotTarget, sharedField]),
      ...keysOfItems,
    ]),
);

/**
 * Accepted as they are, whether or not a descriptor with such a keyword turns up.
 */
const keysOfItems =
  'id type childType mode subtype properties items arrayItem subschema choice ref refType dbVersion viewOn indexes unique'.split(
    ' ',
  );

/**
 * Takes in five built-in targets, so a rule may set a property that only one of them has.
 */
const listOwnKeywords = rememberLast(
  () =>
    new Set([
      ...listKeywords([couchbaseTarget, dynamoDbTarget, jsonTarget, mongoDbTarget, polyglotTarget]),
      ...keysOfItems,
    ]),
);

/** What a rule sets must be a property, unless the rules of a later version read or remove it. */
const checkNewKeys = (tree: Partial<PluginConfigTree>): readonly FaultInFile[] => {
  // Put together before any check, because a key set in one file may be read in another.
  const all = [
    ...Object.entries(tree.adapters ?? {}).map(([name, adapter]) => ({ path: `adapters/${name}`, adapter })),
    ...Object.entries(tree.vodaravo ?? {}).map(([name, adapter]) => ({ path: `vodaravo/${name}`, adapter })),
  ];
  const changes = all.flatMap(({ path, adapter }) => listKeyChanges(adapter).map((change) => ({ ...change, path })));
  // Keys that rules read or remove excuse those that rules set, whichever of these files they
  // stand in, and only the last step of a path counts. If 1.1.0 adds "oldName" and 1.2.0 has it as
  // the source of a change, "oldName" gets no fault.
  const known = new Set([
    ...listKnownKeywords(tree),
    ...changes.flatMap(({ key, isNew }) => (isNew ? [] : (key.split('.').at(-1) ?? []))),
  ]);
  return changes.flatMap(({ key, isNew, at, path }) =>
    isNew && !known.has(key.split('.').at(-1) ?? '') ? inFile(path, [tell(`"${key}" leads to no property.`, at)]) : [],
  );
};

interface KeyChange {
  readonly key: string;
  /**
   * Empty for keys that are read, since no fault is ever told about these.
   */
  readonly at: JSONPath;
  /** Whether it gets a value. All others are read or removed. */
  readonly isNew: boolean;
}

const listKeyChanges = (adapter: unknown): readonly KeyChange[] => {
  // Flattens the rules of one step over all levels and keeps where each stood, such as ["modify",
  // "entity", 0]. A level whose value isn't a list has no rules.
  const listRules = (step: string) =>
    Object.entries(getFirstRow(getFirstRow(adapter)[step])).flatMap(([level, rules]) =>
      (Array.isArray(rules) ? rules : []).map((rule: unknown, index) => ({
        rule: getFirstRow(rule),
        at: [step, level, index],
      })),
    );
  // Goes down to any depth, as conditions and sources may be nested within a rule. A match must be
  // a text; an object under "key" is searched further.
  const readKeys = (value: unknown): readonly string[] =>
    isRecordOrList(value)
      ? Object.entries(value).flatMap(([name, each]) =>
          ['key', 'source', 'sourcePath'].includes(name) && typeof each === 'string' ? [each] : readKeys(each),
        )
      : [];
  const read = ['delete', 'modify'].flatMap((step) => listRules(step).flatMap(({ rule }) => readKeys(rule)));
  // Setting a property to null removes it, so with "to": { "a": null, "b": 1 } only "b" is new,
  // and "a" joins the keys that excuse others.
  const set = listRules('modify').flatMap(({ rule, at }) =>
    Object.entries(getFirstRow(rule['to'])).map(([key, value]) => ({
      key,
      at: [...at, 'to', key],
      isNew: value !== null,
    })),
  );
  const added = listRules('add').flatMap(({ rule, at }) =>
    typeof rule['key'] === 'string' ? [{ key: rule['key'], at: [...at, 'key'], isNew: true }] : [],
  );
  return [...added, ...set, ...read.map((key) => ({ key, at: [], isNew: false }))];
};

/**
 * findUnknown checks values of a record, so the step is wrapped as one. Its path would lead to
 * this made-up record, and is replaced by the step's real place in the file.
 */
const checkSteps = (adapter: unknown): readonly Fault[] =>
  Object.entries(getFirstRow(adapter)).flatMap(([step, rules]) => [
    ...findUnknown({ step }, { step: ['add', 'delete', 'modify'] }, { name: 'The rules', at: [] }).map((fault) => ({
      ...fault,
      at: [step],
    })),
    ...Object.keys(getFirstRow(rules))
      .filter((level) => !(adapterLevels as readonly string[]).includes(level))
      .map((level) => tell(`"${step}": there is no level "${level}".`, [step, level])),
  ]);
