/*
 * Merges DDL scripts into a model and then merges the same statements again in another case or
 * under changed names, to check that spelling alone never makes a new table, column or key. The
 * usual path starts from an empty model, reads a script in small letters, may rename or move
 * tables, and merges a script in capitals into the outcome. The model of one step has to be passed
 * on to the next, because its ids and names are what the later script is matched with.
 */
import { expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { updateReferenceNames } from '../../modelling/references/referenceNames.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { importFile, mergeFile } from '../../testing/mergeFile.ts';
import { readText } from '../../testing/readText.ts';
import { followNames } from '../following/followNames.ts';
import { readDdl } from '../sql/readDdl.ts';

/**
 * The reader gets the model as well as the merge does. The path comes from the dialect, so two
 * scripts of one dialect share a path and those of two dialects don't.
 */
const merge = async (model: Model, text: string, dialect: string): Promise<Model> => {
  const result = await readText(readDdl, { text, target, options: { dialect }, model });
  return mergeFile(target, model, { path: `${dialect}.sql`, format: 'ddl', result });
};

/**
 * Stands for what people edit between two imports. Ids stay as they are unless the callback
 * changes them, so a renamed table is still the same one.
 */
const changeTables = (model: Model, change: (entity: Entity) => Entity): Model => ({
  ...model,
  collections: model.collections?.map(change),
});

/**
 * Prints names in their exact case and order. A table whose container is lost would show up as
 * `undefined.region`, and one added by mistake as another entry.
 */
const listTables = ({ buckets = [], collections = [] }: Model) =>
  collections.map(({ bucketId, collectionName, properties = [] }) => {
    const schema = buckets.find(({ id }) => id === bucketId)?.name;
    return `${schema}.${collectionName} (${properties.map(({ name }) => name).join(', ')})`;
  });

test('what a server has in capitals is the model’s own, with its keys, and keeps its names', async () => {
  const script = `CREATE TABLE sales.region (id decimal(38,0) NOT NULL, name varchar(20),
      CONSTRAINT pk_region PRIMARY KEY (id), CONSTRAINT uq_name UNIQUE (name, id));
    CREATE TABLE sales.shop (region decimal(38,0), CONSTRAINT fk_region FOREIGN KEY (region) REFERENCES sales.region (id));
    GO
    CREATE VIEW sales.north AS SELECT r.name FROM sales.region r;`;
  const first = await merge(getEmptyModel(target), script, 'mssql');
  const second = await merge(
    first,
    `create or replace TABLE SALES.REGION (ID NUMBER(38,0) NOT NULL, NAME VARCHAR(20),
      constraint PK_REGION primary key (ID), constraint UQ_NAME unique (NAME, ID));
    create or replace TABLE SALES.SHOP (REGION NUMBER(38,0),
      constraint FK_REGION foreign key (REGION) references SALES.REGION(ID));
    create or replace view SALES.NORTH(NAME) as SELECT r.name FROM sales.region r;`,
    'snowflake',
  );
  // The ids are compared, too, so tables that were replaced by equal ones would fail here.
  expect(omit(second, ['quorvelanMeta'])).toEqual(omit(first, ['quorvelanMeta']));
});

test('checks, indexes and keys keep their names where a server writes these in capitals', async () => {
  const script = `CREATE TABLE region (id int, price int, name varchar(20),
      CONSTRAINT ck_price CHECK (price > 0), CONSTRAINT uq_name UNIQUE (name, id));
    CREATE INDEX ix_name ON region (name);`;
  const first = await merge(getEmptyModel(target), script, 'postgres');
  // Capitals reach the expression as well: `price > 0` comes back as `PRICE > 0`. The script has
  // no string literals, whose meaning this would change.
  const { collections } = await merge(first, script.toUpperCase(), 'postgres');

  expect(collections).toEqual(first.collections);
});

const lower = 'CREATE TABLE sales.region (id int, name varchar(20));';
const upper = 'CREATE TABLE SALES.REGION (ID int, NAME varchar(20));';
/**
 * The quotes let this table stand beside `sales.region`, and `id` beside `ID`.
 */
const quoted = 'CREATE TABLE "sales"."REGION" ("id" int, "ID" int);';

// In the second case SALES.REGION goes to `REGION`, the exact match, and not to `region`. There
// `ID` finds `ID`, `NAME` is new and comes last, and `id` stays although the file doesn't have it.
test.each([
  ['one', lower, upper, ['sales.region (id, name)']],
  ['two in the model', lower + quoted, upper, ['sales.region (id, name)', 'sales.REGION (id, ID, NAME)']],
  ['two in the file', lower, lower + quoted, ['sales.region (id, name)', 'sales.REGION (id, ID)']],
])('names that differ by case are the same unless one side has both: %s', async (_, before, after, expected) => {
  const first = await merge(getEmptyModel(target), before, 'postgres');
  const second = await merge(first, after, 'postgres');
  expect(listTables(second)).toEqual(expected);
  // Reading the same file once more must change nothing, neither names nor ids.
  expect(await merge(second, after, 'postgres')).toEqual(second);
});

test('a table that was renamed or moved is found under another spelling of its old name', async () => {
  const first = await merge(getEmptyModel(target), lower, 'mssql');
  const renamed = changeTables(first, (entity) => ({ ...entity, collectionName: 'area' }));
  expect(listTables(await merge(renamed, upper, 'snowflake'))).toEqual(['sales.area (id, name)']);

  // The old container stays in the model, so the file's SALES still has a counterpart there
  // although the table has left it.
  const buckets = [...(first.buckets ?? []), { id: 'staff', name: 'staff' }];
  const moved = changeTables({ ...first, buckets }, (entity) => ({ ...entity, bucketId: 'staff' }));
  expect(listTables(await merge(moved, upper, 'snowflake'))).toEqual(['staff.region (id, name)']);
});

test('a view says nothing new if the tables and columns that it shows have another name in the model', async () => {
  const query = (column: string) => `AS SELECT ${column} FROM sales.region r;`;
  const first = await merge(
    getEmptyModel(target),
    `${lower} GO CREATE VIEW sales.north (place) ${query('r.name')}`,
    'mssql',
  );
  const renamed = changeTables(first, ({ properties, ...entity }) => ({
    ...entity,
    collectionName: 'area',
    properties: properties!.map((field) => ({ ...field, name: `area_${field.name}` })),
  }));
  // The renaming above touched only the collections, so what else goes by their names is left to
  // these two calls. The first also needs the model from before the renaming, and the second works
  // on its result.
  const model = updateReferenceNames(followNames({ target, model: renamed, before: first }));
  const read = async (column: string) => {
    const text = `${upper} CREATE VIEW SALES.NORTH (PLACE) ${query(column)}`;
    const result = await readText(readDdl, { text, target, options: { dialect: 'snowflake' }, model });
    return importFile(target, model, { path: 'snowflake.sql', format: 'ddl', result });
  };
  const same = await read('r.name');
  expect([same.replaced, same.model.views]).toEqual([[], model.views]);

  // The counterpart: `r.id` under the same column name is a real change. The new path leads to the
  // table and its first column by id, though the model calls them `area` and `area_id`.
  const { views: [other] = [] } = (await read('r.id')).model;
  expect(other?.properties).toMatchObject([
    { refIdPath: [first.collections![0]!.id, first.collections![0]!.properties![0]!.id] },
  ]);
});
