/*
 * Checks which objects count as the same when two models are read from separate scripts. Each test
 * turns DDL into models, and a helper chooses the matching, compares both sides and merges the
 * result. Wrong pairing shows in two ways: as differences between things that are alike, or as a
 * merged model with too few objects.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import type { TreeItem } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { mergeModels } from '../merging/mergeModels.ts';
import { determineMatching } from './alignIds.ts';
import { compareModelObjects } from './compareModels.ts';

/** What differs between two models that were made apart, and all names in the one that is merged of both. */
const join = (left: Model, right: Model) => {
  const sides = { left: { model: left, layout: emptyLayout }, right: { model: right, layout: emptyLayout } };
  // With tables on both sides and no table id in common, this gives 'technicalName', so pairing
  // goes by names. One shared table id would give 'id' instead.
  const options = { matching: determineMatching(left, right) };
  const comparison = atOnce(compareModelObjects({ target, ...sides, options }));
  const { model } = atOnce(mergeModels(comparison, new Map()));
  // A difference reads as the object's name, its types and then the keywords of its changed
  // properties, as in 'a deleted'. Names list the buckets first, then each collection followed by
  // its fields.
  return {
    differences: comparison.differences.map(({ item, types, properties }) =>
      [getObjectName(item), ...types, ...properties.map(({ keyword }) => keyword)].join(' '),
    ),
    names: ([...(model.buckets ?? []), ...(model.collections ?? [])] as readonly TreeItem[]).map((item) =>
      [item, ...(item.properties ?? [])].map((each) => getObjectName(each)).join(' '),
    ),
    model,
  };
};

test('a server that writes all names in capitals has the same objects, and the model keeps its spelling', async () => {
  const script = `
    CREATE SCHEMA sales;
    CREATE TABLE sales.region (id int, title varchar(9), CONSTRAINT pk_region PRIMARY KEY (id));
    CREATE TABLE sales.orders (id int, region int, CONSTRAINT fk_region FOREIGN KEY (region) REFERENCES sales.region(id));
    CREATE INDEX by_region ON sales.orders (region);`;
  const model = await modelOfDdl(script);
  // The left model has the lower-case names, and the merged names below show that its spelling
  // wins.
  const { differences, names } = join(model, await modelOfDdl(script.toUpperCase()));
  expect(differences).toEqual([]);
  expect(names).toEqual(['sales', 'region id title', 'orders id region']);

  // Somebody who has both means two.
  const both = await modelOfDdl('CREATE TABLE "a" (id int); CREATE TABLE "A" (id int);');
  // The exact spelling has to decide here. With case ignored, "A" would take the first table in
  // order, "a", and the wrong one would be left over as deleted.
  expect(join(both, await modelOfDdl('CREATE TABLE "A" (id int);')).differences).toEqual(['a deleted']);
});

test('what the database calls the same is the same, and keeps the names that people have given it', async () => {
  const read = await modelOfDdl('CREATE TABLE users (mail varchar(9)); CREATE TABLE notes (line int);');
  // Only the first table and its column get a name apart from their code, so "users" must be found
  // by code while "notes" still matches by its plain name.
  const named = {
    ...read,
    collections: read.collections!.map((table, place) =>
      place > 0
        ? table
        : {
            ...table,
            collectionName: 'Customer',
            code: 'users',
            properties: table.properties!.map((column) => ({ ...column, name: 'Address', code: 'mail' })),
          },
    ),
  };
  const again = await modelOfDdl('CREATE TABLE users (mail varchar(9)); CREATE TABLE notes (line int);');
  expect(join(named, again)).toMatchObject({ differences: [], names: ['dbo', 'Customer Address', 'notes line'] });
  // With the sides swapped, the given names are on the right and must survive there too.
  expect(join(again, named).names).toEqual(['dbo', 'Customer Address', 'notes line']);
});

test('foreign keys of one name in two schemas are two', async () => {
  const write = (schema: string): string => `
    CREATE TABLE ${schema}.customers (id int PRIMARY KEY);
    CREATE TABLE ${schema}.orders (buyer int, CONSTRAINT fk_buyer FOREIGN KEY (buyer) REFERENCES ${schema}.customers(id));`;
  const { model } = join(await modelOfDdl(write('north')), await modelOfDdl(write('south')));
  // A table's key includes the id of its bucket, and north and south have no common one, so two
  // tables from each side remain.
  expect(model.collections).toHaveLength(4);
  expect(model.relationships?.map(({ name }) => name)).toEqual(['fk_buyer', 'fk_buyer']);
});

test('types of one name in two schemas are two', async () => {
  const write = (schema: string, type: string): string => `
    CREATE TYPE ${schema}.code FROM ${type}; CREATE TABLE ${schema}.items (item ${schema}.code);`;
  const [sales, people] = [await modelOfDdl(write('sales', 'varchar(9)')), await modelOfDdl(write('hr', 'int'))];
  const { model } = join(sales, people);
  // Pairing the two definitions called code would leave one entry. Sorting keeps their order in
  // the model out of the test.
  expect(model.definitions?.properties?.map(({ type }) => type).toSorted()).toEqual(['numeric', 'string']);
});
