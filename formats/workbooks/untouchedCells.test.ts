/*
 * Checks what an import does with workbook cells when the model has changed since the workbook was
 * written, or when the same workbook comes again. A test writes a model into a workbook in memory,
 * types into its cells, and reads the result into the same model or a changed one. The reader has
 * the marks from the information sheet to tell typed cells from untouched ones, and reading once
 * more into the model that came out shows what the first import left there. Where a second read
 * should change nothing, the tests use toBe, so even an equal copy of the model fails. The edits
 * name a sheet, a column title and a row, and row 1 has the titles, so the first object stands in
 * row 2.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { pick } from '../../model/objects.ts';
import { moveField } from '../../modelling/edits/moveField.ts';
import type { KeyRow } from '../../modelling/keys/keyLinks.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { field } from '../../testing/documentModels.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { classesTarget, nestedTarget } from '../../testing/nestingPlugins.ts';
import { editBook, readBook, writeBook, type Edits } from '../../testing/workbookInMemory.ts';
import { attributes, listFields, shop } from '../../testing/workbookShop.ts';
import { describeCell } from './describeCells.ts';
import { readInformation } from './information.ts';
import type { ReadingSource } from './readRows.ts';
import { informationSheet } from './sheetNames.ts';

/** Writes the workbook of a model, and reads it after a person has edited it: as often as one likes, into any model. */
const open = (own: TargetConfigs, written: Model, edits: Edits = {}) => {
  // The book is written and edited only once, and the returned function reads this same book each
  // time.
  const book = editBook(writeBook(own, written), edits);
  // The edits of these tests leave the information sheet alone, so its marks still describe the
  // workbook as it was written, and the typed cells differ from them.
  const { writtenRows, writtenCells } = readInformation(book.get(informationSheet)!);
  const source = { writtenRows, writtenCells, workbook: 'book' };
  // editBook changes the book in place, so what is passed as more stays there for all later calls
  // of the same reader. The order of the reads in a test therefore matters. The answer overrides
  // single entries of the source, such as isWorkbookRight.
  return (model: Model, more: Edits = {}, answer: Partial<ReadingSource> = {}) =>
    readBook(own, model, editBook(book, more), { ...source, ...answer });
};

/**
 * In the sheet of fields, customers takes row 2 (key), 3 (address), 4 (street) and 5 (city), and
 * orders takes row 6 (buyer). Row 7 is thus the first free one there, and row 4 in the sheet of
 * collections. The row numbers in the edits below rest on this.
 */
const [customers, orders] = shop.collections!;

test('a workbook brings what was typed into it, and takes back nothing that the model has got since', () => {
  // The model has got a comment, another name for orders and one field less, none of which the
  // workbook knows. Its cells still say the old things, but nobody typed them.
  const collections = [
    { ...customers!, comments: 'Asked Ben' },
    { ...orders!, collectionName: 'purchases', properties: orders!.properties?.slice(1) },
  ];
  const read = open(target, shop, {
    'Collections/Description/2': 'By Ann',
    'Collections/Description/3': 'By Ann',
  });

  const { model, warnings, keptRows } = read({ ...shop, collections });
  // The expected collections are those of the model with just the description added, so the
  // comment, the new name and the removed field all have to survive the import.
  expect(model.collections).toEqual(collections.map((entity) => ({ ...entity, description: 'By Ann' })));
  expect([warnings, keptRows]).toEqual([[], 3]);
});

test('what a workbook brought is the model’s own from then on: said again it changes nothing, and a new word comes', () => {
  const title = 'Collections/Description';
  const read = open(target, shop, {
    [`${title}/2`]: 'clients',
    'Collections/Collection name/4': 'items',
    'Collections/Database/4': 'sales',
    [`${title}/4`]: 'sold',
    [`${attributes}/Name/7`]: 'weight',
    [`${attributes}/Entity name/7`]: 'items',
  });
  // Row 4 and the field in row 7 have no id in the workbook. The second read can only recognise
  // what they made by what the first import has left in the model.
  const { model: brought } = read(shop);
  const [buyers, bills, items] = brought.collections!;
  expect([buyers?.description, items?.description]).toEqual(['clients', 'sold']);
  expect(listFields(items?.properties)).toEqual(['weight']);

  // Here the model changes just the things that the workbook brought: a typed description, and the
  // name and description of the new entity.
  const better = {
    ...brought,
    collections: [
      { ...buyers!, description: 'who buys' },
      bills!,
      { ...items!, collectionName: 'goods', description: 'what is sold' },
    ],
  };
  expect(read(better)).toMatchObject({ faults: [], warnings: [], conflicts: [] });
  expect(read(better).model).toBe(better);
  // The new entity is deleted from the model again. Its row is still in the workbook, but it has
  // been imported before and must not create the entity a second time.
  const without = { ...brought, collections: [buyers!, bills!] };
  expect(read(without).model).toBe(without);

  // The model still has "clients", as the import left it, so the new word simply replaces it. The
  // book keeps "customers" in this cell for the reads below.
  expect(read(brought, { [`${title}/2`]: 'customers' }).model.collections?.[0]?.description).toBe('customers');
  // This edit is only for row 3, but "customers" from the read above is still in row 2. There the
  // model says "who buys" by now, so both sides have changed and a conflict comes up, while row 3
  // comes in without a question.
  const { model, conflicts } = read(better, { [`${title}/3`]: 'of a month' });
  expect(conflicts.map(describeCell)).toEqual([
    expect.stringMatching(/^Collections, row 2, column "Description".*: the workbook says "customers", .* "who buys"$/),
  ]);
  expect(model.collections?.map(({ description }) => description)).toEqual(['who buys', 'of a month', 'what is sold']);
  // With isWorkbookRight the same conflict goes the other way: "customers" from the workbook
  // replaces "who buys".
  expect(read(better, {}, { isWorkbookRight: true }).model.collections?.[0]?.description).toBe('customers');
});

test('a row that was typed, imported and then renamed stays the same field', () => {
  const type = (row: number, name: string, more: Edits = {}): Edits => ({
    [`${attributes}/Name/${row}`]: name,
    [`${attributes}/Entity name/${row}`]: 'customers',
    ...more,
  });
  const typed = { ...type(7, 'mail'), ...type(8, 'fax'), ...type(9, 'born', { [`${attributes}/Type/9`]: 'date' }) };
  const read = open(target, shop, typed);
  const { model } = read(shop);
  // The first two fields of customers are key and address, so the rest are the three that the
  // typed rows made.
  const [, , ...made] = model.collections![0]!.properties!;
  // Row 8 keeps "fax" between two renamed rows. Only the names are typed anew, and the type "date"
  // is still in row 9 of the book.
  const renamed = { ...type(7, 'e-mail'), ...type(9, 'birthday') };
  const next = read(model, renamed);
  expect(next).toMatchObject({ faults: [], warnings: [], conflicts: [] });
  const names = ['e-mail', 'fax', 'birthday'];
  // The fields must be equal to the first ones in all but the name, ids included. A field that was
  // removed and made anew under the new name would fail here.
  const fields = made.map((each, index) => ({ ...each, name: names[index] }));
  expect(next.model.collections![0]!.properties!.slice(2)).toEqual(fields);
  expect(read(next.model).model).toBe(next.model);

  // "mail" is the text that row 7 had at the first import. Typed in a fresh row it has to make a
  // new field, and not find the one that is called "e-mail" by now.
  const { model: last } = read(next.model, { ...type(10, 'mail'), ...type(11, 'phone') });
  expect(last.collections![0]!.properties!.slice(2, 5)).toEqual(fields);
  expect(listFields(last.collections![0]!.properties!.slice(5))).toEqual(['mail', 'phone']);
});

test('fields that were copied to another object with their GUIDs stay its own when the workbook comes again', () => {
  const book = writeBook(target, shop);
  const { writtenRows, writtenCells } = readInformation(book.get(informationSheet)!);
  const source = { writtenRows, writtenCells, workbook: 'book' };
  const rows = book.get(attributes)!;
  // Copies of the rows of key and address go to the end, as sheet rows 7 and 8. They keep the ids
  // of the original fields, so an id alone no longer tells which field a row means.
  rows.push([...rows[1]!], [...rows[2]!]);
  // Some people also empty the id of the owner.
  const copy = { [`${attributes}/Entity name/7`]: 'orders', [`${attributes}/Entity name/8`]: 'orders' };
  // Row 7 keeps the id of customers beside the name "orders", and row 8 has no owner id at all.
  // Both have to end up in orders.
  editBook(book, { ...copy, [`${attributes}/Entity ID/8`]: null });
  const { model } = readBook(target, shop, book, source);
  const [first, second] = model.collections!;
  // customers keeps its fields, so the rows count as copies and not as moves. The copied address
  // has no fields in it, as the rows of street and city weren't copied.
  expect([first, listFields(second!.properties)]).toEqual([customers, ['buyer', 'key', ['address']]]);

  // Row 6 is buyer, which was in orders from the start, and rows 7 and 8 are the copies. The new
  // texts must reach the fields of orders and leave those of customers alone, though the ids in
  // the rows are the same.
  editBook(book, {
    [`${attributes}/Comments/6`]: 'typed above',
    [`${attributes}/Description/7`]: 'whose',
    [`${attributes}/Name/8`]: 'home',
  });
  const next = readBook(target, model, book, source);
  expect(next).toMatchObject({ faults: [], warnings: [], conflicts: [] });
  const [buyer, key, address] = second!.properties!;
  const properties = [
    { ...buyer!, comments: 'typed above' },
    { ...key!, description: 'whose' },
    { ...address!, name: 'home' },
  ];
  expect(next.model.collections).toEqual([customers, { ...second!, properties }]);
  expect(readBook(target, next.model, book, source).model).toBe(next.model);

  // A row that somebody deletes deletes nothing, and its copies are no moves.
  rows.splice(1, 2);
  // The rows of key and address in customers are gone now, and only the copies still have their
  // ids. Without the originals beside them, the copies could pass for fields that were moved from
  // customers to orders.
  expect(readBook(target, next.model, book, source).model).toBe(next.model);
});

test('an answer for the model holds until somebody types in the cell again, and what nobody was asked stays open', () => {
  const title = 'Collections/Description/2';
  const edits = { [title]: 'clients', 'Collections/Comments/2': null };
  // For the comments, the workbook was written with "old", the model says "new" and the cell was
  // emptied. An emptied cell counts as typed, so this is a conflict just like the description.
  const written = { ...shop, collections: [{ ...customers!, comments: 'old' }, orders!] };
  const model = { ...shop, collections: [{ ...customers!, description: 'who buys', comments: 'new' }, orders!] };
  // In the first case both typed cells are in conflict, so no value comes in and the answers are
  // all that the import has to remember. In the second one a comment for orders comes in as well.
  const cases: readonly Edits[] = [edits, { ...edits, 'Collections/Comments/3': 'late' }];
  for (const typed of cases) {
    // Each case opens a book of its own, because the last read below types into it.
    const read = open(target, written, typed);
    const kept = read(model);
    expect([kept.conflicts.length, kept.model.collections?.[0]]).toEqual([2, model.collections[0]]);
    // The book and its source are the same as before, so only the model that came out can tell
    // that the conflicts were answered.
    expect(read(kept.model)).toMatchObject({ conflicts: [], isChanged: false });
    expect(read(kept.model).model).toBe(kept.model);

    // With isUnattended nobody was there to answer. The conflicts must not be noted as settled, so
    // the next read has both again.
    const unasked = read(model, {}, { isUnattended: true });
    expect(read(unasked.model).conflicts).toHaveLength(2);
    // The new text opens the question for the description again. The answer for the emptied
    // comment still holds, which leaves one conflict of two.
    expect(read(kept.model, { [title]: 'buyers' }).conflicts).toHaveLength(1);
  }
});

test('a new row meets what the model has got since by the same name: what differs is asked, and what only it says comes', async () => {
  const written = await modelOfDdl('CREATE TABLE a.patients (id int); CREATE TABLE b.staff (id int);');
  const own = 'CREATE TABLE a.patients (id int, email nvarchar(320)); CREATE TABLE b.staff (id int);';
  const [patients] = written.collections!;
  // Only the email column is taken from this second model. All else stays that of the first one,
  // so that the ids are those which the workbook knows.
  const [{ properties: [, email] = [] } = {}] = (await modelOfDdl(own)).collections!;
  const column = 'Table columns';
  const read = open(exampleTarget, written, {
    [`${column}/Name/4`]: 'email',
    [`${column}/Entity name/4`]: 'patients',
    [`${column}/Type/4`]: 'varchar',
    [`${column}/Length/4`]: 100,
    [`${column}/Description/4`]: 'private',
    [`${column}/Comments/4`]: 'Ann',
  });
  const properties = [...patients!.properties!, { ...email!, description: 'at work' }];
  const model = { ...written, collections: [{ ...patients!, properties }, ...written.collections!.slice(1)] };
  const met = read(model);
  // The workbook has never had a row for this column, so each value that the model has and that
  // differs is asked. The model has no comment, so "Ann" comes in without a question.
  expect(met.conflicts.map(({ place }) => place.column)).toEqual(['Type', 'Description', 'Length']);
  expect(met.model.collections?.[0]?.properties).toEqual([
    patients!.properties![0],
    { ...properties[1], comments: 'Ann' },
  ]);
  expect(read(met.model).model).toBe(met.model);
});

test('a new table is no table of its name that another schema has got since', async () => {
  const written = await modelOfDdl('CREATE TABLE a.staff (id int); CREATE TABLE b.staff (id int);');
  const model = await modelOfDdl(
    'CREATE TABLE a.staff (id int); CREATE TABLE b.staff (id int); CREATE TABLE b.shift (id int);',
  );
  // The typed table is shift in schema a, while the model has got a shift in schema b. The name
  // alone would match, so the schema has to be compared too.
  const read = open(exampleTarget, written, { 'Tables/Table name/4': 'shift', 'Tables/Schema/4': 'a' });
  const [a] = model.buckets!;
  const { model: after, conflicts } = read({ ...written, ...pick(model, ['buckets', 'collections']) });
  expect(conflicts).toEqual([]);
  expect(after.collections).toMatchObject([...model.collections!, { collectionName: 'shift', bucketId: a!.id }]);
});

test('columns that refer to a key get its new type, and keep it when the same workbook comes again', async () => {
  const before = await modelOfDdl(
    `CREATE TABLE staff (id int PRIMARY KEY);
     CREATE TABLE shift (staff_id int REFERENCES staff (id), doctor_id int REFERENCES staff (id));`,
  );
  // Row 2 is the key staff.id, row 3 is staff_id, which nobody edits, and row 4 is doctor_id.
  const read = open(exampleTarget, before, {
    'Table columns/Type/2': 'bigint',
    'Table columns/Type/4': 'smallint',
  });
  const { model } = read(before);
  const types = model.collections?.flatMap(({ properties = [] }) => properties.map(typeOf));
  // staff_id follows its key to "bigint", while doctor_id keeps the type that was typed for it.
  // Row 3 of the workbook still says "int", and the second read must not bring that back.
  expect(types).toEqual(['bigint', 'bigint', 'smallint']);
  expect(read(model).model).toBe(model);
});

test('names that others have got since don’t make a changed cell a conflict', () => {
  // The cell for orders said "sales" before, and that container is called "selling" by now. The
  // field street is at home.street, but the workbook was written with address.street.
  const read = open(target, shop, { 'Collections/Database/3': 'archive', [`${attributes}/Name/4`]: 'address.road' });
  const [key, address] = customers!.properties!;
  const model = {
    ...shop,
    buckets: [
      { ...shop.buckets![0]!, name: 'selling' },
      { id: 'archive', name: 'archive', collectionIds: [] },
    ],
    collections: [{ ...customers!, properties: [key!, { ...address!, name: 'home' }] }, orders!],
  };
  const { collections } = read(model).model;
  expect(read(model)).toMatchObject({ conflicts: [], faults: [] });
  expect(collections?.[1]?.bucketId).toBe('archive');
  // For the name, the path in the model is compared with its outer part taken from the cell:
  // "address" and "street" give address.street, which was written, so only the field around it was
  // renamed. The new name then goes below home.
  expect(listFields(collections?.[0]?.properties)).toEqual(['key', ['home', 'road', 'city']]);
});

test('an untouched workbook of definitions alone takes nothing back', () => {
  const [street, city] = customers!.properties![1]!.properties!;
  const block = { id: 'block', type: 'definitions' } as const;
  const written = { ...shop, buckets: [], collections: [], definitions: { ...block, properties: [street!, city!] } };
  // The model differs in both directions: street has got a description and city is gone. Neither
  // may be undone by the untouched rows.
  const model = { ...written, definitions: { ...block, properties: [{ ...street!, description: 'of a house' }] } };

  expect(open(target, written)(model).model).toBe(model);
});

test('a diagram view keeps its new name, though a table that it shows was replaced by another of the same name', () => {
  const view = { id: 'view', name: 'old', entities: ['customers', 'orders'] };
  // customers has another id but the same name, and the view refers to that new id. The cells of
  // the view still fit by name, yet its old name must not come back with them.
  const model = {
    ...shop,
    collections: [{ ...customers!, id: 'clients' }, orders!],
    diagramViews: [{ ...view, name: 'new', entities: ['clients', 'orders'] }],
  };
  expect(open(target, { ...shop, diagramViews: [view] })(model).model).toBe(model);
});

test('what the model has removed stays removed, and what was typed there, or in new rows of it, is named', () => {
  const read = open(target, shop, {
    'Collections/Description/3': 'By Ann',
    [`${attributes}/Description/4`]: 'of a house',
    [`${attributes}/Name/7`]: 'total',
    [`${attributes}/Entity name/7`]: 'orders',
    [`${attributes}/Name/8`]: 'address.country',
    [`${attributes}/Entity name/8`]: 'customers',
    [`${attributes}/Name/9`]: 'phone',
    [`${attributes}/Entity name/9`]: 'customers',
  });
  // The model has lost orders as well as address with its fields. Of what was typed, only phone
  // still has an owner.
  const key = customers!.properties!.slice(0, 1);
  const { model, faults, warnings } = read({ ...shop, collections: [{ ...customers!, properties: key }] });

  expect([model.collections?.length, listFields(model.collections?.[0]?.properties)]).toEqual([1, ['key', 'phone']]);
  expect(faults).toEqual([]);
  // Changed cells of removed objects are named with their column. New rows are named as a whole,
  // with the owner that they lack: "orders" for total and "address" for address.country.
  expect(warnings.map(describeCell)).toEqual([
    expect.stringMatching(/^Collections, row 3, column "Description" .*: "orders" has been removed from the model/),
    expect.stringMatching(/fields, row 4, column "Description" .*: "address.street" has been removed/),
    expect.stringMatching(/fields, row 7: "orders" has been removed/),
    expect.stringMatching(/fields, row 8: "address" has been removed/),
  ]);
});

test('a column stays where the model has moved it, with its index and its foreign key, unless a person moves it', async () => {
  const written = await modelOfDdl(
    `CREATE TABLE cards (code int PRIMARY KEY); CREATE TABLE orders (id int, card_code int REFERENCES cards (code));
     CREATE TABLE payments (id int, paid int);`,
  );
  const [, sales, payments] = written.collections as readonly Entity[];
  const code = sales!.properties![1]!;
  // card_code goes from orders to the first place in payments. The workbook still has it in row 4
  // under orders.
  const moved = moveField({ target: exampleTarget, model: written }, [sales!.id, code.id], {
    parentPath: [payments!.id],
    index: 0,
  }).model;
  const Indxs = [{ id: 'index', indxName: 'by_card', indxKey: [{ keyId: code.id, type: 'ascending' }] }];
  const model = {
    ...moved,
    collections: moved.collections!.map((entity) => (entity.id === payments!.id ? { ...entity, Indxs } : entity)),
  };
  const read = open(exampleTarget, written, { 'Table columns/Description/4': 'of the card' });
  // The expected model is made from the text of the current one, with the description put right
  // behind the id of the column. The pattern has the key "id", so the keyId in the index doesn't
  // match, and $& puts the matched text back.
  const described = JSON.stringify(model).replace(`"id":"${code.id}",`, `$&"description":"of the card",`);
  expect(read(model).model).toMatchObject(JSON.parse(described));

  // Now a person names another owner and empties the owner's id, so this is a real move and wins
  // over the place in the model.
  const back = read(model, { 'Table columns/Entity name/4': 'cards', 'Table columns/Entity ID/4': null });
  expect(back.model.collections?.map(({ properties }) => listFields(properties))).toEqual([
    ['code', 'card_code'],
    ['id'],
    ['id', 'paid'],
  ]);
});

test('an index names its columns, also one that was renamed since and one that comes with the workbook', async () => {
  const written = await modelOfDdl('CREATE TABLE a (x int, y int); CREATE INDEX i ON a (x);');
  const [titles = [], row = []] = writeBook(exampleTarget, written).get('Tables')!;
  // The column of the indexes is found by its content, so the test doesn't depend on its title.
  // The cell has the column name "x" where the model has an id.
  const place = row.findIndex((cell) => String(cell).includes('{"keyId":"x"'));
  const index = `Tables/${String(titles[place])}/2`;
  // The text always starts from the cell as it was written, so a later call replaces the earlier
  // keys instead of adding to them.
  const typeKeys = (...names: readonly string[]) => ({
    [index]: String(row[place]).replace(/\{"keyId[^}]*\}/, names.map((keyId) => JSON.stringify({ keyId })).join()),
  });
  const [table] = written.collections as readonly Entity[];
  const properties = table!.properties!.map((each) => (each.name === 'x' ? { ...each, name: 'z' } : each));
  // The model calls x "z" by now, with the same id. The workbook goes on saying "x".
  const model = { ...written, collections: [{ ...table!, properties }] };
  const read = open(exampleTarget, written, {
    'Table columns/Name/4': 'new',
    'Table columns/Type/4': 'int',
    'Table columns/Entity name/4': 'a',
  });

  expect(read(written).model.collections).toMatchObject([{ Indxs: table!['Indxs'] }]);
  // The three names are found in different ways: "y" is current, "new" exists only in row 4 of
  // this workbook, and "x" is the former name of z.
  const { faults, model: after } = read(model, typeKeys('y', 'new', 'x'));
  const [changed] = after.collections as readonly Entity[];
  const names = new Map(changed?.properties?.map(({ id, name }) => [id, name]));
  const [{ indxKey: keys = [] } = {}] = changed!['Indxs'] as readonly { readonly indxKey?: readonly KeyRow[] }[];
  expect([faults, keys.map(({ keyId = '' }) => names.get(keyId))]).toEqual([[], ['y', 'new', 'z']]);
  expect(read(model, typeKeys('gone')).faults.map(describeCell)).toEqual([
    expect.stringMatching('there is no "gone" in "a"'),
  ]);
});

test('a field that gets another name stays below the parent that the model has given it', () => {
  const home = field('home', 'document', { properties: [] });
  const written = { ...shop, collections: [{ ...customers!, properties: [...customers!.properties!, home] }] };
  const parentPath = ['customers', 'home'];
  const { model } = moveField({ target, model: written }, ['customers', 'address', 'street'], { parentPath });
  // The parent may be newer than the workbook.
  for (const before of [written, shop]) {
    // The typed path still begins with "address", the former parent. Only its last step is new, so
    // it renames the field to road and doesn't move it back out of home.
    const read = open(target, before, { [`${attributes}/Name/4`]: 'address.road' })(model);
    expect(read.faults).toEqual([]);
    expect(listFields(read.model.collections?.[0]?.properties)).toEqual(['key', ['address', 'city'], ['home', 'road']]);
  }
});

test('a new row gives its field a place, though the model has changed the order of the others', () => {
  const fields = ['a', 'b', 'c'].map((name) => field(name, 'string'));
  const written = { ...shop, collections: [{ ...orders!, properties: fields }] };
  const book = writeBook(target, written);
  const { writtenRows, writtenCells } = readInformation(book.get(informationSheet)!);
  const rows = book.get(attributes)!;
  // The row goes between a and b. It is a copy of the row of a, with the id emptied so that it
  // counts as a new field.
  rows.splice(2, 0, rows[1]!.with(0, null).with(1, 'new'));
  const model = { ...shop, collections: [{ ...orders!, properties: fields.toReversed() }] };
  const read = readBook(target, model, book, { writtenRows, writtenCells });
  // In the model, a and b have changed places, so no place fits both neighbours of the row. The
  // new field comes right before b, which follows it in the sheet.
  expect(listFields(read.model.collections?.[0]?.properties)).toEqual(['c', 'new', 'b', 'a']);
});

test('workbooks of earlier versions know the rows that nobody has touched', () => {
  const book = editBook(writeBook(target, shop), { 'Collections/Description/3': 'By Ann' });
  const { writtenRows } = readInformation(book.get(informationSheet)!);
  const described = { ...shop, collections: [{ ...customers!, description: 'By Ben' }, orders!] };
  // Without writtenCells there is just one mark for each row. The row of customers is unchanged,
  // so "By Ben" stays, while the row of orders no longer fits its mark and is read.
  const { model } = readBook(target, described, book, { writtenRows });

  expect(model.collections?.map(({ description }) => description)).toEqual(['By Ben', 'By Ann']);
});

test('a workbook that gave new names can be imported again, though other cells have the old ones', () => {
  const parentField = [['customers', 'key']];
  const childField = [['orders', 'buyer']];
  const ends = { parentCollection: 'customers', parentField, childCollection: 'orders', childField };
  const related = { ...shop, relationships: [{ id: 'buys', name: 'buys', ...ends }] } as Model;
  // The two collections swap their names, and key and address get new ones. Row 7 still says
  // "customers" and "address", and the cells of the relationship have the old names too.
  const read = open(target, related, {
    'Collections/Collection name/2': 'orders',
    'Collections/Collection name/3': 'customers',
    [`${attributes}/Name/2`]: 'number',
    [`${attributes}/Name/3`]: 'home',
    [`${attributes}/Name/7`]: 'address.country',
    [`${attributes}/Entity name/7`]: 'customers',
    'Relationships/Description/2': 'Typed',
  });
  const { model } = read(related);
  // country lands in the first collection, which is called "orders" now. The names in the other
  // cells are thus taken as they were when the workbook was written, and not as the same workbook
  // renames them.
  expect(listFields(model.collections?.[0]?.properties)).toEqual(['number', ['home', 'street', 'city', 'country']]);
  expect(read(model)).toMatchObject({ faults: [], warnings: [] });
  expect(read(model).model).toBe(model);
});

test('a new entity of a container that gets another name comes once, though one elsewhere is called like it', () => {
  const archive = { id: 'archive', name: 'archive', collectionIds: ['old'] };
  const old = { ...orders!, id: 'old', collectionName: 'bills', bucketId: 'archive' };
  const before = { ...shop, buckets: [...shop.buckets!, archive], collections: [...shop.collections!, old] };
  // Row 5 names its container "sales", though row 2 of the other sheet renames that one to "shop".
  // The typed name "bills" is also that of an entity in archive.
  const read = open(target, before, {
    'Databases/Database name/2': 'shop',
    'Collections/Collection name/5': 'bills',
    'Collections/Database/5': 'sales',
  });
  const { model } = read(before);
  // The new entity comes last and belongs to sales, and the one in archive stays as it is. The
  // next read has to find this new one, and neither make another nor take the one in archive.
  expect(model.collections?.map(({ bucketId }) => bucketId)).toEqual(['sales', 'sales', 'archive', 'sales']);
  expect(read(model).model).toBe(model);
});

test('a field that got another type keeps what that brings when the same workbook comes again', async () => {
  const before = await modelOfDdl('CREATE TABLE t (a varchar(max), b int, c varchar(9));');
  const types = Object.entries({ 2: 'decimal', 3: 'varchar', 4: 'int' });
  const read = open(exampleTarget, before, {
    ...Object.fromEntries(types.map(([row, type]) => [`Table columns/Type/${row}`, type])),
    'Table columns/Length/3': 40,
  });
  const { model } = read(before);
  // The precision of 38 comes with the new type and was never typed. The next read must not take
  // it away.
  expect(model.collections?.[0]?.properties).toMatchObject([{ precision: 38 }, { length: 40 }, { childType: 'int' }]);
  expect(read(model)).toMatchObject({ faults: [], warnings: [] });
  expect(read(model).model).toBe(model);
});

test('a new type in a workbook is that of the window: room for fractions, fields in the items, values in its form', async () => {
  const money = await modelOfDdl('CREATE TABLE t (a money);');
  const { model: sql } = open(exampleTarget, money, { 'Table columns/Type/2': 'decimal' })(money);
  expect(sql.collections?.[0]?.properties).toMatchObject([{ childType: 'decimal', precision: 38, scale: 10 }]);

  const rating = field('rating', 'numeric', { enum: [1, 2], default: 1, sample: 2 });
  // rating comes first, so address moves to row 4 in this workbook, and row 2 is rating.
  const written = {
    ...shop,
    collections: [{ ...customers!, properties: [rating, ...customers!.properties!] }, orders!],
    relationships: [
      {
        id: 'lives',
        name: 'lives',
        parentCollection: 'customers',
        parentField: [['customers', 'address', 'city']],
        childCollection: 'orders',
        childField: [['orders', 'buyer']],
      },
    ],
  } as Model;
  const { model } = open(target, written, {
    [`${attributes}/Type/2`]: 'string',
    [`${attributes}/Type/4`]: 'array',
  })(written);
  const [text, , list] = model.collections![0]!.properties!;
  expect(text).toMatchObject({ type: 'string', enum: ['1', '2'], default: '1', sample: '2' });
  // An array has its fields in an item, so street and city go into a new document inside it.
  expect(list).toMatchObject({ type: 'array', properties: [{ type: 'document', properties: [{ id: 'street' }, {}] }] });
  const item = list!.properties![0]!.id;
  // The path of the relationship gets the id of that new item between address and city, or it
  // would no longer lead to the field.
  expect(model.relationships?.[0]?.parentField).toEqual([['customers', 'address', item, 'city']]);
});

test('rows that nobody has touched don’t take back what the others have brought when the same workbook comes again', async () => {
  const tables = await modelOfDdl('CREATE TABLE a (x int, y int, PRIMARY KEY (x, y)); CREATE TABLE b (x int, y int);');
  const [{ properties: [x, y] = [] } = {}, { properties = [] } = {}] = tables.collections as readonly Entity[];
  // The key is typed with the ids of the columns of b, where the index above was typed with names.
  const key = JSON.stringify({ compositePrimaryKey: properties.map(({ id }) => ({ keyId: id })) });
  const entities = ['a', 'b'];
  // The link between a and b is stored at both ends, as a child of a and as the parent of b. An
  // edit at one end leaves the other row with the old link.
  const nested = {
    ...shop,
    collections: [
      { id: 'a', type: 'object', collectionName: 'a', childCollection: ['b'] },
      { id: 'b', type: 'object', collectionName: 'b', parentCollection: 'a' },
      { id: 'c', type: 'object', collectionName: 'c' },
    ],
    diagramViews: [{ id: 'view', name: 'view', entities }],
  } as Model;
  // Each case has a target, a model, the edits and a part of the model that should come out. The
  // edits change more than the cell that was typed in: with c as the new parent of b, for
  // instance, the untouched rows of a and b still tell of the old link.
  const cases: readonly (readonly [TargetConfigs, Model, Edits, object])[] = [
    [
      exampleTarget,
      tables,
      { 'Tables/Primary key/2': null, 'Tables/Primary key/3': key },
      {
        collections: [
          { properties: [x, y].map((field) => ({ id: field?.id, primaryKey: false, required: false })) },
          { properties: properties.map(({ id }) => ({ id, primaryKey: true, required: true })) },
        ],
      },
    ],
    [nestedTarget, nested, { 'Entities/Parent entity/3': null }, { collections: [{ id: 'a' }, { id: 'b' }, {}] }],
    [nestedTarget, nested, { 'Entities/Child entity/4': 'b' }, { collections: [{}, { parentCollection: 'c' }, {}] }],
    [
      nestedTarget,
      nested,
      { 'Entities/Entity name/2': 'A', 'Entities/Parent entity/3': null },
      { collections: [{ collectionName: 'A' }, { id: 'b' }, {}] },
    ],
    [
      classesTarget,
      nested,
      { 'Entities/Entity name/3': 'B', 'Entities/Entity name/5': 'copy of a', 'Entities/Child entity/5': 'b' },
      { collections: [{}, { collectionName: 'B' }, {}, { childCollection: ['b'] }] },
    ],
    [nestedTarget, nested, { 'ER Diagram Views/Name/2': 'all' }, { diagramViews: [{ name: 'all', entities }] }],
  ];
  for (const [own, before, edits, wanted] of cases) {
    const read = open(own, before, edits);
    const { model } = read(before);
    expect(model).toMatchObject(wanted);
    expect(read(model)).toMatchObject({ faults: [], warnings: [] });
    // The untouched cells of the other rows contradict the model by now, and reading them again
    // must leave it as it is.
    expect(read(model).model).toBe(model);
  }
});
