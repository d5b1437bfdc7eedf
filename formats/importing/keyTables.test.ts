/*
 * Checks how nested JSON documents, split into tables, merge into a model that already has tables,
 * keys or people's edits. Most tests first build a model, from a SQL script or an earlier
 * document, then read a document on top of it and compare a text outline of the tables and
 * relationships. The present model goes into each reading, so the order of the readings is part of
 * what is tested. Several tests read the same content once more and expect an equal model:
 * repeating an import must change nothing.
 */
import { expect, test } from 'vitest';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { importFile, mergeFile } from '../../testing/mergeFile.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { readJson } from '../documents/readFile.ts';
import { readDdl } from '../sql/readDdl.ts';

/**
 * Left open without its closing parenthesis, so that a case can add foreign keys or just end the
 * statement with ");".
 */
const people = 'CREATE TABLE people (id int PRIMARY KEY, home_id int, work_id int';
/**
 * Neither the table nor its key shares a name with "home" or "work", so only a foreign key can
 * lead a nested document here.
 */
const address = 'CREATE TABLE address (address_id int PRIMARY KEY, street varchar(40)); ';
/**
 * The two objects have different fields and no id. Where both foreign keys lead to address, zip
 * and floor end up side by side in it, and neither is required; as tables of their own, home and
 * work have them as required columns.
 */
const documents = { home: { street: 'x', zip: 1 }, work: { floor: 2 } };

const readDocument = async (model: Model, content: object): Promise<Model> => {
  // This option is what turns nested objects and lists into tables. The last test reads a list
  // without it and gets a json column instead.
  const options = { normalization: true };
  // The root table gets its name from the path: from an empty model, the documents become
  // "people".
  const path = 'people.json';
  // The model is needed here and again in the merge below; both must get the same state from
  // before this reading.
  const result = await readText(readJson, { text: JSON.stringify(content), target, path, options, model });
  return mergeFile(target, model, { path, format: 'json', result });
};

// Each case has the end of the title, the script, the document and the outline expected. In an
// outline, "!" marks a required column and "*" a primary key. Keys take the type of the key they
// are joined with: home_id smallint makes home.id smallint, and then rooms.home_id too, while
// rooms.id, which has no such counterpart, is bigint. An object gives its holder a key to the new
// table (people.home_id), whereas rows of a list get a key to their holder (cars.people_id).
test.each([
  [
    'the table that its foreign key refers to',
    `${address}${people}, FOREIGN KEY (home_id) REFERENCES address(address_id), FOREIGN KEY (work_id) REFERENCES address(address_id));`,
    documents,
    [
      'address { address_id!* int, street varchar, zip int, floor int }',
      'people { id!* int, home_id int, work_id int }',
      'people.home_id -> address.address_id (1..n)',
      'people.work_id -> address.address_id (1..n)',
    ],
  ],
  [
    'that table with the key beside it, too, in the spelling of the model and with hardly a field of it',
    `CREATE TABLE Address (Id int PRIMARY KEY, Street varchar(40));
     CREATE TABLE people (id int PRIMARY KEY, HomeId int REFERENCES Address(Id));`,
    { id: 1, home_id: 5, home: { id: 5, city: 'Bern' } },
    [
      'Address { Id!* int, Street varchar, city varchar }',
      'people { id!* int, HomeId int }',
      'people.HomeId -> Address.Id (1..n)',
    ],
  ],
  [
    'the table that holds it, if its key refers to that',
    'CREATE TABLE people (id int PRIMARY KEY, boss_id int REFERENCES people(id));',
    { id: 1, boss: { id: 5, title: 'x' } },
    ['people { id!* int, boss_id int, title varchar }', 'people.boss_id -> people.id (1..n)'],
  ],
  [
    'the table that an earlier reading has joined by a key of its own',
    `CREATE TABLE home (id int PRIMARY KEY);
     CREATE TABLE people (id int PRIMARY KEY, home_id int, home_id_1 int NOT NULL REFERENCES home(id));`,
    { id: 1, home_id: 5, home: { id: 5 } },
    ['home { id!* int }', 'people { id!* int, home_id int, home_id_1! int }', 'people.home_id_1 -> home.id (1..n)'],
  ],
  [
    'the table that has shared the key of its holder since an earlier reading',
    `CREATE TABLE people (id int PRIMARY KEY, home_id int);
     CREATE TABLE home (id int PRIMARY KEY REFERENCES people(id));`,
    { id: 1, home_id: 5, home: { id: 5 } },
    ['people { id!* int, home_id int }', 'home { id!* int }', 'home.id -> people.id (0..1)'],
  ],
  [
    'a new table whose keys, and those below it, have the types of the keys that they are joined with',
    'CREATE TABLE people (id int PRIMARY KEY, home_id smallint);',
    { home: { rooms: [{ area: 5 }] }, cars: [{ wheels: 4 }] },
    [
      'people { id!* int, home_id smallint }',
      'home { id!* smallint }',
      'cars { id!* bigint, wheels! int, people_id int }',
      'rooms { id!* bigint, area! int, home_id smallint }',
      'people.home_id -> home.id (1)',
      'cars.people_id -> people.id (n)',
      'rooms.home_id -> home.id (n)',
    ],
  ],
  [
    'a new table that refers to the key of its holder, whatever that is called',
    'CREATE TABLE people (people_no smallint PRIMARY KEY, name varchar(9));',
    { name: 'x', cars: [{ wheels: 4 }] },
    [
      'people { people_no!* smallint, name varchar }',
      'cars { id!* bigint, wheels! int, people_id smallint }',
      'cars.people_id -> people.people_no (n)',
    ],
  ],
  [
    'the column that has room for it, which only gets fields if it has some',
    `CREATE TABLE people (id int PRIMARY KEY, home STRUCT<street STRING, geo STRUCT<lat DOUBLE>>, tags json, raw json, note string);
     CREATE TABLE cars (id int PRIMARY KEY, extra json);`,
    {
      id: 1,
      home: { street: 'x', zip: 1, geo: { lat: 0.5, lon: 0.5 } },
      tags: [1],
      raw: { a: [{ b: 1 }] },
      note: { text: 'x' },
      cars: [{ extra: { c: 1 } }],
    },
    [
      'people { id!* int, home json { street varchar, zip jsonNumber, geo json { lat float, lon jsonNumber } }, tags json, raw json, note varchar, note_id bigint }',
      'cars { id!* int, extra json, people_id int }',
      'note { id!* bigint, text! varchar }',
      'people.note_id -> note.id (1)',
      'cars.people_id -> people.id (n)',
    ],
  ],
  [
    'a table of its own without a foreign key',
    `${address}${people});`,
    documents,
    [
      'address { address_id!* int, street varchar }',
      'people { id!* int, home_id int, work_id int }',
      'home { id!* int, street! varchar, zip! int }',
      'work { id!* int, floor! int }',
      'people.home_id -> home.id (1)',
      'people.work_id -> work.id (1)',
    ],
  ],
])('a nested document belongs to %s', async (_, script, content, outline) => {
  const result = await readText(readDdl, { text: script, target });
  // The script is merged first, so that its tables and foreign keys exist when the document
  // arrives.
  const before = await mergeFile(target, getEmptyModel(target), { path: 'a.sql', format: 'ddl', result });
  const model = await readDocument(before, content);
  expect(outlineParts({ collections: model.collections, relationships: model.relationships })).toEqual(outline);
  // The second reading meets the tables and keys that the first has added. A second table or
  // another numbered key, such as home_id_1, would fail here.
  expect(await readDocument(model, content)).toEqual(model);
});

// In each pair, one document has null, an empty list or nothing where the other has a value, so
// one of them alone can't tell what the tables look like.
test.each([
  [{ tags: ['a'] }, { tags: [] }],
  [
    { tags: ['a'], home: { zip: 1 } },
    { tags: null, home: null },
  ],
  [{ home: { zip: 1, geo: null, rooms: [] } }, { home: { zip: 1, geo: { lat: 1 }, rooms: [{ area: 5 }] } }],
  [{ cars: [{ wheels: 4 }] }, { cars: [] }],
  [
    { cars: [{ wheels: 4 }], note: null },
    { name: 'b', note: 'x' },
  ],
])('documents that are read one after the other become the same tables as together: %j, %j', async (...pair) => {
  // In any order.
  const outline = ({ collections, relationships }: Model): readonly string[] =>
    outlineParts({ collections, relationships })
      .map((line) => line.split(/[ ,]+/).toSorted().join(' '))
      .toSorted();
  // The index gives the documents the ids 0 and 1, so both have a key column and differ in it.
  const [first, second] = pair.map((each, id) => ({ id, ...each })) as [object, object];
  // One reading of both documents sets the standard. Its outline is sorted by words and by lines,
  // since the order of columns and tables depends on which document comes first.
  const together = outline(await readDocument(getEmptyModel(target), [first, second]));
  // Both orders matter: an empty value may come before the table it belongs to, or after it.
  for (const [one, other] of [
    [first, second],
    [second, first],
  ] as const) {
    const model = await readDocument(await readDocument(getEmptyModel(target), one), other);
    expect(outline(model)).toEqual(together);
    // Compared unsorted and as a whole, unlike the outlines above.
    expect(await readDocument(model, other)).toEqual(model);
  }
});

test('a value that is null belongs to the table that others of its name have become', async () => {
  const model = await readDocument(getEmptyModel(target), { id: 1, home: { zip: 1 }, tags: ['x'] });
  // home and tags have been split off by the first reading, so their nulls must not add columns to
  // people. Nothing is called note yet, so that one becomes a varchar column.
  const { collections } = await readDocument(model, { id: 1, home: null, tags: null, note: null });
  expect(outlineParts({ collections })[0]).toEqual('people { id!* int, home_id bigint, note varchar }');
});

test('NOT NULL stays where documents lack a column, and is named, but not for the key that the rows of a list get', async () => {
  // The document below lacks two of the required columns: people.name, and cars.people_id, whose
  // value follows from the nesting.
  const text = `CREATE TABLE people (id int PRIMARY KEY, age int, name varchar(9) NOT NULL);
    CREATE TABLE cars (id int PRIMARY KEY, people_id int NOT NULL REFERENCES people(id), wheels int NOT NULL);`;
  const script = await readText(readDdl, { text, target });
  const model = await mergeFile(target, getEmptyModel(target), { path: 'a.sql', format: 'ddl', result: script });
  const content = JSON.stringify({ id: 1, age: 5, cars: [{ id: 1, wheels: 4 }] });
  const options = { normalization: true };
  const result = await readText(readJson, { text: content, target, path: 'people.json', options, model });
  // Called directly rather than through readDocument, because the warnings are needed beside the
  // model.
  const read = await importFile(target, model, { path: 'people.json', format: 'json', result });
  expect(outlineParts({ collections: read.model.collections })).toEqual(
    outlineParts({ collections: model.collections }),
  );
  // The whole list is compared, so a warning about cars.people_id would fail as well.
  expect(read.warnings).toEqual(['These stay required, though some documents lack them: people.name.']);
});

test('a column without values stays if people have described or renamed it, and a key that they have removed stays away', async () => {
  // null and the empty list leave home and list as columns without values, which a later reading
  // could replace by tables.
  const model = await readDocument(getEmptyModel(target), { id: 1, home: null, list: [], cars: [{ wheels: 4 }] });
  // Looked up by the names that the first reading has given, so "list" is the key here although
  // the edit renames it.
  const edits: Readonly<Record<string, object>> = {
    id: { primaryKey: false },
    home: { description: 'Where' },
    list: { name: 'lines' },
  };
  // A field without an entry stays as it is, since spreading undefined adds nothing.
  const edit = (field: Field): Field => ({ ...field, ...edits[field.name ?? ''] });
  // Only the first table, people, is edited; cars keeps its primary key.
  const [people, ...others] = model.collections ?? [];
  const edited = { ...model, collections: [{ ...people!, properties: people?.properties?.map(edit) }, ...others] };
  const { collections } = await readDocument(edited, { id: 2, home: { zip: 1 }, list: [5], cars: [{ wheels: 4 }] });
  // The described home column stays beside the new home_id, and lines keeps its new name and takes
  // the list. id is still required but has no "*", and cars.people_id goes on referring to it as
  // int.
  expect(outlineParts({ collections })).toEqual([
    'people { id! int, home varchar, lines! json, home_id bigint }',
    'cars { id!* bigint, wheels! int, people_id int }',
    'home { id!* bigint, zip! int }',
  ]);
});

test('documents become tables also beside a column that an earlier version has made of an empty list', async () => {
  // Without normalization, such a column is as it was then.
  const path = 'people.json';
  // No options are passed, so the empty list becomes a json column of people.
  const result = await readText(readJson, { text: JSON.stringify({ id: 1, cars: [] }), target, path });
  const model = await mergeFile(target, getEmptyModel(target), { path, format: 'json', result });
  const { collections } = await readDocument(model, { id: 1, cars: [{ wheels: 4 }] });
  // The column stays, and the rows go to a table of the same name that refers to people.
  expect(outlineParts({ collections })).toEqual([
    'people { id!* int, cars json }',
    'cars { id!* bigint, wheels! int, people_id int }',
  ]);
});
