/*
 * Checks how the requests of each registry are cut into path, subject and body, and that one
 * faulty request makes the whole script fail.
 */
import { expect, test } from 'vitest';
import { parseScript } from './parseScript.ts';

// The Azure body stands on one line, so only the looser second pattern finds it.
test.each([
  ['confluentSchemaRegistry', 'POST /subjects/a%20b/versions\r\n{\r\n"schema": {}\r\n}', 'a b', { schema: '{}' }],
  ['confluentSchemaRegistry', 'POST /subjects/a/versions\n{\nx\n}', 'a', { schema: '{\nx\n}', schemaType: 'PROTOBUF' }],
  ['azureSchemaRegistry', 'PUT /sales/schemas/a?api-version=1\n{"type":"int"}', 'a', { type: 'int' }],
  ['pulsarSchemaRegistry', 'POST /persistent/n/a/schema\n{x}', 'n/a', { type: 'AVRO', data: '{x}', properties: {} }],
] as const)('%s: %j', (registry, script, subject, body) => {
  const format = { confluentSchemaType: 'PROTOBUF', pulsarSchemaType: 'AVRO' };

  expect(parseScript(registry, script, format)).toEqual([{ queryPath: expect.any(String), subject, body }]);
});

// The second script has two request lines but only one body, so the counts differ.
test.each([
  ['POST /subjects/%2E%2E/versions\n{\n}', 'A name is missing'],
  ['POST /subjects/a/versions\n{\n}\n\nPOST /subjects/b/versions\nsyntax', 'without a body'],
])('nothing is sent of %j', (script, message) => {
  expect(() => parseScript('confluentSchemaRegistry', script)).toThrow(message);
});
