import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { mergeFile } from '../../testing/mergeFile.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { readJson } from '../documents/readFile.ts';

const people = 'CREATE TABLE people (id int PRIMARY KEY, home_id int, work_id int';
const address = 'CREATE TABLE address (address_id int PRIMARY KEY, street varchar(40)); ';

test.each([
  [
    'the table that its foreign key refers to',
    `${address}${people}, FOREIGN KEY (home_id) REFERENCES address(address_id), FOREIGN KEY (work_id) REFERENCES address(address_id));`,
    [
      'address { address_id!* int, street varchar, zip int, floor int }',
      'people { id!* int, home_id int, work_id int }',
    ],
  ],
  [
    'a table of its own without a foreign key',
    `${address}${people});`,
    [
      'address { address_id!* int, street varchar }',
      'people { id!* int, home_id int, work_id int }',
      'home { id!* bigint, street! varchar, zip! int }',
      'work { id!* bigint, floor! int }',
    ],
  ],
])('a nested document belongs to %s', async (_, script, tables) => {
  const path = 'people.json';
  const text = JSON.stringify({ home: { street: 'x', zip: 1 }, work: { floor: 2 } });
  const read = async (model: Model) => {
    const result = await readText(readJson, { text, target, path, options: { normalization: true } });
    return mergeFile(target, model, { path, format: 'json', result });
  };
  const model = await read(await modelOfDdl(script));
  expect(outlineParts({ collections: model.collections })).toEqual(tables);
  expect(model.relationships).toHaveLength(2);
  expect(await read(model)).toEqual(model);
});
