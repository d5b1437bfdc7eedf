/*
 * Imports scripts together with a server's list of its objects, and checks which tables and views
 * are then named as kept. Each case starts with two schemas and a list that has all of them, then
 * reads a script with a single table and a changed list. A name is expected only if the list is
 * complete enough to show that the object has gone.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { importFile } from '../../testing/mergeFile.ts';
import { readText } from '../../testing/readText.ts';
import type { ContainerListing } from '../databases/service.ts';
import { readDdl } from '../sql/readDdl.ts';

/**
 * The server's name is the path of the import and also part of the listing, so another name
 * changes both.
 */
const read = async (model: Model, text: string, containers: readonly ContainerListing[], server = 'Shop') => {
  const result = await readText(readDdl, { text, target, options: { dialect: 'postgres' } });
  const listing = { server, containers };
  return importFile(target, model, { path: server, format: 'instance', result, listing });
};

/**
 * These names have to match the script, as an object gets a note of its place only if the list has
 * it.
 */
const sales = { dbName: 'sales', dbCollections: ['orders', 'items'], views: ['open'] };
const archive = { dbName: 'archive', dbCollections: ['orders'] };
const orders = 'CREATE SCHEMA sales; CREATE TABLE sales.orders (id int, gift int);';
// The foreign key leads to a table that isn't read again.
const all = `${orders} CREATE TABLE sales.items (id int PRIMARY KEY); CREATE VIEW sales.open AS SELECT id FROM sales.orders;
  ALTER TABLE sales.orders ADD CONSTRAINT free_item FOREIGN KEY (gift) REFERENCES sales.items (id);
  CREATE SCHEMA archive; CREATE TABLE archive.orders (id int);`;

test.each<readonly [string, readonly ContainerListing[], readonly string[]]>([
  ['all of them', [sales, archive], []],
  [
    'neither table nor view',
    [{ ...sales, dbCollections: ['orders'], views: [] }, archive],
    ['sales.items', 'sales.open'],
  ],
  ['no table of a name that another schema has', [sales, { ...archive, dbCollections: [] }], ['archive.orders']],
  ['no such schema', [sales], ['archive.orders']],
  ['a schema that nobody has opened', [sales, { dbName: 'archive', loadChildren: true }], []],
  ['a schema that it doesn’t show', [sales, { dbName: 'archive', status: 'authFailed' }], []],
  [
    'more pages',
    [
      { ...sales, dbCollections: ['orders'] },
      { dbName: '', loadMore: true },
    ],
    [],
  ],
])('a table that was not chosen again is named if the server lists %s', async (_, listed, expected) => {
  const { model } = await read(getEmptyModel(target), all, [sales, archive]);
  const again = await read(model, orders, listed);
  expect(again.keptNames).toEqual(expected);
  // The kept objects are named again, so their notes must outlast an import that has already named
  // them.
  expect((await read(again.model, orders, listed)).keptNames).toEqual(expected);
  // The server's name is part of each noted digest, so this list matches nothing from 'Shop',
  // though it lacks sales.items and archive.orders.
  expect((await read(model, orders, [{ ...sales, dbCollections: ['orders'] }], 'Another')).keptNames).toEqual([]);
});
