/*
 * Runs plugin settings through checkPluginTree and pins its two outcomes: a slip that the window
 * can't show makes it throw, and a harmless one comes back as a warning. The big tables hold rows
 * of path, content and sentence: the content becomes JSON text, readPluginTree puts it into a
 * tree, and the check must answer with that sentence and the file. Other tests build the tree by
 * hand. A message has a line number only if the texts are passed along as `files`. Further tests
 * hold settings that resemble slips but must yield an empty list.
 */
import { expect, test } from 'vitest';
import { examplePluginTree } from '../../testing/examplePlugin.ts';
import { checkPluginTree } from './checkPluginTree.ts';
import { readPluginTree } from './pluginTree.ts';

/**
 * The folder decides how `structure` is read. For entities it must be one list of properties, so
 * `{ text: [] }` is refused here.
 */
const entities = 'properties_pane/entity_level/entityLevelConfig.json';
/**
 * In `field_level`, `structure` may also be an object with a list for each type. Entries whose
 * value is a text are headings and are skipped: in `{ ___0: 'Texts', text: [null] }` only `text`
 * is checked, and its null is property 1.
 */
const fields = 'properties_pane/field_level/fieldLevelConfig.json';

// Grave slips. Places are counted from 1: in `[{}, { lowerTab: {} }]` the fault at index 1 is told
// as tab 2. A nested property adds its own name to that of its parent, which is its keyword if it
// has one and its number otherwise. Nested properties have a shorter set of taken keywords than
// those directly in a tab, but `GUID` is in both, so it is refused inside "shards", too.
test.each([
  [entities, [{}, { lowerTab: {} }], 'Tab 2: "lowerTab" must be a text.'],
  [entities, { structure: { text: [] } }, 'Tab 1: "structure" must be a list.'],
  [
    entities,
    { structure: [{ propertyKeyword: 'index', structure: [{ propertyKeyword: 'kind', options: 'hash' }] }] },
    'Tab 1, property "index", property "kind": "options" must be a list.',
  ],
  [fields, { structure: { ___0: 'Texts', text: [null] } }, 'Tab 1, property 1 must be an object.'],
  [fields, { structure: [{ dependency: 'required' }] }, 'Tab 1, property 1: "dependency" must be a condition.'],
  [fields, { structure: [{ dependency: { keyword: 'a' } }] }, 'Tab 1, property 1: "dependency" must be a condition.'],
  ['adapters/1.0.0.json', { add: { field: {} } }, '"add": "field" must be a list.'],
  [
    'reverse_engineering/connectionConfig.json',
    [{ tab: 'Server', structure: [{ inputType: 'group', inputs: [{ inputKeyword: 'tls', disabled: 'never' }] }] }],
    'Tab 1, input 1, input "tls": "disabled" must be a condition.',
  ],
  ['vodaravo/adapter.json', { add: { entity: {} } }, '"add": "entity" must be a list.'],
  ['central_pane/generalCentralPaneConfig.json', { entityIcon: { icon: 1 } }, 'An icon: "icon" must be a text.'],
  ['package.json', { contributes: { features: true } }, '"contributes": "features" must be an object.'],
  ['snippets/address.json', { properties: {} }, 'The snippet: "properties" must be a list of objects.'],
  ['validation/validationRegularExpressions.json', { code: '/[/i' }, '"code" must be a regular expression.'],
  [
    'validation/reservedWords.json',
    ['TABLE', 1],
    'Reserved words must be a list of texts, or one for "container", "entity" and "attribute" each.',
  ],
  [
    entities,
    { structure: [{ propertyKeyword: 'id' }] },
    'Tab 1, property "id": the application uses this keyword itself. Choose another one.',
  ],
  [
    'properties_pane/model_level/modelLevelConfig.json',
    { structure: [{ propertyKeyword: 'shards', structure: [{ propertyKeyword: 'GUID' }] }] },
    'Tab 1, property "shards", property "GUID": the application uses this keyword itself. Choose another one.',
  ],
  ['types/text.json', { mode: 'long' }, 'The type: "mode" must be a list.'],
])('a slip in %s is told with its place: %j', (path, content, sentence) => {
  // The tree is read outside the function given to `expect`, so an error from readPluginTree fails
  // the test instead of being taken for one from the check.
  const tree = readPluginTree([{ path, text: JSON.stringify(content) }]);

  // A text given to `toThrow` only has to be contained in the message. The grave fault is thrown
  // alone: `{ dependency: 'required' }` also lacks a keyword, but that is harmless and goes untold
  // once a grave fault is found.
  expect(() => checkPluginTree(tree)).toThrow(`${sentence}\nFile: ${path}`);
});

test('a slip is told with its line, and an empty condition asks nothing', () => {
  // The result is dropped on purpose of the comparison: the second property has no keyword, so
  // even an accepted condition leaves a warning, which doesn't matter here.
  const check = (dependency: unknown) => {
    const text = JSON.stringify([{ structure: [{ propertyKeyword: 'keys' }, { dependency }] }], null, 2);
    const files = [{ path: entities, text }];
    // The same texts go in twice: once parsed as the tree, and once as `files`, in which the
    // fault's path is looked up to count the lines before it.
    checkPluginTree(readPluginTree(files), { files });
  };

  // This must not throw, since a condition without any demands is still an object.
  check({});
  expect(() => check('never')).toThrow(`"dependency" must be a condition.\nFile: ${entities}:8`);
});

// Harmless slips. The whole list of warnings is compared, so a row must cause exactly one. The
// heading with the type "empty" therefore needs no keyword, yet it counts, which makes the input
// after it property 2. Two properties with the keyword "codec" also give one warning, not one for
// each. The pattern `/[/` is only told here, while `/[/i` in the table above is refused.
test.each([
  [
    fields,
    { structure: { string: [{ propertyKeyword: 'size', propertyType: 'chekbox' }] } },
    'Tab 1, property "size": "propertyType" is unknown: "chekbox".',
  ],
  [
    entities,
    { structure: [{ propertyType: 'empty' }, { propertyName: 'Size', propertyType: 'text' }] },
    'Tab 1, property 2: "propertyKeyword" is missing.',
  ],
  [
    entities,
    { structure: [{ propertyKeyword: 'size', validation: { regex: '[' } }] },
    'Tab 1, property "size": "regex" must be a regular expression.',
  ],
  [
    entities,
    { structure: [{ propertyKeyword: 'size', dependency: { type: 'not', values: [{ key: 'sise', exist: true }] } }] },
    'A condition asks for "sise", which is no property.',
  ],
  [fields, { structure: { txet: [] } }, 'There is no type "txet" for these properties.'],
  [
    'properties_pane/entity_level/entityConfig.json',
    { structure: [] },
    'Nobody reads this file. Its name must be entityLevelConfig.json.',
  ],
  ['package.json', { contributes: { features: { veiws: true } } }, 'The feature "veiws" is unknown.'],
  [
    'package.json',
    { contributes: { features: { relationships: { hasDate: true } } } },
    'The feature "relationships.hasDate" is unknown.',
  ],
  [
    'package.json',
    { contributes: { features: { graphDB: true } } },
    'The lines of a graph need "relationships.connectOnEntityLevel".',
  ],
  [
    'package.json',
    { contributes: { features: { relationships: { hasData: true } } } },
    'Only lines between entities have data: "hasData" needs "relationships.connectOnEntityLevel".',
  ],
  [
    'package.json',
    { contributes: { features: { graphDB: true, relationships: { connectOnEntityLevel: true } } } },
    'Edges have no fields without "relationships.hasData". If yours have none, set it to false.',
  ],
  ['package.json', { contributes: { target: { titel: 'Tallybase' } } }, '"contributes": "target" has no "title".'],
  [
    'reverse_engineering/connectionConfig.json',
    [{ tab: 'Server', structure: [{ inputKeyword: 'host', inputType: 'txt' }] }],
    'Tab 1, input "host": "inputType" is unknown: "txt".',
  ],
  [
    'reverse_engineering/connectionConfig.json',
    [{ tab: 'Server', structure: [{ inputKeyword: 'pin', dependency: { key: 'hots', exist: true } }] }],
    'A condition asks for "hots", which is no input.',
  ],
  ['reverse_engineering/config.json', { scenaro: 'noTest' }, '"scenaro" is unknown. Do you mean "scenario"?'],
  [
    'reverse_engineering/config.json',
    { reType: 'cloudstorage' },
    'The configuration: "reType" is unknown: "cloudstorage".',
  ],
  [
    'reverse_engineering/config.json',
    { reType: 'file', rePluginPath: 'names' },
    'There is no api.js in "reverse_engineering/names".',
  ],
  ['package.json', { contribute: {} }, '"contribute" is unknown. Do you mean "contributes"?'],
  [
    entities,
    { structure: [{ propertyKeyword: 'a', structure: [{ propertyKeyword: 'b', defaltValue: 1 }] }] },
    '"defaltValue" is unknown. Do you mean "defaultValue"?',
  ],
  [
    entities,
    { structure: [{ propertyKeyword: 'a', dependency: { key: 'capped', value: true } }] },
    'A condition asks for "capped", which is no property.',
  ],
  ['types/text.json', { name: 'label' }, 'The type is called "text", as its file is, and not "label".'],
  ['types/text.json', { descriptor: { capcity: 8 } }, '"capcity" is unknown. Do you mean "capacity"?'],
  [
    'validation/reservedWords.json',
    { table: ['SELECT'] },
    'There is no level "table" here, only container, entity, attribute.',
  ],
  ['adapters/next.json', {}, 'The name of this file must be a version, such as 1.3.0.'],
  ['adapters/1.3.0.json', { rename: {} }, 'The rules: "step" is unknown: "rename".'],
  ['adapters/1.3.0.json', { add: { table: [] } }, '"add": there is no level "table".'],
  [
    'adapters/1.3.0.json',
    { modify: { entity: [{ from: { key: 'weave', exist: true }, to: { 'Indxs.[*].knott': 1, weave: null } }] } },
    '"Indxs.[*].knott" leads to no property.',
  ],
  ['validation/validationRegularExpressions.json', { code: '/[/' }, '"code" must be a regular expression.'],
  [
    'properties_pane/enity_level/entityLevelConfig.json',
    { structure: [] },
    'Nobody reads this file. Its folder must be one of model_level, container_level, entity_level, view_level, field_level.',
  ],
  ['types/text.json', { parentType: 'strnig' }, 'The type: "parentType" is unknown: "strnig".'],
  [
    'reverse_engineering/config.json',
    { scenarios: [{ scenario: 'noTest' }, { scenario: 'notest' }] },
    'The configuration: "scenario" is unknown: "notest".',
  ],
  [
    entities,
    [
      { structure: [{ propertyKeyword: 'codec', dependency: { key: 'type', value: 'a' } }] },
      { structure: [{ propertyKeyword: 'codec', dependency: { key: 'type', value: 'a' } }] },
    ],
    'Another property has the keyword "codec", too, so both change the same value.',
  ],
  [
    fields,
    [{ structure: { string: [{ propertyKeyword: 'size' }] } }, { structure: [{ propertyKeyword: 'size' }] }],
    'Another property has the keyword "size", too, so both change the same value.',
  ],
  [
    entities,
    { structure: [{ propertyKeyword: 'parts', structure: [{ propertyKeyword: 'codec', propertyType: 'select' }] }] },
    '"codec" has no "options" to choose from.',
  ],
  [
    entities,
    { structure: [{ propertyKeyword: 'codec', propertyType: 'select', options: ['fast'], defaultValue: 'fats' }] },
    'The "defaultValue" of "codec" isn\'t one of its "options".',
  ],
  ['forward_engineering/config.json', { extention: 'sql' }, '"extention" is unknown. Do you mean "extension"?'],
  [
    'forward_engineering/config.json',
    { options: [{ keyword: 'a' }, { keyword: 'b', naem: 'B' }] },
    '"naem" is unknown. Do you mean "name"?',
  ],
  [
    'localization/en.json',
    { NEW___COLECTION_NAME: 'table' },
    '"NEW___COLECTION_NAME" is unknown. Do you mean "NEW___COLLECTION_NAME"?',
  ],
])('a plugin works in spite of a slip in %s, which is told: %j', (path, content, sentence) => {
  const files = [{ path, text: JSON.stringify(content) }];

  // Without indentation the JSON is a single line, hence `:1`. The number is left out if the
  // fault's location leads to no node of the text, so this also proves that the location exists.
  expect(checkPluginTree(readPluginTree(files), { files })).toEqual([`${sentence}\nFile: ${path}:1`]);
});

// The adapter's version is compared with that of the plugin: 1.3.0 is ahead of 1.2.0 and gives a
// warning, while an equal version gives none.
test.each([
  ['1.2.0', 'The plugin has the version 1.2.0, so models get these changes each time they are opened.'],
  ['1.3.0', undefined],
])('an adapter for 1.3.0 in a plugin of version %s: %s', (version, sentence) => {
  const tree = { package: { name: 'tally', version }, adapters: { '1.3.0': {} } };
  // Only a part of the warning is compared, because the name of the file follows the sentence.
  expect(checkPluginTree(tree)).toEqual(sentence ? [expect.stringContaining(sentence)] : []);
});

// Both values of `hasData` are fine as long as it is given. Leaving it out, with the same other
// features, is a slip in the table above.
test.each([
  { connectOnEntityLevel: true, hasData: false },
  { connectOnEntityLevel: true, hasData: true },
])('a graph is whole with %j', (relationships) => {
  const contributes = { features: { graphDB: true, relationships } };
  expect(checkPluginTree({ package: { name: 'films', version: '1.0.0', contributes } })).toEqual([]);
});

test('a type may be a kind of one that the target has', () => {
  // Parents may come from three sources: the application's own types, the types in this tree and
  // `targetTypes`. The calls below use one of each, and "word" even names itself.
  const check = (parentType: string) =>
    checkPluginTree({ types: { word: { name: 'word', parentType, defaultValues: {} } } }, { targetTypes: ['label'] });

  expect([check('string'), check('word'), check('label')].flat()).toEqual([]);
});

// Defaults are counted for each `parentType`. The first type with a default is accepted, and the
// later one gets the warning.
test('only one type is the default of its kind', () => {
  const type = { parentType: 'string', default: true, defaultValues: {} };
  const types = { label: { ...type, name: 'label' }, word: { ...type, name: 'word' } };

  expect(checkPluginTree({ types })).toEqual([
    '"label" is the default of "string", too. Only one type can be it.\nFile: types/word.json',
  ]);
  // With the parent "numeric" for "word", each kind has one default again, so the same two marks
  // are no slip.
  expect(checkPluginTree({ types: { ...types, word: { ...types.word, parentType: 'numeric' } } })).toEqual([]);
});

// Each case comes close to a slip from the table of harmless ones. The conditions ask for the
// values 1 and 2 of "type", so both inputs can't be shown at once; there, both ask for "a". The
// two "size" properties belong to rows of different parents, "a" and "b". The last has no
// `options`, which is a slip for "codec" but not for "relationshipType".
test.each([
  [
    'inputs for one value that are never shown together',
    entities,
    [1, 2].map((value) => ({ propertyKeyword: 'codec', dependency: { key: 'type', value } })),
  ],
  [
    'rows with the same keys',
    entities,
    ['a', 'b'].map((key) => ({ propertyKeyword: key, structure: [{ propertyKeyword: 'size' }] })),
  ],
  ['choices that the application knows', fields, [{ propertyKeyword: 'relationshipType', propertyType: 'select' }]],
])('%s are no slip', (_, path, structure) => {
  expect(checkPluginTree(readPluginTree([{ path, text: JSON.stringify({ structure }) }]))).toEqual([]);
});

// Close spelling alone must not cause a warning, unlike `NEW___COLECTION_NAME` above. The second
// file uses `NEW___FIELD_NAMES` as the name of a property.
test('a plugin may have texts of its own, though they resemble others', () => {
  const texts = { NEW___COLLECTION_NAME: 'table', NEW___COLLECTION_NAMES: 'tables', NEW___FIELD_NAMES: 'Columns' };
  const files = [
    { path: 'localization/en.json', text: JSON.stringify(texts) },
    { path: entities, text: '{ "structure": [{ "propertyKeyword": "a", "propertyName": "NEW___FIELD_NAMES" }] }' },
  ];
  expect(checkPluginTree(readPluginTree(files))).toEqual([]);
});

// This ties the example to the checks: a new check that the example doesn't meet fails here,
// whether it throws or warns.
test('the example for authors has no slip', () => {
  expect(checkPluginTree(examplePluginTree)).toEqual([]);
});

test('a condition may ask for what only new objects get', () => {
  // No property here has the keyword "entityType". The key occurs only in the default data below,
  // under `collection`, and that must be enough for the condition.
  const structure = [{ propertyKeyword: 'size', dependency: { key: 'entityType', value: 'child' } }];
  const contents = {
    [entities]: { structure },
    'properties_pane/defaultData.json': { collection: { entityType: 'child' } },
  };
  const files = Object.entries(contents).map(([path, content]) => ({ path, text: JSON.stringify(content) }));
  expect(checkPluginTree(readPluginTree(files))).toEqual([]);
});
