/*
 * Checks `parseEntries` against JSON.parse on variants of one small printed model, both intact and
 * damaged, so that the faster way can't give another result or another error. A second test parses
 * two versions with the same map of known entries and expects the unchanged entry to be shared.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { omit } from '../../model/objects.ts';
import { parseEntries } from './parseEntries.ts';

/**
 * The name of the first collection contains what looks like the start of an entry, but JSON
 * escapes its line break, so it must not be taken for one.
 */
const model = {
  modelName: 'shop',
  tags: [1, -1],
  collections: [{ id: 'a', name: 'a "b"\n        {', properties: [{ id: 'c' }] }, { id: 'b' }],
  relationships: [],
  definitions: { properties: [{ id: 'd' }] },
  idToNameHashTable: { a: 'orders', b: 'items' },
};
const text = JSON.stringify(model, null, 4);

/**
 * The names are left out of the comparison because `parseEntries` may drop them. Errors are
 * returned as their message, so damaged files have to fail with the same words.
 */
const read = (json: string, parse: (json: string) => unknown): unknown => {
  try {
    return omit(parse(json) as typeof model, ['idToNameHashTable']);
  } catch (error) {
    return (error as Error).message;
  }
};

// Several cases must end in parsing the whole text. With "2" as a key, for example, the parsed
// object lists that key first, so entries could land in the wrong list.
test.each([
  ['as it is written', text],
  ['with other ends of lines', text.replaceAll('\n', '\r\n')],
  ['with fewer blanks', JSON.stringify(model, null, 2)],
  [
    'with fewer blanks after the first line',
    text.replace(/(?<=,\n) +"tags[^]*/, (rest) => rest.replace(/^ {4}/gm, '  ')),
  ],
  ['with empty entries', JSON.stringify({ ...model, views: [{}, null, { id: 'e' }] }, null, 4)],
  ['with entries that are lists', JSON.stringify({ ...model, views: [[{ id: 'e' }]] }, null, 4)],
  ['with a number as a key', text.replace('"relationships": []', '"2": [\n        {\n        }\n    ]')],
  ['cut off in an entry', text.slice(0, text.indexOf('"c"'))],
  ['cut off among the names', text.slice(0, text.indexOf('"items"'))],
  ['without a comma between entries', text.replace('        },\n        {', '        }\n        {')],
  ['with an entry as a key', text.replace(/(\n {8}\})(?=\n {4}\])/, '$1: 1')],
  ['without a comma among the names', text.replace('"orders",', '"orders"')],
  ['with a comma after the last name', text.replace('"items"', '"items",')],
  ['with marks of a conflict among the names', text.replace('        "b"', '<<<<<<< HEAD\n        "b"')],
])('a file %s is parsed as JSON is', (_, json) => {
  expect(read(json, (each) => atOnce(parseEntries(each, JSON.parse)))).toEqual(read(json, JSON.parse));
});

test('an entry that is the same in two versions is one object', () => {
  const known = new Map();
  const [before, after] = [text, text.replace('"a \\"', '"new \\"')].map(
    (json) => (atOnce(parseEntries(json, JSON.parse, known)) as typeof model).collections,
  );
  // Identity matters here, not just equal content, hence `toBe`.
  expect(after?.[1]).toBe(before?.[1]);
  expect(after?.[0]).toEqual({ ...before?.[0], name: 'new "b"\n        {' });
});
