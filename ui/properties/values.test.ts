/*
 * Checks the small conversions between what the model keeps and what a person types or sees, such
 * as numbers, choices, row names, colours, paths and tooltips. The functions are called directly,
 * with neither a store nor a rendered pane. Many cases use a descriptor made by `property`, while
 * others read the program's own configuration and so depend on its content.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { readColor } from '../../model/color.ts';
import { writeColor } from './colors.ts';
import { describePaths, showPath } from '../frame/dialogs/files/pathTexts.ts';
import { addTimestamp, findJsonError } from '../frame/textEditor/textEditor.ts';
import { fieldSourceProperties } from '../../config/levels/shared/fieldSources.ts';
import { getRowName } from './itemNames.ts';
import { ownerOf } from './owner.ts';
import { getInputTooltip } from './tooltips.ts';
import { canAddType } from '../../modelling/convert/typeRules.ts';
import { fromText, getChoices } from './typedValues.ts';

/**
 * The given members are spread last, so they replace the defaults.
 */
const property = (others: Partial<PropertyDescriptor> = {}): PropertyDescriptor => ({
  fieldKeyword: 'size',
  fieldType: 'text',
  ...others,
});

/**
 * There is no boolean among the types, so 'true' must stay a text, while '12' becomes the number
 * 12.
 */
const textOrNumber = { type: 'multiple', multipleTypes: [{ type: 'string' }, { type: 'numeric' }] };

// 9223372036854775807 lies above 2^53 - 1 and would be rounded to 9223372036854775808 as a
// JavaScript number, so it stays a text. The emptied number stays '' because `Number('')` would
// make it 0.
test.each([
  ['a text stays a text', '12', property(), {}, '12'],
  ['a number where one belongs', '12.5', property({ number: true }), {}, 12.5],
  ['what isn’t a number there', 'x', property({ number: true }), {}, 'x'],
  ['an emptied number', '', property({ fieldType: 'numeric' }), {}, ''],
  ['a number too long to be one', '9223372036854775807', property({ number: true }), {}, '9223372036854775807'],
  ['an entry of a numeric field’s enumeration', '2.5', property({ multi: true }), { type: 'numeric' }, 2.5],
  ['an entry of a text field’s enumeration', '2.5', property({ multi: true }), { type: 'string' }, '2.5'],
  ['no value, where the field may have none', 'null', property({ multi: true }), { type: 'multiple' }, null],
  ['the word where only texts belong', 'null', property({ multi: true }), { type: 'string' }, 'null'],
  ['a number, for a field of texts or numbers', '12', property({ fieldType: 'dynamicField' }), textOrNumber, 12],
  ['a text for the same', 'true', property({ fieldType: 'dynamicField' }), textOrNumber, 'true'],
])('%s', (_, text, descriptor, values, expected) => {
  expect(fromText(text, descriptor, values)).toBe(expected);
});

test('a value that the target no longer offers can still be seen', () => {
  const names = (value: unknown) => getChoices(property({ options: ['on', 'off'] }), value).map(({ name }) => name);
  // 'half' is added behind the offered options. For undefined an empty choice comes first,
  // although the descriptor doesn't ask for one with `withEmptyOption`.
  expect([names('off'), names('half'), names(undefined)]).toEqual([
    ['on', 'off'],
    ['on', 'off', 'half'],
    ['', 'on', 'off'],
  ]);
});

test('a row is headed by its present name, whatever was typed first', () => {
  // `description` stands before `indxName`, so a rule that took the first filled property would
  // fail the second case below.
  const structure = [
    ...['description', 'indxName', 'indxType'].map((fieldKeyword) => property({ fieldKeyword })),
    property({ fieldKeyword: 'storageEngineName', fieldType: 'select' }),
  ];
  const row = { id: 'i', indxType: 'Secondary', description: 'For reports', storageEngineName: 'WiredTiger' };
  const name = (more: object) => getRowName({ ...row, ...more }, 0, structure);
  // The last row has only an engine, which is a select and gives no name. It is therefore called
  // by its position: index 1 becomes '2'.
  expect([
    name({}),
    name({ indxName: 'by_city' }),
    getRowName({ id: 'i', storageEngineName: 'WiredTiger' }, 1, structure),
  ]).toEqual(['For reports', 'by_city', '2']);
});

test('a source of a field is called like the source of the model', () => {
  // The sources are taken by position, as the third entry, so a new entry in front of them would
  // break this test.
  const [, , sources] = fieldSourceProperties;
  const row = { lineageSourceGUID: 'Renamed Attribute', lineageSourceContainerBusName: 'shop' };
  expect(getRowName(row, 0, sources?.structure ?? [])).toBe('Renamed Attribute');
});

test('colours are read in each form, and written as each kind of item keeps them', () => {
  const color = { hex: '#2196f3', alpha: 0.5 };
  const rgba = { r: 33, g: 150, b: 243, a: 0.5 };
  // Where an item has both forms, `rgba` wins over `hex`: the '#000000' is ignored. In
  // hexadecimal, 33, 150 and 243 are 21, 96 and f3.
  expect([readColor(rgba), readColor({ hex: '#000000', rgba })]).toEqual([color, color]);
  // A hex text is put in lower case and counts as opaque. No colour and a colour's name both give
  // undefined.
  expect([readColor('#2196F3'), readColor({}), readColor('red')]).toEqual([
    { ...color, alpha: 1 },
    undefined,
    undefined,
  ]);

  const write = (category: 'bucket' | 'collection' | 'relationship') =>
    writeColor(ownerOf({ category, path: ['id'] }, {}), color);
  // A relationship keeps the hex text alone, so the alpha of 0.5 is lost there, while the other
  // two keep it in `rgba`.
  expect([write('bucket'), write('collection'), write('relationship')]).toEqual([
    rgba,
    { hex: '#2196f3', rgba },
    '#2196f3',
  ]);
});

test('a comment is signed in front, with the caret behind the date', () => {
  // Months count from 0, so 1 is February. The time zone is that of the machine, which is why the
  // text is matched by a pattern.
  const now = new Date(2024, 1, 3, 4, 5, 6);
  const { text, caret } = addTimestamp('Seen', now);
  expect(text).toMatch(/^Sat Feb 03 2024 04:05:06 GMT[+-]\d{4} \(.+\): \r\nSeen$/);
  // Cutting the text at the caret must leave just what an empty comment would get.
  expect(addTimestamp('', now)).toEqual({ text: text.slice(0, caret), caret });
});

test('an input for paths says how many it has', () => {
  expect([0, 1, 3].map((count) => describePaths(undefined, 'folder', count))).toEqual([
    'No folder selected',
    'Folder selected',
    '3 folders selected',
  ]);
  // Both kinds of separator in a path are turned into the one that is asked for.
  expect([showPath('a/b\\c', '\\'), showPath('a\\b/c', '/')]).toEqual(['a\\b\\c', 'a/b/c']);
});

test('the line is named at which a text stops being JSON', () => {
  // An empty text counts as no error. In the third text the value is missing after the line break,
  // hence 2, and a comment behind the JSON is an error as well.
  expect(['', '[1]', '{\n "a": }', '[] // no'].map(findJsonError)).toEqual([undefined, undefined, 2, 1]);
});

// 'Most that fits' begins with a capital and has several words, so it is taken for a statement,
// and the add button uses the name as written: 'Add Size limit'. With an empty tooltip the name is
// put in lower case behind the prefix: 'Add size limit'.
test.each([
  ['the reason, when it can’t be used', { disabled: 'Not now', general: 'Index' }, { isDisabled: true }, 'Not now'],
  ['what it says of itself, when there is no reason', { general: 'Index' }, { isDisabled: true }, 'Index'],
  ['what the control does', 'index', { prefix: 'Add' }, 'Add index'],
  ['what it does, said once', 'Add an index', { prefix: 'Add' }, 'Add an index'],
  [
    'its name, when it describes the property',
    'Most that fits',
    { place: 'add' as const, prefix: 'Add' },
    'Add Size limit',
  ],
  ['its name, when it says nothing', '', { prefix: 'Add' }, 'Add size limit'],
])('a tooltip tells %s', (_, fieldTooltip, others, expected) => {
  const descriptor = property({ fieldName: 'Size limit', fieldTooltip });
  expect(getInputTooltip({ descriptor, values: {}, context: {}, ...others })).toBe(expected);
});

test('a field can have several types unless it is a key, or the target has single ones', () => {
  const add = (field: object, features: object = {}) =>
    canAddType({
      target: { ...mongoDbTarget, featuresConfigJSON: { ...mongoDbTarget.featuresConfigJSON, ...features } },
      field: { id: 'field', type: 'string', ...field },
      parent: undefined,
      context: {},
    });

  expect(add({})).toBe('possible');
  expect(add({ partitionKey: true })).toBe('notHere');
  expect(add({}, { disableMultipleTypes: true })).toBe('notHere');
  // 'notScalar' sets this case apart from 'notHere': the target bars several types only because
  // the field is a document.
  expect(add({ type: 'document' }, { disableMultipleNonScalarTypes: true })).toBe('notScalar');
});
