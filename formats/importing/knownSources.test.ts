import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { readText } from '../../testing/readText.ts';
import { readDdl } from '../sql/readDdl.ts';
import { getFileParts } from './fileParts.ts';
import { importParts } from './importParts.ts';

const read = async (model: Model, path: string, tables: string) => {
  const text = [...tables].map((name) => `CREATE TABLE ${name} (id int);`).join(' ');
  const result = await readText(readDdl, { text, target, options: { dialect: 'postgres' } });
  const files = [getFileParts(target, model, { path, format: 'ddl', result })];
  return importParts({ target, model, files, choose: async () => 'merge' });
};

test.each([
  ['the next dump', 'shop-2026-12-30.sql', 'abcdefg', ['h', 'i', 'j']],
  ['a dump with another name', 'tuesday.sql', 'abcdefghi', ['j']],
  ['a script that has only most of them', 'loyalty.sql', 'abcdefg', []],
  ['the script of another project', 'shop-2026-12-30.sql', 'xyz', []],
])('what %s lacks is named, each time that it is read', async (_, path, tables, expected) => {
  const first = await read(getEmptyModel(target), 'shop-2026-12-29.sql', 'abcdefghij');
  const next = await read(first.model, path, tables);
  expect(next.keptNames).toEqual(expected);

  const again = await read(next.model, path.replace('30', '31'), tables);
  expect([again.keptNames, again.model]).toEqual([expected, next.model]);
});
