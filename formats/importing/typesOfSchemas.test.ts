/*
 * Imports several files one after another into one growing model and checks that two types called
 * `status` stay two definitions. Each step reads a text and merges the result into the model that
 * the step before has left, so a later file meets the names that an earlier one got. The outline
 * at the end shows which definition each column refers to.
 */
import { expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { mergeFile } from '../../testing/mergeFile.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { readDdl } from '../sql/readDdl.ts';
import { readXsd } from '../xsd/readXsd.ts';

/**
 * The only value of each enumeration is the name of its schema, which tells the two types apart
 * when both are called `status`.
 */
const writeScript = (...schemas: readonly string[]): string =>
  schemas
    .map(
      (name) => `CREATE SCHEMA ${name}; CREATE TYPE ${name}.status AS ENUM ('${name}');
        CREATE TABLE ${name}.${name}_rows (state ${name}.status);`,
    )
    .join('\n');

const writeSchema = (name = ''): string =>
  `<schema xmlns="http://www.w3.org/2001/XMLSchema" xmlns:own="urn:${name}" targetNamespace="urn:${name}">
    <simpleType name="status"><restriction base="string"><enumeration value="${name}"/></restriction></simpleType>
    <element name="${name}_rows"><complexType><attribute name="state" type="own:status"/></complexType></element></schema>`;

const both = ['billing', 'shipping'];
test.each([
  {
    places: 'schemas',
    target: mongoDbTarget,
    reader: readDdl,
    format: 'ddl' as const,
    write: writeScript,
    second: 'shipping_status',
    together: [both],
  },
  {
    places: 'schemas, of which the first is the usual one,',
    target: mongoDbTarget,
    reader: readDdl,
    format: 'ddl' as const,
    // What is left for billing is `CREATE TYPE status` and `CREATE TABLE billing_rows`, while
    // shipping keeps its schema.
    write: (...schemas: readonly string[]) =>
      writeScript(...schemas).replaceAll(/CREATE SCHEMA billing;|billing\./g, ''),
    second: 'shipping_status',
    together: [both],
  },
  {
    places: 'namespaces',
    target: jsonTarget,
    reader: readXsd,
    format: 'xsd' as const,
    write: writeSchema,
    second: 'status_1',
    together: [],
  },
])('types of one name in two $places are two, in whichever files they come', async (given) => {
  const { target, reader, format, write, second, together } = given;
  let model: Model = getEmptyModel(target);
  // The repeated files have to find their types again: the last one says `shipping.status`, which
  // the model calls `shipping_status` by then.
  for (const names of [['billing'], ['shipping'], ['billing'], ...together, ['shipping']]) {
    const result = await readText(reader, { text: write(...names), target });
    model = await mergeFile(target, model, { path: `${names.join('-')}.${format}`, format, result });
  }
  const { collections, definitions } = model;
  expect(outlineParts({ collections, definitions: definitions?.properties })).toEqual([
    'billing_rows { state #status }',
    `shipping_rows { state #${second} }`,
    '#status string',
    `#${second} string`,
  ]);
  // Neither type may have taken over the value of the other.
  expect(definitions?.properties).toMatchObject([{ enum: ['billing'] }, { enum: ['shipping'] }]);
});
