/*
 * Checks what becomes of a model when a source is read into it again: what people have edited must
 * stay, and what is new in the source must come in. A test usually reads some text into parts,
 * merges these into a model, edits that model by hand or with the application's own functions, and
 * merges the next version into the result. The same version is then often merged once more and has
 * to give an equal model, since an import that isn't stable would add changes with each run. Each
 * test passes its models along itself, so the order of the tests doesn't matter.
 */
import { expect, test } from 'vitest';
import { mapValues } from '../../common/records.ts';
import { couchbaseTarget, jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { mapFields } from '../../model/mapFields.ts';
import { getNewGuid } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit, pick } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { withSourceDigests } from '../../model/sourceDigest.ts';
import type { View } from '../../model/view.ts';
import { convertReferenceToAttribute } from '../../modelling/convert/references.ts';
import { changeItemAt } from '../../modelling/edits/changeItemAt.ts';
import { moveField } from '../../modelling/edits/moveField.ts';
import { replaceReferenceByAttributes } from '../../modelling/edits/referenceUse.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import { getEmptyEntity, getEmptyModel } from '../../modelling/items/newEntities.ts';
import { getField } from '../../modelling/items/newFields.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { joinFields } from '../../modelling/relationships/joinFields.ts';
import { updateReferenceNames } from '../../modelling/references/referenceNames.ts';
import { addUniqueKey } from '../../modelling/keys/setPrimaryKey.ts';
import { outlineTables } from '../../testing/exampleDdl.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { importFile, mergeFile, mergeOrder, readOrder } from '../../testing/mergeFile.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { withoutItems } from '../deletion/withoutItems.ts';
import { takeKeysAlong } from '../following/followMoves.ts';
import { followNames } from '../following/followNames.ts';
import { readMermaid } from '../mermaid/readMermaid.ts';
import { readMongoose } from '../mongoose/readMongoose.ts';
import { readDatabases } from '../mongoDb/readDatabases.ts';
import { getRenamedFields } from '../mongoDb/renamedOnServer.ts';
import type { FieldDraft } from '../drafts/draft.ts';
import { readDdl } from '../sql/readDdl.ts';
import { repairContainers } from '../modelFile/repairs/repairContainers.ts';
import { forgetRemovedColumns } from '../sql/views/forgetRemovedColumns.ts';
import { readXsd } from '../xsd/readXsd.ts';
import { readJson } from '../documents/readFile.ts';
import { convertEntityToJsonSchema } from '../jsonSchema/writeSchema.ts';
import { getFileParts } from './fileParts.ts';
import { importParts } from './importParts.ts';

/**
 * `required` is written even where it is empty. A caller that needs further keywords, such as
 * `definitions` or a root `oneOf`, spreads this object and adds them. The `$schema` entry is what
 * sets these objects apart from the sample documents below, which have none.
 */
const schema = (properties: object, required: readonly string[] = []) => ({
  $schema: 'http://json-schema.org/draft-07/schema#',
  type: 'object',
  properties,
  required,
});
/**
 * The smallest object that has a field of its own. Where an outline prints it as `object { zip
 * string }`, its content has outlasted the merge; a bare `object` would mean that it was lost.
 */
const address = { type: 'object', properties: { zip: { type: 'string' } } };
/**
 * `choose('oneOf', 'card', 'iban')` gives the field `a` two alternatives, one with `kind` and
 * `card`, the other with `kind` and `iban`. As `kind` is in both, it can't tell which alternative
 * of the model belongs to which one of the file: the second name has to.
 */
const choose = (keyword: string, ...names: readonly string[]) =>
  schema({ a: { [keyword]: names.map((name) => ({ type: 'object', properties: { kind: {}, [name]: {} } })) } });

// Each row has a target, what is read first, what is read next, and the fields that the entity has
// then. In an outline `!` stands behind a required field and `*` behind one of the primary key. In
// the first row `n` and `a` are required after `{ n: 1, a: … }` and lose their `!` once both are
// null. Their types stay, and so does `zip!`, because a null says nothing about what is inside of
// it.
test.each([
  ['null', polyglotTarget, { n: 1, a: { zip: '1' } }, { n: null, a: null }, 'n int, a object { zip! varchar }'],
  ['null', exampleTarget, { n: 1, a: { zip: '1' } }, { n: null, a: null }, 'n int, a json { zip! jsonString }'],
  ['no type', mongoDbTarget, schema({ a: address }), schema({ a: {} }), 'a document { zip string }'],
  [
    'one type or null',
    jsonTarget,
    schema({ a: address }),
    schema({ a: { anyOf: [address, { type: 'null' }] } }),
    'a any { anyOf { object { zip string }, null } }',
  ],
  [
    'one type after null',
    couchbaseTarget,
    schema({ a: { oneOf: [{ type: 'null' }, address] } }),
    schema({ a: address }),
    'KEY!* string, a object { zip string }',
  ],
  [
    'of a list',
    exampleTarget,
    { a: { zip: '1' }, b: [{ c: 1 }] },
    { a: [{ zip: '1' }], b: { c: 1 } },
    'a! json { jsonObject { zip! jsonString } }, b! json { c! jsonNumber }',
  ],
  [
    'one of',
    mongoDbTarget,
    choose('anyOf', 'card', 'iban'),
    choose('oneOf', 'card', 'iban'),
    'a document { oneOf { document { kind string, card string }, document { kind string, iban string } } }',
  ],
  [
    'another alternative',
    mongoDbTarget,
    choose('anyOf', 'card', 'iban'),
    choose('anyOf', 'cash', 'iban', 'card'),
    'a document { anyOf { document { kind string, card string }, document { kind string, cash string }, document { kind string, iban string } } }',
  ],
  [
    'a choice of documents',
    jsonTarget,
    schema({ a: address }),
    schema({ a: { oneOf: [{ type: 'object', properties: { x: {} } }, address] } }),
    'a any { oneOf { object { x any }, object { zip string } } }',
  ],
  [
    'the next version of a list',
    jsonTarget,
    schema({ a: { type: 'array', items: { properties: { ...address.properties, version: { const: 1 } } } } }),
    schema({ a: { type: 'array', items: { properties: { ...address.properties, version: { const: 2 } } } } }),
    'a array { object { zip string, version any } }',
  ],
  [
    'no null',
    jsonTarget,
    schema({ a: { type: ['string', 'null'] }, b: { type: ['integer', 'null'] } }),
    schema({ a: { type: 'string' }, b: { type: 'integer' } }),
    'a string, b integer',
  ],
  ['less', jsonTarget, schema({ a: address }, ['a']), schema({ a: address }), 'a object { zip string }'],
])('where a file tells %s now, fields are there once, and none is lost', async (_, target, before, after, expected) => {
  // The inner call runs first and reads `before` into an empty model. The outer one then reads
  // `after` into what came out, so `after` meets fields that are there already, which is what the
  // rows are about.
  const { collections } = await mergeOrder(target, await mergeOrder(target, getEmptyModel(target), before), after);

  // The whole outline is compared as one text. A field that came in a second time beside its
  // former self would make it longer, and a lost one shorter, so both kinds of mistakes fail here
  // without a check of their own.
  expect(outlineParts({ collections })).toEqual([`order { ${expected} }`]);
});

test('an index of a field in a shared definition stays as people have made it', async () => {
  // The index is on `to.zip`, and `to` only refers to the schema `address`. So the indexed field
  // isn't among the order's own fields, and the index has to be recognised by a path that leads
  // through a definition.
  const text = `const address = new Schema({ zip: String });
    const order = new Schema({ to: address });
    order.index({ 'to.zip': 1 });
    model('Order', order);`;
  const merge = async (model: Model) => {
    const result = await readText(readMongoose, { text, target: mongoDbTarget });
    return mergeFile(mongoDbTarget, model, { path: 'order.js', format: 'mongoose', result });
  };
  const first = await merge(getEmptyModel(mongoDbTarget));
  expect(await merge(first)).toEqual(first);
  // The direction is changed in the JSON text, since `replace` with a string changes the first
  // match and there is one indexed field. It does nothing if the text isn't found. That is why the
  // next line makes sure that `edited` differs: otherwise the last expectation would merely repeat
  // the one before.
  const edited: Model = JSON.parse(JSON.stringify(first).replace('"type":"ascending"', '"type":"descending"'));
  expect(edited).not.toEqual(first);
  expect(await merge(edited)).toEqual(edited);
});

test('an alternative that a person has deleted stays away, and so does its relationship', async () => {
  // `Click` and `Buy` become alternatives of one choice in `Event`. The `ref` in `Buy` points back
  // to `Event`, and it is the one relationship of this file, so it has to share the fate of its
  // alternative.
  const text = `const Event = model('Event', new Schema({}));
    Event.discriminator('Click', new Schema({ url: String }));
    Event.discriminator('Buy', new Schema({ cause: { type: ObjectId, ref: 'Event' } }));`;
  const merge = async (model: Model) => {
    const result = await readText(readMongoose, { text, target: mongoDbTarget });
    return mergeFile(mongoDbTarget, model, { path: 'event.js', format: 'mongoose', result });
  };
  const first = await merge(getEmptyModel(mongoDbTarget));
  expect(first.relationships).toHaveLength(1);
  // `toSpliced(1, 1)` takes out the second alternative, which is `Buy`. The copy leaves `first` as
  // it was. `Click` stays, and so does the last one with its `not`.
  const choices = mapFields(first, (field) =>
    field.choice === 'oneOf' ? { ...field, properties: field.properties?.toSpliced(1, 1) } : field,
  );
  // The relationship is taken out by hand, because its field `cause` went with the alternative.
  // The file still describes both, so this read would bring them back if nothing told that they
  // had been there before.
  const { collections, relationships } = await merge({ ...choices, relationships: [] });
  expect(outlineParts({ collections, relationships })).toEqual([
    'Event { _id!* objectId, oneOf { document { __t! string, url string }, document { not } } }',
  ]);
});

test('a foreign key gets the new ON DELETE of its script, and keeps it where that says nothing', async () => {
  // `rule` ends up directly behind the reference, so an empty one gives a foreign key without any
  // `ON DELETE`. The rest of the script is the same for all three reads.
  const merge = async (model: Model, rule: string) => {
    const text = `CREATE TABLE a (id int PRIMARY KEY); CREATE TABLE b (a int REFERENCES a (id) ${rule});`;
    const result = await readText(readDdl, { text, target: exampleTarget, options: { dialect: 'postgres' } });
    return mergeFile(exampleTarget, model, { path: 'a.sql', format: 'ddl', result });
  };
  const first = await merge(getEmptyModel(exampleTarget), 'ON DELETE CASCADE');
  const changed = await merge(first, 'ON DELETE SET NULL');
  // The same id shows that the relationship was changed in place. A merge that dropped it and made
  // another one would have the new rule, too, but would lose whatever else people had set on it.
  expect(changed.relationships).toMatchObject([{ id: first.relationships?.[0]?.id, relationshipOnDelete: 'SET NULL' }]);
  // A script without the clause doesn't count as one that takes the rule back: `SET NULL` from the
  // second read is still there after the third.
  expect(await merge(changed, '')).toMatchObject({ relationships: [{ relationshipOnDelete: 'SET NULL' }] });
});

test('a relationship follows its columns, and keeps what a person has made of it until these change', async () => {
  // `column` holds the constraints of `a.p`. They decide about both ends: `NOT NULL` makes the
  // parent's end '1' in place of '0..1', because each row then has a parent, and `UNIQUE` makes
  // the child's end '0..1' in place of '1..n', because no two rows can share one.
  const merge = async (model: Model, column: string) => {
    const text = `CREATE TABLE p (id int PRIMARY KEY); CREATE TABLE a (p int ${column} REFERENCES p (id));`;
    const result = await readText(readDdl, { text, target: exampleTarget, options: { dialect: 'postgres' } });
    return mergeFile(exampleTarget, model, { path: 'a.sql', format: 'ddl', result });
  };
  const ends = ({ relationships: [first] = [] }: Model) => [first?.parentCardinality, first?.childCardinality];
  const optional = await merge(getEmptyModel(exampleTarget), '');
  const required = await merge(optional, 'NOT NULL');
  // The last two reads both start from `required` and not from each other. So the third pair shows
  // what `UNIQUE` adds to a required column, and the fourth shows that the parent's end goes back
  // to '0..1' as soon as `NOT NULL` is gone.
  expect([optional, required, await merge(required, 'NOT NULL UNIQUE'), await merge(required, '')].map(ends)).toEqual([
    ['0..1', '1..n'],
    ['1', '1..n'],
    ['1', '0..1'],
    ['0..1', '1..n'],
  ]);

  // A person now says '0..n' where the import had said '1..n'. The column is read again with the
  // same `NOT NULL`, so there is no news that could outweigh this, and the parent's end stays '1'
  // as well.
  const relationships = required.relationships?.map((each) => ({ ...each, childCardinality: '0..n' as const }));
  expect(ends(await merge({ ...required, relationships }, 'NOT NULL'))).toEqual(['1', '0..n']);
});

// A size belongs to the type it came with. After `numeric(10,2)` comes `numeric(10)`, and a merge
// that only added what the script names would keep the old scale 2 beside the precision 10.
// Likewise `timestamp` must drop the 3, and `text` and `varchar(200)` must not end up with both a
// length and `hasMaxLength`.
test.each([
  ['text', 'varchar(200)', { length: 200 }],
  ['varchar(200)', 'text', { hasMaxLength: true }],
  ['numeric(10,2)', 'numeric(10)', { precision: 10 }],
  ['timestamp(3)', 'timestamp', {}],
])('a column that was %s has the size of %s, and no other', async (before, after, expected) => {
  for (const target of [exampleTarget, polyglotTarget]) {
    // Each target starts with a model of its own, and the inner loop reads both types into it one
    // after the other. The dialect stays `postgres` for both, so only the target differs between
    // the rounds.
    let model = getEmptyModel(target);
    for (const type of [before, after]) {
      const text = `CREATE TABLE t (a ${type});`;
      const result = await readText(readDdl, { text, target, options: { dialect: 'postgres' } });
      model = await mergeFile(target, model, { path: 'a.sql', format: 'ddl', result });
    }
    const [field = {}] = model.collections?.[0]?.properties ?? [];
    // All four properties are picked, and not only the expected ones, so a leftover of the former
    // type fails. `toEqual` ignores properties that are undefined, so a size that was cleared that
    // way counts as gone.
    expect(pick(field, ['length', 'hasMaxLength', 'precision', 'scale'])).toEqual(expected);
  }
});

test('a column keeps its size where a diagram or a document only has its type', async () => {
  // `mergeDiagram` is a constant that is declared further down. That works because this function
  // runs after the whole module has been evaluated; at the top level of the module the same call
  // would fail.
  const order = await mergeDiagram(getEmptyModel(exampleTarget), 'order { varchar(40) name }');
  const drawn = await mergeDiagram(order, 'order { string name }');
  const { collections } = await mergeOrder(exampleTarget, drawn, { name: 'x' });

  // Neither `string` in the diagram nor the text 'x' in the document says how long a name may be.
  // So the 40 of `varchar(40)` stays, unlike above, where a script names the new type in full.
  expect(collections).toMatchObject([{ properties: [{ length: 40 }] }]);
});

test('a table has the primary key of its newest script, and the unique keys that a person has added', async () => {
  const merge = async (model: Model, key: string) => {
    const text = `CREATE TABLE t (a int NOT NULL, b int NOT NULL, c int, PRIMARY KEY (${key}));`;
    const result = await readText(readDdl, { text, target: exampleTarget, options: { dialect: 'postgres' } });
    return mergeFile(exampleTarget, model, { path: 'a.sql', format: 'ddl', result });
  };
  // `slice(1)` leaves out `a`, so the added key is on `b` and `c`. `addUniqueKey` may give no
  // entity, in which case the table would stay as it is; the check for `compositeUniqueKey` below
  // would then fail in the first round.
  const addKey = (entity: Entity): Entity => {
    const fieldIds = entity.properties?.slice(1).map(({ id }) => id) ?? [];
    return addUniqueKey({ target: exampleTarget, entity, name: 'bc', fieldIds }) ?? entity;
  };
  // Lists the names of the fields that have this mark, in the order of the table's columns. It
  // doesn't show the order within a key, so the key `b, a` is expected as `a`, `b`.
  const listMarked = ({ collections: [table] = [] }: Model, mark: string) =>
    table?.properties?.flatMap((field) => (getProperty(field, mark) ? field.name : []));

  const read = await merge(getEmptyModel(exampleTarget), 'a, b');
  let model: Model = { ...read, collections: read.collections?.map(addKey) };
  // The model goes from round to round, so the primary key changes from `a, b` to `a`, then to
  // `b`, and then to both in the other order. Each step has to take the mark off the columns that
  // the new key lacks. In the second round `b` is in the primary key and in the person's unique
  // key at the same time, and must keep the latter.
  for (const [key, columns] of Object.entries({ a: ['a'], b: ['b'], 'b, a': ['a', 'b'] })) {
    model = await merge(model, key);
    expect(listMarked(model, 'primaryKey')).toEqual(columns);
    expect(listMarked(model, 'compositeUniqueKey')).toEqual(['b', 'c']);
  }
});

/**
 * Puts the header in front, so that callers only write the lines of their diagram. The path is the
 * same each time: to the merge, each diagram is a newer version of the one before.
 */
const mergeDiagram = async (model: Model, text: string) => {
  const result = await readText(readMermaid, { text: `erDiagram\n${text}`, target: exampleTarget });
  return mergeFile(exampleTarget, model, { path: 'a.mmd', format: 'mermaid', result });
};

test('a line of a diagram that joins fields by now isn’t there twice after the next import', async () => {
  const { relationships, ...model } = await mergeDiagram(getEmptyModel(exampleTarget), 'A ||--o{ B : owns');
  // Gives the drawn line one pair of fields, as if a person had joined these. The paths name the
  // tables' own ids and two made-up field ids. The defaults only satisfy the types, since both
  // ends are set for a line that was read from a diagram.
  const join = ({ parentCollection = '', childCollection = '', ...line }: RelationshipRecord): RelationshipRecord => ({
    ...line,
    parentCollection,
    childCollection,
    parentField: [[parentCollection, 'id']],
    childField: [[childCollection, 'owner']],
  });
  const joined = { ...model, relationships: relationships?.map(join) };

  // The diagram still has a line without fields, while the model's relationship has them. If
  // fields were part of what has to match, the line would be taken for a new one and there would
  // be two.
  expect((await mergeDiagram(joined, 'A ||--o{ B : owns')).relationships).toHaveLength(1);
});

test.each(['owns', '""'])('the line %s of a diagram joins fields as soon as the diagram has these', async (label) => {
  const drawn = await mergeDiagram(getEmptyModel(exampleTarget), `A ||--o{ B : ${label}`);
  // The second diagram has the same line, and now also a key `id` in `A` and a column `a_id` in
  // `B` that is marked as a foreign key. That is enough to tell which fields the line joins.
  const { relationships } = await mergeDiagram(drawn, `A ||--o{ B : ${label}\n A { int id PK }\n B { int a_id FK }`);

  // The id is the one from the first diagram, so the relationship was completed and not replaced.
  // The child's end has one path of two ids, table and column. An empty label has to work as well
  // as `owns`, although it can't tell one line from another.
  expect(relationships).toMatchObject([
    { id: drawn.relationships?.[0]?.id, childField: [[expect.any(String), expect.any(String)]] },
  ]);
});

test('two lines without a label stay two, whichever diagram has them first, and whichever has fields', async () => {
  const line = 'A ||--o{ B : ""';
  // There are two lines and two columns that could belong to either of them. The lines are alike
  // down to the empty label, so nothing but their number and order can keep them apart.
  const fields = 'A { int id PK }\n B { int billing_a_id FK\n int shipping_a_id FK }';
  const drawn = `${line}\n ${line}`;
  let model = await mergeDiagram(getEmptyModel(exampleTarget), line);
  // The first diagram has one line, and these four have two. Fields come, go and come back in
  // between. The count is checked in each round, because a line that was doubled in one round
  // might be matched away in the next.
  for (const text of [drawn, `${drawn}\n ${fields}`, drawn, `${drawn}\n ${fields}`]) {
    model = await mergeDiagram(model, text);
    expect(model.relationships).toHaveLength(2);
  }
  // Each line has to join a column of its own, one `billing_a_id` and the other `shipping_a_id`.
  // The paths are turned into text first, since a `Set` compares arrays by identity and would
  // count two even if both had the same column.
  expect(new Set(model.relationships?.map(({ childField }) => String(childField))).size).toBe(2);
});

test('of two lines without a label, one joins the fields that the diagram has by now', async () => {
  const drawn = await mergeDiagram(getEmptyModel(exampleTarget), 'A ||--o{ B : ""\n A ||--o{ B : ""');
  const { relationships } = await mergeDiagram(drawn, 'A ||--o{ B : ""\n A { int id PK }\n B { int a_id FK }');

  // There is one column for two lines. The first gets the one path, and the second keeps an empty
  // list, so the column isn't used twice and no line gets lost.
  expect(relationships?.map(({ childField }) => childField?.length)).toEqual([1, 0]);
});

test('a schema that is replaced by what it was stays the same, down to its keys and relationships', async () => {
  const text = `CREATE TABLE a (id int, n int, PRIMARY KEY (id, n), CHECK (id > 0));
    CREATE TABLE b (a int, n int, a2 int UNIQUE, FOREIGN KEY (a, n) REFERENCES a (id, n));`;
  let model = getEmptyModel(exampleTarget);
  // Reads into whatever `model` holds when it is called, so its result has to be assigned before
  // the next call. `importParts` is used directly, which lets `choose` answer 'replace': the
  // schema isn't merged but exchanged for the one that was read.
  const replace = async (): Promise<Model> => {
    const result = await readText(readDdl, { text, target: exampleTarget, options: { dialect: 'postgres' } });
    const files = [getFileParts(exampleTarget, model, { path: 'a.sql', format: 'ddl', result })];
    return (await importParts({ target: exampleTarget, model, files, choose: async () => 'replace' })).model;
  };
  model = await replace();

  // The comparison includes all ids. Composite keys, the check, the unique column and the foreign
  // key refer to columns by id, so a replaced table whose columns had got new ones would differ
  // here even if it looked the same.
  expect(await replace()).toEqual(model);
});

test('a computed column of a view keeps the type that somebody gave it', async () => {
  const text = 'CREATE TABLE t (a int); CREATE VIEW v AS SELECT a * 2 AS twice FROM t;';
  const result = await readText(readDdl, { text, target: exampleTarget, options: { dialect: 'postgres' } });
  const file = { path: 'a.sql', format: 'ddl', result } as const;
  // One result is merged twice, so the query can't be what changes. The only difference between
  // the two merges is the type that is set in between.
  const first = await mergeFile(exampleTarget, getEmptyModel(exampleTarget), file);
  const typed = mapFields(first, (field) => (field.name === 'twice' ? { ...field, type: 'numeric' } : field));
  expect(await mergeFile(exampleTarget, typed, file)).toMatchObject({ views: [{ properties: [{ type: 'numeric' }] }] });
});

/**
 * `money` is the type of the element `total`. With 'money' it refers to the simple type of that
 * name, and with 'decimal' it has the base of that type directly. The simple type is declared in
 * both cases.
 */
const xsd = (money: string) =>
  `<schema xmlns="http://www.w3.org/2001/XMLSchema"><simpleType name="money"><restriction base="decimal"/></simpleType>
   <complexType name="order"><sequence><element name="total" type="${money}"/></sequence></complexType></schema>`;

// In each row the first version refers to a definition, and the second has the same content in
// place of the reference. Nothing about the content has changed, so the model keeps its `#`
// references. That goes for the type of a key, for a part of another definition, and for a
// definition that belongs to an entity.
test.each([
  [
    'a key',
    exampleTarget,
    readDdl,
    'CREATE DOMAIN number AS int; CREATE TABLE a (id number PRIMARY KEY);',
    'CREATE TABLE a (id int PRIMARY KEY);',
    ['a { id!* #number }', '#number int'],
  ],
  [
    'a part of a definition',
    jsonTarget,
    readXsd,
    xsd('money'),
    xsd('decimal'),
    ['#money number', '#order object { total! #money }'],
  ],
  [
    'a part of an entity’s definition',
    jsonTarget,
    readJson,
    JSON.stringify({
      ...schema({ a: { $ref: '#/definitions/b' } }),
      definitions: { b: schema({ c: { $ref: '#/definitions/d' } }), d: address },
    }),
    JSON.stringify({ ...schema({ a: { $ref: '#/definitions/b' } }), definitions: { b: schema({ c: address }) } }),
    ['example { a #b }', '#b object { c #d }', '#d object { zip string }'],
  ],
])('%s that a person has made a definition stays one', async (_, target, reader, before, after, expected) => {
  let model = getEmptyModel(target);
  // Both versions go into one model, in this order. The dialect is passed to each of the three
  // readers alike, though it only means something where DDL is read.
  for (const text of [before, after]) {
    const result = await readText(reader, { text, target, options: { dialect: 'postgres' }, model });
    model = await mergeFile(target, model, { path: 'a', format: 'ddl', result });
  }
  const { collections, definitions } = model;
  // Definitions are either in an entity or in the model, depending on the source. Both lists are
  // joined, the entities' first, so that one expectation fits all rows.
  const own = collections?.flatMap((entity) => entity.definitions?.properties ?? []) ?? [];
  expect(outlineParts({ collections, definitions: [...own, ...(definitions?.properties ?? [])] })).toEqual(expected);
});

test('what a person made of a file’s objects outlasts the next import of that file', async () => {
  // `fee` is 1, 2.5 and null, while `total` is 1, 2.5 and again 1, as null falls back to 1. So
  // `fee` has several types and `total` has one, and the edits below have to reach both forms.
  const content = [1, 2.5, null].map((fee) => ({ zip: '1', customer: { id: 1 }, fee, total: fee ?? 1 }));
  const read = await mergeOrder(mongoDbTarget, getEmptyModel(mongoDbTarget), content);
  // Spreading `false` adds nothing, so types other than numbers come out as they were. `edit` uses
  // it on the field itself and on each of its `multipleTypes`.
  const asMoney = (type: Field): Field => ({ ...type, ...(type.type === 'numeric' && { mode: 'decimal128' }) });
  // Changes about everything that a person can change on a field. The name in the documents moves
  // to `code`, and the visible name becomes a new one. So the next import has to find `customer`
  // behind `The customer`, or it would add each field again.
  const edit = (field: Field): Field => ({
    ...asMoney(field),
    ...(field.multipleTypes && { multipleTypes: field.multipleTypes.map(asMoney) }),
    name: `The ${field.name}`,
    code: field.name ?? '',
    isActivated: false,
    ...(field.type === 'string' ? { sample: '12345' } : { additionalProperties: false }),
  });
  // The entity gets the same treatment as its fields: `order` is in `code` now, and its name is
  // another one.
  const collections = read.collections?.map((entity) => ({ ...entity, collectionName: 'The order', code: 'order' }));
  const edited = mapFields({ ...read, collections }, edit);

  expect((await mergeOrder(mongoDbTarget, edited, content)).collections).toEqual(edited.collections);
});

test('a list that an earlier version has put into a field of an object becomes one, with what people have written', async () => {
  // The list is first read as the field `order` of an object, the way an earlier version has
  // stored it. Later the same list is the root of the file.
  const list = { type: 'array', items: { type: 'object', properties: { zip: { type: 'string' } } } };
  const earlier = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), schema({ order: list }));
  const described = mapFields(earlier, (field) => ({ ...field, description: 'Ann' }));
  const { $schema } = schema({});
  // `$schema` is the only part of `schema({})` that is used, so the file has a list at its root
  // and neither `properties` nor `required`.
  const { collections } = await mergeOrder(jsonTarget, described, { $schema, ...list });

  const item = { arrayItem: true, properties: [{ name: 'zip', description: 'Ann' }] };
  // The entity itself has become the list, and the field that used to hold it is gone. 'Ann' on
  // `zip` shows that the old fields were carried over; had the list been read anew, that
  // description would be missing.
  expect(collections).toMatchObject([{ type: 'array', collectionName: 'order', properties: [item] }]);
});

test('a field that a person has put beside a schema’s choice outlasts the next import of that schema', async () => {
  const content = choose('oneOf', 'card', 'iban');
  const read = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), content);
  const note: Field = { id: 'note', name: 'note', type: 'string' };
  // `a` has a choice from the schema, and the person adds `note` to the same field. The schema
  // knows no such field, but it doesn't say either that it had one before, so the import has no
  // reason to remove it.
  const edited = mapFields(read, (field) =>
    field.name === 'a' ? { ...field, properties: [...(field.properties ?? []), note] } : field,
  );

  expect((await mergeOrder(jsonTarget, edited, content)).collections).toEqual(edited.collections);
});

test.each(['order', 'purchase'])('an entity in another container is found there, also as %s', async (name) => {
  const read = await mergeOrder(mongoDbTarget, getEmptyModel(mongoDbTarget), { id: 1 });
  // The container is renamed in both runs, the entity only in the second, where it is `purchase`.
  // In that run neither name is left that the file's own could be compared with, so the entity has
  // to be known by something else.
  const moved = {
    ...read,
    buckets: read.buckets?.map((container) => ({ ...container, name: 'sales' })),
    collections: read.collections?.map((entity) => ({ ...entity, collectionName: name })),
  };
  // `total` is new, so the merge really has something to add. One container and one entity in the
  // end mean that it was added to the moved entity, and not to a second `order`.
  const { buckets, collections } = await mergeOrder(mongoDbTarget, moved, { id: 1, total: 2 });

  expect([buckets?.length, ...outlineParts({ collections })]).toEqual([
    1,
    `${name} { id! integer32, total integer32 }`,
  ]);
  // A second container is added, so it is no longer plain where something new would belong. The
  // document `{ drink }` has no field in common with the known entity, is not taken for it, and
  // brings a container of its own, the third.
  const others = { ...moved, buckets: [...moved.buckets!, { id: 'crm', name: 'crm' }] };
  expect((await mergeOrder(mongoDbTarget, others, { drink: 'tea' })).buckets?.length).toBe(3);
});

test('a table that a person has moved to another schema, or out of all, is found there, and its old schema stays away', async () => {
  const text = `CREATE SCHEMA sales; CREATE SCHEMA stock; CREATE TABLE sales.orders (id int);
    CREATE TABLE stock.items (id int PRIMARY KEY); CREATE TABLE stock.places (item int REFERENCES stock.items (id));`;
  // `more` is appended to the script, so that the last step can add a table without repeating the
  // rest. The foreign key from `stock.places` to `stock.items` is there to be broken if either
  // table were read a second time.
  const merge = async (model: Model, more = '') => {
    const result = await readText(readDdl, {
      text: text + more,
      target: exampleTarget,
      options: { dialect: 'postgres' },
    });
    return mergeFile(exampleTarget, model, { path: 'a.sql', format: 'ddl', result });
  };
  // Prints each table behind the name of its container, in the order of the model. That order
  // counts in the last expectation.
  const outline = ({ buckets, collections }: Model) =>
    collections?.map(({ bucketId, collectionName }) => {
      const container = buckets?.find(({ id }) => id === bucketId);
      return `${container?.name}.${collectionName}`;
    });

  const read = await merge(getEmptyModel(exampleTarget));
  const [sales, stock] = read.buckets ?? [];
  // Puts the named tables into `sales`. The schemas that the model keeps are passed separately, so
  // leaving `stock` out of the list is the same as deleting that schema. A table that names a
  // schema and the schema's own list of tables must agree, which is why the result goes through
  // `repairContainers`.
  const move = (buckets: Model['buckets'], ...names: readonly string[]): Model => {
    const place = (table: Entity): Entity =>
      names.includes(table.collectionName) ? { ...table, bucketId: sales!.id } : table;
    return repairContainers({ ...read, buckets, collections: read.collections?.map(place) });
  };
  const items = move([sales!, stock!], 'items');
  // Takes the named tables out of all schemas. It isn't enough to remove `bucketId`: the schemas
  // also list their tables, so these lists are emptied first and are for `repairContainers` to
  // fill from the tables that still name a schema.
  const takeOut = (buckets: Model['buckets'], ...names: readonly string[]): Model => {
    const place = (table: Entity): Entity =>
      names.includes(table.collectionName) ? (omit(table, ['bucketId']) as Entity) : table;
    const emptied = buckets?.map((schema) => ({ ...schema, collectionIds: [] }));
    return repairContainers({ ...read, buckets: emptied, collections: read.collections?.map(place) });
  };
  // In the first of these models `items` is outside while `stock` still has `places`. In the
  // second both tables are outside and `stock` is deleted, so the script names a schema that must
  // not return.
  const outside = [takeOut([sales!, stock!], 'items'), takeOut([sales!], 'items', 'places')];
  for (const moved of [items, move([sales!], 'items', 'places'), ...outside])
    expect(omit(await merge(moved), ['quorvelanMeta'])).toEqual(omit(moved, ['quorvelanMeta']));

  // The script now has an `items` in both schemas, so the moved table can no longer stand for the
  // only one. Both must be there: `sales.items` has the place of the moved table in the list, and
  // `stock.items` is added at the end.
  const both = await merge(items, 'CREATE TABLE sales.items (id int);');
  expect(outline(both)).toEqual(['sales.orders', 'sales.items', 'stock.places', 'stock.items']);
});

test('tables and views stay in the schema that a person has renamed, also when others have left it', async () => {
  const target = exampleTarget;
  const read = async (model: Model) => {
    // Each view reads from one of the tables. Once `a` is out of the schema and `b` still in it,
    // `v` and `w` depend on tables in different places, and both views still have to be found.
    const text = `CREATE TABLE a (id int); CREATE TABLE b (id int);
      CREATE VIEW v AS SELECT id FROM a; CREATE VIEW w AS SELECT id FROM b;`;
    const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
    return mergeFile(target, model, { path: 'a.sql', format: 'ddl', result });
  };
  const { buckets = [], collections: [a, b] = [], ...model } = await read(getEmptyModel(target));
  // The schema is called `core` now, and its list of tables is emptied so that `repairContainers`
  // can fill it again. Without that, it would still name `a`, which has just lost its `bucketId`.
  const renamed = buckets.map((schema) => ({ ...schema, name: 'core', collectionIds: [] }));
  const left = omit(a!, ['bucketId']) as Entity;
  const edited = repairContainers({ ...model, buckets: renamed, collections: [left, b!] });
  const { views, collections } = await read(edited);
  // Only views and tables are compared. Since these include `bucketId`, a second schema with the
  // old name would show as soon as something was put into it.
  expect([views, collections]).toEqual([edited.views, edited.collections]);
});

test('a column that a person has dragged away is there once, and one that was removed comes back by name', async () => {
  const target = mongoDbTarget;
  // `city` and `phone` are the declarations of two columns. By changing one of them, a later read
  // can show whether news about a moved column arrive where the column is now.
  const read = async (model: Model, city = 'varchar(20)', phone = 'int') => {
    const text = `CREATE TABLE customers (id int PRIMARY KEY, city ${city}, phone ${phone}, vat int);
      CREATE TABLE towns (name varchar(20) REFERENCES customers (city));`;
    const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
    return importFile(target, model, { path: 'a.sql', format: 'ddl', result });
  };
  const { model } = await read(getEmptyModel(target));
  const [customers, towns] = model.collections!;
  const [id, city, phone] = customers!.properties!;
  // The three columns take three ways. `city` goes into a new document within the same table,
  // `phone` goes to `towns`, and `vat` is in neither list below, which is the same as a person
  // having removed it.
  const address: Field = { id: 'address', name: 'address', type: 'document', properties: [city!] };
  const collections = [
    { ...customers!, properties: [id!, address] },
    { ...towns!, properties: [...towns!.properties!, phone!] },
  ];
  // A path leads from the table through each document to the field. The column `city` has kept its
  // id but sits one level deeper, so the relationship needs the new path; no edit function runs
  // here that would adapt it.
  const parentField = [[customers!.id, 'address', city!.id]];
  const relationships = model.relationships!.map((each) => ({ ...each, parentField }));
  const again = await read({ ...model, collections, relationships }, 'varchar(30)');

  // `city` is found in `address` and `phone` in `towns`, so neither is added to `customers` again.
  // `vat` is nowhere in the model, so it comes back, behind what is there.
  expect(outlineParts({ collections: again.model.collections })).toEqual([
    'customers { id!* integer32, address document { city string }, vat integer32 }',
    'towns { name string, phone integer32 }',
  ]);
  // The longer `varchar(30)` has reached the column at its new place. The empty objects only stand
  // for neighbours: they match whatever is there, but their number counts.
  expect(again.model.collections).toMatchObject([{ properties: [{}, { properties: [{ maxLength: 30 }] }, {}] }, {}]);
  // Only the column that came back is named. The two that were moved haven't returned, so naming
  // them would be wrong.
  expect([again.model.relationships, again.returnedNames]).toMatchObject([[{ parentField }], ['customers.vat']]);
  expect((await read(again.model, 'varchar(30)')).model).toEqual(again.model);
  expect(again.missedNames).toEqual([]);

  // `phone` becomes `NOT NULL`, but it belongs to another table now, where this rule of
  // `customers` would not hold. So the tables stay as they are, and the column is reported
  // instead. The next read has nothing new about it and is silent.
  const changed = await read(again.model, 'varchar(30)', 'int NOT NULL');
  expect([changed.missedNames, changed.model.collections]).toEqual([['customers.phone'], again.model.collections]);
  expect((await read(changed.model, 'varchar(30)', 'int NOT NULL')).missedNames).toEqual([]);
});

test('a column comes back into all that has named it if a person has removed it, and not moved', async () => {
  const target = exampleTarget;
  // Each column is named by several things at once: `x` by the primary key, a check, both indexes
  // and the foreign key, for example, and `z` by a unique key, a check and an index. Their order
  // matters as well, as in `i`, which has `z` descending before `x`.
  const text = `CREATE TABLE a (x int, y int, z int, PRIMARY KEY (x, y), CONSTRAINT u UNIQUE (y, z),
      CONSTRAINT c CHECK (x > 0 AND y > 0), CHECK (z > 0));
    CREATE INDEX i ON a (z DESC, x); CREATE INDEX j ON a (x);
    CREATE TABLE b (v int, w int, CONSTRAINT fk FOREIGN KEY (v, w) REFERENCES a (x, y));`;
  const read = async (model: Model) => {
    const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
    return mergeFile(target, model, { path: 'a.sql', format: 'ddl', result });
  };
  const model = await read(getEmptyModel(target));
  // Collects the path of each column in both tables, five in all. The two loops below go through
  // this one array, so that paths can be compared by identity.
  const columns = model.collections!.flatMap(({ id, properties = [] }) => properties.map((field) => [id, field.id]));
  for (const path of columns) {
    // First the plain case: the column is removed with all that depends on it. The next line makes
    // sure that this has changed something, and only then does it mean anything that reading the
    // script again restores the full outline.
    const reduced = withoutItems({ target, model }, [path]);
    expect(outlineTables(reduced)).not.toEqual(outlineTables(model));
    expect(outlineTables(await read(reduced))).toEqual(outlineTables(model));

    // Then the other case: the same column goes to the other table. Here the script must change
    // nothing, because the column isn't gone. Putting it back into its old keys would undo the
    // move or double the column.
    const other = model.collections!.find(({ id }) => id !== path[0])!;
    const moved = moveField({ target, model }, path, { parentPath: [other.id] }).model;
    expect(outlineTables(await read(moved))).toEqual(outlineTables(moved));
    // What a person then removes beside it comes back to all keys and indexes that have named both.
    const listKeys = (each: Model) =>
      outlineTables(each).filter((line) => !/^actions|^reference|constrExpr/.test(line));
    for (const next of columns) {
      // Skips columns of the other table and the moved column itself. For the first of them, `x`,
      // that leaves `y` and `z`. `next === path` works since both come from the same array.
      if (next[0] !== path[0] || next === path) continue;
      // A key such as `(x, y)` may have lost `x` to the move and then `y` to the removal. When `y`
      // returns, the key has to be as it was after the move, with `y` and without `x`. Actions,
      // references and expressions of checks are left out of this comparison.
      expect(listKeys(await read(withoutItems({ target, model: moved }, [next])))).toEqual(listKeys(moved));
    }
  }

  // A check that a person has deleted by itself doesn't come back with a column that it hasn't named.
  const [a, b] = model.collections!;
  // All checks of `a` are deleted first, and its third column `z` afterwards. The script has a
  // check on `x` and `y` and another one on `z`.
  const unchecked = { ...model, collections: [{ ...a!, chkConstr: [] }, b!] };
  const { collections } = await read(withoutItems({ target, model: unchecked }, [[a!.id, a!.properties![2]!.id]]));
  // One object in the expected list means exactly one check. It is the one on `z`, which returns
  // together with its column. The check `c` doesn't name `z`, so the return of that column is no
  // reason to undo the deletion.
  expect(collections![0]).toMatchObject({ chkConstr: [{ constrExpression: 'z > 0' }] });
});

test('a column that comes back is in the queries again from which it went with its table’s, and in no other', async () => {
  const target = exampleTarget;
  const read = async (model: Model) => {
    // The four views use the table in different ways: `v` by name, `w` through `v`, `s` with a
    // star, and `o` like `v`, but it is edited differently below. So one column that returns has
    // to find its way through three kinds of queries.
    const text = `CREATE TABLE a (x int, y int, z int); CREATE VIEW v AS SELECT x, y, z FROM a;
      CREATE VIEW w AS SELECT y FROM v WHERE y > 0; CREATE VIEW s AS SELECT * FROM a; CREATE VIEW o AS SELECT x, y, z FROM a;`;
    const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
    return mergeFile(target, model, { path: 'a.sql', format: 'ddl', result });
  };
  const outline = ({ views = [] }: Model) =>
    views.map(({ selectStatement, properties = [] }) => [
      selectStatement,
      properties.map(({ name }) => name).join(' '),
    ]);
  const before = await read(getEmptyModel(target));
  const [a] = before.collections!;
  // The empty places skip `w` and `s`. Only `v` and `o` are edited by hand.
  const [v, , , o] = before.views!;
  // A person has renamed the table, filtered one view, and left a column out of another.
  const renamed = { ...before, collections: [{ ...a!, collectionName: 'b' }] };
  // Renaming the table changes only its name. `followNames` compares with the model from before
  // and carries the new name into the queries, so that they read from `b`, as the edit of `o`
  // below already assumes.
  const followed = followNames({ target, model: renamed, before });
  const edit = (view: View): View => {
    if (view.id === v!.id) return { ...view, selectStatement: `${String(view.selectStatement)} WHERE x > 0` };
    return view.id === o!.id
      ? { ...view, selectStatement: 'SELECT x, y FROM b', properties: view.properties!.slice(0, 2) }
      : view;
  };
  const model = { ...followed, views: followed.views!.map(edit) };
  // `y` is removed from the table and thereby from the queries, and the script brings it back. The
  // result must be the edited model: the filter on `v`, the new table name, and `y` at its old
  // position. The view `o` still had `y`, so it gets that column back, too.
  const again = await read(withoutItems({ target, model }, [[a!.id, a!.properties![1]!.id]]));
  expect(outline(again)).toEqual(outline(model));
  expect(await read(again)).toEqual(again);

  // That view stays as it is, also where its table loses the column later.
  const noted = forgetRemovedColumns(model, followed);
  // This time it is `z` that goes and returns. The person had taken `z` out of `o` before, and
  // `forgetRemovedColumns` has noted that by comparing the edited model with the one before. So
  // `z` returns to `v` and `s`, while `o` keeps its `x` and `y`.
  const back = await read(withoutItems({ target, model: noted }, [[a!.id, a!.properties![2]!.id]]));
  expect(outline(back)).toEqual(outline(model));
});

test('so is a column whose whole table comes back, also in a view of that view', async () => {
  const target = exampleTarget;
  // The query is kept apart, so that the expectations can derive the shortened one from it:
  // without `, b.y` it selects `a.x` and still joins `b`.
  const query = 'SELECT a.x, b.y FROM a JOIN b ON a.x = b.x';
  const read = (model: Model) =>
    readIn(
      'postgres',
      model,
      `CREATE TABLE a (x int); CREATE TABLE b (x int, y int); CREATE VIEW v AS ${query};
      CREATE VIEW w AS SELECT v.x, v.y FROM v;`,
    );
  const before = await read(getEmptyModel(target));
  // A path with a single id stands for the whole table `b`. With it goes `y`, first from `v` and
  // then from `w`, which has it only by way of `v`.
  const model = withoutItems({ target, model: before }, [[before.collections![1]!.id]]);
  expect(model.views).toMatchObject([
    { selectStatement: query.replace(', b.y', '') },
    { selectStatement: 'SELECT v.x FROM v' },
  ]);
  const again = await read(model);
  // Both views have `y` again. The first query is the same text as before, whereas in the second
  // one the column returns as a plain `y` beside `v.x`. `v` is the only source of that query, so
  // this still names the same column.
  expect(again.views).toMatchObject([
    { selectStatement: query, properties: [{ name: 'x' }, { name: 'y' }] },
    { selectStatement: 'SELECT v.x, y FROM v', properties: [{ name: 'x' }, { name: 'y' }] },
  ]);
  expect(await read(again)).toEqual(again);
});

// A row has the former query, what people have added, the new query, the columns expected of `v`,
// and the names that are reported as kept. If `SELECT x, y` becomes `SELECT z, x`, then `y` goes,
// unless somebody has described it or built a view on it. In these cases it stays behind the
// columns of the query. In the third row it stays although the new `x` is taken from that very
// column.
test.each([
  ['SELECT x, y FROM a', 'nothing', 'SELECT z, x FROM a', 'z x', []],
  ['SELECT x, y FROM a', 'a description', 'SELECT z, x FROM a', 'z x y', ['v.y']],
  ['SELECT x, y FROM a', 'a description', 'SELECT y AS x FROM a', 'x y', ['v.y']],
  ['SELECT x, y FROM a', 'a view', 'SELECT z, x FROM a', 'z x y', ['v.y']],
  ['SELECT x, y FROM a', 'nothing', 'SELECT x, y FROM a', 'x y', []],
  ['SELECT * FROM a', 'nothing', 'SELECT * FROM a WHERE x > 0', 'x y z mine', []],
])('a view that was %s, and of which people have %s, has the columns of %s', async (...given) => {
  const [query, written, newQuery, expected, keptNames] = given;
  const target = exampleTarget;
  const read = async (model: Model, select: string) => {
    const text = `CREATE TABLE a (x int, y int, z int); CREATE VIEW v AS ${select}; CREATE VIEW w AS SELECT x FROM v;`;
    const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
    return importFile(target, model, { path: 'a.sql', format: 'ddl', result });
  };
  const { model: before } = await read(getEmptyModel(target), query);
  const [a] = before.collections!;
  // The table gets a column that no script has. The queries that name their columns don't change
  // by that, but a star covers it, which is why the last row expects `mine` behind `x y z`.
  const added = { ...a!, properties: [...a!.properties!, { ...a!.properties![0]!, id: 'mine', name: 'mine' }] };
  const followed = followNames({ target, model: { ...before, collections: [added] }, before });
  const [v, w] = followed.views!;
  // Only the second kind of row gets the description, and only on `y`. In the other rows this is a
  // plain copy of the columns.
  const properties = v!.properties!.map((field) =>
    field.name === 'y' && written === 'a description' ? { ...field, description: 'mine' } : field,
  );
  // A view that no script has, and that shows `v.y`. It points to that column by `refIdPath`, so
  // the reference would lead nowhere if the merge removed `y` because the new query of `v` lacks
  // it.
  const shown = { id: 'own y', name: 'y', refIdPath: [v!.id, v!.properties![1]!.id] };
  const ofPeople = {
    ...w!,
    id: 'own',
    name: 'own',
    selectStatement: 'SELECT y FROM v',
    properties: [{ ...w!.properties![0]!, ...shown }],
  };
  const model = { ...followed, views: [{ ...v!, properties }, w!, ...(written === 'a view' ? [ofPeople] : [])] };

  const next = await read(model, newQuery);
  const names = next.model.views!.map((view) => view.properties!.map(({ name }) => name).join(' '));
  // The first entry is `v`, the second `w`, whose `x` must not suffer from what happens to `v`,
  // and the third is the person's own view, where there is one.
  expect([names, next.keptNames]).toEqual([[expected, 'x', ...(written === 'a view' ? ['y'] : [])], keptNames]);
  // The kept column stays in the model on the next read, but it is reported only once: the list of
  // names is empty as soon as the query is no news any more.
  const last = await read(next.model, newQuery);
  expect([last.model, last.keptNames]).toEqual([next.model, []]);
});

test('a view of a polyglot model has the columns of its new query, too', async () => {
  const read = async (model: Model, select: string) => {
    const text = `CREATE TABLE a (x int, y int, z int); CREATE VIEW v AS ${select};`;
    const result = await readText(readDdl, { text, target: polyglotTarget, model, options: { dialect: 'postgres' } });
    return mergeFile(polyglotTarget, model, { path: 'a.sql', format: 'ddl', result });
  };
  const first = await read(getEmptyModel(polyglotTarget), 'SELECT x, y FROM a');
  // `x` is in both queries, but at another position, `y` is gone and `z` is new. The expected list
  // has the order of the new query, so the known `x` must not simply stay in front.
  const next = await read(first, 'SELECT z, x FROM a');
  expect(next.views).toMatchObject([{ properties: [{ name: 'z' }, { name: 'x' }] }]);
  expect(await read(next, 'SELECT z, x FROM a')).toEqual(next);
});

// Each row changes the script in a place that names `total`, after that column has been moved to
// another table. An index or a key can't reach across tables, so the change isn't made, and
// `missedNames` tells where. In both rows with a primary key the column `o.total` is named as well
// as the key. The last row changes nothing and reports nothing.
test.each([
  ['an index', { index: ', n' }, ['o.i']],
  ['a new index', { more: 'CREATE INDEX j ON o (n, total)' }, ['o.j']],
  ['a check', { least: 1 }, ['o.c']],
  ['a primary key', { key: 'id, total' }, ['o.total', 'o.p']],
  ['a new primary key', { key: 'n, total' }, ['o.total', 'o.p']],
  ['nothing', {}, []],
])('%s gets no column that a person has moved to another table', async (_, changes, missedNames) => {
  const target = exampleTarget;
  // The defaults give the script as it was read first. Each row overrides one part: the tail of
  // the index, a further statement, the bound in the check, or the columns of the primary key.
  const read = async (model: Model, { index = '', more = '', least = 0, key = 'id' } = {}) => {
    const text = `CREATE TABLE t (id int PRIMARY KEY);
      CREATE TABLE o (id int, n int NOT NULL, total int, CONSTRAINT p PRIMARY KEY (${key}), CONSTRAINT c CHECK (total > ${least}));
      CREATE INDEX i ON o (total, id${index}); ${more}`;
    const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
    return importFile(target, model, { path: 'a.sql', format: 'ddl', result });
  };
  const { model } = await read(getEmptyModel(target));
  const [t, o] = model.collections!;
  // The third column of `o`, `total`, is taken by its path before the move. `takeKeysAlong` needs
  // this old path together with the new one.
  const oldPath = [o!.id, o!.properties![2]!.id];
  const move = moveField({ target, model }, oldPath, { parentPath: [t!.id] });
  // The field has moved, but what refers to it hasn't yet. This step takes care of the keys, the
  // next one of the names in queries. Both work on the result of the step before and are given the
  // original model too, to compare with.
  const left = takeKeysAlong({ target, model: move.model, before: model }, [{ oldPath, newPath: move.path }]);
  const moved = followNames({ target, model: left, before: model });

  const again = await read(moved, changes);
  // The tables look just as they did after the move, whatever the script has changed. The report
  // is all that is left of the news.
  expect([outlineTables(again.model), again.missedNames]).toEqual([outlineTables(moved), missedNames]);
  // The same script once more is no news, so even the report is empty now, and the model is the
  // same down to its notes.
  const last = await read(again.model, changes);
  expect([last.model, last.missedNames]).toEqual([again.model, []]);
});

test('a new column is no key by itself where a person has moved the other column of the key', async () => {
  const target = exampleTarget;
  const read = async (model: Model, columns: string) => {
    // `columns` closes the declaration of `o`. The first time it makes `n` the primary key, the
    // second time it adds the column `m` and makes the key `m, total`.
    const text = `CREATE TABLE t (id int); CREATE TABLE o (n int, total int, ${columns});`;
    const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
    return mergeFile(target, model, { path: 'a.sql', format: 'ddl', result });
  };
  const before = await read(getEmptyModel(target), 'PRIMARY KEY (n)');
  const [t, o] = before.collections!;
  const { model } = moveField({ target, model: before }, [o!.id, o!.properties![1]!.id], { parentPath: [t!.id] });
  const { collections } = await read(model, 'm int, PRIMARY KEY (m, total)');
  // `total` is in `t`, so of the new key only `m` is left in `o`. A key on `m` alone would claim
  // more than the script does, namely that no value of `m` is there twice. So `m` is merely
  // required, and `n` stays the key.
  expect(outlineParts({ collections })).toEqual(['t { id int, total int }', 'o { n!* int, m! int }']);
});

test('views and a new foreign key find a column in the table that a person has moved it to', async () => {
  const target = exampleTarget;
  // `rule` is added to the column `a.x` and `filter` to two of the queries, so that later reads
  // can change either one by itself. Both are empty at first.
  const readAll = async (model: Model, rule = '', filter = '') => {
    const text = `CREATE TABLE c (id int PRIMARY KEY); CREATE TABLE a (id int, x int ${rule}); CREATE TABLE b (id int);
      CREATE VIEW pairs AS SELECT a.x, b.id FROM a JOIN b ON a.id = b.id${filter};
      CREATE VIEW lines AS SELECT id, x FROM a${filter}; CREATE VIEW all_lines AS SELECT * FROM lines;`;
    const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
    return importFile(target, model, { path: 'a.sql', format: 'ddl', result });
  };
  // Most steps below need only the model. The one that also looks at the reported names calls
  // `readAll` itself.
  const read = async (...given: Parameters<typeof readAll>) => (await readAll(...given)).model;
  const before = await read(getEmptyModel(target));
  const [, a, b] = before.collections!;
  const place = { parentPath: [b!.id] };
  // Moves `x` from `a` to `b`. The view `pairs` already joins `b`, but `lines` reads from `a`
  // alone, and `all_lines` has its columns from `lines`.
  const { model } = moveField({ target, model: before }, [a!.id, a!.properties![1]!.id], place);
  const moved = followNames({ target, model, before });
  // In `pairs` the column is still in reach and becomes `b.x`. In `lines` it can't be named
  // without a join, so it is gone there. The text of the star stays, though it now stands for one
  // column less.
  expect(moved.views?.map(({ selectStatement }) => selectStatement)).toEqual([
    'SELECT b.x, b.id FROM a JOIN b ON a.id = b.id',
    'SELECT id FROM a',
    'SELECT * FROM lines',
  ]);

  // The script still has `x` in `a` and in both queries. None of this may come back, neither the
  // column nor the old text of the queries. The notes on the source are left out, since these may
  // change with a read.
  expect(omit(await read(moved), ['quorvelanMeta'])).toEqual(omit(moved, ['quorvelanMeta']));
  const joined = await read(moved, 'REFERENCES c (id)');
  expect(joined.views).toEqual(moved.views);
  const { collections, relationships } = joined;
  // The foreign key is declared on `a.x`, a column that `a` no longer has. It must start at `b.x`,
  // where the person has put it, and the queries remain as they were.
  expect(outlineParts({ collections, relationships })).toContain('b.x -> c.id (1..n)');
  expect(await read(joined, 'REFERENCES c (id)')).toEqual(joined);

  // So do queries that are new in the source.
  const filter = ' WHERE a.id > 0';
  // Now the queries themselves are new, and the script's text would overwrite the adapted one. It
  // is taken, filter included, but `x` is treated as before: `b.x` in the first view, and dropped
  // from the second.
  const filtered = await readAll(moved, '', filter);
  const outline = ({ views = [] }: Model) =>
    views.map(({ selectStatement, properties = [] }) => [selectStatement, ...properties.map(({ name }) => name)]);
  expect(outline(filtered.model)).toEqual([
    [`SELECT b.x, b.id FROM a JOIN b ON a.id = b.id${filter}`, 'x', 'id'],
    [`SELECT id FROM a${filter}`, 'id'],
    ['SELECT * FROM lines', 'id'],
  ]);
  // The move was the person's own decision and nothing has been given up because of it, so there
  // is nothing to report.
  expect([filtered.returnedNames, filtered.keptNames, filtered.missedNames]).toEqual([[], [], []]);
  expect(await read(filtered.model, '', filter)).toEqual(filtered.model);
});

test('the key of a bucket that a person has made for an entity keeps its name', async () => {
  const read = await mergeOrder(couchbaseTarget, getEmptyModel(couchbaseTarget), { id: 1 });
  // The key of a bucket is there twice, as `keyName` of the bucket and as the field with
  // `containerLevelKey` in the entity. Both are renamed alike here, since a difference between
  // them would be another case.
  const rename = (field: Field): Field => (field.containerLevelKey ? { ...field, name: 'New Field' } : field);
  const buckets = read.buckets?.map((bucket) => ({ ...bucket, name: 'sales', keyName: 'New Field' }));
  const moved = { ...mapFields(read, rename), buckets };

  const once = await mergeOrder(couchbaseTarget, moved, { id: 1 });
  // The document is read a second time, because the first read might keep the name and still note
  // something that makes the next one undo it. One key field in the outline also means that no
  // second `KEY` was added.
  const { collections } = await mergeOrder(couchbaseTarget, once, { id: 1 });

  expect(outlineParts({ collections })).toEqual(['order { New Field!* string, id! number }']);
});

test('the field that tells kinds of documents is marked where the model has it, unless people have marked another one', async () => {
  // Sets the mark on the field of this name and leaves all others as they are, other marks
  // included.
  const mark = (field: Field, name: string): Field => (field.name === name ? { ...field, documentKind: true } : field);
  const known = await mergeOrder(couchbaseTarget, getEmptyModel(couchbaseTarget), { type: 'order', kind: 'x' });
  const result = await readText(readJson, { text: '{"type": "order"}', target: couchbaseTarget, path: 'order.json' });
  // The text is read as usual, and the mark is then put on `type` by hand, in the parts that were
  // read. So what arrives is a source that says which field tells the kinds apart.
  const { collections: marked } = mapFields(result.parts as Model, (field) => mark(field, 'type'));
  const read = async (model: Model) => {
    // The parts are reduced to the collections. `mergeFile` gets the same marked field in both
    // calls, and the models that it is merged into differ only in whether a person has marked
    // `kind`.
    const file = { path: 'order.json', format: 'json', result: { ...result, parts: { collections: marked } } } as const;
    const { collections = [] } = await mergeFile(couchbaseTarget, model, file);
    return collections.flatMap(({ properties = [] }) => properties.filter((field) => field.documentKind));
  };

  // Each list has exactly one entry. In the second case that is `kind`: the source's mark doesn't
  // replace the person's, and it isn't added beside it either.
  expect(await read(known)).toMatchObject([{ name: 'type' }]);
  expect(await read(mapFields(known, (field) => mark(field, 'kind')))).toMatchObject([{ name: 'kind' }]);
});

// `a` and `b` have been drawn without a schema. Under the `mssql` dialect `a` and `dbo.a` mean the
// same table, so the first two rows find both, and the new `c` joins them outside. `s.a` is in
// another schema and therefore is another table. In the last row the script has nothing in common
// with the drawing, so `c` goes to `dbo`.
test.each([
  ['its own script', 'a b c', 'CREATE TABLE a (id int); CREATE TABLE b (id int); CREATE TABLE c (id int)'],
  ['a dump', 'a b c', 'CREATE TABLE dbo.a (id int); CREATE TABLE dbo.b (id int); CREATE TABLE dbo.c (id int)'],
  ['another schema', 'a b s.a', 'CREATE TABLE s.a (id int)'],
  ['other tables', 'a b dbo.c', 'CREATE TABLE c (id int)'],
])('tables that people have drawn outside of schemas are there once after reading %s', async (_, expected, text) => {
  const target = exampleTarget;
  // A drawn table has made-up ids and the same single column `id` as those of the scripts. It has
  // no `bucketId`, as there is no schema yet.
  const draw = (name: string): Entity => {
    const id = { id: `${name} id`, name: 'id', type: 'numeric', childType: 'int' };
    return { id: name, type: 'object', collectionName: name, properties: [id] };
  };
  const drawn = { ...getEmptyModel(target), buckets: [], collections: ['a', 'b'].map(draw) };
  const result = await readText(readDdl, { text, target, options: { dialect: 'mssql' } });
  const read = (model: Model) => mergeFile(target, model, { path: 'shop.sql', format: 'ddl', result });
  const model = await read(drawn);

  // The names get their dot here, so a table outside of all schemas, which isn't found in this
  // map, is printed without one.
  const names = new Map(model.buckets?.map(({ id, name }) => [id, `${name}.`]));
  expect(model.collections?.map((each) => (names.get(each.bucketId!) ?? '') + each.collectionName).join(' ')).toBe(
    expected,
  );
  // A second read must find what the first one has placed, also where the first has added a table
  // or a schema.
  expect((await read(model)).collections).toHaveLength(model.collections!.length);
});

/**
 * Reads a script into a model and merges it in one step. `path` matters for the merge, too: under
 * another one, a script counts as that of another project, as a row below shows. The default for
 * `dialect` is for values taken from a row, whose type allows undefined.
 */
const readIn = async (dialect = '', model: Model, text: string, path = 'shop.sql'): Promise<Model> => {
  const result = await readText(readDdl, { text, target: exampleTarget, model, options: { dialect } });
  return mergeFile(exampleTarget, model, { path, format: 'ddl', result });
};
/**
 * `create('a', 'public.b')` gives two statements in one line. All tables have the same columns, so
 * what tells them apart is their name and schema, never their content.
 */
const create = (...names: readonly string[]) => names.map((name) => `CREATE TABLE ${name} (id int, n int);`).join(' ');

test('the foreign key of a renamed table has the name of the database as soon as the old table is gone', async () => {
  // The table is called `old` or `new`, but its foreign key is `fk` in both scripts. As long as
  // both tables are in the model, the name is wanted twice.
  const describe = (table: string) =>
    `CREATE TABLE p (id int PRIMARY KEY); CREATE TABLE ${table} (a int, CONSTRAINT fk FOREIGN KEY (a) REFERENCES p (id));`;
  const first = await readIn('postgres', getEmptyModel(exampleTarget), describe('old'));
  const both = await readIn('postgres', first, describe('new'));
  // Deletes the former table, and with it goes the relationship that had this table at one end.
  // This leaves the name `fk` free.
  const left = withoutItems({ target: exampleTarget, model: both }, [
    [both.collections!.find(({ collectionName }) => collectionName === 'old')!.id],
  ]);
  const versions = [
    both,
    await readIn('postgres', both, describe('new')),
    await readIn('postgres', left, describe('new')),
  ];
  // With both tables in the model one foreign key is `fk` and the other `fk_1`, and reading again
  // doesn't count on to another suffix. Once the old table is gone, the same script gives the
  // remaining one the plain name.
  expect(versions.map(({ relationships }) => relationships?.map(({ name }) => name))).toEqual([
    ['fk', 'fk_1'],
    ['fk', 'fk_1'],
    ['fk'],
  ]);
});

// The first dialect is that of the first read, the second that of the next one, and the expected
// names come last, with a path where it differs. The schema is called `Shop` by then. A table
// without a schema, or in the default one of its dialect, is looked for there. If the script has
// both `dbo.a` and `public.a`, only the former is `Shop.a`. From another file, `a` is a new table
// in `public`.
test.each([
  ['in another dialect', ['mssql', 'postgres'], create('a', 'b', 'c'), 'Shop.a Shop.b Shop.c'],
  ["in the target's dialect", ['postgres', 'mssql'], create('a', 'b', 'c'), 'Shop.a Shop.b Shop.c'],
  ['after one without schemas', ['mysql', 'postgres'], create('a', 'b', 'c'), 'Shop.a Shop.b Shop.c'],
  ['without schemas', ['postgres', 'mysql'], create('a', 'b', 'c'), 'Shop.a Shop.b Shop.c'],
  ['as a dump', ['mssql', 'postgres'], create('public.a', 'public.b', 's.c'), 'Shop.a Shop.b s.c'],
  ['with both schemas', ['mssql', 'postgres'], create('dbo.a', 'public.a'), 'Shop.a Shop.b public.a'],
  ['of another project', ['mssql', 'postgres'], create('a', 'c'), 'Shop.a Shop.b public.a public.c', 'other.sql'],
])('a script that is read again %s has its tables where they are', async (_, dialects, text, expected, path?) => {
  const first = await readIn(dialects[0], getEmptyModel(exampleTarget), create('a', 'b'));
  // With a new name and an empty `code`, the schema itself no longer tells what it was called in
  // the script. The next read has to get that from elsewhere.
  const renamed = { ...first, buckets: first.buckets?.map((each) => ({ ...each, name: 'Shop', code: '' })) };
  const next = await readIn(dialects[1], renamed, text, path);

  const names = new Map(next.buckets?.map(({ id, name }) => [id, name]));
  const tables = next.collections?.map((each) => `${names.get(each.bucketId!)}.${each.collectionName}`);
  // The order counts as well: known tables keep their places, and new ones follow.
  expect(tables?.join(' ')).toBe(expected);
  expect(await readIn(dialects[1], next, text, path)).toEqual(next);
});

test('a migration in another dialect adds its tables to those that it names, and queries name their schema', async () => {
  const first = await readIn('mssql', getEmptyModel(exampleTarget), create('a', 'b'));
  // The migration is in another dialect and names no schema. It alters `a`, which is known, and
  // that tells where the new table `c` belongs. One container afterwards means that no `public`
  // was made for it.
  const migration = 'ALTER TABLE a ADD COLUMN x int; CREATE TABLE c (id int, a_id int);';
  const migrated = await readIn('postgres', first, migration, 'next.sql');
  expect(migrated.buckets).toHaveLength(1);

  const dump = `${create('public.a', 'public.b')} CREATE VIEW public.v AS SELECT a.n FROM public.a;`;
  const { views } = await readIn('postgres', migrated, dump);
  // The dump says `public`, but the model has these tables in `dbo`. The query must follow the
  // model, since otherwise it would name a schema that the model doesn't have.
  expect(views).toMatchObject([{ selectStatement: 'SELECT a.n FROM dbo.a' }]);
});

test('an entity that a person has taken out of its container stays outside', async () => {
  const { collections, ...read } = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), { id: 1 });
  // The container is deleted and the entity's `bucketId` removed, so nothing in the model points
  // to a container any more.
  const outside = { ...read, buckets: [], collections: collections?.map((entity) => omit(entity, ['bucketId'])) };

  // The same document leaves all as it is, including the empty list of containers. The next line
  // has a document with other fields. That one is new, and so it does get a container.
  expect(await mergeOrder(jsonTarget, outside, { id: 1 })).toEqual(outside);
  expect((await mergeOrder(jsonTarget, outside, { drink: 'tea' })).buckets?.length).toBe(1);
});

// Rows of a target, what was read first, the documents that come next, and the outline. Documents
// show examples and no rules, so they may widen a type but not narrow it. In the first row `n`
// stays `float` when a 1 follows 1.5, while `id` becomes `bigint`, because 5,000,000,000 is beyond
// the 2,147,483,647 of a 32-bit integer. A type that was given by a schema stays even if the
// documents have something else.
test.each([
  [exampleTarget, { n: 1.5, id: 1 }, { n: 1, id: 5_000_000_000 }, 'n! float, id! bigint'],
  [
    jsonTarget,
    schema({ a: { type: 'object', patternProperties: { '^[0-9-]+$': { type: 'integer' } } } }),
    { a: { '2020-01-01': 1, 7: { b: 1 }, note: 'x' } },
    'a object { ^[0-9-]+$ integer|object { properties multipleDocument { b! integer } }, note string }',
  ],
  [mongoDbTarget, { a: [1, 'x'], b: 2.5 }, { a: [1], b: 2 }, 'a! array { integer32|string }, b! double'],
  [
    jsonTarget,
    schema({ a: { anyOf: [address, { type: 'null' }] }, b: { allOf: [address] }, c: {} }),
    { a: { zip: '1' }, b: { zip: '1' }, c: 1 },
    'a any { anyOf { object { zip string }, null } }, b any { allOf { object { zip string } } }, c any',
  ],
  [
    jsonTarget,
    [{ a: { b: 1 } }, { a: null }],
    { a: { b: 1, c: 2 } },
    'a object|null { properties multipleDocument { b! integer, c integer } }',
  ],
  [
    jsonTarget,
    [
      { a: { b: 1 }, l: [1, 'x'] },
      { a: [1], l: [] },
    ],
    { a: 'x', l: [true] },
    'a! object|array|string { properties multipleDocument { b! integer }, items multipleArray { integer } }, l! array { integer|string|boolean }',
  ],
  [
    jsonTarget,
    { a: { b: 1.5 }, n: 1.5, s: 'x' },
    [
      { a: { b: 1, c: 2 }, n: 1, s: 'x' },
      { a: null, n: null, s: null },
    ],
    'a object|null { properties multipleDocument { b! number, c integer } }, n number|null, s string|null',
  ],
  [
    polyglotTarget,
    [{ a: '2020-01-01', b: null }, { a: 'soon' }],
    { a: '2020-01-01', b: '2020-01-01' },
    'a! varchar, b date',
  ],
  [
    mongoDbTarget,
    { a: { b: 1 }, l: [{ c: 1 }] },
    { a: 'x', l: {} },
    'a! document|string { properties multipleDocument { b! integer32 } }, l! array|document { items multipleArray { document { c! integer32 } }, properties multipleDocument }',
  ],
  [couchbaseTarget, { a: { b: 1 } }, { a: 'x' }, 'KEY!* string, a! object { b! number }'],
  [
    jsonTarget,
    { _id: 1, a: { b: 1 }, c: 1 },
    { a: { d: 1 } },
    '_id!* integer, a! object { b integer, d integer }, c integer',
  ],
  [
    couchbaseTarget,
    { a: null, l: null, n: { b: 1 } },
    { a: { b: 1 }, l: [1], n: null },
    'KEY!* string, a object { b! number }, l array { number }, n object { b! number }',
  ],
  [polyglotTarget, { a: '2020-01-01T10:00:00Z' }, { a: '2020-01-01' }, 'a! timestamp_ntz'],
  [mongoDbTarget, [{ a: 1 }, { a: null }], { a: 2.5 }, 'a numeric|null'],
  [jsonTarget, [{ a: 1.5 }, { a: null }], { a: 1 }, 'a number|null'],
  [jsonTarget, [{ a: 1 }, { a: null }], { a: 1.5 }, 'a number|null'],
  [mongoDbTarget, [{ a: 1.5 }, { a: 1 }], { a: 2 }, 'a! numeric'],
  [mongoDbTarget, { a: 1, b: 1.5 }, [{ a: 1.5 }, { a: 1, b: 1 }], 'a! numeric, b double'],
])(
  'documents take no type away that they don’t happen to show, and make nothing required (%#)',
  async (target, before, after, expected) => {
    // Both contents go through the same function. Whether one is a schema or a document shows only
    // in the content itself, so the rows can put a schema first and documents behind it.
    const { collections } = await mergeOrder(target, await mergeOrder(target, getEmptyModel(target), before), after);

    // Take `{ _id: 1, a: { b: 1 }, c: 1 }` and then `{ a: { d: 1 } }`. `c` is missing the second
    // time and loses its `!`. In `a`, neither `b` nor `d` is in both, so both are optional, and
    // `a` itself stays required. `_id` keeps its `!` as the key, although the second document
    // lacks it.
    expect(outlineParts({ collections })).toEqual([`order { ${expected} }`]);
  },
);

// A model that has seen documents one by one must not depend on that. In the first row `c` is in
// one of two objects and `a` is once null, and both have to come out the same way as if one file
// had held all three documents.
test.each([
  [{ a: { b: 1, c: 2 } }, { a: null }, { a: { b: 1 } }],
  [{ a: {} }, { a: { b: 1 } }],
  [{ a: [] }, { a: null }, { a: [{ b: 1 }] }],
  [{ a: '2020-01-01' }, { a: '2020-01-01T10:00:00Z' }],
  [{ a: '2020-01-01' }, { a: null }, { a: 'soon' }],
])('documents that are read one after the other say what they say together (%j, …)', async (...documents) => {
  // The models themselves would differ in their notes, so the schemas that are made from them are
  // compared. Keys that contain `GUID` or `examples` are dropped from the text, since ids and
  // samples depend on how something was read. As it is a text, the order of fields has to agree as
  // well.
  const write = (model: Model): string => {
    const [collection] = model.collections!;
    const options = { definitionsRender: 'internal', schemaType: 'standard' } as const;
    const schema = convertEntityToJsonSchema({ target: jsonTarget, model, collection: collection!, ...options });
    return JSON.stringify(schema, (key, value) => (/GUID|examples/.test(key) ? undefined : value));
  };
  const empty = getEmptyModel(jsonTarget);
  let model = empty;
  // Each document meets the model that all former ones have left. `empty` isn't changed by this,
  // so the last line can start from it again and read all of them at once.
  for (const document of documents) model = await mergeOrder(jsonTarget, model, document);
  expect(write(model)).toBe(write(await mergeOrder(jsonTarget, empty, documents)));
});

test('people’s format of a text stays where documents repeat themselves', async () => {
  const model = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), { a: '1/2/2020' });
  // The person says that the text is a date. The next documents have the same text and also a
  // null, so the field changes from one type to two.
  const edited = mapFields(model, (field) => ({ ...field, format: 'date' }));
  // The format has to move along with the type that it describes: it belongs to the entry for
  // texts, and the one for null has none.
  expect(await mergeOrder(jsonTarget, edited, [{ a: '1/2/2020' }, { a: null }])).toMatchObject({
    collections: [{ properties: [{ multipleTypes: [{ format: 'date' }, { type: 'null' }] }] }],
  });
});

test.each([jsonTarget, mongoDbTarget, polyglotTarget, exampleTarget])(
  'in $target.link, what a schema relaxes is relaxed in the model, but for what people have changed',
  async (target) => {
    // Each rule here is missing from `relaxed` below: the minimum, the pattern, the enumeration
    // and the ban on further properties. `n` is also an integer first and any number later. `own`
    // is the same in both, so that only the person changes it.
    const strict = {
      ...schema({
        n: { type: 'integer', minimum: 3 },
        t: { type: 'string', pattern: 'a', enum: ['a'] },
        own: { type: 'string' },
      }),
      additionalProperties: false,
    };
    const relaxed = schema({ n: { type: 'number' }, t: { type: 'string' }, own: { type: 'string' } });
    // Lists what is left to compare: whether further properties are allowed, where absence counts
    // as true, and then each field without ids, notes and samples. These differ between models
    // that have been read in different ways.
    const describe = ({ collections: [order] = [] }: Model) => [
      order!.additionalProperties ?? true,
      ...order!.properties!.map((field) => {
        // Documents are read as a "varchar" of that mode, which a schema doesn't name.
        const ofDocuments = field.mode === field.childType ? ['mode'] : [];
        return omit(field, ['id', 'GUID', 'quorvelanMeta', 'sample', 'examples', ...ofDocuments]);
      }),
    ];
    const empty = getEmptyModel(target);
    // The yardstick: what a model looks like that has never seen the strict version. Any rule that
    // outlasts the relaxed schema makes a difference to this.
    const fresh = describe(await mergeOrder(target, empty, relaxed));
    const documents = { n: 3, t: 'a', own: 'b' };
    // Documents come first here and the strict schema second, so the same fields have been
    // described by two sources.
    const sampled = await mergeOrder(target, await mergeOrder(target, empty, documents), strict);
    const strictOnly = await mergeOrder(target, empty, strict);
    // Earlier versions didn't note which source had said something.
    const digests = mapValues(strictOnly.quorvelanMeta!.sourceDigests!, (notes) => Object.values(notes).join(''));
    // Joins the notes of all sources on an object into one text, which is the form that earlier
    // versions have written. Such a model has to be relaxed just as well, though it can't tell who
    // has said what.
    const earlier = withSourceDigests(strictOnly, digests);
    // Four ways to have got to the strict state: from the schema alone, with the notes of an
    // earlier version, after documents, and with the same documents read once more after the
    // schema.
    for (const first of [strictOnly, earlier, sampled, await mergeOrder(target, sampled, documents)]) {
      // The person puts a pattern on `own`. The relaxed schema has no pattern there, but the
      // strict one had none either, so that is no rule which was taken back.
      const edited = mapFields(first, (field) => (field.name === 'own' ? { ...field, pattern: 'b' } : field));
      expect(describe(await mergeOrder(target, edited, relaxed))).toEqual(
        fresh.map((field) => ((field as Field).name === 'own' ? { ...(field as Field), pattern: 'b' } : field)),
      );
    }
  },
);

test('a schema that says what new fields mean anyway is no change', async () => {
  const names = ['string', 'number', 'object'];
  // One field of each type, named after it, made the way the application makes new ones. So they
  // have the defaults of new fields and nothing that was read.
  const properties = names.map((type) => getField({ target: jsonTarget, type, data: { name: type } }));
  const order = { ...getEmptyEntity(), type: 'object', collectionName: 'order', properties };
  const model = { ...getEmptyModel(jsonTarget), collections: [order] };
  const written = convertEntityToJsonSchema({ target: jsonTarget, model, collection: order, schemaType: 'standard' });
  // `additionalProperties: true` stands before the spread, so a value that the written schema has
  // itself would win. Otherwise the schema spells out what is true without it. Neither the entity
  // nor `changedIds` may show that as a change.
  const { model: again, changedIds } = await readOrder(jsonTarget, model, { additionalProperties: true, ...written });
  expect([again.collections, changedIds]).toEqual([[order], []]);
});

test('a sample goes with the type that it had, or takes the form of the new one', async () => {
  const first = await mergeOrder(exampleTarget, getEmptyModel(exampleTarget), { a: 'abc', b: 1, c: true });
  const types = schema({ a: { type: 'integer' }, b: { type: 'string' }, c: { type: 'string' } });
  const { collections } = await mergeOrder(exampleTarget, first, types);
  // 'abc' is no integer, so the sample of `a` goes with its old type. The number and the boolean
  // can be written as texts, so `b` and `c` keep them as '1' and 'true'.
  expect(collections?.[0]?.properties?.map(({ sample }) => sample)).toEqual([undefined, '1', 'true']);
});

test('what a person requires stays required when the same documents are read again', async () => {
  const documents = [{ name: 'a', phone: '1' }, { name: 'b' }];
  const first = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), documents);
  const [order] = first.collections!;
  // `own` is a field that no document has. `name` is in both documents and `phone` in one, so the
  // import itself would require only `name`. After the next line all three are required, two of
  // them by the person's decision.
  const properties = [...order!.properties!, { id: 'own', name: 'own', type: 'string' }];
  const required = properties.map((field) => ({ ...field, required: true }));
  const edited = { ...first, collections: [{ ...order!, properties: required }] };
  const { collections } = await mergeOrder(jsonTarget, edited, documents);
  expect(outlineParts({ collections })).toEqual(['order { name! string, phone! string, own! string }']);
  // The new document lacks `name`, which all former ones had. That it was required came from the
  // documents, so they can take it back. `phone` and `own` were required by the person against
  // what documents had shown, and stay so.
  const less = await mergeOrder(jsonTarget, edited, [{ phone: '1' }]);
  expect(outlineParts({ collections: less.collections })).toEqual([
    'order { name string, phone! string, own! string }',
  ]);
});

test('samples take no type away, and a validator beside them says what its own documents may be now', async () => {
  const target = mongoDbTarget;
  const read = async (model: Model, kind: 'double' | 'int32', bsonType: string) => {
    // The id contains the kind, so it differs between the two reads, and the collections have to
    // be found by their names. Each has one field `total` of that kind.
    const describe = (name: string, options: object) => ({
      draft: { id: `${name} ${kind}`, name, fields: [{ name: 'total', kind }] },
      options: { ...options },
      indexes: [],
    });
    // The validator is only attached to the second collection. It names a type for `total` that
    // changes along with the kind that was found.
    const validator = { $jsonSchema: { properties: { total: { bsonType } } } };
    const collections = [describe('sampled', {}), describe('validated', { validator })];
    // `readDatabases` is called with a ready answer in place of a server: `found` has what a
    // connection would have told. `report` and `ask` do nothing, since no step here needs a
    // person.
    const request = { target, model, earlier: [], options: {}, report: () => {}, ask: async () => false };
    const found = { databases: [{ name: 'shop', collections, views: [] }], links: [], warnings: [] };
    return mergeFile(target, model, { path: 'shop', format: 'instance', result: readDatabases(request, found) });
  };
  const { collections } = await read(await read(getEmptyModel(target), 'double', 'double'), 'int32', 'int');

  const modes = collections?.map(({ properties }) => properties?.find(({ name }) => name === 'total')?.mode);
  // The sampled collection has shown a double and then an int32. Samples don't take back what
  // others have shown, so its mode is left open. In the validated one the rule says `int` now, and
  // a rule replaces its former version.
  expect(modes).toEqual(['', 'integer32']);
});

test.each(['json', 'instance'] as const)(
  'a kind of number that people have chosen stays, whatever documents have had before, and these are named (%s)',
  async (format) => {
    const target = mongoDbTarget;
    // Each value becomes a document with the single field `total`. The text is read as JSON for
    // both formats, and the format only tells the merge what kind of source it is.
    const read = async (model: Model, ...values: readonly number[]) => {
      const text = JSON.stringify(values.map((total) => ({ total })));
      const result = await readText(readJson, { text, target, path: 'order.json' });
      return importFile(target, model, { path: 'order.json', format, result });
    };
    const choose = (model: Model): Model =>
      mapFields(model, (field) => (field.name === 'total' ? { ...field, mode: 'integer32' } : field));
    // A fraction and a whole number are read into separate models. The first field is a double,
    // which a person then turns into an `integer32`; the second gets that kind from the document.
    const fractions = (await read(getEmptyModel(target), 7.5)).model;
    const whole = (await read(getEmptyModel(target), 7)).model;
    const chosen = choose(fractions);
    // After the person's choice, 2 and 3 fit the chosen kind. These reads must not make it look as
    // if the documents had set it, or the next fraction could change it.
    const fitting = (await read((await read(chosen, 2)).model, 3)).model;
    // The kind is the same as in `whole`, but without the notes nothing tells that a document has
    // set it. So it has to be treated as a person's choice.
    const byHand = omit(whole, ['quorvelanMeta']) as Model;
    // Reads a fraction into the given model and returns the kind that `total` has then, followed
    // by the warnings. Both are compared at once: a kind that stays must be accompanied by its
    // message, and one that changes must not.
    const tell = async (model: Model) => {
      const { model: after, warnings } = await read(model, 2.5);
      return [after.collections?.[0]?.properties?.find(({ name }) => name === 'total')?.mode, ...warnings];
    };
    for (const model of [chosen, fitting, byHand, (await read(byHand, 2)).model])
      expect(await tell(model)).toEqual(['integer32', 'total stays "integer32", though some documents have "double".']);
    // Only documents have shown whole numbers so far.
    expect(await tell(whole)).toEqual(['']);
  },
);

test('exported documents name the texts that can’t be the date or the id that the model has', async () => {
  const target = mongoDbTarget;
  const definitions = getEmptyModel(target).definitions!;
  const model = modelOf([entity('order', [field('placed', 'date'), field('buyer', 'objectId')])], { definitions });
  // Texts that could be a date in ISO form and an object id, which is 24 hexadecimal digits. They
  // are used below as plain texts and in the extended JSON of MongoDB.
  const [day, id] = ['2024-01-31T10:00:00Z', '65b2c3d4e5f60718293a4b5c'];
  // The first document has texts that can't be converted. The second has fitting texts, as an
  // export may write them, and the third names the types with `$date` and `$oid`. The last two
  // agree with the model and must not cause any message.
  const { model: after, warnings } = await readOrder(target, model, [
    { placed: 'soon', buyer: 'Ann' },
    { placed: day, buyer: id },
    { placed: { $date: day }, buyer: { $oid: id } },
  ]);
  // The types stay what people have chosen. The two messages name one value each, since 'soon' and
  // 'Ann' are the only ones that don't fit.
  expect(outlineParts({ collections: after.collections })).toEqual(['order { placed date, buyer objectId }']);
  expect(warnings).toEqual([
    'Documents have values in order.placed that the model doesn’t allow: "soon".',
    'Documents have values in order.buyer that the model doesn’t allow: "Ann".',
  ]);
});

test('a database names the values that an enumeration lacks', async () => {
  const target = mongoDbTarget;
  const read = async (model: Model, value: string) => {
    const state = { name: 'state', kind: 'string', valuesFound: [value] } as const;
    // The value also serves as the id of the collection, so the two reads have different ids and
    // the collection is recognised by its name `order`. `valuesFound` carries what was seen in the
    // documents.
    const collections = [{ draft: { id: value, name: 'order', fields: [state] }, options: {}, indexes: [] }];
    const request = { target, model, earlier: [], options: {}, report: () => {}, ask: async () => false };
    const found = { databases: [{ name: 'shop', collections, views: [] }], links: [], warnings: [] };
    const file = { path: 'shop', format: 'instance', result: readDatabases(request, found) } as const;
    return importParts({ target, model, files: [getFileParts(target, model, file)], choose: async () => 'merge' });
  };
  const { model } = await read(getEmptyModel(target), 'open');
  const edited = mapFields(model, (field) => (field.name === 'state' ? { ...field, enum: ['open'] } : field));
  // The enumeration was written by a person and allows only `open`. The database has `lost`, which
  // isn't added to the list but reported, with the path of the field.
  const { warnings } = await read(edited, 'lost');
  expect(warnings).toEqual(['Documents have values in order.state that the model doesn’t allow: "lost".']);
});

test('a database changes nothing once a person has moved a list to another collection, whatever is in it', async () => {
  const target = mongoDbTarget;
  // `names` are the fields of the documents in the list `lines`, which belongs to `orders`.
  // `people` has nothing but its `_id`.
  const read = (model: Model, ...names: readonly string[]) => {
    const children = names.map((name) => ({ name, kind: 'int32' }) as const);
    // The item of the list has no name, only a kind and children. So the moved list has to be
    // recognised together with an unnamed level inside of it.
    const lines = { name: 'lines', kind: 'array', children: [{ kind: 'document', children }] } as const;
    const describe = (name: string, fields: readonly FieldDraft[]) => ({
      draft: { id: getNewGuid(), name, fields: [{ name: '_id', kind: 'int32' } as const, ...fields] },
      options: {},
      indexes: [],
    });
    const collections = [describe('orders', [lines]), describe('people', [])];
    const request = { target, model, earlier: [], options: {}, report: () => {}, ask: async () => false };
    const found = { databases: [{ name: 'shop', collections, views: [] }], links: [], warnings: [] };
    return mergeFile(target, model, { path: 'shop', format: 'instance', result: readDatabases(request, found) });
  };
  const model = await read(getEmptyModel(target), 'sku', 'count');
  const [orders, people] = model.collections!;
  // `orders` has `_id` first and `lines` second, so index 1 is the list. It goes to `people` with
  // all that it contains.
  const moved = moveField({ target, model }, [orders!.id, orders!.properties![1]!.id], { parentPath: [people!.id] });
  expect(await read(moved.model, 'sku', 'count')).toEqual(moved.model);

  // Now `count` is gone and `price` is new within the moved list. Whatever this read makes of
  // that, the next one with the same fields must leave it alone, or a nightly import would never
  // come to rest.
  const later = await read(moved.model, 'sku', 'price');
  expect(await read(later, 'sku', 'price')).toEqual(later);
});

test('a collection that is empty tonight changes nothing, and forgets no name that its fields have on the server', async () => {
  const target = mongoDbTarget;
  // Without any names the collection has no fields, as if no document had been found in it. The
  // draft has a new id each time.
  const read = (model: Model, ...names: readonly string[]) => {
    const fields = names.map((name) => ({ name, kind: 'string' }) as const);
    const collections = [{ draft: { id: getNewGuid(), name: 'people', fields }, options: {}, indexes: [] }];
    const request = { target, model, earlier: [], options: {}, report: () => {}, ask: async () => false };
    const found = { databases: [{ name: 'shop', collections, views: [] }], links: [], warnings: [] };
    return mergeFile(target, model, { path: 'shop', format: 'instance', result: readDatabases(request, found) });
  };
  const model = await read(getEmptyModel(target), 'name', 'home');
  // An empty collection tells nothing about its fields, so it is no reason to remove them or to
  // make them optional.
  expect(await read(model)).toEqual(model);

  const less = await read(model, 'name');
  // `home` wasn't in the documents of the last read, and just then a person renames it. So the
  // model can learn the server's name only from what it has noted earlier.
  const renamed = mapFields(less, (field) => (field.name === 'home' ? { ...field, name: 'address' } : field));
  const listRenamed = (each: Model) => [...getRenamedFields(each, each.collections![0]!)];
  expect(listRenamed(renamed)).toEqual([['home', 'address']]);
  // A read that doesn't show the field at all must not make the model forget that the server calls
  // it `home`. Only when documents have `address`, as in the next line, is there nothing left to
  // rename.
  expect(listRenamed(await read(renamed, 'name'))).toEqual([['home', 'address']]);
  expect(listRenamed(await read(renamed, 'name', 'address'))).toEqual([]);
});

// Both rows have the same drafts and indexes, and differ in whether the collection has a
// validator. With one, no field has a `!`, as the validator lists none as required, although the
// drafts say so of `total` and `coupon`.
test.each([
  [
    'without a validator',
    {},
    '{ _id* integer32, total! integer32, coupon! numeric, lines array { document { sku string } } }',
  ],
  [
    'with one',
    { validator: { $jsonSchema: { properties: { total: { bsonType: 'int' } } } } },
    '{ _id* integer32, total integer32, coupon numeric, lines array { document { sku string } } }',
  ],
])('a field that only an index names tonight stays as it was, in a collection %s', async (_, options, expected) => {
  const read = async (model: Model, fields: readonly FieldDraft[]) => {
    // The second index leads into the list `lines`, so an index can name a nested field too. The
    // drafts of `lines` have no `sku`: that field is in the outline because of the index alone.
    const indexes = ['coupon', 'lines.sku'].map((name) => ({ name, key: { [name]: 1 } }));
    const collections = [{ draft: { id: getNewGuid(), name: 'orders', fields }, options, indexes }];
    const request = {
      target: mongoDbTarget,
      model,
      earlier: [],
      options: {},
      report: () => {},
      ask: async () => false,
    };
    const found = { databases: [{ name: 'shop', collections, views: [] }], links: [], warnings: [] };
    const result = readDatabases(request, found);
    return mergeFile(mongoDbTarget, model, { path: 'shop', format: 'instance', result });
  };
  // The coupon is a constant because it is read twice: here along with the others, and at the end
  // into a model that has known it only by its index.
  const coupon = { name: 'coupon', kind: 'number', values: { required: true, minimum: 3 } } as const;
  const first = await read(getEmptyModel(mongoDbTarget), [
    { name: '_id', kind: 'int32', values: { primaryKey: true } },
    { name: 'total', kind: 'int32', values: { required: true } },
    coupon,
    { name: 'lines', kind: 'array', children: [{ kind: 'document', children: [] }] },
  ]);
  // No drafts this time, so the indexes are the only source for `coupon` and `sku`. An index
  // doesn't tell a type, and it must not replace the one that is known.
  const { collections } = await read(first, []);
  expect(outlineParts({ collections })).toEqual([`orders ${expected}`]);
  // The outline leaves out details such as the minimum 3 of the coupon, so the fields are compared
  // in full as well. The indexes are, too, since they refer to the fields by id.
  expect(collections?.[0]?.properties).toEqual(first.collections?.[0]?.properties);
  expect(collections?.[0]?.indexes).toEqual(first.collections?.[0]?.indexes);

  // What only an index has named may become anything.
  const unknown = await read(getEmptyModel(mongoDbTarget), []);
  // Here the index came first and there is no known type to protect. So the first draft that has
  // one decides, and `coupon` becomes a number.
  const known = await read(unknown, [coupon]);
  expect(known.collections?.[0]?.properties?.find(({ name }) => name === 'coupon')).toMatchObject({ type: 'numeric' });
});

test('documents and schemas don’t switch off how a database validates them', async () => {
  const target = mongoDbTarget;
  // A validator without a level. MongoDB then validates strictly, which is why the model says
  // 'Strict' after this read.
  const validator = { options: { validator: { $jsonSchema: schema({ a: {} }) } } };
  const levelAfter = async (content: object) => {
    const model = await mergeOrder(target, await mergeOrder(target, getEmptyModel(target), validator), content);
    return model.collections?.map(({ validationLevel }) => validationLevel);
  };

  // Documents know nothing of levels, and `b` isn't even in the validator. The level is a property
  // of the collection, so their silence can't change it, and neither can a plain schema in the
  // next line. Only a source that names a level does, as the last one shows with `off`.
  expect(await levelAfter({ a: 1, b: 2 })).toEqual(['Strict']);
  expect(await levelAfter(schema({ b: {} }))).toEqual(['Strict']);
  expect(await levelAfter({ options: { ...validator.options, validationLevel: 'off' } })).toEqual(['Off']);
});

test('a view of a database shows the fields that its pipeline names now', async () => {
  const target = mongoDbTarget;
  // `total` is what the pipeline projects. The 1 of the first read takes over the field of that
  // name, while '$sum' puts the value of the field `sum` under the name `total`.
  const read = (model: Model, total: unknown) => {
    const fields = ['total', 'sum'].map((name) => ({ name, kind: 'int32' }) as const);
    const collections = [{ draft: { id: getNewGuid(), name: 'orders', fields }, options: {}, indexes: [] }];
    const views = [{ name: 'totals', options: { viewOn: 'orders', pipeline: [{ $project: { total } }] } }];
    const request = { target, model, earlier: [], options: {}, report: () => {}, ask: async () => false };
    const found = { databases: [{ name: 'shop', collections, views }], links: [], warnings: [] };
    return mergeFile(target, model, { path: 'shop', format: 'instance', result: readDatabases(request, found) });
  };
  const { collections, views } = await read(await read(getEmptyModel(target), 1), '$sum');
  const sum = collections?.[0]?.properties?.find(({ name }) => name === 'sum');
  // The name of the view's field is the same in both reads, so only `ref` can tell that it now
  // comes from `sum`. `_id` is there because `$project` keeps it unless it is excluded.
  expect(views?.[0]?.properties).toMatchObject([{ name: '_id' }, { name: 'total', ref: sum?.id }]);
});

test.each([
  [
    'a Mongoose file',
    readMongoose,
    'shop.js',
    (...names: readonly string[]) =>
      [
        ...names.map((name) => `const ${name} = new Schema({ street: String, city: String }, { _id: false });`),
        `model('Order', new Schema({ ship: ${names[0]}, bill: ${names.at(-1)} }));`,
        `model('Person', new Schema({ home: ${names.at(-1)}, work: ${names[0]} }));`,
      ].join('\n'),
  ],
  [
    'a JSON Schema',
    readJson,
    'order.json',
    (...names: readonly string[]) => {
      // `ship` refers to the first name and `bill` to the last. With one name these are the same
      // definition, with two they aren't. Through `near` each definition also refers to the first
      // one, so that with a single name it contains itself.
      const [ship, bill] = [names[0], names.at(-1)].map((name) => ({ $ref: `#/definitions/${name}` }));
      const place = { type: 'object', properties: { street: {}, city: { type: 'string' }, near: ship } };
      const definitions = Object.fromEntries(names.map((name) => [name, place]));
      return JSON.stringify({ ...schema({ ship, bill }), definitions });
    },
  ],
])('a definition that has another name now, in %s or in the model, stays the only one', async (...given) => {
  const [, reader, path, write] = given;
  const target = mongoDbTarget;
  const merge = async (model: Model, text: string) => {
    const result = await readText(reader, { text, target, model, path });
    return mergeFile(target, model, { path, format: reader === readJson ? 'json' : 'mongoose', result });
  };
  const first = await merge(getEmptyModel(target), write('address'));
  // The person changes a field within the definition. Its name and description show later whether
  // the definition was kept or read anew, which its own name couldn't tell.
  const edited = mapFields(first, (field) =>
    field.name === 'city' ? { ...field, name: 'town', description: 'ours' } : field,
  );
  // Renames the definitions, and also the fields, whose names are in `names`, and leaves the
  // others. References carry the name of their definition, so `updateReferenceNames` has to run
  // after it.
  const rename = (model: Model, names: Readonly<Record<string, string>>): Model =>
    updateReferenceNames(mapFields(model, (field) => ({ ...field, name: names[field.name ?? ''] ?? field.name })));
  // Starts with the definition under the name that the file had, and then with one that the person
  // has called `home`. In the inner loop the file changes the name five times, among others to
  // `home` itself and back to `place`. Each time the model must stay what it was, apart from its
  // notes.
  for (const known of [edited, rename(edited, { address: 'home' })]) {
    let model = known;
    for (const name of ['place', 'site', 'address', 'home', 'place']) {
      model = await merge(model, write(name));
      expect(omit(model, ['quorvelanMeta'])).toEqual(omit(known, ['quorvelanMeta']));
      expect(await merge(model, write(name))).toEqual(model);
    }
  }

  // Here the file has kept its name and only the person has changed it. So the old name in the
  // file is no news, and the definition stays `place`.
  const byPerson = rename(first, { address: 'place' });
  expect(await merge(byPerson, write('address'))).toEqual(byPerson);

  for (const name of ['address', 'place']) {
    // The first merge may change the file's name for the definition, and the second adds another
    // one, `site`, with the same content. Equal content is no reason to take both for one: the
    // known one stays `address`, and `site` is new.
    const two = await merge(await merge(first, write(name)), write(name, 'site'));
    const all = [two.definitions, ...two.collections!.map((entity) => entity.definitions)];
    expect(all.flatMap((block) => block?.properties?.map((each) => each.name) ?? [])).toEqual(['address', 'site']);
    // The person exchanges the two names, while the file has them as before. Content and names
    // would both suggest to change them back, so the definitions have to be recognised by what was
    // noted when they were read.
    const swapped = rename(two, { address: 'site', site: 'address' });
    expect(await merge(swapped, write(name, 'site'))).toEqual(swapped);
  }
});

test.each([
  [
    'schema of an entity',
    jsonTarget,
    readJson,
    'order.json',
    (isNew: boolean) => {
      // With `isNew` the field `zip` is gone from `party`, and the definition `address` is gone as
      // a whole. The field `home` has the same content as that definition, but in place and in
      // both versions.
      const party = { type: 'object', properties: { name: {}, ...(!isNew && { zip: {} }) } };
      const definitions = { party, ...(!isNew && { address }) };
      return JSON.stringify({ ...schema({ home: address, by: { $ref: '#/definitions/party' } }), definitions });
    },
    ['order.party.zip', 'order.address'],
  ],
  [
    'script with types',
    exampleTarget,
    readDdl,
    'order.sql',
    (isNew: boolean) =>
      `CREATE TYPE party AS (name text${isNew ? '' : ', zip text'}); CREATE TABLE a (home int, b party);`,
    ['party.zip'],
  ],
])('what the definitions of a %s have lost is named, and nothing that people have made one', async (...given) => {
  const [, target, reader, file, write, lost] = given;
  const read = async (model: Model, text: string) => {
    const result = await readText(reader, { text, target, model, path: file });
    return importFile(target, model, { path: file, format: reader === readJson ? 'json' : 'ddl', result });
  };
  const { model } = await read(getEmptyModel(target), write(false));
  const [entity] = model.collections!;
  // `home` is the first field in both rows and becomes the person's definition below. `b` or `by`,
  // which refers to `party`, stays as it is.
  const [home, ...others] = entity!.properties!;
  // The former field is moved into the entity's block of definitions under its own id, and a
  // reference with a new id takes its place. No file has a definition of that name.
  const block = { ...entity!.definitions!, properties: [...entity!.definitions!.properties!, home!] };
  const path = { ref: home!.id, refIdPath: [entity!.id, block.id, home!.id], $ref: '#/definitions/home' };
  const reference: Field = { id: 'new', name: 'home', type: 'reference', refType: 'internal', ...path };
  const edited = { ...entity!, properties: [reference, ...others], definitions: block };
  const { keptNames } = await read({ ...model, collections: [edited] }, write(true));
  // `zip` and, in the schema's row, `address` are in the model though the file has lost them, so
  // both are named. `home` isn't in the file's definitions either, but it never was, so it must
  // not be listed.
  expect(keptNames).toEqual(lost);
});

test('fields whose notes happen to look the same stay apart', async () => {
  // The names aren't interchangeable. What is noted for some of these fields looks alike, although
  // the fields differ, and other names would probably not lead to that. Whoever edits them takes
  // the point out of this test.
  const nested = {
    phone_price: { type: 'integer' },
    date: { type: 'object', properties: { path: { type: 'string' } } },
    item_payee: { type: 'object', properties: { id: { type: 'integer' } } },
    user_bic: { type: 'object', properties: { id: { type: 'string' }, no: { type: 'integer' } } },
  };
  const flat = { label_child: { type: 'integer' }, right_end: { type: 'string' } };
  const read = async (model: Model, content: object) => {
    const result = await readText(readJson, { text: JSON.stringify(content), target: jsonTarget, path: 'order.json' });
    return importFile(jsonTarget, model, { path: 'order.json', format: 'json', result });
  };
  const { model } = await read(getEmptyModel(jsonTarget), schema({ ...nested, ...flat }));
  const again = await read(model, schema({ ...nested, ...flat }));
  expect([again.model, again.keptNames]).toEqual([model, []]);
  // Only `right_end` has changed. It is the sixth field, four nested ones and `label_child` being
  // in front of it, and the new type has to arrive there and not at a field whose notes look the
  // same.
  const next = await read(model, schema({ ...nested, ...flat, right_end: { type: 'boolean' } }));
  expect(next.model.collections![0]!.properties![5]).toMatchObject({ name: 'right_end', type: 'boolean' });
  // `label_child` is left out at first and is new in the read after. Since another field's notes
  // may look like its own, it could be mistaken for one that was there before and was deleted. It
  // must simply be added, in the order of the file, and not be reported as returned.
  const { model: earlier } = await read(getEmptyModel(jsonTarget), schema({ ...nested, right_end: flat.right_end }));
  const later = await read(earlier, schema({ ...nested, ...flat }));
  expect(later.model.collections![0]!.properties!.map(({ name }) => name)).toEqual(Object.keys({ ...nested, ...flat }));
  expect([later.returnedNames, later.missedNames]).toEqual([[], []]);
});

test('a definition under another name gets a new field, and no message says that references were replaced', async () => {
  // The definition has `zip` and `city`, and further fields if a caller adds some. The name is
  // used in the reference and in the definitions, so both change together.
  const write = (name: string, properties: object) =>
    JSON.stringify({
      ...schema({ by: { $ref: `#/definitions/${name}` } }),
      definitions: { [name]: { type: 'object', properties: { zip: {}, city: {}, ...properties } } },
    });
  const read = async (model: Model, text: string) => {
    const result = await readText(readJson, { text, target: jsonTarget, model, path: 'order.json' });
    return importFile(jsonTarget, model, { path: 'order.json', format: 'json', result });
  };
  const { model } = await read(getEmptyModel(jsonTarget), write('address', {}));
  const renamed = await read(model, write('place', {}));
  // The file has already renamed the definition to `place` in the read before, and now it gets
  // `street`. This must extend the known definition: one definition is left, and `replaced` is
  // empty because the reference leads where it led before.
  const { replaced, model: next } = await read(renamed.model, write('place', { street: {} }));
  expect([replaced, next.collections?.[0]?.definitions?.properties?.length]).toEqual([[], 1]);
});

test.each([
  ['nothing new', {}, '#company'],
  ['another reference', { by: '#/definitions/person' }, '#person'],
  ['a definition without a rule that it had', { required: [] }, '#party'],
])('a person has chosen another definition for a field, and now its schema has %s', async (_, news, expected) => {
  // `party` has the one field `vat`, which is required unless a row says otherwise, and `person`
  // is a second definition that the reference can be turned to.
  const describe = ({ by = '#/definitions/party', required = ['vat'] }) => ({
    ...schema({ by: { $ref: by } }),
    definitions: { party: schema({ vat: { type: 'string' } }, required), person: address },
  });
  const first = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), describe({}));
  const company = { id: 'company', name: 'company', type: 'string' };
  const definitions = { id: 'definitions', type: 'definitions' as const, properties: [company] };
  const refIdPath = [first.id, definitions.id, company.id];
  // Points the field to a definition of the model, `company`, in place of the one from the schema.
  // Id, path and `$ref` all have to name the same definition.
  const chosen = { refType: 'model', ref: company.id, refIdPath, $ref: '#model/definitions/company' } as const;
  const collections = first.collections?.map((entity) => ({
    ...entity,
    properties: entity.properties?.map((field) => ({ ...field, ...chosen })),
  }));

  const next = await mergeOrder(jsonTarget, { ...first, collections, definitions }, describe(news));
  // The person's choice lasts as long as the schema says what it said before. If the reference in
  // the file changes, that is newer than the choice and wins. In the last row the reference is the
  // same, but what it leads to is not, and that counts as news as well.
  expect(outlineParts({ collections: next.collections })).toEqual([`order { by ${expected} }`]);
});

test.each([
  ['as it is', 'oneOf', 'oneOf', 'oneOf'],
  ['any of them', 'anyOf', 'oneOf', 'anyOf'],
  ['all of them', 'allOf', 'oneOf', 'allOf'],
  ['as it is, and the schema hasn’t', 'oneOf', 'anyOf', 'anyOf'],
] as const)('a person has left a choice %s', async (_, chosen, told, expected) => {
  // The alternatives are the same in all rows, a text and the address. Only the keyword changes,
  // so the result shows whether the person's or the schema's is taken.
  const describe = (choice: string) => schema({ paid: { [choice]: [{ type: 'string' }, address] } });
  const first = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), describe('oneOf'));
  // The model is changed, and the notes on what the schema had said are still there. They make the
  // difference between the last row and the others: `told` is 'oneOf' as before in three rows, so
  // the person's choice stays, and 'anyOf' is new in the last one.
  const edited = mapFields(first, (field) => (field.choice ? { ...field, choice: chosen } : field));
  const next = await mergeOrder(jsonTarget, edited, describe(told));
  expect(outlineParts({ collections: next.collections })).toEqual([
    `order { paid any { ${expected} { string, object { zip string } } } }`,
  ]);
});

test.each([
  [
    'a field',
    { oneOf: [['card', 'code'], ['iban']] },
    'oneOf { object { card string, code string }, object { iban string } }',
  ],
  [
    'an alternative',
    { oneOf: [['card'], ['iban'], ['bill']] },
    'oneOf { object { card string }, object { iban string }, object { bill string } }',
  ],
  ['another kind', { anyOf: [['card'], ['iban']] }, 'anyOf { object { card string }, object { iban string } }'],
])('a choice that people have made a definition stays one, and gets %s from its schema', async (_, told, expected) => {
  // Turns short lists into alternatives: `{ oneOf: [['card'], ['iban']] }` becomes a `oneOf` of
  // two objects with one text field each. This keeps the rows down to the names that matter.
  const describe = (choices: Readonly<Record<string, readonly (readonly string[])[]>>) => {
    const alternative = (names: readonly string[]) => ({
      type: 'object',
      properties: Object.fromEntries(names.map((name) => [name, { type: 'string' }])),
    });
    return schema({ pay: { type: 'object', ...mapValues(choices, (each) => each.map(alternative)) } });
  };
  const first = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), describe({ oneOf: [['card'], ['iban']] }));
  const [order] = first.collections!;
  const [pay] = order!.properties!;
  const use = { refType: 'model', ref: 'shared', refIdPath: [first.id, 'definitions', 'shared'] } as const;
  // The reference takes over the id of the field `pay`, while its former content goes to the
  // model's definitions under the id `shared`. So the file's `pay` still finds the field by id,
  // but what it says about the choice has to go on to the definition.
  const reference = { ...use, id: pay!.id, name: 'pay', type: 'reference', $ref: '#model/definitions/pay' };
  const edited: Model = {
    ...first,
    definitions: { id: 'definitions', type: 'definitions', properties: [{ ...pay!, id: 'shared' }] },
    collections: [{ ...order!, properties: [reference] }],
  };
  const { collections = [], definitions } = await mergeOrder(jsonTarget, edited, describe(told));
  // The field is still a reference, and the new field, alternative or keyword is in the
  // definition. Had the merge put the choice back in place, the first line would show an object.
  expect(outlineParts({ collections, definitions: definitions!.properties! })).toEqual([
    'order { pay #pay }',
    `#pay object { ${expected} }`,
  ]);
});

test('a definition that people have shared, and to which its own table refers no more, doesn’t come back', async () => {
  // `party` uses `address`, and the order uses only `party`. So `address` is needed by nothing but
  // that one reference within a definition.
  const read = {
    ...schema({ by: { $ref: '#/definitions/party' } }),
    definitions: { party: schema({ home: { $ref: '#/definitions/address' } }), address },
  };
  const first = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), read);
  const [entity] = first.collections!;
  const [party, shared] = entity!.definitions!.properties!;
  const company = { id: 'company', name: 'company', type: 'string' };
  // The person makes `address` a definition of the model, beside a new one called `company`. It
  // keeps its id, but the entity doesn't have it any more.
  const definitions = { id: 'definitions', type: 'definitions' as const, properties: [shared!, company] };
  const refIdPath = [first.id, definitions.id, company.id];
  const chosen = { refType: 'model', ref: company.id, refIdPath, $ref: '#model/definitions/company' } as const;
  // Then the field in `party` is turned from `address` to `company`. After that nothing in the
  // entity refers to `address`, though the file still has both the definition and the reference.
  const properties = [{ ...party!, properties: party!.properties!.map((field) => ({ ...field, ...chosen })) }];
  const edited = {
    ...first,
    definitions,
    collections: [{ ...entity!, definitions: { ...entity!.definitions!, properties } }],
  };

  const next = await mergeOrder(jsonTarget, edited, read);
  // The entity has `party` alone. If `address` were added to it again because the file has it,
  // there would be one in the model and another one here.
  expect(next.collections?.[0]?.definitions?.properties?.map(({ name }) => name)).toEqual(['party']);
});

test('what people write in the place of a reference outlasts the next reading of its definition', async () => {
  // The element `sale` has a part `of` with the type `order`. Its closing tag is missing here and
  // is added by the next statement, in front of the end of the schema.
  const order =
    '<element name="sale"><complexType><sequence><element name="of" type="order"/></sequence></complexType>';
  const text = xsd('money').replace('</schema>', `${order}</element></schema>`);
  const read = async (model: Model) => {
    const result = await readText(readXsd, { text, target: jsonTarget, model, path: 'a.xsd' });
    return mergeFile(jsonTarget, model, { path: 'a.xsd', format: 'xsd', result });
  };
  const first = await read(getEmptyModel(jsonTarget));
  const [sale] = first.collections!;
  // Replaces the reference by the content of its definition, as a person may do. The copy then
  // gets new ids, since the definition still has the old ones, and the fixed id `of` at its top.
  const content = convertReferenceToAttribute(jsonTarget, sale!.properties![0]!, first);
  const inPlace = { ...sale!, properties: [renewIds(content, { id: 'of' }).item] };
  // Reads the file once with the content in place, so that the model has notes on the copied
  // fields before the person changes them.
  const known = await read({ ...first, collections: [inPlace] });
  // Only the id is left of each copied field; name, type and description are the person's. So
  // nothing but the id and the notes can link it to the field in the definition.
  const write = (each: Field): Field => ({ id: each.id, name: 'total', type: 'string', description: 'ours' });
  const [{ properties: [of] = [], ...entity }] = known.collections as [Entity];
  const edited = { ...entity, properties: [{ ...of!, properties: of!.properties!.map(write) }] };
  // The file still has a reference there. Neither the reference nor the original fields of the
  // definition may come back beside what was written.
  const { collections } = await read({ ...known, collections: [edited] });
  expect(collections).toEqual([edited]);
});

test('a relationship that people have drawn is named where its field is gone with a new type', async () => {
  const write = (party: object) => ({
    ...schema({ id: {}, by: { $ref: '#/definitions/party' } }),
    definitions: { party },
  });
  const known = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), write(address));
  const [order] = known.collections!;
  const [id, by] = order!.properties!;
  const zip = order!.definitions!.properties![0]!.properties![0]!;
  // The child's path goes from the order through the field `by` and the definition that it refers
  // to, down to `zip`. So the relationship ends in a field that isn't part of the order itself,
  // and it depends on the definition having it.
  const ends = { parentField: [[order!.id, id!.id]], childField: [[order!.id, by!.id, by!.ref!, zip.id]] };
  const drawn = joinFields({ target: jsonTarget, model: known, ...ends });
  // The name 'ours' marks the relationship as the person's and makes it recognisable in the
  // message.
  const model = { ...known, relationships: drawn.map((each) => ({ ...each, name: 'ours' })) };
  const read = async (party: object) => {
    const text = JSON.stringify(write(party));
    const result = await readText(readJson, { text, target: jsonTarget, model, path: 'order.json' });
    return importFile(jsonTarget, model, { path: 'order.json', format: 'json', result });
  };
  expect((await read(address)).warnings).toEqual([]);
  // If `party` becomes a number, it has no `zip` any more and the relationship has lost one end.
  // The file never had this relationship and can't restore it, so it is named. The line before
  // shows that an unchanged file causes no message.
  expect((await read({ type: 'number' })).warnings).toEqual(['These were in what was replaced, and are gone: ours.']);
});

test('a key that an import makes is named as lost only where its schema has lost what the key leads to', async () => {
  const write = (...names: readonly string[]) => {
    const address = { type: 'record', name: 'Address', fields: [{ name: 'zip', type: 'string' }] };
    // Avro defines a named record once and refers to it by name afterwards. So the first field has
    // the whole record, and the others have the text 'Address'.
    const fields = names.map((name, index) => ({ name, type: index === 0 ? address : 'Address' }));
    return JSON.stringify({ type: 'record', name: 'Order', fields });
  };
  const path = 'order.avsc';
  const read = async (text: string, model: Model) => {
    // With normalization the record becomes a table of its own, and the order gets a key column
    // for each field that uses it, such as `work_id`.
    const options = { normalization: true };
    const result = await readText(readJson, { text, target: exampleTarget, model, path, options });
    return importFile(exampleTarget, model, { path, format: 'json', result });
  };
  const { model } = await read(write('home', 'work'), getEmptyModel(exampleTarget));
  // The columns of these keys aren't in the file under their names, as the import has made them.
  // Still they aren't lost as long as `home` and `work` are there. Without `work`, its key leads
  // to nothing in the file, and then it is named.
  expect((await read(write('home', 'work'), model)).keptNames).toEqual([]);
  expect((await read(write('home'), model)).keptNames).toEqual(['order.work_id']);
});

/**
 * Three fields, of which `city` has a description that comes from the schema itself. The person's
 * own words go to the other two.
 */
const party = { type: 'object', properties: { name: {}, mail: {}, city: { description: 'Town' } } };
test.each([
  ['a record is a text', party, { type: 'string' }],
  ['one type of a choice is left', { oneOf: [party, address] }, address],
])('what people have written in fields that are gone is named where %s by now', async (_, before, after) => {
  const known = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), schema({ buyer: before }));
  // `name` is renamed and `mail` gets a comment, while `city` is left alone. So two of the three
  // fields have something that the file can't bring back.
  const model = mapFields(known, (field) => {
    if (field.name === 'name') return { ...field, name: 'called' };
    return field.name === 'mail' ? { ...field, comments: 'Ours' } : field;
  });
  const text = JSON.stringify(schema({ buyer: after }));
  const result = await readText(readJson, { text, target: jsonTarget, model, path: 'order.json' });
  const { warnings } = await importFile(jsonTarget, model, { path: 'order.json', format: 'json', result });
  // The renamed field is named as `called`, the way people know it. `city` is gone as well, but
  // its description was the schema's, so nobody's work is lost with it and it isn't in the list.
  expect(warnings).toEqual(['These were in what was replaced, and are gone: order.buyer.called, order.buyer.mail.']);
});

test('nothing is named as gone where a document that people have renamed can no longer be null', async () => {
  const nullable = schema({ buyer: { ...party, type: ['object', 'null'] } });
  const known = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), nullable);
  // The field is renamed, so the person has left something on it that could be lost. The change
  // from two types to one exchanges how its content is stored, yet `buyer` lives on as `client`
  // and nothing needs to be reported.
  const model = mapFields(known, (field) => (field.name === 'buyer' ? { ...field, name: 'client' } : field));
  const text = JSON.stringify(schema({ buyer: party }));
  const result = await readText(readJson, { text, target: jsonTarget, model, path: 'order.json' });
  expect((await importFile(jsonTarget, model, { path: 'order.json', format: 'json', result })).warnings).toEqual([]);
});

test('a document that can no longer be null has its fields and its choice once', async () => {
  // Two alternatives with one text each. They are the same in both versions, while the type around
  // them loses its null and gains the field `q`.
  const oneOf = ['x', 'y'].map((name) => ({ type: 'object', properties: { [name]: { type: 'string' } } }));
  const first = await mergeOrder(
    jsonTarget,
    getEmptyModel(jsonTarget),
    schema({ h: { type: ['object', 'null'], oneOf } }),
  );
  const next = schema({ h: { type: 'object', properties: { q: { type: 'string' } }, oneOf } });
  const model = await mergeOrder(jsonTarget, first, next);
  // The choice might come in twice, once from the former type and once from the new one. The
  // outline has it once, beside `q`, and the next expectation shows that a further read doesn't
  // add it either.
  expect(outlineParts({ collections: model.collections! })).toEqual([
    'order { h object { q string, oneOf { object { x string }, object { y string } } } }',
  ]);
  expect(await mergeOrder(jsonTarget, model, next)).toEqual(model);
});

// A row has the name of the field, where it goes, and what is reported as returned. `zip` begins
// in a definition, `sku` in the items of a list and `note` in the order itself. Without a
// destination the field is deleted. Only then does it return from the file and get reported.
test.each([
  ['taken out of a definition', 'zip', 'order', []],
  ['moved within the definitions', 'zip', 'box', []],
  ['put into a definition', 'note', 'home', []],
  ['put into the items of a list', 'note', 'line', []],
  ['taken out of the items of a list', 'sku', 'order', []],
  ['deleted in a definition', 'zip', undefined, ['order.party.home.zip']],
  ['deleted in the items of a list', 'sku', undefined, ['order.lines.sku']],
])('a field that people have %s is there once, with what its source says anew', async (...given) => {
  const [, name, into, returned] = given;
  const text = { type: 'string' };
  const documentOf = (properties: object, type: unknown = 'object') => ({ type, properties });
  // `of` is what the source says about each of the three fields, so one argument changes the field
  // of any row. `type` is for the items of the list, which can thereby become nullable in a later
  // version.
  const write = (of: object, type?: unknown) => {
    const line = documentOf({ sku: of, count: text }, type);
    const party = documentOf({ home: documentOf({ zip: of, city: text }), box: documentOf({ size: text }) });
    const properties = { note: of, by: { $ref: '#/definitions/party' }, lines: { type: 'array', items: line } };
    return JSON.stringify({ ...schema(properties), definitions: { party } });
  };
  const read = async (model: Model, content: string) => {
    const result = await readText(readJson, { text: content, target: jsonTarget, model, path: 'order.json' });
    return importFile(jsonTarget, model, { path: 'order.json', format: 'json', result });
  };
  const { model } = await read(getEmptyModel(jsonTarget), write(text));
  const [order] = model.collections!;
  // Finds the paths of all fields with this name, wherever they are in the order. `line` stands
  // for the item of the list, which has no name to look for. More than one path for a name would
  // mean that the field is there twice.
  const listPaths = ({ collections }: Model, wanted: string) =>
    [...indexFields(collections![0]!).values()].flatMap(({ field, path }) =>
      (wanted === 'line' ? field.arrayItem : field.name === wanted) ? [path] : [],
    );
  const [path = []] = listPaths(model, name);
  // For 'order' the path is the entity itself, otherwise that of the named field. The rows without
  // a destination look for an empty name, which no field has, so the path is undefined and the
  // next statement deletes in place of moving.
  const parentPath = into === 'order' ? [order!.id] : listPaths(model, into ?? '')[0];
  const edited = parentPath
    ? moveField({ target: jsonTarget, model }, path, { parentPath }).model
    : withoutItems({ target: jsonTarget, model }, [path]);
  const same = await read(edited, write(text));
  expect(same.returnedNames).toEqual(returned);
  // A moved field must leave the model as it was edited. For a deleted one this can't hold, as it
  // has just come back.
  if (into) expect(same.model).toEqual(edited);

  // The second version changes two things at once: the field gets a maximum length, and the items
  // of the list may be null. The latter alters how the items are stored, just where one of the
  // fields has been taken out or put in.
  const longer = write({ ...text, maxLength: 5 }, ['object', 'null']);
  const next = (await read(same.model, longer)).model;
  const found = listPaths(next, name).map((each) => getItemByPath(next, each));
  // One entry means that the field is there once, and the length shows that the news has reached
  // it at its new place.
  expect(found).toMatchObject([{ maxLength: 5 }]);
  expect((await read(next, longer)).model).toEqual(next);
  // Goes back to the first version and then to the second again. The items change their form twice
  // by that, and after it the outline has to be the same as before.
  const back = (await read((await read(next, write(text))).model, longer)).model;
  const [after, before] = [back, next].map(({ collections: [entity] = [] }) =>
    outlineParts({ collections: [entity!], definitions: entity!.definitions!.properties! }),
  );
  expect(after).toEqual(before);
});

test('a field that people have taken out of a document is there once, whether that is null in the next documents or not', async () => {
  // `zip` is in `home` in all documents that follow, so each read offers it again at its old
  // place.
  const documents = [{ home: { zip: '1', city: 'a' } }];
  const first = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), documents);
  const [order] = first.collections!;
  const [home] = order!.properties!;
  const path = [order!.id, home!.id, home!.properties![0]!.id];
  let { model } = moveField({ target: jsonTarget, model: first }, path, { parentPath: [order!.id] });
  // `home` changes between an object and an object or null, and each form keeps its fields in
  // another place. The moved `zip` has to be remembered through all of these changes, not just
  // through the first.
  for (const next of [[...documents, { home: null }], documents, [...documents, { home: null }]])
    model = await mergeOrder(jsonTarget, model, next);
  // `home` has `city` alone, and `zip` is beside it. The null stays in the type though the second
  // round had none, since documents don't take a type away.
  expect(outlineParts({ collections: model.collections! })).toEqual([
    'order { home object|null { properties multipleDocument { city! string } }, zip! string }',
  ]);
});

test.each([
  ['beside all', 0, 'order { oneOf { object { card string, more string }, object { iban string } }, code string }'],
  ['into another', 2, 'order { oneOf { object { card string, more string }, object { iban string, code string } } }'],
])('a field that people have moved out of an alternative, %s, is there once', async (_, depth, expected) => {
  // The first alternative has the given names, the second has `iban`. They are at the root of the
  // schema, so the choice is the first thing in the order and not part of a field.
  const describe = (...names: readonly string[]) => {
    const alternatives = [names, ['iban']].map((each) => each.map((name) => [name, { type: 'string' }]));
    return {
      ...schema({}),
      oneOf: alternatives.map((each) => ({ properties: Object.fromEntries(each), type: 'object' })),
    };
  };
  const first = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), describe('card', 'code'));
  const [order] = first.collections!;
  const [choice] = order!.properties!;
  const [card, iban] = choice!.properties!;
  const path = [order!.id, choice!.id, card!.id, card!.properties![1]!.id];
  // The path has the order, its choice and the alternative with `iban`. Depth 0 keeps the first
  // id, so the field goes beside the choice; depth 2 keeps all three, so it goes into the other
  // alternative.
  const parentPath = [order!.id, choice!.id, iban!.id].slice(0, depth + 1);
  let { model } = moveField({ target: jsonTarget, model: first }, path, { parentPath });
  // The schema has `code` in its first alternative each time. In the second round that alternative
  // gets `more`, so it has really changed and is merged again, and in the third it is as it was at
  // first.
  for (const names of [[], ['more'], []])
    model = await mergeOrder(jsonTarget, model, describe('card', 'code', ...names));
  // `more` is still there after the last round, which didn't name it: fields that a file has lost
  // are kept. `code` is only at its new place.
  expect(outlineParts({ collections: model.collections! })).toEqual([expected]);
});

test('what a schema requires stays required, and is named where documents lack it, unless it may be null', async () => {
  const nullable = { type: ['string', 'null'] };
  const model = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), {
    ...schema({
      a: nullable,
      b: { anyOf: [{ type: 'string' }, { type: 'null' }] },
      c: nullable,
      d: { type: 'string' },
    }),
    required: ['a', 'b', 'c', 'd'],
  });
  // The first document has null for all four fields. In the second, `c` is missing altogether. So
  // only `c` is lacking somewhere, while the others are there and merely have no value.
  const documents = [
    { a: null, b: null, c: null, d: null },
    { a: 'x', b: 'x', d: 'x' },
  ];
  const { model: read, warnings } = await readOrder(jsonTarget, model, documents);
  // `d` was a text only, and the null widens its type without making it optional. `a` and `b`
  // allowed null before and don't change. All four keep their `!`, as the schema has required
  // them.
  expect(outlineParts({ collections: read.collections })).toEqual([
    'order { a! string|null, b! any { anyOf { string, null } }, c! string|null, d! string|null }',
  ]);
  expect(warnings).toEqual(['These stay required, though some documents lack them: order.c.']);
});

test.each([true, false])(
  'a schema is read again whose definitions use each other, or have each other’s content in place: first %s',
  async (isFirstInPlace) => {
    const text = { type: 'string' };
    const refer = (name: string) => ({ $ref: `#/definitions/${name}` });
    // The definitions form circles: a customer has an address, whose owner is a customer, and an
    // account has a parent account. Following the references to their end would never stop, so
    // each comparison of content has to break off somewhere.
    const fields: Readonly<Record<string, object>> = {
      customer: { name: text, address: refer('address'), account: refer('account') },
      address: { zip: text, owner: refer('customer') },
      account: { no: text, parent: refer('account'), owner: refer('customer'), address: refer('address') },
    };
    const objectOf = (properties: object | undefined) => ({ type: 'object', properties });
    // With `isInPlace`, each reference within a definition is replaced by the fields of what it
    // leads to, one level deep; the references in there stay. The pattern takes all up to the last
    // slash away, so '#/definitions/address' gives 'address'. The references in the order's own
    // fields are left alone in both forms.
    const write = (isInPlace: boolean) => ({
      ...schema({ customer: refer('customer'), to: refer('address'), pays: refer('account') }),
      definitions: mapValues(fields, (properties) =>
        objectOf(
          mapValues(properties as Readonly<Record<string, object>>, (each) =>
            isInPlace && '$ref' in each ? objectOf(fields[String(each.$ref).replace(/.*\//, '')]) : each,
          ),
        ),
      ),
    });
    const empty = { ...getEmptyModel(jsonTarget), dbVersion: 'draft-07' };
    const first = await mergeOrder(jsonTarget, empty, write(isFirstInPlace));
    const second = await mergeOrder(jsonTarget, first, write(!isFirstInPlace));
    // If the content was in place first, `first` counts, and reading references must not change
    // it. If the references were first, `second` counts, and it is the third read, with references
    // again, that has to leave the model alone.
    const known = isFirstInPlace ? first : second;
    expect(omit(second, ['quorvelanMeta'])).toEqual(omit(known, ['quorvelanMeta']));
    expect(omit(await mergeOrder(jsonTarget, second, write(isFirstInPlace)), ['quorvelanMeta'])).toEqual(
      omit(known, ['quorvelanMeta']),
    );
  },
);

// Each text is a list of edits that are carried out from left to right. `open` puts the content of
// `address` in place of its reference within `customer`, `use` does the same with `customer` in
// the order, and `copy` renames a field in the content that was put in place.
test.each([
  'zip > open',
  'open > zip',
  'open > copy',
  'zip > open > copy',
  // One use of the definition around it has its content in place, too.
  'use > open > copy',
  'use > open in use > copy in use',
])(
  'an unchanged schema changes nothing where people have renamed fields of a definition that is in place elsewhere: %s',
  async (edits) => {
    const refer = (name: string) => ({ $ref: `#/definitions/${name}` });
    // `customer` is used twice and `address` twice, once by the order and once by `customer`. So
    // opening one use leaves others that still refer to the definition.
    const content = {
      ...schema({ customer: refer('customer'), payer: refer('customer'), to: refer('address') }),
      definitions: {
        customer: { type: 'object', properties: { email: { type: 'string' }, address: refer('address') } },
        address: { ...address, properties: { ...address.properties, city: { type: 'string' } }, required: ['zip'] },
      },
    };
    const empty = { ...getEmptyModel(jsonTarget), dbVersion: 'draft-07' };
    const imported = await mergeOrder(jsonTarget, empty, content);
    const [{ id, definitions } = { id: '' }] = imported.collections ?? [];
    const path = [id, definitions!.id];
    const [customer, type] = definitions!.properties!;
    // Leads to the field `address` within the definition `customer`. The field keeps its id when
    // its reference is replaced, so the path can be used before and after `open`.
    const place = [...path, customer!.id, customer!.properties![1]!.id];
    const use = [id, imported.collections![0]!.properties![0]!.id];
    // The copy of `customer` in the order gets its fields only when `use` has run. So this path
    // can't be computed in advance and is looked up in the model as it is at that step.
    const inUse = (model: Model) => [...use, getItemByPath(model, use)!.properties![1]!.id];
    const rename = (at: readonly string[], name: string) => (model: Model) =>
      changeItemAt(model, at, (item) => ({ ...item, name }));
    // The first field of a copy is `zip`, or `postcode` if the definition's own was renamed
    // before. It becomes `code`, so in 'zip > open > copy' the definition and the copy have
    // different names for the same field of the file.
    const renameCopy = (model: Model, at: readonly string[]) =>
      rename([...at, getItemByPath(model, at)!.properties![0]!.id], 'code')(model);
    const zipId = type!.properties![0]!.id;
    const changes: Readonly<Record<string, (model: Model) => Model>> = {
      zip: rename([...path, type!.id, zipId], 'postcode'),
      open: (model) => replaceReferenceByAttributes(jsonTarget, model, place),
      copy: (model) => renameCopy(model, place),
      use: (model) => replaceReferenceByAttributes(jsonTarget, model, use),
      'open in use': (model) => replaceReferenceByAttributes(jsonTarget, model, inUse(model)),
      'copy in use': (model) => renameCopy(model, inUse(model)),
    };
    // Each step gets the model of the one before. For 'zip > open' the copy is made of an already
    // renamed field, whereas for 'open > zip' it still has the old name.
    const edited = edits.split(' > ').reduce((model, name) => changes[name]!(model), imported);
    const again = await mergeOrder(jsonTarget, edited, content);
    // The file knows just one name, `zip`, for the field in the definition and in each copy. Both
    // reads have to leave all of these names alone; the second shows that the first hasn't noted
    // anything that would undo them.
    expect(again.collections).toEqual(edited.collections);
    expect((await mergeOrder(jsonTarget, again, content)).collections).toEqual(edited.collections);
  },
);

test.each([jsonTarget, mongoDbTarget])(
  'what documents add to a choice is in the alternative that they name, or where the next schema has it',
  async (target) => {
    const text = { type: 'string' };
    // Each alternative has a constant `method`, and requires it. So a document with `method:
    // 'card'` says by itself which alternative it belongs to.
    const alternative = (method: string, properties: object) => ({
      type: 'object',
      properties: { method: { const: method }, ...properties },
      required: ['method'],
    });
    const write = (ofCard: object) =>
      schema({
        payment: { type: 'object', oneOf: [alternative('card', ofCard), alternative('transfer', { iban: text })] },
      });
    // `holder` is the field that the schema doesn't have yet. It is in the card's document only.
    const card = { payment: { method: 'card', number: '1', holder: 'Ann' } };
    const transfer = { payment: { method: 'transfer', iban: 'DE1' } };
    const empty = { ...getEmptyModel(target), dbVersion: target === jsonTarget ? 'draft-07' : 'v7.x' };
    const imported = await mergeOrder(target, empty, write({ number: text }));
    // Tells where `holder` is, as a text: the position of the alternative within a choice, and a
    // dot for each other level. '0.' means in the first alternative, and an empty text means
    // directly in `payment`, beside the choice.
    const listHolders = ({ collections }: Model): readonly string[] => {
      const { properties = [] } = collections![0]!.properties!.find(({ name }) => name === 'payment')!;
      const list = (field: Field, above: string): readonly string[] => [
        ...(field.name === 'holder' ? [above] : []),
        ...(field.properties ?? []).flatMap((each, place) => list(each, `${above}${field.choice ? place : '.'}`)),
      ];
      return properties.flatMap((field) => list(field, ''));
    };

    const shown = await mergeOrder(target, imported, [card]);
    const mixed = await mergeOrder(target, imported, [card, transfer]);
    // If all documents are cards, the new field goes into that alternative. If they are mixed, it
    // ends up beside the choice, where it claims nothing about either one.
    expect([shown, mixed].map(listHolders)).toEqual([['0.'], ['']]);
    for (const model of [shown, mixed]) {
      // Now the schema itself has `holder` in the alternative for cards. Both models have to end
      // up with it there and nowhere else, so in the mixed one the field moves in from beside the
      // choice.
      const next = await mergeOrder(target, model, write({ number: text, holder: text }));
      expect(listHolders(next)).toEqual(['0.']);
      expect(await mergeOrder(target, next, write({ number: text, holder: text }))).toEqual(next);
    }
  },
);

test('a definition stays one where its file has its content in place, and something else in the definition itself', async () => {
  const refer = (name: string) => ({ $ref: `#/definitions/${name}` });
  const objectOf = (properties: object) => ({ type: 'object', properties });
  // `customer` is what the order has as its buyer, and `account` is what the definition `customer`
  // has in its field of that name. The definition `account` is the same in both versions, with
  // `no` as a text.
  const write = (customer: object, account: object) => ({
    ...schema({ buyer: customer, account: refer('account') }),
    definitions: { customer: objectOf({ account }), account: objectOf({ no: { type: 'string' } }) },
  });
  const empty = { ...getEmptyModel(jsonTarget), dbVersion: 'draft-07' };
  const known = await mergeOrder(jsonTarget, empty, write(refer('customer'), refer('account')));
  // The buyer has the content of `customer` in place, as it was known. At the same time the
  // definition itself has an account in place whose `no` is a number, which differs from the
  // definition `account`. So the content and the definition no longer look alike in the file.
  const next = write(objectOf({ account: refer('account') }), objectOf({ no: { type: 'number' } }));
  // The buyer must still be a reference, although its content now has to be compared with what the
  // definition was before, and not with what the file has there at present.
  expect((await mergeOrder(jsonTarget, known, next)).collections).toEqual(known.collections);
});

test('the fields of definitions have the same ids for whoever reads another version of their schema', async () => {
  const empty = { ...getEmptyModel(jsonTarget), dbVersion: 'draft-07' };
  // Both reads start from the same empty model. That matters, since ids are made of names together
  // with the id of the model; two models would give different ones.
  const readIds = async (definitions: object) => {
    const { collections } = await mergeOrder(jsonTarget, empty, { ...schema({}), definitions });
    return collections![0]!.definitions!.properties![0]!.properties!.map(({ id }) => id);
  };
  // The second version has a further definition `country`. An id is made of the entity and of the
  // path to the field, and a neighbour isn't part of that path. So two people with different
  // versions get the same `zip`, and their models can be merged.
  expect(await readIds({ address })).toEqual(await readIds({ address, country: { type: 'string' } }));
});
