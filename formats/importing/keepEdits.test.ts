/*
 * These tests import a source into a model, edit the model as a person would, and import the same
 * or a changed source into it again. The rule under test is that the model's value gives way only
 * where the source says something other than it said before, as remembered in notes that travel
 * with the model. SQL text goes through read, JSON schemas through readSchema or mergeOrder, and
 * the model that comes out of one import is handed to the next, so the order of the calls is what
 * a test is about. Besides the model, the results report what was replaced, what was kept though
 * its source lost it, and what deserves a warning.
 */
import { expect, test } from 'vitest';
import { couchbaseTarget, jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { getNewGuid } from '../../model/ids.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, pick } from '../../model/objects.ts';
import { extendDigest, getSourceNotes, withSourceDigests, withSourceNotes } from '../../model/sourceDigest.ts';
import { preserveDocument } from '../../modelling/convert/documentInArray.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { defaultNamingOptions, type NamingConvention } from '../../modelling/names/conventions/namingOptions.ts';
import { joinFields } from '../../modelling/relationships/joinFields.ts';
import { writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { startDatabase } from '../../testing/standInDatabase.ts';
import { importFile, mergeOrder } from '../../testing/mergeFile.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { readJson } from '../documents/readFile.ts';
import { followNames } from '../following/followNames.ts';
import { draftWords } from '../jsonSchema/keywords.ts';
import { noteOfMapping } from '../reading/objectNotes.ts';
import { readDdl } from '../sql/readDdl.ts';
import type { Conflict } from './conflicts.ts';
import { getFileParts } from './fileParts.ts';
import { importParts, type PartsImport } from './importParts.ts';

/**
 * Parses the text as Postgres and merges it into the given model, or into an empty one for the
 * target. The reader, getFileParts and the merge must get the same model, so it is settled once as
 * known.
 */
const read = async (
  text: string,
  model?: Model,
  target: TargetConfigs = exampleTarget,
  naming: Partial<PartsImport> = {},
) => {
  const known = model ?? getEmptyModel(target);
  const result = await readText(readDdl, { text, target, model: known, options: { dialect: 'postgres' } });
  const files = [getFileParts(target, known, { path: 'a.sql', format: 'ddl', result })];
  // The spread comes last, so that a caller can replace the answer to conflicts as well as add a
  // convention.
  return importParts({ target, model: known, files, choose: async () => 'merge', ...naming });
};

/**
 * The vocabulary and the upper snake case make derived names differ visibly from the scripts' own:
 * a column price would become PRC. A test can thus tell a name that was read from one that was
 * worked out.
 */
const convention: NamingConvention = {
  ...defaultNamingOptions,
  nameCoupling: 'businessToTechnical',
  businessToTechnicalConversion: { ...defaultNamingOptions.businessToTechnicalConversion, caseType: 'upperSnake' },
  technicalToBusinessConversion: { caseType: 'lowerCase' },
  vocabulary: [{ business: 'price', technical: 'PRC' }],
};

/**
 * The fixed path gives the collection the name order, which is why reports start with it, as in
 * "order.home.zip". Schemas read here and those of mergeOrder therefore meet in the same
 * collection.
 */
const readSchema = async (text: string, model: Model, target = jsonTarget) => {
  const result = await readText(readJson, { text, target, path: 'order.json' });
  return importFile(target, model, { path: 'order.json', format: 'json', result });
};

/**
 * Without words, or with empty ones, the COMMENT statement is left out altogether, so the source
 * is silent about the column rather than giving it an empty description.
 */
const describe = (words?: string): string =>
  `CREATE TABLE a (note varchar(10)); ${words ? `COMMENT ON COLUMN a.note IS '${words}';` : ''}`;
const getNote = ({ collections }: Model): Field | undefined => collections?.[0]?.properties?.[0];

// Each row holds the model's description after the edit, what the source says next, the
// description expected and the lines reported. The first import says "old" in all rows. In the
// fourth, "new" differs from "old" and so beats "better", which is reported. In the third, "new"
// wins too, but the model still had the source's own "old", so no person's words are lost and the
// report is empty.
test.each([
  ['the same', 'better', 'old', 'better', []],
  ['the same after it was cleared', '', 'old', '', []],
  ['something new', 'old', 'new', 'new', []],
  ['something new', 'better', 'new', 'new', ['a.note, Description: "better" was replaced by "new".']],
  ['nothing', 'better', undefined, 'better', []],
  ['nothing any more', 'old', undefined, 'old', []],
])('where a source says %s, the model’s "%s" gives way only to news', async (_, edited, now, expected, replaced) => {
  const { model } = await read(describe('old'));
  const changed = mapFields(model, (field) => ({ ...field, description: edited }));
  const again = await read(describe(now), changed);

  expect([getNote(again.model)?.description, again.replaced]).toEqual([expected, replaced]);
});

// The way in which the first import treated names must not matter to the second: a model made
// without a convention, or with names declared as business or technical ones, has to be recognised
// by an import that takes them as technical.
test.each(['business', 'technical'] as const)(
  'an unchanged script changes nothing, whichever names it was said to have, and now has by a convention',
  async (namesWere) => {
    const script = `CREATE TABLE order_lines (id int PRIMARY KEY, unit_price int, price int CONSTRAINT fk_p REFERENCES p (id));
      CREATE TABLE p (id int PRIMARY KEY, line_id int REFERENCES order_lines (id));`;
    const empty = getEmptyModel(exampleTarget);
    const named = { convention, namesAre: 'technical' } as const;
    for (const before of [{}, { convention, namesAre: namesWere }]) {
      const { model } = await read(script, empty, exampleTarget, before);
      const again = await read(script, model, exampleTarget, named);
      // The comparison covers ids too, so a table that was dropped and created afresh under the
      // same name would fail here.
      expect(again.model.collections).toEqual(model.collections);
      expect(again.model.relationships).toEqual(model.relationships);
      // This guards against passing by doing nothing: a renamed constraint still has to get
      // through to a model whose other parts stay as they were.
      const renamed = await read(script.replace('fk_p', 'fk_q'), again.model, exampleTarget, named);
      expect(renamed.model.relationships?.map(({ code }) => code)).toContainEqual('fk_q');
    }
    // In an empty model, the script's names become the codes as they stand. The convention would
    // have turned price into PRC, but names that are declared technical aren't converted.
    const [table] = (await read(script, empty, exampleTarget, named)).model.collections!;
    expect([table!.code, table!.properties!.map(({ code }) => code)]).toEqual([
      'order_lines',
      ['id', 'unit_price', 'price'],
    ]);
  },
);

// The two formats describe one column in different terms. A varchar says nothing about a pattern,
// an enum or additional properties, and that silence must not delete what the schema said.
test('a script, and the same one again, leave the rules that a schema has given', async () => {
  const rules = { pattern: 'a', enum: ['a', 'b'] };
  const schema = { type: 'object', properties: { t: { type: 'string', ...rules } }, additionalProperties: false };
  let model = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), schema);
  // The lengths cover a first script, the same one again and a changed one. Each pass merges into
  // the result of the last, so the rules have to survive all three while maxLength ends at 8.
  for (const length of [9, 9, 8])
    ({ model } = await read(`CREATE TABLE "order"."order" (t varchar(${length}));`, model, jsonTarget));
  expect(model.collections).toMatchObject([
    { additionalProperties: false, properties: [{ name: 't', maxLength: 8, ...rules }] },
  ]);
});

// The model is built by hand with digests per id in their stored form, because the present code
// would write its notes of an import anew. The strings have to stay exactly as they are, or the
// test no longer shows that old notes can be read.
test('what models of earlier versions have noted of their source still counts', async () => {
  // Written when `s.a` was imported. Since then, it was moved and renamed, and has lost its foreign key.
  const sourceDigests = {
    a: '3F3XTNR4kp6UnLtmUfwZz2XXIiUGNqOw2kiRiF56QnmaoX58qdNFiF56fnbkP-9w2VjcYnHh_N4eCzdEfeKGGYLNC7jrMHhcFIRgFIRg',
    s: '3F3XMHhc',
  };
  // The key is on up, whereas the script puts it on id, and the names and types differ from the
  // script's as well. An import that took the script for news would change these and fail the
  // comparison below.
  const properties = ['id', 'up'].map((id) => ({ id, name: `my ${id}`, type: 'numeric', primaryKey: id === 'up' }));
  const table = { id: 'a', collectionName: 'mine', type: 'object', bucketId: 't', properties };
  const model = withSourceDigests(
    { ...getEmptyModel(exampleTarget), buckets: ['s', 't'].map((id) => ({ id, name: id })), collections: [table] },
    sourceDigests,
  );
  // The script says again what was noted, so the table must stay in its other schema under its
  // other name, and the foreign key that the model lacks must not return.
  const script = 'CREATE SCHEMA s; CREATE TABLE s.a (id int PRIMARY KEY, up int CONSTRAINT fk REFERENCES s.a (id));';
  const { collections, relationships } = (await read(script, model)).model;

  expect(collections).toMatchObject([table]);
  expect(relationships).toEqual([]);
});

// A type in the model can differ from the noted one because a person chose it or because the
// application now maps the source's type differently. This covers the case where the notes come
// from another mapping, so that they can't be compared directly with what is read now.
test('a type of a person’s own stays where the application has turned the source’s into another one since', async () => {
  const { model } = await read('CREATE TABLE a (km int, kg int, id int);');
  // Only km gets a type of a person's own. Its neighbour kg keeps the imported one, which shows
  // that the caution applies to single columns and not to the whole table.
  const edited = mapFields(model, (field) =>
    field.name === 'km' ? { ...field, childType: 'decimal', precision: 9, scale: 1 } : field,
  );
  // The notes are kept by source, and the single import has left one. Its key is needed to put
  // other notes in the place of exactly that source's.
  const [source = ''] = Object.keys(getSourceNotes(edited, edited.collections![0]!.id));
  // A digest that holds nothing but a differing note of the mapping makes the notes look as if
  // another mapping had been in force when they were written.
  const ofEarlier = extendDigest('', [{ ...noteOfMapping, value: 'another' }]);
  const earlier = withSourceNotes(edited, [[edited.id, { [source]: ofEarlier }]]);
  const listTypes = ({ collections }: Model) => collections?.[0]?.properties?.map(({ childType }) => childType);

  const next = 'CREATE TABLE a (km bigint, kg bigint, id int);';
  const again = await read(next, earlier);
  // The source went from int to bigint for both columns. Untouched kg follows, while km keeps
  // decimal(9,1), and since the source's type was not taken over, a warning says so instead of a
  // line about a replacement.
  expect([listTypes(again.model), again.replaced, again.warnings]).toEqual([
    ['decimal', 'bigint', 'int'],
    [],
    ['a.km stays "decimal(9,1)", though its source has "bigint".'],
  ]);
  // From then on, the notes are of the present types.
  const repeated = await read(next, again.model);
  expect([repeated.model, repeated.warnings]).toEqual([again.model, []]);
  // With notes of the present mapping, a change can be recognised again: bigint to smallint is
  // plain news, so the source wins over decimal this time.
  expect(listTypes((await read(next.replace('km bigint', 'km smallint'), again.model)).model)).toEqual([
    'smallint',
    'bigint',
    'int',
  ]);
});

// The kept names list what the model still has although its source lost it. A foreign key that
// vanished along with its replaced table isn't in the model any more and must not be listed.
test('a foreign key that goes with its replaced table isn’t called kept', async () => {
  const { model } = await read('CREATE TABLE a (id int PRIMARY KEY, up int CONSTRAINT fk REFERENCES a (id));');
  // Only the conflict about the table is answered with a replacement; conflicts at other levels
  // are merged as usual.
  const choose = async ({ level }: Conflict) => (level === 'entity' ? 'replace' : 'merge');
  const replaced = await read('CREATE TABLE a (nr int PRIMARY KEY);', model, exampleTarget, { choose });
  expect([replaced.model.relationships, replaced.keptNames]).toEqual([[], []]);
});

// The edited table is called orders but has the code t_orders, and then the script brings a real
// table called orders. The same happens to its column. The code has to decide which one is meant,
// or the newcomer would be merged into the edited table.
test.each([
  ['no convention', {}],
  ['a convention', { convention, namesAre: 'technical' } as const],
])('with %s, a table and a column come beside those to which people have given their names', async (_name, naming) => {
  const { model } = await read('CREATE TABLE t_orders (c_name int);');
  const collections = model.collections!.map((table) => ({
    ...table,
    collectionName: 'orders',
    code: 't_orders',
    properties: table.properties!.map((field) => ({ ...field, name: 'name', code: 'c_name' })),
  }));
  const tables = ['CREATE TABLE t_orders (c_name int, name int);', 'CREATE TABLE orders (other int);'];
  // Both orders of the statements are tried, because a match by name would succeed or fail
  // depending on which table is read first. The outcome has to be the same, with the newcomer
  // last.
  for (const script of [tables.join(' '), tables.toReversed().join(' ')]) {
    const first = await read(script, { ...model, collections }, exampleTarget, naming);
    const { model: again } = await read(script, first.model, exampleTarget, naming);
    // The second import must recognise the newcomers as well, without adding yet another table or
    // column.
    expect(again.collections).toEqual(first.model.collections);
    const outline = again.collections!.map(({ code, properties }) => [
      code,
      properties!.map((field) => field.code || field.name),
    ]);
    expect(outline).toEqual([
      ['t_orders', ['c_name', 'name']],
      ['orders', ['other']],
    ]);
  }
});

// Keeping both doubles either the whole schema or only the tables in it. Names of constraints,
// indexes and views then occur twice and references have to point at the right copy, so the result
// is written out and run instead of only being compared.
test.each(['container', 'entity'])(
  'a script that comes a second time, beside its %s, gives one that runs',
  async (level) => {
    const script = `CREATE SCHEMA shop;
    CREATE TABLE shop.customers (id int CONSTRAINT pk_customers PRIMARY KEY, mail varchar(9), CONSTRAINT c CHECK (id > 0));
    CREATE TABLE shop.orders (buyer int CONSTRAINT fk REFERENCES shop.customers (id)); CREATE INDEX i ON shop.orders (buyer);
    CREATE VIEW shop.mails AS SELECT mail FROM shop.customers;`;
    const { model } = await read(script);
    const result = await readText(readDdl, {
      text: script,
      target: exampleTarget,
      model,
      options: { dialect: 'postgres' },
    });
    const files = [getFileParts(exampleTarget, model, { path: 'b.sql', format: 'ddl', result })];
    // For the entity level, the schema has to be merged first, because the tables meet in one
    // schema only then. Otherwise everything is answered with keepBoth.
    const choose = async (conflict: Conflict) =>
      level === 'entity' && conflict.level === 'container' ? ('merge' as const) : ('keepBoth' as const);
    const both = await importParts({ target: exampleTarget, model, files, choose });
    const written = await writeDdl(both.model, { format: 'mssql' });
    await (await startDatabase('mssql')).run(written);
    // Only the views have a FROM, so the matches are the tables that the two views read. The
    // second view must read the copied table: customers_1 within the same schema, or customers
    // within shop_1.
    expect([...written.matchAll(/ FROM (\S+)/g)].map(([, table]) => table)).toEqual([
      'shop.customers',
      level === 'entity' ? 'shop.customers_1' : 'shop_1.customers',
    ]);
  },
);

// Without notes, an edit can't be told from an outdated import, so even an unchanged source wins.
// The report is then the only place where the person's words remain.
test('a model from before the notes gets the source’s words, and the report names what it had', async () => {
  const { model } = await read(describe('old'));
  // Called without digests, this leaves the model with no memory of its source.
  const unnoted = withSourceDigests(mapFields(model, (field) => ({ ...field, description: 'better' })));

  expect((await read(describe('old'), unnoted)).replaced).toEqual([
    'a.note, Description: "better" was replaced by "old".',
  ]);
});

// The import in between has no comment. If it overwrote the note of "old", the third import would
// look like news and replace "better". A lost comment is thus treated differently from a dropped
// default, index or key, whose return counts as news in a later test.
test('a source without comments doesn’t make one with comments say something new', async () => {
  const { model } = await read(describe('old'));
  const edited = mapFields(model, (field) => ({ ...field, description: 'better' }));
  const between = await read(describe(), edited);

  expect(getNote((await read(describe('old'), between.model)).model)?.description).toBe('better');
});

// Rows of a list are merged value by value, so a changed expression must not reset the other
// values of its row.
test('only those values of an index and a check change that the script has changed', async () => {
  const script = (check: string, unique = ''): string =>
    `CREATE TABLE a (n int, CONSTRAINT positive CHECK (${check})); CREATE ${unique} INDEX by_n ON a (n);`;
  // The script has no word for any of these values. They are put on both rows alike, which is
  // simpler than giving each list only its own.
  const edit = { isActivated: false, indxDescription: 'Slow', constrDescription: 'Since 2020' };
  const { model } = await read(script('n > 0'));
  const [table] = model.collections ?? [];
  const editRows = (list: string): object => ({
    [list]: (getProperty(table, list) as readonly object[]).map((row) => ({ ...row, ...edit })),
  });
  const edited = { ...model, collections: [{ ...table!, ...editRows('Indxs'), ...editRows('chkConstr') }] };

  expect((await read(script('n > 0'), edited)).model).toEqual(edited);
  // Only the expression and the uniqueness differ from the first script. Each has to arrive in its
  // row beside the three edited values.
  expect((await read(script('n > 1', 'UNIQUE'), edited)).model.collections).toMatchObject([
    { Indxs: [{ ...edit, uniqueIndx: true }], chkConstr: [{ ...edit, constrExpression: 'n > 1' }] },
  ]);
});

// An index refers to its columns by id, which would tell a reader nothing, so the report has to
// print their names. The exact list also shows that a change of ids or other inner values yields
// no line of its own.
test('the report names the columns of an index, and no change that nobody sees', async () => {
  const script = (column: string): string => `CREATE TABLE a (x varchar(30), y int); CREATE INDEX i ON a (${column});`;
  const { model } = await read(script('x'));
  const [table] = model.collections!;
  // Descending is the person's choice and ascending comes with the script's new key. Keys are
  // replaced as a whole, so the turned direction of x goes with it.
  const turn = (key: object): object => ({ ...key, type: 'descending' });
  const indexes = listRows(getProperty(table, 'Indxs')).map((row) => ({
    ...row,
    indxKey: listRows(row['indxKey']).map(turn),
  }));
  const edited = { ...model, collections: [{ ...table!, Indxs: indexes }] };
  expect((await read(script('y'), edited)).replaced).toEqual([
    'a.i, Keys: "x descending" was replaced by "y ascending".',
  ]);
});

// Expressions name columns in plain text, so a renamed column has to be followed in checks that
// are only now read, not just in those already there.
test('a check that a script has gained names the columns as the model does', async () => {
  const script = (...checks: readonly string[]): string =>
    `CREATE TABLE a (n int${checks.map((check, place) => `, CONSTRAINT c${place} CHECK (${check})`).join('')});`;
  const rename = (model: Model): Model =>
    mapFields(model, (field) => (field.name === 'n' ? { ...field, name: 'amount' } : field));
  const before = (await read(script('n > 0'))).model;
  // Comparing the models before and after the renaming rewrites the existing check from "n > 0" to
  // "amount > 0". The new check "n < 9" comes in the script's words and has to be translated by
  // the import itself.
  const renamed = followNames({ target: exampleTarget, model: rename(before), before });
  const { model } = await read(script('n > 0', 'n < 9'), renamed);
  expect(model.collections).toMatchObject([
    {
      properties: [{ name: 'amount' }],
      chkConstr: [{ constrExpression: 'amount > 0' }, { constrExpression: 'amount < 9' }],
    },
  ]);
  // The script still says n where the model says amount. Reading it again must not take that for a
  // change.
  expect((await read(script('n > 0', 'n < 9'), model)).model).toEqual(model);
});

// The names of fields are also keys within rules that are kept as JSON text. The schema's
// dependencies end up under dependentSchemas in the model, where n has to become amount.
test('what a schema says anew of documents with a certain field names it as the model does', async () => {
  const schema = (rule: object): string =>
    JSON.stringify({ $schema: draftWords['draft-07'].uri, properties: { n: {}, unit: {} }, dependencies: { n: rule } });
  const before = (await readSchema(schema({ required: ['unit'] }), getEmptyModel(jsonTarget))).model;
  const change = (field: Field): Field => (field.name === 'n' ? { ...field, name: 'amount' } : field);
  const renamed = followNames({ target: jsonTarget, model: mapFields(before, change), before });
  // The added minProperties makes the rule news, so it replaces the one in the model. The field
  // unit wasn't renamed, so its name within the rule stays.
  const news = { required: ['unit'], minProperties: 3 };
  const { collections } = (await readSchema(schema(news), renamed)).model;
  expect(JSON.parse(String(getProperty(collections?.[0], 'dependentSchemas')))).toEqual({ amount: news });
});

// An unchanged source must not bring back what a person deleted. This holds only as long as the
// table that had it is there.
test('an index and a foreign key that a person has removed stay away, and come back with their table', async () => {
  const script = `CREATE TABLE a (id int PRIMARY KEY); CREATE TABLE b (a int REFERENCES a (id));
    CREATE INDEX by_a ON b (a);`;
  const { model } = await read(script);
  const [parent, child] = model.collections ?? [];
  const edited = { ...model, relationships: [], collections: [parent!, { ...child!, Indxs: [] }] };
  const { relationships, collections } = (await read(script, edited)).model;
  expect([relationships, getProperty(collections?.[1], 'Indxs')]).toEqual([[], []]);

  // Its parent's table needn't be in the script, nor in the one before.
  const alone = script.slice(script.indexOf('CREATE TABLE b'));
  const again = (await read(alone, (await read(alone, edited)).model)).model;
  expect([again.relationships, (await read(script, again)).model.relationships]).toEqual([[], []]);

  // With the child table deleted as well, the script creates it as a new one, and a new table
  // comes complete with its index and foreign key. The empty objects demand exactly one entry in
  // each list.
  const without = (await read(script, { ...edited, collections: [parent!] })).model;
  expect([without.relationships, getProperty(without.collections?.[1], 'Indxs')]).toMatchObject([[{}], [{}]]);
});

// This is the counterpart of the deletion that sticks. The source itself lost these things in
// between, so their return is a change, even though the model lacks them by a person's hand too.
test('what a database has dropped is news when it has that again, also where a person has dropped it as well', async () => {
  const script = (column: string, rest = ''): string =>
    `CREATE TABLE p (id int PRIMARY KEY); CREATE TABLE a (n int ${column}); ${rest}`;
  const whole = script(
    'NOT NULL DEFAULT 5 REFERENCES p (id)',
    'ALTER TABLE a ADD CONSTRAINT positive CHECK (n > 0); CREATE INDEX by_n ON a (n);',
  );
  const { model } = await read(whole);
  const without = await read(script(''), model);
  const [parent, child] = without.model.collections ?? [];
  // The person removes the foreign key, the index and the check, so the model lacks them whatever
  // the import without them has kept.
  const followed = {
    ...without.model,
    relationships: [],
    collections: [parent!, { ...child!, Indxs: [], chkConstr: [] }],
  };
  // This import has to note that the source no longer has them. If the notes still held the first
  // script, the whole one below would look unchanged and everything would stay away.
  const dropped = await read(script(''), followed);
  expect(getProperty(dropped.model.collections?.[1]?.properties?.[0], 'default')).toBeUndefined();

  const { relationships, collections } = (await read(whole, dropped.model)).model;
  expect(relationships).toHaveLength(1);
  expect(collections?.[1]).toMatchObject({
    properties: [{ required: true, default: 5 }],
    Indxs: [{ indxName: 'by_n' }],
    chkConstr: [{ chkConstrName: 'positive' }],
  });
});

// Nothing was edited here, so values that came from the source have to go with it: no old length
// or default may linger on the column. The cases differ by target, since text brings hasMaxLength
// in one of them and none of the listed keywords in the other.
test.each([
  [exampleTarget, `varchar(50) DEFAULT 'x'`, 'text', { hasMaxLength: true }],
  [mongoDbTarget, `varchar(50) DEFAULT 'x'`, 'text', {}],
  [mongoDbTarget, `varchar(50) DEFAULT 'x'`, `varchar(40) DEFAULT 'y'`, { maxLength: 40, default: 'y' }],
  [exampleTarget, 'int CONSTRAINT one UNIQUE', 'int', {}],
])('what a database has dropped goes (%#)', async (target, before, after, expected) => {
  const { model } = await read(`CREATE TABLE a (note ${before});`, undefined, target);
  const again = await read(`CREATE TABLE a (note ${after});`, model, target);

  // Picking both spellings of the length shows a leftover under either of them. Nothing may be
  // listed as kept, since the column itself is still in the source.
  const keywords = ['length', 'maxLength', 'hasMaxLength', 'default', 'unique'];
  expect([pick(getNote(again.model)!, keywords), again.keptNames]).toEqual([expected, []]);
});

// Without a name, a check or key can be known only by its content, and here the content changes.
// The import has to see the new form as the successor of the old one, or both would stay.
test('a check and a key without a name don’t stay beside their new form', async () => {
  const script = (least: number, key: string): string =>
    `CREATE TABLE a (n int CHECK (n > ${least}), b int, c int, UNIQUE (${key}));`;
  const { model } = await read(script(0, 'n, b'));
  // This row has no name either, and no source. It must not be mistaken for the check that the
  // script has changed.
  const own = { id: 'own', chkConstrName: '', constrExpression: 'b > n' };
  const edited = {
    ...model,
    collections: model.collections?.map((table) => ({
      ...table,
      chkConstr: [...listRows(getProperty(table, 'chkConstr')), own],
    })),
  };
  const [table] = (await read(script(1, 'n, c'), edited)).model.collections ?? [];

  // The key moves from (n, b) to (n, c), so its second column must be the third field, and b has
  // to lose its mark while n and c carry theirs. Marks and key rows are separate data and must
  // agree.
  expect(table).toMatchObject({
    chkConstr: [{ constrExpression: 'n > 1' }, { constrExpression: 'b > n' }],
    uniqueKey: [{ compositeUniqueKey: [{}, { keyId: table?.properties?.[2]?.id }] }],
    properties: [{ compositeUniqueKey: true }, { compositeUniqueKey: false }, { compositeUniqueKey: true }],
  });
});

/**
 * Builds a table from checks written as "name: expression" or as the expression alone. Splitting
 * and reversing puts the expression first in either case: "p: x > 0" gives "x > 0" and "p", while
 * "x > 0" leaves the name undefined and the CONSTRAINT clause out.
 */
const checks = (...all: readonly string[]): string => {
  const constraints = all.map((check) => {
    const [expression, name] = check.split(': ').toReversed();
    return `${name ? `CONSTRAINT ${name}` : ''} CHECK (${expression})`;
  });
  return `CREATE TABLE a (x int, y int, ${constraints.join(', ')});`;
};
const lose = (name: string): string => `a.${name}, Name: "${name}" was replaced by "".`;

// A row holds the checks before and now, then the names and expressions expected, then the report.
// Where y > 0 stays, one old and one new check are left over, so they are taken as a pair and
// mine0 moves on to x > 1. Where both change without names, no pairing is certain, and both lose
// the person's names. A dropped check that a person has named stays and is reported as kept.
test.each([
  ['one of them changes', ['x > 0', 'y > 0'], ['x > 1', 'y > 0'], ['mine0: x > 1', 'mine1: y > 0'], []],
  ['one with a name changes', ['p: x > 0', 'q: y > 0'], ['p: x > 1', 'q: y > 0'], ['mine0: x > 1', 'mine1: y > 0'], []],
  ['its name changes', ['p: x > 0'], ['q: x > 0'], ['q: x > 0'], ['a.mine0, Name: "mine0" was replaced by "q".']],
  ['it gets a name', ['x > 0'], ['q: x > 0'], ['q: x > 0'], ['a.mine0, Name: "mine0" was replaced by "q".']],
  ['it loses its name', ['p: x > 0'], ['x > 0'], ['mine0: x > 0'], []],
  [
    'nobody knows which is which',
    ['x > 0', 'x < 9'],
    ['x > 1', 'x < 8'],
    ['x > 1', 'x < 8'],
    ['mine0', 'mine1'].map(lose),
  ],
  ['one is dropped', ['x > 0', 'y > 0'], ['y > 0'], ['mine0: x > 0', 'mine1: y > 0'], ['a.mine0']],
])('checks that a person has named follow their source where %s', async (_, before, now, expected, reported) => {
  const { model } = await read(checks(...before));
  const nameRow = (row: object, index: number): object => ({ ...row, chkConstrName: `mine${index}` });
  const collections = model.collections?.map((table) => ({
    ...table,
    chkConstr: listRows(getProperty(table, 'chkConstr')).map(nameRow),
  }));
  const again = await read(checks(...now), { ...model, collections });

  const rows = listRows(getProperty(again.model.collections?.[0], 'chkConstr'));
  // Flattening drops the empty array that stands in for a missing name, so such a row prints as "x
  // > 1". An empty string would print as ": x > 1", so a row that has lost its name must have none
  // at all.
  const printed = rows.map((row) => [row['chkConstrName'] ?? [], row['constrExpression']].flat().join(': '));
  expect([printed, [...again.replaced, ...again.keptNames]]).toEqual([expected, reported]);
  // Whatever the pairing was, it has to be settled after one import. The same script must not
  // shift names again.
  expect((await read(checks(...now), again.model)).model).toEqual(again.model);
});

// One source is read first without names and then as a database reports it, with names for
// everything. These have to fill in the unnamed constraints without disturbing notes, and the
// script without names must not erase them later.
test('constraints get the names of their database, keep people’s notes, and lose neither to the script without names', async () => {
  // The callback decides how each constraint is introduced, so both variants share one text and
  // differ in nothing but the names.
  const write = (name: (constraint: string) => string): string => `
    CREATE TABLE p (id int ${name('p_pk')} PRIMARY KEY);
    CREATE TABLE a (x int, y int, z int ${name('a_z')} UNIQUE, ${name('a_pk')} PRIMARY KEY (x, y), ${name('a_yz')} UNIQUE (y, z),
      ${name('a_p')} FOREIGN KEY (x) REFERENCES p (id), ${name('a_x')} CHECK (x > 0));`;
  const script = write(() => '') + 'CREATE INDEX ON a (y); CREATE INDEX ON a (z);';
  const ofDatabase = `${write((name) => `CONSTRAINT ${name}`)} CREATE INDEX a_i ON a (y); CREATE INDEX a_j ON a (z);`;
  const { model } = await read(script);
  const lists = ['primaryKey', 'uniqueKey', 'Indxs', 'chkConstr'];
  // The same three values go on rows of all four lists, whichever of them a list really uses. This
  // shows that unknown values survive as well.
  const notes = { description: 'Ann', FILLFACTOR: 70, indxFilterExpression: 'x > 1' };
  const noteAll = (table: object): object =>
    Object.fromEntries(
      lists.map((list) => [list, listRows(getProperty(table, list)).map((row) => ({ ...row, ...notes }))]),
    );
  // The key of one column has its options on the field, whereas a key of several columns has a row
  // in the table's list. The notes have to be put in both places.
  const edited = mapFields(
    { ...model, collections: model.collections?.map((table) => ({ ...table, ...noteAll(table) })) },
    (field) => (field.primaryKey ? { ...field, primaryKeyOptions: notes } : field),
  );
  const named = await read(ofDatabase, edited);

  const noted = (name: object): object => ({ ...name, ...notes });
  // A constraint that gets its first name from the source loses nothing of a person's, so there is
  // nothing to report.
  expect(named.replaced).toEqual([]);
  expect(named.model).toMatchObject({
    relationships: [{ name: 'a_p' }],
    collections: [
      { properties: [{ primaryKeyOptions: noted({ constraintName: 'p_pk' }) }] },
      {
        primaryKey: [noted({ constraintName: 'a_pk' })],
        uniqueKey: [noted({ constraintName: 'a_yz' })],
        chkConstr: [noted({ chkConstrName: 'a_x' })],
        Indxs: [noted({ indxName: 'a_i' }), noted({ indxName: 'a_j' })],
        properties: [{}, {}, { uniqueKeyOptions: [{ constraintName: 'a_z' }] }],
      },
    ],
  });
  // Each text starts from the named model. The one without names must leave the names alone, and
  // the other one must find every constraint again.
  for (const text of [script, ofDatabase])
    expect((await read(text, named.model)).model.collections).toEqual(named.model.collections);
});

// The mark of a key sits on each field, so an added member could be lost whenever the key is read
// again. It must go only when the source's key is another one.
test('a field that a person has added to the primary key leaves it only with the source’s next key', async () => {
  const script = (key: string): string => `CREATE TABLE a (x int, y int, PRIMARY KEY (${key}));`;
  const { model } = await read(script('x'), undefined, mongoDbTarget);
  const collections = model.collections?.map((entity) => {
    const { properties = [] } = entity;
    // The copy of the first field brings its key mark along, while an id and a name of its own
    // make it a field that no source knows.
    return { ...entity, properties: [...properties, { ...properties[0]!, id: 'own', name: 'tenant' }] };
  });
  const listKeys = async (text: string) => {
    const again = await read(text, { ...model, collections }, mongoDbTarget);
    // Fields outside the key give an empty array, which flatMap drops, so only the names of key
    // fields are left, in the order of the fields.
    return again.model.collections?.[0]?.properties?.flatMap(({ name, primaryKey }) => (primaryKey ? name : []));
  };

  // Both calls start from the same edited model. PRIMARY KEY (x) is what the source said before,
  // so tenant stays in. PRIMARY KEY (y) is news and replaces the whole key, tenant included.
  expect([await listKeys(script('x')), await listKeys(script('y'))]).toEqual([['x', 'tenant'], ['y']]);
});

// Here the person's key is smaller than the source's. Reading (x, y) again must not add y to it,
// while (y, z) replaces it with neither x nor the row of the person's own left over.
test('a primary key that a person has put in the place of the source’s gives way only to the source’s next one', async () => {
  const script = (key: string): string =>
    `CREATE TABLE a (x int, y int, z int, CONSTRAINT a_key PRIMARY KEY (${key}));`;
  const { model } = await read(script('x, y'));
  const collections = model.collections?.map((entity) => {
    const [x, ...others] = entity.properties ?? [];
    // The fields other than x lose their marks, in agreement with the key row below that names x
    // alone. The constant is declared further down, which works because this runs only after the
    // module has been evaluated.
    const unmarked = others.map((field) => ({ ...field, ...noKey }));
    const primaryKey = [{ id: 'own', compositePrimaryKey: [{ keyId: x?.id, type: 'ascending' }] }];
    return { ...entity, properties: [x!, ...unmarked], primaryKey };
  });
  const listKeys = async (text: string) => {
    const again = await read(text, { ...model, collections });
    return again.model.collections?.[0]?.properties?.flatMap(({ name, primaryKey }) => (primaryKey ? name : []));
  };

  expect([await listKeys(script('x, y')), await listKeys(script('y, z'))]).toEqual([['x'], ['y', 'z']]);
});

const noKey = { compositePrimaryKey: false, primaryKey: false, required: false };

// The names of these indexes are made up with a number. If the number or the place in the script
// identified them, the index on y would take over the entry of the one on x.
test('an index without a name is known by its columns, wherever it stands in the script', async () => {
  const { model } = await read('CREATE TABLE a (x int, y int); CREATE INDEX ON a (x);');
  const [table] =
    (await read('CREATE TABLE a (x int, y int); CREATE INDEX ON a (y); CREATE INDEX ON a (x);', model)).model
      .collections ?? [];

  const [x, y] = table?.properties?.map(({ id }) => id) ?? [];
  // The new statement comes first in the script, yet the index on x keeps its name and place, and
  // the one on y gets the next number.
  expect(table).toMatchObject({
    Indxs: [
      { indxName: 'a_index_1', indxKey: [{ keyId: x }] },
      { indxName: 'a_index_2', indxKey: [{ keyId: y }] },
    ],
  });
});

// A new type replaces the values that belong to the old one and leaves those that hold for any
// type. The size is in the first group: 50 must not survive as the length of a char(20).
test('a column with a new type keeps what it would keep in the properties pane, and nobody’s size', async () => {
  // Nobody declares the last one where a team's own properties aren't installed, as on a build server.
  const notes = { assetUrl: 'https://a.example', comments: 'Printed', steward: 'Ann' };
  const { model } = await read('CREATE TABLE a (note varchar(50));');
  const edited = mapFields(model, (field) => ({ ...field, sample: 'x', ...notes }));
  const retyped = await read('CREATE TABLE a (note char(20));', edited);
  // With a domain, the column becomes a reference to a definition that has the size itself. The
  // column may then have no length, neither the old 50 nor the 20.
  const defined = await read('CREATE DOMAIN word AS char(20); CREATE TABLE a (note word);', edited);

  expect(getNote(retyped.model)).toMatchObject({ ...notes, sample: 'x', childType: 'char', length: 20 });
  expect(getNote(defined.model)).toMatchObject({ ...notes, type: 'reference' });
  expect(getNote(defined.model)).not.toHaveProperty('length');
});

// The schema changes how it is written and not what it says: the same object moves into a
// definition. The edited fields in both places have to stay where they are instead of being
// replaced by references.
test('an embedded document stays in place where its schema makes a definition of it', async () => {
  const address = (zip: string) => ({ type: 'object', properties: { zip: { type: 'string', description: zip } } });
  const schema = (home: object, definitions: object) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { home, stays: { type: 'array', items: home } },
    definitions,
  });
  const first = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), schema(address('Code'), {}));
  const edited = mapFields(first, (field) =>
    field.name === 'zip' ? { ...field, description: 'Or post code', minLength: 2 } : field,
  );
  // The words are passed as the description of zip, so the same function gives the mere
  // rearrangement with "Code" and real news with "ZIP".
  const defined = (zip: string) => JSON.stringify(schema({ $ref: '#/definitions/home' }, { home: address(zip) }));
  const again = await readSchema(defined('Code'), edited);
  const renewed = await readSchema(defined('ZIP'), again.model);

  expect(again).toMatchObject({ model: { collections: edited.collections }, replaced: [] });
  expect((await readSchema(defined('ZIP'), renewed.model)).model).toEqual(renewed.model);
  // One change in the definition reaches both places where the object is embedded, so the person's
  // words are reported twice.
  expect(renewed.replaced).toEqual([
    'order.home.zip, Description: "Or post code" was replaced by "ZIP".',
    'order.stays.zip, Description: "Or post code" was replaced by "ZIP".',
  ]);
});

// A reference that a person has removed should return only if what it refers to has changed. Each
// row names the definition that changes and the outline expected. The field a was turned into a
// string and b lost its second choice, both of which referred to line.
test.each([
  ['stays away', 'another definition', 'unit', 'a string, b any { anyOf { null } }'],
  ['returns', 'its definition', 'line', 'a #line, b any { anyOf { null, #line } }'],
  ['returns', 'a definition within that', 'item', 'a #line, b any { anyOf { null, #line } }'],
])('a reference that people have replaced or deleted %s with news of %s', async (_, _news, name, all) => {
  const refer = (to: string) => ({ $ref: `#/definitions/${to}` });
  const describe = (changed?: string) => {
    const define = (key: string, fields: object) => {
      // The named definition gets one more field. In the other ones the condition gives false or
      // undefined, which adds nothing when spread.
      const properties = { ...fields, ...(key === changed && { added: {} }) };
      return { [key]: { type: 'object', properties } };
    };
    return {
      $schema: 'http://json-schema.org/draft-07/schema#',
      properties: { a: refer('line'), b: { anyOf: [{ type: 'null' }, refer('line')] }, c: refer('unit') },
      definitions: {
        ...define('line', { next: refer('line'), item: refer('item') }),
        ...define('item', { sku: {} }),
        ...define('unit', { text: {} }),
      },
    };
  };
  const known = await mergeOrder(jsonTarget, getEmptyModel(jsonTarget), describe());
  const edited = mapFields(known, (field) => {
    // Only the id and the name remain, so that no trace of the reference is left on the field
    // while it can still be found.
    if (field.name === 'a') return { ...pick(field, ['id', 'name']), type: 'string' } as Field;
    // The first choice is null, so cutting the list after it deletes the reference.
    return field.choice ? { ...field, properties: field.properties?.slice(0, 1) } : field;
  });
  const { collections } = await mergeOrder(jsonTarget, edited, describe(name));
  expect(outlineParts({ collections })).toEqual([`order { ${all}, c #unit }`]);
});

// The source has an object where the model has a list of such objects. Its fields must be
// recognised as those of the item, or zip would be added a second time beside it.
test('a JSON column that a person has made a list stays one, without the fields of the object beside its items', async () => {
  const address = { type: 'object', properties: { zip: { type: 'string' } } };
  const schema = { $schema: 'http://json-schema.org/draft-07/schema#', properties: { address } };
  const first = await mergeOrder(exampleTarget, getEmptyModel(exampleTarget), schema);
  const edited = mapFields(first, (field) =>
    field.name === 'address' ? preserveDocument(exampleTarget, field, { ...field, subtype: 'array' }) : field,
  );
  expect(getNote(edited)?.properties).toMatchObject([{ arrayItem: true, properties: [{ name: 'zip' }] }]);

  expect((await mergeOrder(exampleTarget, edited, schema)).collections).toEqual(edited.collections);

  // A new field makes the object news. The column then goes back to the source's form as a whole,
  // and the report names that one change of type and not the fields one by one.
  const wider = { ...address, properties: { ...address.properties, city: { type: 'string' } } };
  const text = JSON.stringify({ ...schema, properties: { address: wider } });
  const { replaced } = await readSchema(text, edited, exampleTarget);
  expect(replaced).toEqual(['order.address, Type: "json(array)" was replaced by "json(object)".']);
});

// This field comes from the bucket and not from the script. It must neither be taken for a column
// that the source lost nor be reset to what the bucket first gave it.
test('the key that a bucket gives its documents keeps its new name and type, since no source has it', async () => {
  const script = 'CREATE TABLE a (n int);';
  const { model } = await read(script, undefined, couchbaseTarget);
  const retyped = mapFields(model, (field) =>
    field.containerLevelKey ? { ...field, name: 'number', type: 'numeric' } : field,
  );
  // The bucket holds the name of the key as well, so the renaming has to be made in both places to
  // give a consistent model.
  const edited = { ...retyped, buckets: model.buckets?.map((bucket) => ({ ...bucket, keyName: 'number' })) };

  const again = await read(script, edited, couchbaseTarget);
  expect(again.model.collections?.[0]?.properties).toMatchObject([{ name: 'number', type: 'numeric' }, { name: 'n' }]);
});

// After this, no name in the model agrees with the script at any level. Only the remembered names
// can lead back to the tables and columns, including those that the foreign key needs.
test('a schema, a table, a key and a column are found again under the names that a person has given them', async () => {
  const script = `CREATE SCHEMA shop; CREATE TABLE shop.a (id int PRIMARY KEY);
    CREATE TABLE shop.b (a int REFERENCES shop.a (id), note text);`;
  const { model } = await read(script);
  const { buckets, collections } = model;
  const edited = mapFields(
    {
      ...model,
      buckets: buckets?.map((each) => ({ ...each, name: `My ${each.name}` })),
      collections: collections?.map((each) => ({ ...each, collectionName: `My ${each.collectionName}` })),
    },
    (field) => ({ ...field, name: `My ${field.name}` }),
  );

  expect((await read(script, edited)).model).toEqual(edited);
});

// The column phone was renamed to mobile, and then the source gets a mobile of its own. The
// remembered name has to win over the present one, whichever column comes first.
test.each(['phone int, mobile text', 'mobile text, phone int'])(
  'a column of the source doesn’t take over another one that a person has given its name (%s)',
  async (columns) => {
    const { model } = await read('CREATE TABLE a (phone int); CREATE TABLE b (phone int);');
    const edited = {
      ...model,
      collections: model.collections!.map((table) => ({
        ...table,
        collectionName: table.collectionName === 'a' ? 'c' : 'b',
        properties: table.properties!.map((field) => ({ ...field, name: 'mobile', description: 'Rings' })),
      })),
    };
    const script = `CREATE TABLE a (${columns}); CREATE TABLE b (phone int); CREATE TABLE c (x int);`;
    const next = (await read(script, edited)).model;
    const outline = next.collections!.map(({ collectionName, properties }) => [
      collectionName,
      properties!.map(({ name, childType, description = '' }) => `${name} ${childType} ${description}`),
    ]);
    // The edited column keeps its int and its note, and the newcomer has to step aside as
    // mobile_1. The lists follow the order of the script's columns, hence the reversal. A missing
    // description leaves a space at the end.
    const both = ['mobile int Rings', 'mobile_1 varchar '];
    expect(outline).toEqual([
      ['c', columns.startsWith('phone') ? both : both.toReversed()],
      ['b', ['mobile int Rings']],
      ['c_1', ['x int ']],
    ]);
    // The names that had to step aside must be found again too, or each import would add another
    // numbered copy.
    expect((await read(script, next)).model).toEqual(next);
  },
);

// The script holds only the child table, so the parent can't be looked up in it. It says
// shop.items (nr), and the model now has that as goods in another schema with a column called
// number.
test('a foreign key of a partial dump finds a table and a column that people have moved and renamed', async () => {
  const { model } = await read(`CREATE SCHEMA shop; CREATE SCHEMA stock; CREATE TABLE stock.places (id int);
    CREATE TABLE shop.items (id int PRIMARY KEY, nr int UNIQUE); CREATE TABLE shop.orders (item int);`);
  const [, stock] = model.buckets!;
  const moved = {
    ...model,
    collections: model.collections!.map((table) =>
      table.collectionName === 'items' ? { ...table, collectionName: 'goods', bucketId: stock!.id } : table,
    ),
  };
  const edited = mapFields(moved, (field) => (field.name === 'nr' ? { ...field, name: 'number' } : field));
  const { relationships } = (await read('CREATE TABLE shop.orders (item int REFERENCES shop.items (nr));', edited))
    .model;

  const items = model.collections![1]!;
  // Moving and renaming leave ids as they are, so those of the unedited model tell whether the
  // right table and column were found.
  expect(relationships).toMatchObject([{ parentField: [[items.id, items.properties![1]!.id]] }]);
});

// Lists that a plugin declares have no merge rules of their own here, so rows have to be told
// apart by the properties that the plugin describes. Both keywords are tried for the expression,
// and remarks uses the same kind of text area without identifying anything.
test.each(['expression', 'condition'])(
  'a plugin’s rows keep their names and notes, with an %s in a text area',
  async (keyword) => {
    const structure: readonly PropertyDescriptor[] = [
      { fieldKeyword: 'title', fieldType: 'text' },
      { fieldKeyword: keyword, fieldType: 'details', template: 'textarea' },
      { fieldKeyword: 'remarks', fieldType: 'details', template: 'textarea' },
    ];
    const tab = { tabName: 'Rules', structure: [{ fieldKeyword: 'rules', fieldType: 'group', structure }] };
    const target = { ...exampleTarget, collectionLevelConfigJSON: [...exampleTarget.collectionLevelConfigJSON, tab] };
    const readRules = async (model: Model, ...rules: readonly object[]) => {
      // Every import gets new ids for its rows and its table, as a reader would give them, so an
      // id can't be what connects the two.
      const rows = rules.map((rule, index) => ({ id: `${index} ${getNewGuid()}`, ...rule }));
      const table = { id: getNewGuid(), collectionName: 'a', properties: [], rules: rows };
      const file = { path: 'a', sourceKind: 'ddl', containerName: '', isOfDatabase: true } as const;
      const files = [{ ...file, parts: { collections: [table] } }];
      return (await importParts({ target, model, files, choose: async () => 'merge' })).model;
    };
    const remarks = 'For the shop';
    const model = await readRules(
      getEmptyModel(target),
      { title: 'least', [keyword]: 'n > 0', remarks },
      { title: 'most', [keyword]: 'n < 9', remarks },
    );
    // The rows come in the other order, with changed expressions and without remarks. They have to
    // be matched by title, stay in the model's order and keep their remarks.
    const again = await readRules(model, { title: 'most', [keyword]: 'n < 8' }, { title: 'least', [keyword]: 'n > 1' });

    expect(listRows(getProperty(again.collections?.[0], 'rules'))).toMatchObject([
      { title: 'least', [keyword]: 'n > 1', remarks },
      { title: 'most', [keyword]: 'n < 8', remarks },
    ]);
    // Without titles, the expressions are all that is left to match by. The titles in the model
    // must survive, since the source doesn't give others.
    const withoutNames = await readRules(again, { [keyword]: 'n < 8' }, { [keyword]: 'n > 1' });
    expect(withoutNames.collections).toEqual(again.collections);
  },
);

// A foreign key column usually takes its type from the key it refers to. That must give way when
// the column's own table says in the same script what type it has.
test('a column follows the new type of its key that is read again, unless its own source says what it is', async () => {
  const customers = (type: string): string => `CREATE TABLE customers (id ${type} PRIMARY KEY);`;
  const orders = 'CREATE TABLE orders (buyer int);';
  const { model } = await read(customers('int') + orders);
  // Each pair is the id of a table and that of its first field, which is the form in which
  // joinFields takes the two ends.
  const [key, column] = (model.collections ?? []).map(({ id, properties }) => [id, properties![0]!.id]);
  const relationships = joinFields({ target: exampleTarget, model, parentField: [key!], childField: [column!] });
  const listTypes = async (text: string) =>
    (await read(text, { ...model, relationships })).model.collections?.map((each) => each.properties?.[0]?.childType);

  expect(await listTypes(customers('bigint'))).toEqual(['bigint', 'bigint']);
  // The script has int for buyer, so it stays int although its key is now bigint.
  expect(await listTypes(customers('bigint') + orders)).toEqual(['bigint', 'int']);
  // That its table is read says nothing about a column that is only planned.
  expect(await listTypes(`${customers('bigint')}CREATE TABLE orders (total int);`)).toEqual(['bigint', 'bigint']);
});

// The two dialects write the same comments differently, one in separate statements and the other
// within the definitions. Both have to follow the rule that other descriptions follow.
test.each(['postgres', 'snowflake'])(
  'comments on schemas and on columns of views are news as any other (%s)',
  async (dialect) => {
    const write = (words: string): string =>
      dialect === 'postgres'
        ? `CREATE SCHEMA s; CREATE TABLE s.a (n int); CREATE VIEW s.v AS SELECT n FROM s.a;
         COMMENT ON SCHEMA s IS '${words}'; COMMENT ON COLUMN s.v.n IS '${words}';`
        : `CREATE SCHEMA s COMMENT='${words}'; CREATE TABLE s.a (n int); CREATE VIEW s.v (n COMMENT '${words}') AS SELECT n FROM s.a;`;
    const readAs = async (model: Model, words: string) => {
      const result = await readText(readDdl, {
        text: write(words),
        target: exampleTarget,
        model,
        options: { dialect },
      });
      return importFile(exampleTarget, model, { path: 'a.sql', format: 'ddl', result });
    };
    const withWords = ({ buckets = [], views = [], ...model }: Model, words: string): Model => ({
      ...model,
      buckets: buckets.map((schema) => ({ ...schema, description: words })),
      views: views.map((view) => ({ ...view, properties: [{ ...view.properties![0]!, refDescription: words }] })),
    });
    // A column of a view has its words in refDescription and not in description, so it needs its
    // own place in the comparison.
    const listWords = ({ buckets, views }: Model) => [
      buckets?.[0]?.description,
      views?.[0]?.properties?.[0]?.refDescription,
    ];
    // Two imports in a row make "new" the last thing noted. If the notes still had "old", the
    // unchanged source below would wrongly beat the person's words.
    const { model } = await readAs((await readAs(getEmptyModel(exampleTarget), 'old')).model, 'new');
    expect(listWords(model)).toEqual(['new', 'new']);
    const edited = withWords(model, 'mine');
    expect((await readAs(edited, 'new')).model).toEqual(edited);
    const next = await readAs(edited, 'newer');
    // The words of the schema and of the view's column are both replaced, which makes two lines in
    // the report.
    expect([listWords(next.model), next.replaced.length]).toEqual([['newer', 'newer'], 2]);
  },
);
