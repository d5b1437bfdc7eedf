/*
 * Exercises the way of numbers that have more digits than a JavaScript number can hold: through
 * model files, schemas, edits in JSON and YAML, plain documents and scripts. On the way they are
 * texts, some behind a mark such as `$__number_`, and in written JSON or YAML they must stand as
 * bare numbers again. The expectations therefore look both at the digits and at the quotes around
 * them.
 */
import { expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import { builtInRegistry } from '../../config/registry/targetRegistry.ts';
import { quoteLongNumbers } from '../../common/bson/longNumbers.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import type { TreeItem } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import { readModelFile } from '../modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../modelFile/writeModelFile.ts';
import { parseJson } from '../documents/parseJson.ts';
import { parseYaml } from '../documents/parseYaml.ts';
import { applySchemaEdit } from './applySchemaEdit.ts';
import { copyIds } from './copyIds.ts';
import type { JsonSchema } from './jsonSchema.ts';
import { parseText } from './parseText.ts';
import { toJsonText, toPlainJsonText, toYaml } from './texts.ts';
import { convertJsonSchemaToEntity } from './readSchema.ts';
import { print } from '../writing/javaScript.ts';
import { convertEntityToJsonSchema } from './writeSchema.ts';

/**
 * The largest signed 64-bit integer, held as a text because a number literal would already be
 * rounded.
 */
const most = '9223372036854775807';

// Being long isn't enough to be quoted: 10000000000000000 has 17 digits, but is exactly 1e16 and
// stays a number. Digits inside of a text stay untouched, also after an escaped quote or
// backslash.
test.each([
  [
    `{"a":${most}, "b": [-${most},\n10000000000000000, 12345678901234567890.5]}`,
    { a: most, b: [`-${most}`, 1e16, '12345678901234567890.5'] },
  ],
  [`["x: ${most}", "\\"",\n"\\\\: ${most}",${most}]`, [`x: ${most}`, '"', `\\: ${most}`, most]],
  // Some programs print all 17 digits of a fraction, where JavaScript needs fewer.
  ['[999999999999999.99, 1e400, 0.10000000000000001, 1.50, 2E+3]', ['999999999999999.99', '1e400', 0.1, 1.5, 2000]],
])('numbers that JavaScript would round are found in %s', (json, value) => {
  expect(JSON.parse(quoteLongNumbers(json))).toEqual(value);
});

test.each([
  [jsonTarget, { type: 'integer' }],
  [mongoDbTarget, { type: 'numeric', mode: 'integer64' }],
])('the limits of long numbers keep their digits in files, schemas and edits of these', async (target, type) => {
  const limits = { ...type, maximum: most, default: most, enum: [most, 3] };
  const model = modelOf([entity('order', [field('count', type.type, limits)])], { appTarget: target.target.link });
  const file = prepareModelContentForSave({
    document: { model, layout: emptyLayout },
    target,
    applicationVersion: '6.3.0',
  });
  // The pattern takes in quotes where there are any, so a quoted number would fail here. The three
  // matches are the maximum, the default and the first item of the enum.
  expect(file.match(new RegExp(`"?${most}"?`, 'g'))).toEqual([most, most, most]);
  const reading = readModelFile(file, builtInRegistry);
  const opened = reading.kind === 'document' ? reading.document.model : model;
  const collection: TreeItem = opened.collections?.[0] ?? { id: '' };
  expect(collection.properties).toMatchObject([limits]);

  const before = convertEntityToJsonSchema({ target, model: opened, collection });
  for (const mode of ['json', 'yaml'] as const) {
    const text = mode === 'json' ? toJsonText(before) : await toYaml(before);
    // Only a colon, a dash or a bracket with white space may precede the digits, so this fails for
    // quoted numbers in either syntax.
    expect(text.match(new RegExp(`(?:[:-] +|\\[\\s*)${most}(?=,?\\n)`, 'g'))).toHaveLength(3);
    // This is 2^53 + 1, which a JavaScript number would turn into 9007199254740992. A single step
    // through a number would change the last digit.
    const parsed = await parseText(text.replaceAll(most, '9007199254740993'), mode);
    const edited = copyIds({ before, edited: ('value' in parsed && parsed.value) as JsonSchema });
    const changed = applySchemaEdit({ target, model: opened, collectionId: collection.id, before, edited });
    const typed = '9007199254740993';
    expect(changed.collections?.[0]?.properties).toMatchObject([{ maximum: typed, default: typed, enum: [typed, 3] }]);
  }
});

test.each([
  { type: 'integer', examples: [most], maximum: most },
  { type: ['integer', 'string'], enum: [most, 'a'] },
  { type: 'array', default: [most], contains: { const: most }, items: { type: 'integer' } },
  { const: most },
])('of the schema %j, long numbers stay numbers', async (node) => {
  const json = JSON.stringify({ $schema: 'https://json-schema.org/draft/2020-12/schema', properties: { node } });
  // JSON.stringify has put the long numbers in quotes. Without these, the schema is read from bare
  // numbers, while "a" remains a text.
  const parsed = await parseText(json.replaceAll(`"${most}"`, most), 'json');
  const schema = ('value' in parsed && parsed.value) as JsonSchema;
  const model = modelOf([], { appTarget: 'JSON', dbVersion: '2020-12' });
  const collection = convertJsonSchemaToEntity({ target: jsonTarget, model, schema });
  const written = convertEntityToJsonSchema({ target: jsonTarget, model, collection, schemaType: 'standard' });

  const numbers = toJsonText(written).match(new RegExp(`"?${most}"?`, 'g'));
  // The expected matches carry no quotes, so this compares how many there are and that each is
  // bare: two for the list with "default" and "contains".
  expect(numbers).toEqual(json.match(new RegExp(most, 'g')));
});

test('documents keep long numbers and keys, also those that are no plain JSON', async () => {
  const document = { [most]: `$__number_${most}`, price: '$__number_0.1234567890123456789' };
  const yaml = await toYaml(document);
  expect(yaml).toBe(`"${most}": ${most}\nprice: 0.1234567890123456789\n`);
  // Without its quotes, the key is a number in YAML, and must still come back with all digits.
  expect(parseYaml(yaml.replaceAll('"', ''))).toEqual({ value: document });
  expect(parseJson(`${toJsonText(document)} // {}\n{}`)).toEqual({ value: [document, {}] });
});

test('a 64-bit integer of a database keeps its digits in plain documents', async () => {
  const document = { count: `$__int64_${most}` };
  expect(toPlainJsonText(document)).toBe(`{\n    "count": ${most}\n}`);
  expect(await toYaml(document)).toBe(`count: ${most}\n`);
});

test('a text that only looks like a marked number is a text in scripts', () => {
  // It begins with the mark, but what follows is no number. If the mark alone decided, the rest
  // would stand in the script as code.
  const text = '$__number_1); drop(';
  expect(print([text, '$__number_12'])).toBe(`[\n    ${JSON.stringify(text)},\n    12\n]`);
});
