/*
 * Checks what becomes of copied objects in their new surroundings: references to tables, columns
 * of a view and keys of a view. Two tests copy one object from a shared source into a model with
 * other contents and compare the DDL written from the result. The last one copies within a single
 * model and looks at the ids.
 */
import { expect, test } from 'vitest';
import { dynamoDbTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { modelOfDdl, writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { copyObjects } from './copyObjects.ts';

const source = await modelOfDdl(`
CREATE SCHEMA s; CREATE TYPE s.shop_id FROM int;
CREATE TABLE s.customers (id int PRIMARY KEY, shop s.shop_id);
CREATE TABLE s.vans (id int PRIMARY KEY);
CREATE TABLE s.orders (id int PRIMARY KEY, buyer int REFERENCES s.customers (id), van int REFERENCES s.vans (id), shop s.shop_id);
CREATE VIEW s.bought AS SELECT c.shop, o.shop AS sold FROM s.customers c JOIN s.orders o ON c.id = o.buyer;
`);

const copyInto = async (ddl: string, name: string) => {
  const { collections = [], views = [] } = source;
  // The other id matters: copyRelationships looks for tables by name just where source and model
  // differ in it. The empty definitions mean that s.shop_id isn't known there.
  const other: Model = { ...(await modelOfDdl(ddl)), id: 'other', definitions: { id: 'own types', properties: [] } };
  const { id = '' } = [
    ...collections.filter((each) => each.collectionName === name),
    ...views.filter((each) => each.name === name),
  ][0]!;
  const { model } = copyObjects({ target, source, model: other, ids: [id], bucketId: other.buckets![0]!.id });
  // Indentation is dropped with the line breaks, so tests can compare line starts.
  return (await writeDdl(model)).split(/\n\s*/);
};

test('a table refers to the tables that another model has under the same names', async () => {
  const lines = await copyInto(
    'CREATE SCHEMA s; CREATE TABLE s.Customers (ID int PRIMARY KEY); CREATE SCHEMA t; CREATE TABLE t.vans (id int PRIMARY KEY);',
    'orders',
  );
  // Customers and ID match despite their case. The vans table lies in schema t instead of s, so
  // the second foreign key is left out.
  expect(lines.filter((line) => line.includes('FOREIGN'))).toEqual([
    expect.stringContaining('FOREIGN KEY ([buyer]) REFERENCES [s].[Customers] ([ID])'),
  ]);
});

test('a view shows the columns of that name there, and brings no types', async () => {
  const lines = await copyInto('CREATE SCHEMA s; CREATE TABLE s.customers (id int, shop int)', 'bought');
  expect(lines.filter((line) => line.startsWith('CREATE'))).toEqual([
    'CREATE SCHEMA [s]',
    'CREATE TABLE [s].[customers] (',
    'CREATE VIEW [s].[bought]',
  ]);
});

test('a view that is copied with its table has the keys of the copy', () => {
  const view = { id: 'v', name: 'v', viewOn: 't', partitionKey: 'key', properties: [] };
  const model = modelOf([entity('t', [field('key', 'string')])], { appTarget: 'DYNAMODB', views: [view] });
  const { model: copied, idMap } = copyObjects({ target: dynamoDbTarget, source: model, model, ids: ['t', 'v'] });
  // Copies are appended, so index 1 is the copied view.
  expect(copied.views?.[1]).toMatchObject({ viewOn: idMap['t'], partitionKey: idMap['key'] });
});
