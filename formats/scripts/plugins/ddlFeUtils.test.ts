/*
 * Runs the plugin helpers on one small nested schema and on plain records. The schema combines a
 * deactivated object, a list of items, pattern properties and a renamed definition, so the tables
 * and the lookup of references are tested on the same nodes.
 */
import { expect, test } from 'vitest';
import { DdlFeUtils, type SchemaNode } from './ddlFeUtils.ts';

const street = { GUID: 'street', type: 'string' };
const address: SchemaNode = {
  GUID: 'address',
  refId: 'home',
  isActivated: false,
  definitionRefs: [['entity', 'renamed']],
  properties: { lines: { GUID: 'lines', type: 'array', items: [{ GUID: 'line', properties: { street } }] } },
};
const schema = {
  properties: { address },
  patternProperties: { '^c': { GUID: 'code', sampleName: 'code' }, '^d': { GUID: 'd' } },
};

// `b` is false and leaves nothing between the hyphens, while 0 is written. The placeholder and the
// dollar signs inside `body` must come out unchanged.
test('a template takes values as they are', () => {
  expect(DdlFeUtils.assignTemplates('${a}-${b}-${a} ${body}', { a: 0, b: false, body: '$$ ${a} $&' })).toBe(
    '0--0 $$ ${a} $&',
  );
});

// `address` is listed under its `refId` too, and `d` is missing because its pattern has no
// `sampleName`.
test('tables of names and of what is on', () => {
  expect(DdlFeUtils.generateIdToNameHashTable(schema)).toEqual({
    address: 'address',
    home: 'address',
    lines: 'address.lines',
    line: 'address.lines.[0]',
    street: 'address.lines.[0].street',
    code: 'code',
  });
  // `street` has no switch of its own and is off because `address` is.
  expect(DdlFeUtils.generateIdToActivatedHashTable(schema)).toMatchObject({ street: false, code: true });
});

// The third reference has an outdated name and is found by its `GUID` in `definitionRefs`. The
// last asks for internal definitions, of which there are none.
test.each([
  [{ $ref: '#model/definitions/address' }, address],
  [{ $ref: '#model/definitions/address/properties/lines/items/0/properties/street' }, street],
  [{ $ref: '#model/definitions/oldName', GUID: 'renamed' }, address],
  [{ $ref: '#/definitions/address' }, {}],
])('the definition of %o', (propertySchema, found) => {
  expect(DdlFeUtils.getDefinitionByReference({ propertySchema, modelDefinitions: schema })).toEqual(found);
});

test('items are the same by their name, or by another key', () => {
  const before = { name: 'A', id: 1 };
  const after = { name: 'C', id: 1 };

  expect(DdlFeUtils.compareGroupItems([before], [after])).toEqual({ added: [after], modified: [], deleted: [before] });
  expect(DdlFeUtils.compareGroupItems([before], [after], ['id']).modified).toEqual([{ old: before, new: after }]);
});

test('a column has empty texts for the numbers that it lacks', () => {
  const column = DdlFeUtils.createColumnDefinition({
    name: 'note',
    jsonSchema: { default: null, maxLength: 20, scale: 0, precision: '' },
    parentJsonSchema: { required: ['note'] },
    ddlProvider: { hydrateJsonSchemaColumn: (node) => node, hydrateColumn: ({ columnDefinition }) => columnDefinition },
  });

  expect(column).toMatchObject({ nullable: false, default: 'NULL', length: 20, scale: 0, precision: '' });
});
