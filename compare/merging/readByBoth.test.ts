/*
 * Tests the three-way merge of models whose owners have each read the same source, or versions of
 * it, after their common base. The usual path is to read a base, read the next text twice on top
 * of it, edit the two results by hand and merge them, mostly with the sides in either order, since
 * the outcome must not depend on who merges. The tests then look at what a person is asked and
 * what the merged model holds. Later tests do the same with documents, schemas, type definitions
 * and models derived from a polyglot model, and several read the source once more after the merge.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import { followNames } from '../../formats/following/followNames.ts';
import { readDdl } from '../../formats/sql/readDdl.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { emptyLayout as layout } from '../../model/layout.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows } from '../../model/objects.ts';
import { listFields } from '../../model/treeWalks.ts';
import { getLastReading, withLastReading } from '../../model/sourceDigest.ts';
import { withoutObjects } from '../../modelling/edits/withoutObjects.ts';
import { moveField } from '../../modelling/edits/moveField.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { mergeFile, mergeOrder } from '../../testing/mergeFile.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { readText } from '../../testing/readText.ts';
import { compareWithBase } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';

const target = exampleTarget;

/**
 * Reading takes two steps: readDdl turns the text into a result with the given model at hand, and
 * mergeFile puts that into the model. The path is the same for each call, so repeated readings
 * count as versions of one source. The parameter `target` hides the constant above, which lets
 * polyglot models use this helper.
 */
const read = async (model: Model, text: string, target = exampleTarget): Promise<Model> => {
  const result = await readText(readDdl, { text, target, model, options: { dialect: 'postgres' } });
  return mergeFile(target, model, { path: 'shop.sql', format: 'ddl', result });
};

/**
 * `base` is the common ancestor: a difference between left and right can be put down to one side
 * only by looking at what the base had. All three get the same empty layout.
 */
const compare = (left: Model, right: Model, base: Model, target = exampleTarget) => {
  const sides = { left: { model: left, layout }, right: { model: right, layout } };
  return atOnce(compareWithBase({ target, ...sides }, { model: base, layout }));
};

/** The merged model, and what a person is asked about. */
const merge = (...versions: Parameters<typeof compare>) => {
  // Conflicts are the differences that can't be decided without a person. Tables keep their name
  // in collectionName, so a table in conflict may show up here as undefined; the tests that ask
  // about tables therefore count entries or look at the category.
  const { comparison, decisions } = compare(...versions);
  const asked = comparison.differences.filter(({ isConflict }) => isConflict).map(({ item }) => item.name);
  return { asked, model: atOnce(mergeModels(comparison, decisions)).model };
};

/**
 * Gives one line per table and the number of relationships as the last entry, such as ['products,
 * id, remark: For buyers, price', 1]. Tables are sorted, so their order doesn't matter to a test,
 * but the order of fields does.
 */
const outline = ({ collections = [], relationships = [] }: Model) => [
  ...collections
    .map(({ collectionName, properties = [] }) =>
      [
        collectionName,
        ...properties.map(({ name, description }) => [name, description].filter(Boolean).join(': ')),
      ].join(', '),
    )
    .toSorted(),
  relationships.length,
];

/**
 * Fields are matched by name alone, whatever table they are in: a change of 'id' reaches the id of
 * products and that of returns.
 */
const change = (model: Model, name: string, values: Partial<Field>): Model =>
  mapFields(model, (field) => (field.name === name ? { ...field, ...values } : field));

/**
 * Only the name changes. The table keeps its id, and relationships and views stay as they are, so
 * a test that needs a view to follow has to call followNames.
 */
const rename = (model: Model, from: string, to: string): Model => ({
  ...model,
  collections: model.collections!.map((table) =>
    table.collectionName === from ? { ...table, collectionName: to } : table,
  ),
});

/**
 * One name serves for tables and columns: 'logs' removes a table, 'old' a column from each
 * remaining table that has it. Relationships are left alone, so this suits only objects that no
 * foreign key uses.
 */
const without = (model: Model, name: string): Model => ({
  ...model,
  collections: model
    .collections!.filter(({ collectionName }) => collectionName !== name)
    .map((table) => ({ ...table, properties: table.properties!.filter((field) => field.name !== name) })),
});

const deleteLogs = (model: Model): Model => without(model, 'logs');

/**
 * Takes the length first, so that lengthen(20) is itself an edit that fits into the table of cases
 * below.
 */
const lengthen =
  (length: number) =>
  (model: Model): Model =>
    change(model, 'note', { length });

const old = 'CREATE TABLE products (id int PRIMARY KEY);';
/**
 * Compared with `old`, this adds three columns to the known table products and brings two new
 * tables, with one foreign key between returns and products. The tests can thus edit new columns
 * of a known table as well as columns of new tables.
 */
const dump = `
  CREATE TABLE products (id int PRIMARY KEY, note varchar(9), price int, old int);
  CREATE TABLE returns (id int, product int REFERENCES products (id));
  CREATE TABLE logs (line int);`;

// One side renames note and returns and deletes logs and the column old, the other one describes
// note and product. None of these edits contradict each other, so the merge must hold them all
// without a question: note becomes 'remark: For buyers', and the single foreign key is neither
// lost nor doubled.
test('what two people have both read from one source is one object, whatever they have made of it since', async () => {
  const base = await read(getEmptyModel(target), old);
  const [one, other] = [await read(base, dump), await read(base, dump)];
  const renamed = without(
    without(rename(change(one, 'note', { name: 'remark' }), 'returns', 'refunds'), 'logs'),
    'old',
  );
  const described = change(change(other, 'note', { description: 'For buyers' }), 'product', {
    description: 'Sent back',
  });
  const expected = ['products, id, remark: For buyers, price', 'refunds, id, product: Sent back', 1];
  for (const [left, right] of [
    [renamed, described],
    [described, renamed],
  ] as const) {
    const { asked, model } = merge(left, right, base);
    // Model and questions are compared in one assertion, so a failure shows both.
    expect([outline(model), asked]).toEqual([expected, []]);
    // What was deleted returns with the next reading, and nothing else.
    expect(outline(await read(model, dump))).toEqual([
      'logs, line',
      'products, id, remark: For buyers, price, old',
      'refunds, id, product: Sent back',
      1,
    ]);
  }
});

// The second case gives the base a plainer version of table a, so the reading changes known
// columns instead of adding a table. The expected result is the same for both.
test.each([
  ['a new table', ''],
  ['a known table', 'CREATE TABLE a (id int PRIMARY KEY, b varchar(5), c int, d int);'],
])('where only one side has edited what the source gave of %s, that edit holds', async (_, known) => {
  const empty = getEmptyModel(target);
  const base = known ? await read(empty, known) : empty;
  const script = `CREATE TABLE a (id int PRIMARY KEY, b varchar(9) NOT NULL, c int DEFAULT 5, d int);
    CREATE INDEX i ON a (b); CREATE INDEX j ON a (c); COMMENT ON COLUMN a.d IS 'Given';`;
  const [one, other] = [await read(base, script), await read(base, script)];
  // The left side takes back the NOT NULL of b, makes it longer and replaces the comment on d, all
  // of which the script has just set. The right side leaves these as read, and that must not count
  // as a wish to restore them.
  const edited = change(change(one, 'b', { required: false, length: 20 }), 'd', { description: 'Better' });
  // Dropping the first entry deletes index i and keeps j. The right side renames c to e, so the
  // merged j has to point to [e], although the left side still knows the column as c.
  const collections = edited.collections!.map((table) => ({
    ...table,
    Indxs: listRows(getProperty(table, 'Indxs')).slice(1),
  }));
  const left = { ...edited, collections };
  const right = change(other, 'c', { default: 7, name: 'e' });
  for (const [ours, theirs] of [
    [left, right],
    [right, left],
  ] as const) {
    const { asked, model } = merge(ours, theirs, base);
    expect(asked).toEqual([]);
    const lines = (await writeDdl(model)).split('\n').map((line) => line.trim());
    // The pattern keeps the lines of columns, indexes and quoted texts, so the test doesn't depend
    // on the rest of the script.
    expect(lines.filter((line) => /^\[|INDEX|N'/.test(line))).toEqual([
      '[id] INT NOT NULL PRIMARY KEY,',
      '[b] VARCHAR(20),',
      '[e] INT DEFAULT 7,',
      '[d] INT',
      expect.stringContaining("N'Better'"),
      'CREATE INDEX [j] ON [public].[a] ([e])',
    ]);
  }
});

// The number is how many questions a pair of edits may raise. It is 1 where a deletion meets a
// change of the same object or two values differ, and 0 where both did the same or touched
// different objects. A renamed column in a deleted table counts once, not once for the column and
// once for the table.
test.each<[string, (model: Model) => Model, (model: Model) => Model, number]>([
  ['a renamed column and its deleted table', (one) => change(one, 'line', { name: 'row' }), deleteLogs, 1],
  [
    'a renamed column that is deleted',
    (one) => change(one, 'note', { name: 'text' }),
    (one) => without(one, 'note'),
    1,
  ],
  ['another length of a deleted column', lengthen(20), (one) => without(one, 'note'), 1],
  ['two lengths', lengthen(20), lengthen(30), 1],
  ['a renamed table that is deleted', (one) => rename(one, 'logs', 'journal'), deleteLogs, 1],
  ['two names of a table', (one) => rename(one, 'logs', 'journal'), (one) => rename(one, 'logs', 'diary'), 1],
  ['the same length', lengthen(20), lengthen(20), 0],
  ['the same name of a table', (one) => rename(one, 'logs', 'diary'), (one) => rename(one, 'logs', 'diary'), 0],
  ['a table that both have deleted', deleteLogs, deleteLogs, 0],
  ['a renamed column and another deleted one', (one) => change(one, 'note', { name: 'text' }), deleteLogs, 0],
])('where two have edited what both have read, a person is asked about %s', async (_, edit, editOther, count) => {
  const base = await read(getEmptyModel(target), old);
  const [left, right] = [edit(await read(base, dump)), editOther(await read(base, dump))];
  expect([merge(left, right, base).asked.length, merge(right, left, base).asked.length]).toEqual([count, count]);
});

// The base knows a and d. The news puts b before them, c between them and e at the end, and gives
// d a second column, day. So the loop covers new tables at each position and a known one that has
// merely grown.
test('nobody is asked about a deleted table of which the other one has only read something new', async () => {
  const [a, b, c, d, e] = ['a', 'b', 'c', 'd', 'e'].map((name) => `CREATE TABLE ${name} (id int);`);
  const base = await read(getEmptyModel(target), `${a} ${d}`);
  const withNews = `${b} ${a} ${c} ${d?.replace('id int', 'id int, day date')} ${e}`;
  for (const name of ['b', 'c', 'd', 'e']) {
    const left = without(await read(base, withNews), name);
    const right = await read(base, withNews);
    // Whoever reads again forgets what is deleted. Of a known table, the common version still tells.
    for (const own of [left, ...(name === 'd' ? [await read(left, withNews.replace('TABLE d', 'TABLE x'))] : [])]) {
      for (const { asked, model } of [merge(own, right, base), merge(right, own, base)]) {
        expect(asked).toEqual([]);
        expect(model.collections!.map(({ collectionName }) => collectionName)).not.toContain(name);
      }
    }
  }
});

// The base has length 9, the left side has read 50 and the right side 20. After the merge, reading
// 50 must change the column again, and a length of 30 set by hand must survive another reading of
// 20, because that text says nothing new.
test('the newest dump is news again after somebody has read an older one later', async () => {
  const table = (length: number): string => `CREATE TABLE a (id int PRIMARY KEY, note varchar(${length}));`;
  const base = await read(getEmptyModel(target), table(9));
  const [left, right] = [await read(base, table(50)), await read(base, table(20))];
  // With something appended to the last reading of the left side, the right one counts as the
  // later of the two, whatever the moments of the real readings were.
  const ordered = withLastReading(right, `${getLastReading(left)}, later`);
  for (const { model } of [merge(left, ordered, base), merge(ordered, left, base)]) {
    expect((await read(model, table(50))).collections![0]!.properties![1]).toMatchObject({ length: 50 });
    // What people have made of the later one outlasts it.
    const edited = await read(change(model, 'note', { length: 30 }), table(20));
    expect(edited.collections![0]!.properties![1]).toMatchObject({ length: 30 });
  }
});

// Which version is later follows from the order of the two readings, so `right` has to be read
// after `left`. Its length 9 then replaces 5 without a question, and day gains NOT NULL and a
// default.
test('where each has read another version of a source, what the later one says anew is a change, and nothing of either is lost', async () => {
  const base = await read(getEmptyModel(target), old);
  const readTable = (columns: string): Promise<Model> => read(base, `${old} CREATE TABLE sizes (id int, ${columns});`);
  const left = await readTable('note varchar(5), day date, CHECK (id > 5)');
  const right = await readTable("note varchar(9), day date NOT NULL DEFAULT '2027-01-01', CHECK (id > 9)");
  for (const sides of [[left, right] as const, [right, left] as const]) {
    const { asked, model } = merge(...sides, base);
    expect(asked).toEqual([]);
    const table = model.collections!.at(-1)!;
    expect(table.properties!.slice(1)).toMatchObject([
      { name: 'note', length: 9 },
      { name: 'day', required: true, default: '2027-01-01' },
    ]);
    // The two checks differ in their expression and both stay, as neither version may lose what it
    // alone has said.
    const checks = listRows(getProperty(table, 'chkConstr')).map((check) => check['constrExpression']);
    expect(checks.toSorted()).toEqual(['id > 5', 'id > 9']);
    // The next merge knows both versions.
    expect(getLastReading(model)).toBe(getLastReading(right));
    // Models of earlier versions don't tell which one is later.
    const [one, other] = sides.map((side) => withLastReading(side, ''));
    // Without an order, the lengths 5 and 9 contradict each other. The NOT NULL and the default of
    // day come from one side only, so they raise no question.
    expect(merge(one!, other!, base).asked).toEqual(['note']);
    // Whoever has changed it by hand is asked about what the later one says.
    const [edited, read] = sides.map((side) => (side === left ? lengthen(7)(side) : side));
    expect(merge(edited!, read!, base).asked).toEqual(['note']);
  }
});

test('nobody is asked about a column that one person has moved and a view shows, whoever merges', async () => {
  const base = await read(getEmptyModel(target), old);
  const script = `${dump} CREATE VIEW prices AS SELECT p.id, p.price FROM products p JOIN returns r ON r.product = p.id;`;
  const [one, other] = [await read(base, script), await read(base, script)];
  const [products, returns] = one.collections!;
  const price = products!.properties!.find(({ name }) => name === 'price')!;
  // Moving price from products to returns changes the view as well: followNames compares with the
  // model before the move and turns p.price into r.price. The other side still has the view with
  // p.price, and that must not become a conflict.
  const edit = moveField({ target, model: one }, [products!.id, price.id], { parentPath: [returns!.id] });
  const moved = followNames({ target, model: edit.model, before: one });
  for (const { asked, model } of [merge(moved, other, base), merge(other, moved, base)]) {
    expect(asked).toEqual([]);
    expect(model.views).toMatchObject([{ selectStatement: expect.stringContaining('SELECT p.id, r.price FROM') }]);
  }
});

// Both edits also change the text of the view, one because bills is gone and the other because
// total is now sum. These are consequences of the edits to the table, so the table is the one
// thing to ask about.
test('who deletes a table and who renames a column in it are asked about the table, and not about the view that reads it', async () => {
  const base = await read(getEmptyModel(target), old);
  const view = 'CREATE VIEW v AS SELECT p.id, b.total FROM products p JOIN bills b ON b.id = p.id;';
  const one = await read(base, `${old} CREATE TABLE bills (id int, total int); ${view}`);
  const bills = one.collections!.at(-1)!;
  const edit = (model: Model): Model => followNames({ target, model, before: one });
  const deleted = edit(withoutObjects(target, one, new Set([bills.id])));
  const [id, total] = bills.properties!;
  // with(-1) gives a copy of the list with its last table replaced, so `one` stays intact as the
  // `before` of followNames.
  const renamed = edit({
    ...one,
    collections: one.collections!.with(-1, { ...bills, properties: [id!, { ...total!, name: 'sum' }] }),
  });
  for (const sides of [[deleted, renamed] as const, [renamed, deleted] as const]) {
    // This calls compare instead of merge because it needs the category of each conflict, which
    // merge leaves out.
    const { comparison } = compare(...sides, base);
    const asked = comparison.differences.filter(({ isConflict }) => isConflict);
    expect(asked.map(({ category }) => category)).toEqual(['collection']);
  }
});

// One person moves logs to the known schema sales and deletes the new schema staff together with
// its table people. The other one only reads. The table offers stays, although the second script
// doesn't mention it.
test('a new table stays in the schema that one person has put it into, and a new schema away, whoever merges', async () => {
  const base = await read(getEmptyModel(target), `${old} CREATE SCHEMA sales; CREATE TABLE sales.offers (id int);`);
  const next = `${dump} CREATE SCHEMA staff; CREATE TABLE staff.people (id int);`;
  const [one, other] = [await read(base, next), await read(base, next)];
  const [sales, staff] = ['sales', 'staff'].map((wanted) => one.buckets!.find(({ name }) => name === wanted)!.id);
  const put = (table: Entity): Entity => (table.collectionName === 'logs' ? { ...table, bucketId: sales! } : table);
  const edited = {
    ...one,
    buckets: one.buckets!.filter(({ id }) => id !== staff),
    collections: one.collections!.filter(({ bucketId }) => bucketId !== staff).map(put),
  };
  for (const { asked, model } of [merge(edited, other, base), merge(other, edited, base)]) {
    expect(asked).toEqual([]);
    expect(model.buckets!.map(({ name }) => name)).toEqual(['public', 'sales']);
    // `sales` is the id that the schema has in `one`, so the merged model must keep this id
    // whichever side comes first.
    expect(model.collections!.map(({ collectionName, bucketId }) => [collectionName, bucketId === sales])).toEqual([
      ['products', false],
      ['offers', true],
      ['returns', false],
      ['logs', true],
    ]);
  }
});

// The edits meet in nested fields: one side renames city to town and the other describes it, which
// gives 'town: Home' inside buyer, itself renamed to customer. The field sku lies within the
// entries of an array.
test('fields of documents keep their new names, too, at any depth', async () => {
  const empty = getEmptyModel(mongoDbTarget);
  const base = await mergeOrder(mongoDbTarget, empty, { id: 1 });
  const order = { id: 1, buyer: { city: 'Bern', zip: '3000' }, lines: [{ sku: 'a', count: 1 }] };
  const [one, other] = [await mergeOrder(mongoDbTarget, base, order), await mergeOrder(mongoDbTarget, base, order)];
  const renamed = change(change(one, 'city', { name: 'town' }), 'sku', { name: 'article' });
  const described = change(change(other, 'city', { description: 'Home' }), 'buyer', { name: 'customer' });
  for (const [left, right] of [
    [renamed, described],
    [described, renamed],
  ] as const) {
    const { asked, model } = merge(left, right, base, mongoDbTarget);
    expect(asked).toEqual([]);
    // A field with neither name nor description gives an empty text, and the empty list in its
    // place makes flatMap leave it out.
    const names = listFields(model.collections![0]!).flatMap(
      ({ name, description }) => [name, description].filter(Boolean).join(': ') || [],
    );
    expect(names).toEqual(['id', 'customer', 'town: Home', 'zip', 'lines', 'article', 'count']);
  }
});

// The same properties appear in the object home and in the definition address, and each run edits
// just one of them. That is why `readNext` looks for the owner first: `change` would alter the
// city of both.
test.each(['home', 'address'])('only two new names for one field of "%s" are a question', async (owner) => {
  const describe = (properties: object) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { home: { type: 'object', properties }, work: { $ref: '#/definitions/address' } },
    definitions: { address: { type: 'object', properties } },
  });
  const [street, city] = [{ type: 'string' }, { type: 'string' }];
  const base = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), describe({ street }));
  // Each call reads the schema anew on top of the base, so town and place come from separate
  // readings, as with two people.
  const readNext = async (values: Partial<Field>): Promise<Model> => {
    const next = await mergeOrder(jsonTarget, base, describe({ street, city }));
    return mapFields(next, (field) =>
      field.name === owner
        ? {
            ...field,
            properties: field.properties!.map((each) => (each.name === 'city' ? { ...each, ...values } : each)),
          }
        : field,
    );
  };
  const [town, place] = [await readNext({ name: 'town' }), await readNext({ name: 'place' })];
  const described = merge(town, await readNext({ description: 'Home' }), base, jsonTarget);
  expect(described.asked).toEqual([]);
  // The pattern allows no braces between name and description, so both have to belong to the same
  // field.
  expect(JSON.stringify(described.model)).toMatch(/"name":"town"[^{}]*"description":"Home"/);
  expect(merge(town, place, base, jsonTarget).asked).toHaveLength(1);
});

// One side renames the type address to place and its field city to town. The other describes city
// and deletes the type unit. The result must be a single definition with both edits, and unit must
// not return from the side that still has it.
test('a type that both have read since is one definition, and keeps what either has made of it, or stays away', async () => {
  const base = await read(getEmptyModel(polyglotTarget), old, polyglotTarget);
  const next = `${old} CREATE TYPE address AS (street text, city text); CREATE TYPE unit AS (name text);
    CREATE TABLE people (home address, work address);`;
  const [one, other] = [await read(base, next, polyglotTarget), await read(base, next, polyglotTarget)];
  const renamed = change(change(one, 'address', { name: 'place' }), 'city', { name: 'town' });
  const { definitions } = change(other, 'city', { description: 'Home' });
  const properties = definitions!.properties!.filter(({ name }) => name !== 'unit');
  const described = { ...other, definitions: { ...definitions!, properties } };
  for (const { asked, model } of [
    merge(renamed, described, base, polyglotTarget),
    merge(described, renamed, base, polyglotTarget),
  ]) {
    expect(asked).toEqual([]);
    expect(model.definitions!.properties).toMatchObject([
      { name: 'place', properties: [{ name: 'street' }, { name: 'town', description: 'Home' }] },
    ]);
  }
});

// The left side knows gift from a sample document, in the second round also from the schema, while
// the right side has read the schema alone and renamed the field to present. A field that wasn't
// recognised would appear twice, as gift and as present.
test('a field is one where one person has read it from documents, and another one from their schema', async () => {
  const createSchema = (...names: readonly string[]) => ({
    type: 'object',
    properties: Object.fromEntries(names.map((name) => [name, { type: 'string' }])),
  });
  const base = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), createSchema('a'));
  const schema = createSchema('a', 'gift');
  const ofDocuments = await mergeOrder(jsonTarget, base, [{ a: 'x', gift: 'y' }]);
  const ofBoth = await mergeOrder(jsonTarget, ofDocuments, schema);
  const right = change(await mergeOrder(jsonTarget, base, schema), 'gift', { name: 'present' });
  for (const left of [ofDocuments, ofBoth]) {
    for (const sides of [[left, right] as const, [right, left] as const]) {
      const { asked, model } = merge(...sides, base, jsonTarget);
      expect([asked, outline(model)]).toEqual([[], ['order, a, present', 0]]);
    }
  }
});

// The base is empty here, so each side brings all tables and the foreign key as new, and the merge
// has to make one of two. Unlike the deleted table in the first test, the deleted foreign key
// doesn't return with the next reading.
test('a foreign key that somebody deletes after such a merge stays away', async () => {
  const empty = getEmptyModel(target);
  const { model } = merge(await read(empty, dump), await read(empty, dump), empty);
  expect(model.relationships).toHaveLength(1);
  expect((await read({ ...model, relationships: [] }, dump)).relationships).toEqual([]);
});

// The dump reaches the derived models only through their polyglot models, which have each read it
// separately. One relationship in the result means that the key was neither lost nor doubled.
test('a foreign key that two branches of a derived model have got from their polyglot models is in the merged one', async () => {
  const readHere = (model: Model, text: string) => read(model, text, polyglotTarget);
  const derive = (model: Model, polyglotModel: Model): Model => deriveOrUpdate({ target, model, polyglotModel }).model;
  const source = await readHere(getEmptyModel(polyglotTarget), old);
  const base = derive(getEmptyModel(target), source);
  const [left, right] = [await readHere(source, dump), await readHere(source, dump)];
  const { model } = merge(derive(base, change(left, 'line', { name: 'row' })), derive(base, right), base);
  expect(model.relationships).toHaveLength(1);
});

// `ofFile` gets the dump directly into the derived model, `updated` gets it through the polyglot
// model. The merged script must equal that of `updated`, so nothing may come twice.
test('a derived model has once what one branch has read from a file, and the other one got from its polyglot model', async () => {
  const derive = (model: Model, polyglotModel: Model): Model => deriveOrUpdate({ target, model, polyglotModel }).model;
  const source = await read(getEmptyModel(polyglotTarget), old, polyglotTarget);
  const base = derive(getEmptyModel(target), source);
  const updated = derive(base, await read(source, dump, polyglotTarget));
  const ofFile = await read(base, dump);
  for (const [left, right] of [
    [ofFile, updated],
    [updated, ofFile],
  ] as const) {
    const { asked, model } = merge(left, right, base);
    expect([asked, await writeDdl(model)]).toEqual([[], await writeDdl(updated)]);
    // With logs renamed on one side there must still be three tables; a fourth would mean that
    // journal and logs were taken for two.
    expect(merge(rename(left, 'logs', 'journal'), right, base).model.collections).toHaveLength(3);
  }
});

// In the first case nothing has been derived before, so the base is empty. In the second, both
// sides describe id differently, and since outlines include descriptions, the text of the derived
// side must win in either order. Questions aren't checked here.
test('so has a model that one branch derives first, or where an update meets what people have written', async () => {
  const derive = (model: Model, polyglotModel: Model): Model => deriveOrUpdate({ target, model, polyglotModel }).model;
  const source = await read(getEmptyModel(polyglotTarget), old, polyglotTarget);
  const next = await read(source, dump, polyglotTarget);
  const [empty, base] = [getEmptyModel(target), derive(getEmptyModel(target), source)];
  const describe = (model: Model, description: string): Model => change(model, 'id', { description });
  for (const [ofFile, updated, before] of [
    [await read(empty, dump), derive(empty, next), empty],
    [describe(await read(base, dump), 'Ours'), derive(base, describe(next, 'Theirs')), base],
  ] as const)
    for (const { model } of [merge(ofFile, updated, before), merge(updated, ofFile, before)])
      expect(outline(model)).toEqual(outline(updated));
});

test.each(['notes of a file', 'no notes'])(
  'what two branches have got from a general model with %s, and one of them has deleted, stays away',
  async (notes) => {
    // 'no notes' empties quorvelanMeta after each reading, so the merge of the derived models has
    // to work without what the polyglot model remembers of its files.
    const readThere = async (model: Model, text: string): Promise<Model> => {
      const next = await read(model, text, polyglotTarget);
      return notes === 'no notes' ? { ...next, quorvelanMeta: {} } : next;
    };
    const derive = (model: Model, polyglotModel: Model): Model =>
      deriveOrUpdate({ target, model, polyglotModel }).model;
    const source = await readThere(getEmptyModel(polyglotTarget), old);
    const next = await readThere(source, `${dump} CREATE VIEW prices AS SELECT p.id, p.price FROM products p;`);
    const base = derive(getEmptyModel(target), source);
    const [left, updated] = [derive(base, next), derive(base, next)];
    const logs = updated.collections!.find(({ collectionName }) => collectionName === 'logs')!;
    // The right side deletes the table logs and the view prices, both of which came with the
    // update. The left side still has them untouched, which must not bring them back.
    const right = withoutObjects(target, updated, new Set([logs.id, updated.views![0]!.id]));
    const renamed = rename(left, 'returns', 'refunds');
    for (const { asked, model } of [merge(renamed, right, base), merge(right, renamed, base)]) {
      expect(asked).toEqual([]);
      expect(model.collections!.map(({ collectionName }) => collectionName)).toEqual(['products', 'refunds']);
      expect(model.views).toEqual([]);
    }
    // Whoever has worked on it is asked.
    expect(merge(rename(left, 'logs', 'journal'), right, base).asked).toHaveLength(1);
  },
);
