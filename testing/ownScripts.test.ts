/*
 * Checks that a model survives its own script: a shop is read from SQL once, edited at random,
 * written as a script in three dialects and read back onto the edited model. The result has to
 * equal that model, apart from notes and derived marks. The shop is ready before the tests start,
 * and each seed makes its own edits to it.
 */
import { expect, test } from 'vitest';
import { readDdl } from '../formats/sql/readDdl.ts';
import type { Model } from '../model/model.ts';
import { omit } from '../model/objects.ts';
import { findNameFaults } from '../modelling/checks/namesInDatabase.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { createPicker, listSeeds } from './edits/chance.ts';
import { editRandomly, editsWithinModel } from './edits/createRandomModel.ts';
import { writeDdl } from './exampleDdl.ts';
import { exampleTarget as target } from './examplePlugin.ts';
import { mergeFile } from './mergeFile.ts';
import { readText } from './readText.ts';

/**
 * Merges the script into the given model rather than into an empty one. With the edited model as
 * the base, any difference that the script seems to bring shows up as a change.
 */
const read = async (model: Model, text: string, dialect: string): Promise<Model> => {
  const result = await readText(readDdl, { text, target, model, options: { dialect } });
  return mergeFile(target, model, { path: `${dialect}.sql`, format: 'ddl', result });
};

/**
 * Tables come before those that their foreign keys refer to: lines needs orders, and orders needs
 * people. Reading thus has to resolve references to what follows later in the script.
 */
const shop = await read(
  getEmptyModel(target),
  `CREATE TYPE dbo.Phone FROM nvarchar(25) NOT NULL;
  CREATE TABLE sales.lines (
    orderId int NOT NULL UNIQUE, shop int NOT NULL, place smallint NOT NULL, price decimal(9,2) DEFAULT 0,
    total AS (price * 2),
    CONSTRAINT pk_lines PRIMARY KEY (orderId, shop, place DESC),
    CONSTRAINT ck_price CHECK (price >= 0),
    CONSTRAINT fk_order FOREIGN KEY (orderId, shop) REFERENCES sales.orders (id, shop) ON DELETE CASCADE);
  CREATE TABLE sales.orders (
    id int IDENTITY(10, 5) NOT NULL, shop int NOT NULL, buyer int, phone dbo.Phone NULL DEFAULT 'none',
    placed datetime2(3) CONSTRAINT df_placed DEFAULT GETDATE(),
    CONSTRAINT pk_orders PRIMARY KEY (id, shop), CONSTRAINT uq_orders UNIQUE (buyer, placed),
    CONSTRAINT fk_buyer FOREIGN KEY (buyer) REFERENCES crm.people (id));
  CREATE TABLE crm.people (id int NOT NULL PRIMARY KEY, mail varchar(max) UNIQUE, phone dbo.Phone NOT NULL);
  CREATE INDEX ix_buyer ON sales.orders (buyer DESC, shop) INCLUDE (placed, phone) WHERE (buyer > 0) AND (shop > 1);
  EXEC sp_addextendedproperty 'MS_Description', 'Who buys', 'SCHEMA', crm, 'TABLE', people;
  GO
  CREATE VIEW crm.buyers AS SELECT p.id, o.placed FROM crm.people p JOIN sales.orders o ON o.buyer = p.id
  GO`,
  'mssql',
);

test.each(listSeeds(12))(
  'the script of a model changes nothing in it, in any dialect, whatever people have done (seed %i)',
  async (seed) => {
    const pick = createPicker(seed);
    // Starts from the shop again at each call, but goes on with the same picker. A repeated call
    // therefore makes other edits, which lets the loop below get past a model with repeated names.
    const edit = () => editRandomly(shop, { target, pick, names: editsWithinModel, steps: 12 });
    let model = edit();
    // A server takes no table with two columns of one name.
    while (findNameFaults({ target, model }).repeated.length > 0) model = edit();
    // Snowflake creates a view without a schema in the one that was created last.
    const edited = { ...model, views: model.views?.filter(({ bucketId }) => bucketId) };
    // Every dialect starts from the same edited model, so what one of them loses can't hide in the
    // next.
    for (const format of ['mssql', 'snowflake', 'redshift']) {
      const script = await writeDdl(edited, { format });
      expect(withoutMarks(await read(edited, script, format)), format).toEqual(withoutMarks(edited));
    }
  },
);

/** Without the notes of what was read, and without marks that are derived. */
const withoutMarks = (model: Model): unknown =>
  JSON.parse(
    JSON.stringify(omit(model, ['quorvelanMeta', 'modelSources']), (key, value: unknown) =>
      ['error', 'validationErrors', 'sources'].includes(key) ? undefined : value,
    ),
  );
