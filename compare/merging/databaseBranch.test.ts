/*
 * Brings the same change into a model in two ways, as edited DDL text that is read and imported,
 * and as an edit of the model by hand, and then merges both. The earlier model serves as the base,
 * the merges run in both orders, and a reported conflict fails the test. The two tests with tables
 * of cases then read a further dump with one new table and merge it with the previous reading as
 * base, where this table has to be the only change.
 */
import { setTimeout } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { followNames } from '../../formats/following/followNames.ts';
import { getFileParts } from '../../formats/importing/fileParts.ts';
import { importParts } from '../../formats/importing/importParts.ts';
import { readDdl } from '../../formats/sql/readDdl.ts';
import type { Document } from '../../model/document.ts';
import { emptyLayout as layout } from '../../model/layout.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getRelationship } from '../../modelling/items/newRelationships.ts';
import { getCardinalitiesOfFields } from '../../modelling/relationships/cardinalities.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { moveField } from '../../modelling/edits/moveField.ts';
import { outlineTables } from '../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { compareVersions } from './compareVersions.ts';
import { compareWithBase } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';

/** By default, the model is on the branch of a database, and always is what the last dump says. */
const readDump = async (model: Model, text: string, choice: 'merge' | 'replace' = 'replace'): Promise<Model> => {
  // The time of a reading has milliseconds.
  await setTimeout(2);
  const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
  const files = [getFileParts(target, model, { path: 'shop.sql', format: 'ddl', result })];
  // Nobody can be asked in a test, so each question of the import gets the same answer.
  return (await importParts({ target, model, files, choose: async () => choice })).model;
};

/**
 * Merges with the decisions that the comparison proposes, as if no user had answered anything. An
 * unexpected conflict fails the calling test here, before a merged model exists.
 */
const merge = (left: Model, right: Model, base: Model): Model => {
  const sides = { left: { model: left, layout }, right: { model: right, layout } };
  const { comparison, decisions } = atOnce(compareWithBase({ target, ...sides }, { model: base, layout }));
  expect(comparison.differences.filter(({ isConflict }) => isConflict).map(({ item }) => item)).toEqual([]);
  return atOnce(mergeModels(comparison, decisions)).model;
};

/**
 * Compares two versions without a base and writes each difference as one line, the name followed
 * by the kinds of change, such as 'news added'. Callers match the ends of these lines, so the
 * kinds have to stay last.
 */
const listChanges = (before: Model, after: Model): readonly string[] => {
  const [left, right] = [before, after].map((model): Document => ({ model, layout })) as [Document, Document];
  const { differences } = atOnce(compareVersions({ target, left, right }));
  return differences.map(({ item, types }) => [item.collectionName ?? item.name, ...types].join(' '));
};

/**
 * The tests change this text with replace, which takes only the first match, so 'note', 'TABLE b',
 * 'TABLE c' and 'a_id int' must each occur once.
 */
const dump = `CREATE SCHEMA archive; CREATE TABLE a (id int PRIMARY KEY, note varchar(9));
  CREATE TABLE b (a_id int, day date); CREATE TABLE c (line int);`;

const deployed: readonly (readonly [string, string, (model: Model) => Model])[] = [
  [
    'renamed a column',
    dump.replace('note', 'remark'),
    (model) => mapFields(model, (field) => (field.name === 'note' ? { ...field, name: 'remark' } : field)),
  ],
  [
    'renamed a table',
    dump.replace('TABLE b', 'TABLE bills'),
    (model) => ({
      ...model,
      collections: model.collections!.map((table) =>
        table.collectionName === 'b' ? { ...table, collectionName: 'bills' } : table,
      ),
    }),
  ],
  [
    'moved a table to another schema',
    dump.replace('TABLE c', 'TABLE archive.c'),
    (model) => {
      const { id } = model.buckets!.find(({ name }) => name === 'archive')!;
      return {
        ...model,
        collections: model.collections!.map((table) =>
          table.collectionName === 'c' ? { ...table, bucketId: id } : table,
        ),
      };
    },
  ],
];

test.each(deployed)('what a team has %s and deployed is the same in the next dump', async (_, next, edit) => {
  const first = await readDump(getEmptyModel(target), dump);
  // Descriptions stand for work that the dump knows nothing of, and which a merge has to keep.
  const described = mapFields(first, (field) => ({ ...field, description: `About ${field.name}` }));
  const team = followNames({ target, model: edit(described), before: described });
  const database = await readDump(first, next);
  for (const merged of [merge(team, database, first), merge(database, team, first)]) {
    const [tables, expected] = [merged, team].map(({ collections = [] }) => outlineParts({ collections }));
    expect(tables!.toSorted()).toEqual(expected!.toSorted());
    // Which of two tables has moved in the list is all the same.
    expect(listChanges(team, merged).filter((change) => !change.endsWith(' moved'))).toEqual([]);
    // A rename or a move must be recognised as such, and not come out as a deletion together with
    // an addition.
    expect(listChanges(first, merged).filter((change) => /added|deleted/.test(change))).toEqual([]);
    // The next night brings a new table.
    const later = await readDump(database, `${next} CREATE TABLE news (id int);`);
    // The base is the previous dump and no longer the first one, since the merged model contains
    // that dump already.
    expect(listChanges(merged, merge(merged, later, database))).toEqual(['news added']);
  }
});

/**
 * A foreign key, an index and a view name columns and tables here, so a rename concerns more than
 * one place.
 */
const shop = `CREATE SCHEMA shop; CREATE SCHEMA archive;
  CREATE TABLE shop.a (id int PRIMARY KEY, note varchar(9), day date);
  CREATE TABLE shop.b (a_id int CONSTRAINT buyer REFERENCES shop.a (id), line int); CREATE INDEX by_line ON shop.b (line);
  CREATE VIEW shop.notes AS SELECT a.id, a.note FROM shop.a;`;

/**
 * The reviver sees each value of the copied model at any depth, null included, and changes
 * whatever object has that name or collectionName. So change('note', { name: 'remark' }) renames
 * an object called note wherever it stands, and the given model stays as it is.
 */
const change =
  (name: string, values: object) =>
  (model: Model): Model =>
    JSON.parse(JSON.stringify(model), (_, value: { name?: string; collectionName?: string } | null) =>
      [value?.name, value?.collectionName].includes(name) ? { ...value, ...values } : value,
    ) as Model;

/**
 * Each replace takes the first match that is left. For the renamed key, the first one meets the
 * column in its table, the second one the same words after REFERENCES, and 'AS id' keeps the
 * column name of the view.
 */
const made: readonly (readonly [string, string, (model: Model) => Model])[] = [
  [
    'added a column',
    shop.replace('day date', 'city varchar(20), day date'),
    (model) => {
      const [table, ...others] = model.collections!;
      // Inserted at index 2, the column stands between note and day, as in the dump. Its id is
      // made up here, so both sides can't be matched by ids alone.
      const city = { id: 'by-hand', name: 'city', type: 'string', childType: 'varchar', length: 20, required: false };
      return {
        ...model,
        collections: [{ ...table!, properties: table!.properties!.toSpliced(2, 0, city) }, ...others],
      };
    },
  ],
  [
    'renamed a column',
    shop.replaceAll('note', 'remark').replace('remarks', 'notes'),
    change('note', { name: 'remark' }),
  ],
  [
    'renamed a key',
    shop.replace('a (id', 'a (nr').replace('a (id', 'a (nr').replace('a.id', 'a.nr AS id'),
    (model) =>
      mapFields(model, (field) =>
        field.id === model.collections![0]!.properties![0]!.id ? { ...field, name: 'nr' } : field,
      ),
  ],
  ['renamed a table', shop.replaceAll('shop.b', 'shop.lines'), change('b', { collectionName: 'lines' })],
  ['renamed the schema of all tables', shop.replaceAll('shop', 'store'), change('shop', { name: 'store' })],
  [
    'moved a column to another table',
    shop.replace(', day date', '').replace('line int', 'line int, day date'),
    (model) => {
      const [from, to] = model.collections!;
      const path = [from!.id, from!.properties![2]!.id];
      return moveField({ target, model }, path, { parentPath: [to!.id] }).model;
    },
  ],
  [
    'moved a table to another schema',
    shop.replaceAll('shop.b', 'archive.b'),
    (model) => change('b', { bucketId: model.buckets!.find(({ name }) => name === 'archive')!.id })(model),
  ],
];

test.each(made)(
  'what one person has %s and deployed is there once, however others have read it',
  async (_, next, edit) => {
    const first = await readDump(getEmptyModel(target), shop);
    const own = mapFields(followNames({ target, model: edit(first), before: first }), (field) => ({
      ...field,
      description: `About ${field.name}`,
    }));
    // The measure for each merge is what the person gets who reads the dump of his own change back
    // in.
    const expected = outlineTables(await readDump(own, next, 'merge'));
    for (const choice of ['merge', 'replace'] as const) {
      const read = await readDump(first, next, choice);
      const readBack = await readDump(own, next, 'merge');
      // His version takes part before and after reading back, and on either side; with both
      // choices that makes eight results for each case.
      for (const [left, right] of [
        [own, read],
        [read, own],
        [readBack, read],
        [read, readBack],
      ] as const) {
        const merged = merge(left, right, first);
        expect(outlineTables(merged)).toEqual(expected);
        // Whoever has not merged yet goes on with both.
        const later = await readDump(read, `${next} CREATE TABLE archive.news (id int);`, choice);
        expect(listChanges(merged, merge(merged, later, read))).toEqual(['news added']);
      }
    }
  },
);

test('the line of a foreign key that a team has drawn and deployed is nobody’s question', async () => {
  const first = await readDump(getEmptyModel(target), dump);
  const [parent, child] = first.collections!;
  const [parentField, childField] = [parent, child].map((table) => [[table!.id, table!.properties![0]!.id]]);
  const ends = {
    parentCollection: parent!.id,
    parentField: parentField!,
    childCollection: child!.id,
    childField: childField!,
  };
  const database = await readDump(first, dump.replace('a_id int', 'a_id int REFERENCES a (id)'));
  // The given data comes last, so it overrides the cardinalities computed from the fields.
  const draw = (data: Partial<RelationshipRecord>): Model => ({
    ...first,
    relationships: [
      getRelationship({
        target,
        data: { name: 'fk_a_id_to_b_a_id', ...ends, ...getCardinalitiesOfFields(first, ends), ...data },
      }),
    ],
  });
  for (const [drawn, expected] of [
    [draw({}), { parentCardinality: '0..1', childCardinality: '0..n' }],
    [draw({ childCardinality: '1' }), { parentCardinality: '0..1', childCardinality: '1' }],
  ] as const) {
    // The list must have exactly one entry: the drawn line and the one from the dump become one,
    // and a cardinality set by hand stays in both orders.
    expect(merge(drawn, database, first).relationships).toMatchObject([expected]);
    expect(merge(database, drawn, first).relationships).toMatchObject([expected]);
  }
});
