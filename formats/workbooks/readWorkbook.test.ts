/*
 * Writes a model to a workbook in memory, changes cells or rows as a person would, reads the book
 * back against a model, and compares what comes out. Edits are keyed by sheet, column title and
 * row, and the titles are row 1, so the first item is in row 2. Reading gives a model together
 * with faults and warnings, which `describeCell` turns into text. Where a test expects the result
 * `toBe` the model that went in, it demands the very same object, so an import without effect may
 * not even copy it. The `shop` model is shared by most of the tests and has to stay unchanged.
 */
import { getProperty } from '../../model/objects.ts';
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { couchbaseTarget, dynamoDbTarget, jsonTarget, mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import type { Entity } from '../../model/entity.ts';
import type { Extended, Field } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { turnEntityIntoReference } from '../../modelling/edits/entityReferences.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { nestedTarget } from '../../testing/nestingPlugins.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { graphTarget } from '../../testing/unusualTargets.ts';
import { editBook, readBook, writeBook, type Book, type Edits } from '../../testing/workbookInMemory.ts';
import { attributes, listFields, shop } from '../../testing/workbookShop.ts';
import { getShownContent } from '../importing/derivedEntities.ts';
import { repairInSlices } from '../modelFile/repairs/repairDocument.ts';
import { describeCell, describeCells } from './describeCells.ts';
import { readInformation } from './information.ts';
import type { Cell } from './sheet.ts';
import { informationSheet } from './sheetNames.ts';
import { field } from '../../testing/documentModels.ts';

/**
 * Writes `shop`, edits it and reads it back against `shop` itself, so whatever differs in the
 * result comes from the edits. `change` runs after the edits: their row numbers count rows as they
 * were written, even if `change` then removes or reverses some. Both lists of messages come back
 * as text.
 */
const read = (edits: Edits, change: (book: Book) => void = () => {}) => {
  const book = editBook(writeBook(target, shop), edits);
  change(book);
  const { model, faults, warnings } = readBook(target, shop, book);
  return { model, faults: faults.map(describeCell), warnings: warnings.map(describeCell) };
};

/**
 * The entity as it is in `shop`. Several tests declare a `customers` of their own, which hides
 * this one and holds the entity that was read.
 */
const [customers] = shop.collections!;

/**
 * Cells for row 7, the first free one, because the five fields of `shop` take rows 2 to 6. No
 * field of the model has the GUID "unknown", so the row can't be matched by its id.
 */
const foreignRow = (name: string): Edits => ({
  [`${attributes}/GUID/7`]: 'unknown',
  [`${attributes}/Name/7`]: name,
  [`${attributes}/Entity name/7`]: 'customers',
  [`${attributes}/Type/7`]: 'string',
});

/**
 * Marks a field and all fields below it with a property that no cell shows. The condition keeps a
 * field without `properties` from getting that key, since an undefined one would be a difference
 * of its own.
 */
const hide = (each: Field): Extended<Field> => ({
  ...each,
  hidden: true,
  ...(each.properties && { properties: each.properties.map(hide) }),
});

// The edits cover the ways in which a cell can change: a text that looks like a formula, a new
// name, a cleared cell, a number in a column of texts, and another type.
test('what a person has changed comes back, and nothing else does', () => {
  const { model, faults } = read({
    'Collections/Description/2': '=SUM(A1)',
    [`${attributes}/Name/3`]: 'home',
    [`${attributes}/Max length/4`]: null,
    [`${attributes}/Sample/4`]: 2024,
    [`${attributes}/Type/5`]: 'numeric',
    'Databases/Database name/2': 'shop',
  });
  // These are the entities that were read, not the ones of `shop`. They keep their order, so each
  // can be compared by its place.
  const [customers, orders] = model.collections ?? [];

  // Checked first, because a fault would explain any difference that the later lines find.
  expect(faults).toEqual([]);
  expect(model.buckets).toEqual([{ ...shop.buckets![0], name: 'shop' }]);
  // The text that starts with "=" has to come back letter by letter, not as the result of a
  // formula. The renamed field keeps its id "address", so what refers to it by id still holds.
  expect(customers).toMatchObject({
    description: '=SUM(A1)',
    properties: [shop.collections![0]!.properties![0], { id: 'address', name: 'home' }],
  });
  // The cell held the number 2024, but a sample is a text, so "2024" is expected.
  const street = field('street', 'string', { sample: '2024' });
  const city = field('city', 'numeric');
  expect(customers?.properties?.[1]?.properties).toMatchObject([street, city]);
  // Clearing a cell takes the property away. One that stayed with the value null or undefined
  // would fail here, which the comparison with `toMatchObject` above wouldn't show.
  expect(customers?.properties?.[1]?.properties?.[0]).not.toHaveProperty('maxLength');
  // Nobody has touched a cell of this entity, so it has to be the same object as before, not an
  // equal copy.
  expect(orders).toBe(shop.collections![1]);
});

// The same round trip for four targets, since each one describes its own columns, and the limits
// of a whole document need a place in all of them.
test.each([jsonTarget, target, couchbaseTarget, dynamoDbTarget])(
  'a new model has the limits that a schema gives to whole documents',
  (documents) => {
    const limits = { minProperties: 1, maxProperties: 4 };
    const collections: readonly Entity[] = [{ id: 'order', collectionName: 'order', type: 'object', ...limits }];
    const empty = getEmptyModel(documents);
    // Here the book is read against an empty model, so there is no existing entity that could
    // supply the limits. They can only come from the workbook.
    const { model, faults } = readBook(documents, empty, writeBook(documents, { ...empty, collections }));

    expect(faults).toEqual([]);
    expect(model.collections).toMatchObject([limits]);
  },
);

// Notes under `quorvelanMeta` have no cells of their own here. They travel on the information
// sheet and have to be handed to the reader with the book.
test('a new model has the notes without which its scripts would say something else', () => {
  // Has two notes, of which only `untoldMode` is expected back. `disableDelete` is there to show
  // that a note can also be left behind.
  const untold = field('count', 'numeric', {
    mode: 'double',
    quorvelanMeta: { untoldMode: 'double', disableDelete: true },
  });
  const map = field('home', 'document', { properties: [untold], quorvelanMeta: { mayBeNull: true } });
  const empty = getEmptyModel(target);
  const validatorOnServer = { name: 'people', isMissing: true };
  const people = { id: 'people', collectionName: 'people', properties: [map], quorvelanMeta: { validatorOnServer } };
  const book = writeBook(target, { ...empty, collections: [people] });
  // Takes the notes from the information sheet of the book that was just written, as an import has
  // to do before it reads the rows.
  const { notes = {} } = readInformation(book.get(informationSheet)!);
  const { model } = readBook(target, empty, book, { notes });

  // This `read` is an entity and hides the helper of the same name within this test.
  const [read] = model.collections!;
  // Looks at one note on each level: the entity, its field and the field below that. The exact
  // comparison also fails if `disableDelete` comes along.
  expect([read, read!.properties![0], read!.properties![0]!.properties![0]].map((item) => item?.quorvelanMeta)).toEqual(
    [{ validatorOnServer }, { mayBeNull: true }, { untoldMode: 'double' }],
  );
});

// The field refers to its source by id, and both arrive in the same import. So the reference has
// to hold in a model that had neither of them before.
test('the fields of a new model find the sources that they name', () => {
  const source = { id: 'file', sourceName: 'orders.sql' };
  // A plain object that hides the imported `field` helper in this test.
  const field = { id: 'no', name: 'no', type: 'string', sources: [{ id: 'place', lineageSourceGUID: 'file' }] };
  const collections = [{ id: 'orders', collectionName: 'orders', properties: [field] }];
  const empty = getEmptyModel(target);
  const book = writeBook(target, { ...empty, isLineageEnabled: true, sources: [source], collections });

  const { model } = readBook(target, empty, book);
  expect(model.sources).toMatchObject([source]);
  expect(model.collections?.[0]?.properties?.[0]?.sources).toMatchObject([{ lineageSourceGUID: 'file' }]);
});

// Row 4 is the first free one for collections and row 7 for fields. None of the added rows has a
// GUID, so the new field finds "items" by name although that entity is itself made by this import,
// and the relationship then finds the new field in the same way.
test('rows that a person adds become objects, joined by the names that they have on all sheets', () => {
  const { model, faults } = read({
    'Collections/Collection name/4': 'items',
    'Collections/Database/4': 'sales',
    [`${attributes}/Name/7`]: 'order',
    [`${attributes}/Entity name/7`]: 'items',
    [`${attributes}/Type/7`]: 'objectId',
    [`${attributes}/Name/8`]: 'address.country',
    [`${attributes}/Entity name/8`]: 'customers',
    [`${attributes}/Type/8`]: 'string',
    [`${attributes}/Name/9`]: '^S_',
    [`${attributes}/Entity name/9`]: 'customers',
    [`${attributes}/Type/9`]: 'string',
    [`${attributes}/Is Pattern attribute/9`]: true,
    'Relationships/Business name/2': 'of order',
    'Relationships/Parent collection/2': 'orders',
    'Relationships/Parent field/2': 'buyer',
    'Relationships/Child collection/2': 'items',
    'Relationships/Child field/2': 'order',
  });
  // The gap skips "orders", which is only an end of the new relationship.
  const [customers, , items] = model.collections ?? [];

  expect(faults).toEqual([]);
  // `listFields` gives a plain name for a field without children, and a list that begins with the
  // name for one with children. So "address.country" has become the last child of the existing
  // address, while "^S_" stands at the top.
  expect(listFields(customers?.properties)).toEqual(['key', ['address', 'street', 'city', 'country'], '^S_']);
  // Searches the fields of both entities, so the flag has to be on the field whose cell was TRUE
  // and on no other one among them.
  expect(
    [...customers!.properties!, ...items!.properties!].filter(({ isPatternField }) => isPatternField),
  ).toMatchObject([{ name: '^S_' }]);
  // The cell named the database, and the entity has its id. In `shop` both are the text "sales".
  expect(items).toMatchObject({ collectionName: 'items', bucketId: 'sales' });
  // A relationship keeps ids, not names. Those of "items" and its field are made during the
  // import, so they are looked up in the result instead of being written here.
  expect(model.relationships).toMatchObject([
    {
      name: 'of order',
      parentField: [['orders', 'buyer']],
      childField: [[items?.id, items?.properties?.find(({ name }) => name === 'order')?.id]],
    },
  ]);
});

// Every field carries the `hidden` mark, which no column shows. A move that built the field anew
// from its cells would lose it.
test('a field goes where its row says, with all that no cell shows', () => {
  const hidden = {
    ...shop,
    collections: shop.collections!.map((entity) => ({ ...entity, properties: entity.properties!.map(hide) })),
  };
  // Each call starts from a fresh book, so the moves don't add up.
  const move = (edits: Edits) => {
    const { model, faults, warnings } = readBook(target, hidden, editBook(writeBook(target, hidden), edits));
    expect([...faults, ...warnings].map(describeCell)).toEqual([]);
    // The five fields have five marks. Fewer would mean that a moved field lost what no cell
    // shows, and more that one was left behind as a second copy.
    expect(JSON.stringify(model.collections).match(/"hidden"/g)).toHaveLength(5);
    return model.collections?.map(({ properties }) => listFields(properties));
  };
  // Row 4 is the street, row 3 the address, row 2 the key and row 6 the buyer.
  expect(move({ [`${attributes}/Name/4`]: 'street' })).toEqual([['key', ['address', 'city'], 'street'], ['buyer']]);
  // The typed path alone decides the new parent. The field goes to the end of its new siblings,
  // after the city.
  expect(move({ [`${attributes}/Name/2`]: 'address.key' })).toEqual([
    [['address', 'street', 'city', 'key']],
    ['buyer'],
  ]);
  // Two cells change together here, the entity and the path. "orders" is left without fields, but
  // stays in the model.
  expect(move({ [`${attributes}/Entity name/6`]: 'customers', [`${attributes}/Name/6`]: 'address.buyer' })).toEqual([
    ['key', ['address', 'street', 'city', 'buyer']],
    [],
  ]);
  // Moves the address with both of its children, each by its own row. Their paths stay the same,
  // so the tree below the address has to arrive in its old shape.
  const ofOrders = Object.fromEntries([3, 4, 5].map((row) => [`${attributes}/Entity name/${row}`, 'orders']));
  expect(move(ofOrders)).toEqual([['key'], ['buyer', ['address', 'street', 'city']]]);
});

// One read collects all of these faults, so a wrong cell doesn't hide the next. The list is
// compared in order: the unknown entity in row 7 is told before the wrong values of rows 4 to 6.
// The relationship fails because "key | address" names two fields at the child, against one at the
// parent.
test('wrong cells are named by sheet, row and column', () => {
  const { faults } = read({
    'Databases/Color/2': 'blue',
    'Databases/Font style/2': 'bold | fat',
    'Collections/Database/3': 'nowhere',
    'Collections/Capped/2': 'perhaps',
    'Collections/Sharding/2': 'yes',
    'Collections/Validation level/2': 'Loose',
    'Collections/Collection name/3': null,
    [`${attributes}/Max length/4`]: 'long',
    [`${attributes}/Min length/4`]: -1,
    [`${attributes}/Type/5`]: 'strng',
    [`${attributes}/Type/6`]: null,
    [`${attributes}/Entity name/7`]: 'nobody',
    [`${attributes}/Name/7`]: 'lost',
    'Relationships/Business name/2': 'bought',
    'Relationships/Parent collection/2': 'orders',
    'Relationships/Parent field/2': 'buyer',
    'Relationships/Child collection/2': 'customers',
    'Relationships/Child field/2': 'key | address',
  });
  // Which letter a column has depends on what the target describes.
  expect(faults.map((text) => text.replace(/ \([A-Z]+\d+\)/, ''))).toEqual([
    'Databases, row 2, column "Color": "blue" is no color like #2196f3',
    'Databases, row 2, column "Font style": "fat" is none of its choices: bold | italic | underline',
    'Collections, row 2, column "Capped": "perhaps" is neither TRUE nor FALSE',
    'Collections, row 2, column "Validation level": "Loose" is none of its choices: Off, Strict, Moderate',
    'Collections, row 2, column "Sharding": "yes" isn\'t written like key: …',
    'Collections, row 3, column "Collection name": it has no name',
    'Collections, row 3, column "Database": there is no "nowhere"',
    'Collection fields, row 7, column "Entity name": there is no "nobody"',
    'Collection fields, row 4, column "Min length": "-1" is less than 0',
    'Collection fields, row 4, column "Max length": "long" is no number',
    'Collection fields, row 5, column "Type": "strng" is not a type',
    'Collection fields, row 6, column "Type": "" is not a type',
    'Relationships, row 2, column "Parent field": a relationship joins as many fields at its parent (1) as at its child (2)',
  ]);
});

// Uses a plugin with options of mixed kinds, two numbers and a text, to see how a cell with
// several choices is split and matched.
test("several of a plugin's choices are read as the window keeps them", () => {
  const levels = {
    propertyName: 'Levels',
    propertyKeyword: 'levels',
    propertyType: 'multiselect',
    options: [1, 2, 'Top'],
  };
  const own = buildTarget({
    package: { name: 'own', version: '1.0.0' },
    types: { text: { name: 'text', parentType: 'string', defaultValues: {} } },
    properties_pane: { entity_level: { entityLevelConfig: { structure: [levels] } } },
  });
  // "gone" is no option of the plugin, but the model already has it. Cells with it must not become
  // faults because of that.
  const collections = [{ id: 'a', type: 'object', collectionName: 'a', levels: ['1', 'gone'] }];
  const model: Model = { id: 'own', appTarget: 'OWN', modelName: 'Own', collections };
  // Returns the first fault if there is one, and else the value that was read, so that one
  // expectation can cover either outcome.
  const readLevels = (cell: string) => {
    const book = editBook(writeBook(own, model), { 'Entities/Levels/2': cell });
    const { model: changed, faults } = readBook(own, model, book);
    return faults[0]?.message ?? getProperty(changed.collections?.[0], 'levels');
  };
  // "top" takes the spelling of the option "Top", "gone" stays, and the quoted 2 comes back as the
  // text "2", though the option is a number.
  expect(readLevels('top | gone | "2"')).toEqual(['Top', 'gone', '2']);
  // A comma doesn't separate choices here. The whole cell counts as one value, which is no option.
  expect(readLevels('Top, gone')).toBe('"Top, gone" is none of its choices: 1 | 2 | Top');
});

// A choice without a name appears in paths by its kind, as in "oneOf.[0].pin". A definition that
// is really called "not" looks the same there, so its name could be taken for the kind and get
// lost.
test('a definition may be called like the kind of its choice', () => {
  const negation = field('not', 'choice', {
    choice: 'not',
    properties: [field('inner', 'string', { subschema: true })],
  });
  const definitions = { id: 'all', type: 'definitions', properties: [negation] } as const;
  // Without buckets, collections and definitions, the model has nothing from which the name could
  // be restored.
  const empty = { ...shop, buckets: [], collections: [] };
  const { model } = readBook(jsonTarget, empty, writeBook(jsonTarget, { ...shop, definitions }));
  expect(model.definitions?.properties).toMatchObject([{ name: 'not', choice: 'not' }]);
});

// Tests the wording alone, with messages made by hand instead of a workbook.
test('what is wrong with many cells of a column is said once', () => {
  const place = (row: number) => ({ sheet: 'Collections', row, column: 'Capped', cell: `F${row}` });
  // Indexes 0 to 6 become rows 2 to 8, seven places with one message.
  const messages = Array.from({ length: 7 }, (_each, index) => ({ place: place(index + 2), message: 'it is odd' }));
  // The first place is described in full and six are counted. Only five of their rows are listed,
  // 3 to 7, and the dots stand for row 8. The message about row 9 differs, so it gets its own line
  // although its column is the same.
  expect(describeCells([...messages, { place: place(9), message: 'it is even' }])).toEqual([
    'Collections, row 2, column "Capped" (F2): it is odd (and 6 more: row 3, 4, 5, 6, 7, …)',
    'Collections, row 9, column "Capped" (F9): it is even',
  ]);
});

// The added heading pushes the titles of the collections to row 2. That must give one fault for
// the sheet, not one for each of its cells.
test('a heading above the titles, and half a relationship, are named', () => {
  const ends = { 'Relationships/Business name/2': 'half', 'Relationships/Parent collection/2': 'orders' };
  // The heading is added after the edits, which need the titles in the first row to find their
  // columns.
  const { faults } = read(ends, (book) => book.get('Collections')!.unshift(['Our collections']));
  // The relationship is still checked, so a sheet that can't be read doesn't end the import. It
  // has a parent but no child, and the message points to the empty column.
  expect(faults).toEqual([
    'Collections, row 1: the first row has to hold the titles of the columns',
    expect.stringMatching(/^Relationships, row 2, column "Child collection".* at each of its ends$/),
  ]);
});

// Adds a second title without any cells below it. If the last one counted, all names would be
// empty. `placeColumns` takes the first, and the other ends up among the `unknownTitles`, hence
// the shared wording of the warning.
test('a column that stands there twice counts once', () => {
  const { model, warnings } = read({}, (book) => book.get('Collections')![0]!.push('Collection name'));
  expect([model, warnings]).toEqual([shop, [expect.stringContaining('"Collection name" is unknown or occurs twice')]]);
});

// Reverses the five rows below the titles, which puts children above their parents. The paths and
// GUIDs still tell all, so that isn't a change.
test('rows may be sorted, but a field whose parent has no row is named', () => {
  const sorted = read({}, (book) => book.get(attributes)!.splice(1, 5, ...book.get(attributes)!.slice(1).toReversed()));
  expect(sorted).toEqual({ model: shop, faults: [], warnings: [] });

  // Removes row 3, the address, so street and city move up to rows 3 and 4, which the messages
  // name. Their paths lead through a parent that the sheet no longer has.
  const cut = read({}, (book) => book.get(attributes)!.splice(2, 1));
  expect(cut.faults).toEqual([
    'Collection fields, row 3, column "Name" (B3): Parent object: "address" is missing for child object: "address.street"',
    'Collection fields, row 4, column "Name" (B4): Parent object: "address" is missing for child object: "address.city"',
  ]);
});

// The outer field gets its new name in row 2, while row 3 still says "outer.inner". So both names
// of the parent are in the sheet at once, and a person may use either one for new rows.
test('whoever renames a field may call what is new below it by either name', () => {
  const deep = field('outer', 'document', { properties: [field('inner', 'document', { properties: [] })] });
  const model: Model = { ...shop, collections: [{ ...shop.collections![1]!, properties: [deep] }] };
  // Cells for a new row: the path and the entity, without a GUID.
  const added = (row: number, name: string) => ({
    [`${attributes}/Name/${row}`]: name,
    [`${attributes}/Entity name/${row}`]: 'orders',
  });
  const edits = { [`${attributes}/Name/2`]: 'around', ...added(4, 'around.inner.new'), ...added(5, 'outer.inner.old') };
  const read = readBook(target, model, editBook(writeBook(target, model), edits));
  expect(read.faults).toEqual([]);
  // Both new fields are below the one inner field. No second "outer" was made for the path with
  // the old name.
  expect(listFields(read.model.collections?.[0]?.properties)).toEqual([['around', ['inner', 'new', 'old']]]);
});

// The address changes from a type with children to a text. Its children leave the model although
// their rows are still there, so a warning has to name them.
test('a new type that holds no fields names those that are gone', () => {
  const { model, warnings } = read({ [`${attributes}/Type/3`]: 'string' });
  expect(listFields(model.collections?.[0]?.properties)).toEqual(['key', 'address']);
  expect(warnings).toEqual([
    expect.stringMatching(/row 3, column "Type" .*“address” can’t have these any more, which are gone: street, city$/),
  ]);
});

// The key of a bucket is told twice, by the bucket and by a field in each of its entities.
// Renaming it in the bucket has to carry over to the field, or the two would contradict each
// other.
test('the key of a bucket gets its new name in all of its entities', () => {
  const key = field('key', 'string', { name: 'KEY', containerLevelKey: true, key: true, primaryKey: true });
  const collections = [{ ...shop.collections![1]!, properties: [key] }];
  const buckets = [{ ...shop.buckets![0]!, keyName: 'KEY', keyType: 'string', collectionIds: ['orders'] }];
  const model: Model = { ...shop, appTarget: 'COUCHBASE', collections, buckets };
  const book = editBook(writeBook(couchbaseTarget, model), { 'Buckets/Key: name/2': 'docId' });
  // As it was called before.
  const titles = book.get('Buckets')![0]!;
  // Gives the column a title that it had before. The edit was made first, because it finds its
  // column by the present title.
  titles[titles.indexOf('Key: name')] = 'name';
  const { model: renamed } = readBook(couchbaseTarget, model, book);
  // The field has the new name, but still its id "key".
  expect(renamed).toMatchObject({
    buckets: [{ keyName: 'docId' }],
    collections: [{ properties: [{ id: 'key', name: 'docId' }] }],
  });
  // The same book again, read against its own result. Row 2 of the fields still says "KEY" while
  // the field is now called "docId". That must not turn the name back, so it is told as a warning
  // and the model stays the same object.
  const again = readBook(couchbaseTarget, renamed, book);
  expect(again.model).toBe(renamed);
  expect(again.warnings.map(describeCell)).toEqual([expect.stringMatching(/fields, row 2, .*the key of a bucket/)]);
});

// The key of the copied kind could come from two places, the copied field row and the bucket that
// demands a key. It has to be there once.
test('the copied rows of a document kind bring the key that their bucket names, and no second one', () => {
  const key = field('KEY', 'string', { containerLevelKey: true, key: true, primaryKey: true });
  const collections = [{ ...shop.collections![1]!, properties: [key, field('buyer', 'string')] }];
  const buckets = [{ ...shop.buckets![0]!, keyName: 'KEY', keyType: 'string', collectionIds: ['orders'] }];
  const model: Model = { ...shop, appTarget: 'COUCHBASE', collections, buckets };
  const book = writeBook(couchbaseTarget, model);
  // Finds the sheet with the fields by one of its titles, whatever the target calls that sheet.
  const fields = [...book].find(([, [titles]]) => titles?.includes('Entity name'))![1];
  const kinds = book.get('Document kinds')!;
  // `with` returns a copy, so the original row keeps its GUID in the first cell and its name in
  // the second.
  kinds.push(kinds[1]!.with(0, null).with(1, 'bills'));
  // Replaces "orders" in whatever column it stands, and clears the GUID. The copies are taken
  // before they are added, so none is copied twice.
  const copies = fields.slice(1).map((row) => row.map((cell) => (cell === 'orders' ? 'bills' : cell)).with(0, null));
  fields.push(...copies);

  const { model: after, faults } = readBook(couchbaseTarget, model, book);
  expect(faults).toEqual([]);
  expect(after.collections?.[1]).toMatchObject({
    collectionName: 'bills',
    properties: [{ name: 'KEY', containerLevelKey: true, key: true, primaryKey: true }, { name: 'buyer' }],
  });
  // The comparison above would also fail with a third field, but here the count says plainly that
  // the bucket added no key of its own.
  expect(after.collections?.[1]?.properties).toHaveLength(2);
});

// The draft is a property of the whole model, but it decides what fields may have: `contains`
// isn't part of draft-04. The warning belongs to the cell with the draft, as that was what the
// person changed.
test('an older draft of JSON Schema, chosen in a workbook, says which keywords are gone', () => {
  const list = field('tags', 'array', { contains: '{"type": "string"}' });
  const entity = {
    id: 'a',
    type: 'object',
    collectionName: 'a',
    properties: [list, field('n', 'number', { minimum: 1 })],
  };
  const model = { ...getEmptyModel(jsonTarget), dbVersion: 'draft-07', collections: [entity] };
  const [titles] = writeBook(jsonTarget, model).get('Model')!;
  // The title depends on the target, so it is searched by a word that it contains.
  const title = titles!.find((each) => /version|specification/i.test(String(each)));
  const book = editBook(writeBook(jsonTarget, model), { [`Model/${String(title)}/2`]: 'draft-04' });
  const { model: after, warnings } = readBook(jsonTarget, model, book);
  expect(after.collections?.[0]?.properties?.[0]).not.toHaveProperty('contains');
  expect(warnings.map(describeCell)).toEqual([
    expect.stringMatching(/^Model, row 2, .*draft-04.*: a\.tags\.contains\./),
  ]);
});

// A blank or line break at the end of a name is part of it if it comes from another model.
// `listChanges` only trims a name if the item exists or the row has no id, and these rows have ids
// that the model lacks. The leaf also shows that its path is still split and matched correctly.
test('names keep the blanks at their ends, and what is below them is found', () => {
  const inner = field('inner', 'document', { name: 'end\n', properties: [field('leaf', 'string')] });
  const properties = [field('outer', 'document', { name: ' both ', properties: [inner] })];
  const blank: Model = { ...shop, collections: [{ ...shop.collections![1]!, properties }] };
  const { model, faults } = readBook(target, { ...blank, collections: [], buckets: [] }, writeBook(target, blank));
  expect(faults).toEqual([]);
  expect(model.collections).toMatchObject([{ properties }]);
});

// The typed rows never get a GUID in the workbook. At the second import they have to be matched
// with the objects that the first one made, or everything would be there twice.
test('an object that a person has typed stays as it is when the same workbook comes again', () => {
  const book = editBook(writeBook(target, shop), {
    'Collections/Collection name/4': 'bills',
    [`${attributes}/Name/7`]: 'number',
    [`${attributes}/Entity name/7`]: 'bills',
    'Relationships/Business name/2': 'buys',
    'Relationships/Parent collection/2': 'customers',
    'Relationships/Parent field/2': 'key',
    'Relationships/Child collection/2': 'orders',
    'Relationships/Child field/2': 'buyer',
  });
  const { model, faults } = readBook(target, shop, book);
  expect(faults).toEqual([]);
  // Nobody typed a relationship type, so this value was filled in by the import.
  expect(model.relationships).toMatchObject([{ name: 'buys', relationshipType: 'Foreign Key' }]);
  // The cell for the type is still empty, while the object now has one. For a row found by its
  // name, `listChanges` skips empty cells, so such a value isn't erased.
  expect(readBook(target, model, book).model).toBe(model);
});

// "customers " differs from the present name only by a blank, so it isn't a change at all. The
// others are trimmed, also of the non-breaking space, which `trim` counts as white space.
test('blanks around a name that a person types aren’t part of it', () => {
  const { model } = read({
    'Collections/Collection name/2': 'customers ',
    'Collections/Collection name/3': ' bills\u00a0',
    'Collections/Collection name/4': 'new ',
    'Collections/Technical name/2': ' cust\t',
  });
  expect(model.collections?.map(({ collectionName }) => collectionName)).toEqual(['customers', 'bills', 'new']);
  expect(model.collections?.[0]?.code).toBe('cust');
});

// The new row is typed in row 7, then rows 3 to 5 are removed, which moves it to row 4. The
// address and its children stay in the model: a missing row deletes nothing.
test('a new row comes once, whatever rows are missing', () => {
  const { model } = read({ [`${attributes}/Name/7`]: 'new', [`${attributes}/Entity name/7`]: 'customers' }, (book) =>
    book.get(attributes)!.splice(2, 3),
  );
  expect(listFields(model.collections?.[0]?.properties)).toEqual(['key', ['address', 'street', 'city'], 'new']);
});

// The collection and its three fields are written once and then copied without their GUIDs. The
// copies have the same names as the originals, so names alone can't tell the two apart.
test('copied rows without a GUID come once, though they are called like the first', () => {
  // The item of the array has no name, so its path consists of the array and a place such as
  // "[0]".
  const tags = field('tags', 'array', { properties: [{ id: 'tag', type: 'string', arrayItem: true }] });
  const model: Model = {
    ...shop,
    collections: [{ ...shop.collections![1]!, properties: [field('buyer', 'string'), tags] }],
  };
  const book = writeBook(target, model);
  // Rows 2 to 4 of the fields are copied to rows 5 to 7. `slice` makes a new list before the push,
  // so the loop doesn't run over its own additions.
  for (const rows of [book.get('Collections')!, book.get(attributes)!])
    rows.push(...rows.slice(1).map((row) => row.with(0, null)));
  // `editBook` changes the given book itself, so its result isn't needed. Rows 8 and 9 come after
  // the copies and are further children of "tags".
  editBook(book, {
    [`${attributes}/Name/8`]: 'tags.item',
    [`${attributes}/Entity name/8`]: 'orders',
    [`${attributes}/Type/8`]: 'numeric',
    [`${attributes}/Name/9`]: 'tags.[0]other',
    [`${attributes}/Entity name/9`]: 'orders',
  });

  const { model: after } = readBook(target, model, book);
  // The copied fields go to the first collection called "orders", and the copied collection stays
  // empty. The last two rows belong to the second "tags", the one whose row is nearest above them.
  expect(after.collections?.map(({ properties }) => listFields(properties))).toEqual([
    ['buyer', ['tags', undefined], 'buyer', ['tags', undefined, 'item', 'other']],
    [],
  ]);
  // Nothing in the book has changed since, so even with all these repeated names the second import
  // may not add, change or report anything.
  const again = readBook(target, after, book);
  expect([again.faults, again.warnings]).toEqual([[], []]);
  expect(again.model).toBe(after);
});

// The place of a row only says something if the other rows are still in the order of the model.
test('a new row gives its field the place where it was inserted, unless the sheet was sorted', () => {
  // Builds a row from the titles, so it fits whatever columns the target has. All cells but the
  // name and the entity are empty.
  const insert = (rows: Cell[][], place: number, name: string) =>
    rows.splice(
      place,
      0,
      rows[0]!.map((title) => ({ Name: name, 'Entity name': 'customers' })[String(title)] ?? null),
    );
  // The places count from 0 with the titles. Place 4 is the city, so "address.number" goes between
  // street and city. The row at place 1 then comes before the key, and after that place 3 is the
  // address, so "third" goes between key and address.
  const inserted = read({}, (book) => {
    insert(book.get(attributes)!, 4, 'address.number');
    insert(book.get(attributes)!, 1, 'first');
    insert(book.get(attributes)!, 3, 'third');
  });
  const fields = ['first', 'key', 'third', ['address', 'street', 'number', 'city']];
  expect(listFields(inserted.model.collections?.[0]?.properties)).toEqual(fields);

  // In the reversed sheet, the new row stands at the top but has no meaningful neighbours. The
  // field goes to the end, and the others keep their order.
  const sorted = read({}, (book) => {
    book.get(attributes)!.splice(1, 5, ...book.get(attributes)!.slice(1).toReversed());
    insert(book.get(attributes)!, 1, 'last');
  });
  expect(listFields(sorted.model.collections?.[0]?.properties)).toEqual(['key', ['address', 'street', 'city'], 'last']);
});

// Takes the first cell from each row, the titles included, so the whole GUID column is gone and
// the other columns still match their titles. Rows are then found by their names, and for fields
// by entity and path.
test('rows without their GUIDs are still known by their names', () => {
  const { model, faults } = read(
    { 'Collections/Description/2': 'people', [`${attributes}/Type/5`]: 'numeric' },
    (book) => {
      for (const sheet of ['Databases', 'Collections', attributes]) for (const row of book.get(sheet)!) row.shift();
    },
  );
  const [customers, orders] = model.collections ?? [];

  // Compared by value: no bucket or entity was made a second time, and none was left out.
  expect([faults, model.buckets, orders]).toEqual([[], shop.buckets, shop.collections![1]]);
  expect(customers).toMatchObject({ id: 'customers', description: 'people' });
  expect(listFields(customers?.properties)).toEqual(['key', ['address', 'street', 'city']]);
  // The field still has its id, so the edit reached the existing city instead of replacing it by a
  // new one.
  expect(customers?.properties?.[1]?.properties?.[1]).toMatchObject({ id: 'city', type: 'numeric' });
});

// Two collections have the same name and each has a field "key", so neither the entity name nor
// the path tells the fields apart. Without the owner's id, `createOwnerReader` looks up the owner
// by the GUID of the field.
test('rows without what their fields belong to are still known by their GUIDs', () => {
  const twins = ['one', 'two'].map((id) => ({
    id,
    type: 'object',
    collectionName: 'orders',
    properties: [field(`${id}-key`, 'string', { name: 'key' })],
  }));
  const model: Model = { ...shop, buckets: [], collections: twins };
  // First the entity's name remains without its id, then neither does.
  for (const deleted of [['Entity ID'], ['Entity ID', 'Entity name']]) {
    // Renames the second collection in the same import. Its field still has the old name "orders"
    // in its row, which alone would now lead to the first one.
    const renamed = { 'Collections/Collection name/3': 'archive' };
    const book = editBook(writeBook(target, model), { ...renamed, [`${attributes}/Description/3`]: 'typed' });
    for (const title of deleted) {
      // Searched anew for each title, as removing one column shifts those behind it. The column is
      // cut from every row, so that titles and cells stay in line.
      const place = book.get(attributes)![0]!.indexOf(title);
      for (const row of book.get(attributes)!) row.splice(place, 1);
    }
    const { model: after, faults } = readBook(target, model, book);
    expect(faults).toEqual([]);
    // The description was typed in row 3, the field of the second collection. The undefined value
    // shows that it didn't go to the first.
    expect(after.collections?.map(({ properties }) => properties?.[0]?.description)).toEqual([undefined, 'typed']);
  }
});

// The rows of this sheet are the members of a view, so several of them can belong to one. Without
// the GUID, `readRow` looks up the view by its name.
test('a diagram view whose rows have lost their GUIDs stays as it is', () => {
  const model = { ...shop, diagramViews: [{ id: 'view', name: 'All', entities: ['customers', 'orders'] }] };
  const options = [{ id: 'orders', autoWidth: false, autoHeight: false }];
  // The box has a size and a color that differ from the defaults of an empty layout, so a lost
  // match would show as a change of the box.
  const box = { x: 0, y: 0, width: 200, height: 90, color: { hex: '#ff0000' } };
  const entities = model.diagramViews[0]!.entities.map((id) => ({ ...box, id }));
  const layout = { ...emptyLayout, options, diagramViews: [{ id: 'view', entities }] };
  const book = writeBook(target, model, { layout });
  for (const row of book.get('ER Diagram Views')!) row.shift();

  const read = readBook(target, model, book, { layout });
  expect(read.model).toBe(model);
  // The model being the same isn't enough, since sizes and colors are kept in the layout and their
  // changes are returned apart from it.
  expect(read.boxChanges).toEqual([]);
});

// The added row names the view and the entity "orders", but has the id of neither.
test('a row without a GUID joins the diagram view that it names', () => {
  const model = { ...shop, diagramViews: [{ id: 'view', name: 'All', entities: ['customers'] }] };
  const book = writeBook(target, model);
  const [titles, first] = book.get('ER Diagram Views')!;
  // Makes the row from the existing one: the entity's id is cleared, its name becomes "orders",
  // the view's id is cleared, and the rest is copied.
  const added = first!.map((cell, place) => {
    if (cell === 'customers') return titles![place] === 'Entity ID' ? null : 'orders';
    return cell === 'view' ? null : cell;
  });
  // The row without a GUID stands above the one that has it. So the view has to be found even if
  // the row that identifies it comes later.
  book.set('ER Diagram Views', [titles!, added, first!]);
  // Once against the model that has the view, and once against an empty one, where the view itself
  // is made from these rows. Both must end with one view.
  for (const before of [model, { ...getEmptyModel(target), id: 'new' }]) {
    const { model: after, faults } = readBook(target, before, book);
    expect(faults).toEqual([]);
    // Looks up the ids by name, because entities in a new model may have other ones. The order of
    // the members isn't checked.
    const members = ['customers', 'orders'].map(
      (name) => after.collections!.find((each) => each.collectionName === name)!.id,
    );
    expect(after.diagramViews).toMatchObject([{ name: 'All', entities: expect.arrayContaining(members) }]);
  }
});

// The key has the type "objectId", which has no length. The cell is reported, but it is only a
// warning, as the rest of the import can go on.
test('what a type has no place for is ignored, and the log says so', () => {
  const { model, warnings } = read({ [`${attributes}/Max length/2`]: 5 });
  expect([model, warnings]).toEqual([shop, [expect.stringMatching(/row 2, .*"Max length".*"objectId" has no such/)]]);
});

// The rows of the columns are 2 for a.id, 3 for b.x and 4 for b.y.
test('what only shows a relationship, and an index that loses a moved column, are named, and types are those on offer', async () => {
  const model = await modelOfDdl(`CREATE TABLE a (id int PRIMARY KEY); CREATE TABLE b (x varchar(9), y int);
    CREATE INDEX both ON b (x, y);`);
  // Puts faults and warnings into one list, because these cases only differ in what is said.
  const readEdited = (edits: Edits) => {
    const read = readBook(exampleTarget, model, editBook(writeBook(exampleTarget, model), edits));
    return { ...read, said: [...read.faults, ...read.warnings].map(describeCell) };
  };
  const columns = 'Table columns';
  // This column repeats what a relationship determines. Typing there changes nothing, and the
  // message names the sheet where it can be edited.
  expect(readEdited({ [`${columns}/Foreign table/4`]: 'a' })).toMatchObject({
    model,
    said: [expect.stringMatching(/row 4, column "Foreign table" .* edited on the sheet "Relationships"/)],
  });
  // Moving y to the table a takes it from the index "both" of b, which can't hold a column of
  // another table. The message names that index by its table.
  expect(readEdited({ [`${columns}/Entity name/4`]: 'a' }).said).toEqual([
    expect.stringMatching(/row 4, .*: b: both$/),
  ]);
  // "string" is a type for other targets, but not one that this target offers.
  expect(readEdited({ [`${columns}/Type/3`]: 'string' }).said).toEqual([
    expect.stringMatching('"string" is not a type'),
  ]);
});

// Without "|", commas separate the values. Quotes keep a comma inside one value, and as soon as
// there is a "|", commas are part of the values.
test.each([
  ['red, light green', ['red', 'light green']],
  ['"red, light"', ['red, light']],
  ['red, light | green', ['red, light', 'green']],
])('the allowed values in %j are %j', (cell, values) => {
  const { model } = read({ [`${attributes}/Enum/4`]: cell });
  // The street is below the address, so it is looked up by its id in an index of all fields.
  const street = indexFields(model.collections![0]!).get('street')!.field;
  expect(getProperty(street, 'enum')).toEqual(values);
  // Written again, a list has " | " between its values whatever the person typed. Only the first
  // case differs from its cell: "red, light green" becomes "red | light green". The index 3 is row
  // 4, the street.
  expect(writeBook(target, model).get(attributes)![3]).toContain(cell.replace(', light green', ' | light green'));
});

// Row 6 is copied to row 7 with all of its cells. Nothing tells whether the person wants a second
// object, so the copy has no effect until it gets another name.
test('a copied row is ignored as long as it has the GUID and the name of the first, and the log says so', () => {
  const { model, warnings } = read({}, (book) => book.get(attributes)!.push([...book.get(attributes)![5]!]));
  expect(model).toBe(shop);
  expect(warnings).toEqual([
    'Collection fields, row 7, column "GUID" (A7): row 6 has the same GUID and the same name, so this one is ignored. A new object needs another name.',
  ]);
});

// Of two rows with one GUID, the one that still has the written name is the original. Which of
// them is above mustn't matter, as people insert copies on either side.
test('a copied row with a new name is a new object, above its original and below it', () => {
  // The book is made from `shop` in each call, while `model` is what it is read against, so the
  // same workbook can be imported a second time into its own result. The name "book" identifies
  // it, without which the model wouldn't note what was imported.
  const copy = (edits: Edits, model = shop) => {
    const book = writeBook(target, shop);
    const { writtenRows, writtenCells } = readInformation(book.get(informationSheet)!);
    // Inserts a copy of row 3 before itself, so rows 3 and 4 are alike: the address among the
    // fields and "orders" among the collections.
    for (const sheet of [attributes, 'Collections']) book.get(sheet)!.splice(2, 0, [...book.get(sheet)![2]!]);
    return readBook(target, model, editBook(book, edits), { writtenRows, writtenCells, workbook: 'book' });
  };
  // Each text is taken apart into its two characters: first row 3 is the copy and row 4 the
  // original, then the other way round.
  for (const [copied, original] of ['34', '43']) {
    const edits = {
      [`${attributes}/Name/${copied}`]: 'home',
      [`${attributes}/Description/${original}`]: 'typed',
      [`Collections/Collection name/${copied}`]: 'bills',
    };
    const { model, warnings, faults } = copy(edits);
    expect([warnings, faults]).toEqual([[], []]);
    const [customers, orders, bills] = model.collections!;
    // Leaves out the new field, whose place differs between the two rounds.
    const fields = customers!.properties!.filter(({ name }) => name !== 'home');
    // The description was typed in the original's row, so it belongs to the field with the old id,
    // and the copy didn't get it instead.
    expect(fields).toEqual([
      shop.collections![0]!.properties![0],
      { ...fields[1], id: 'address', description: 'typed' },
    ]);
    expect(customers!.properties).toHaveLength(3);
    expect([orders, bills?.collectionName]).toEqual([shop.collections![1], 'bills']);
    // The copied row still has the GUID of its original. The second import has to know that an
    // object was already made of it, or it would make another "home" and "bills".
    expect(copy(edits, model).model).toBe(model);
  }
  // If both rows are renamed, neither is left as the original, and the id can't be given to one of
  // them without guessing. So that is a fault.
  const { faults } = copy({ [`${attributes}/Name/3`]: 'home', [`${attributes}/Name/4`]: 'work' });
  expect(faults.map(describeCell)).toEqual([
    expect.stringMatching(/row 4, .*row 3 has the same GUID, and neither has/),
  ]);
});

// The key consists of two columns and refers to them by id, so a copy has to lead to the new
// columns, not to those of the first table.
test('the copied rows of a table make another one with the same keys', async () => {
  const model = await modelOfDdl('CREATE TABLE one (a int, b int, PRIMARY KEY (a, b));');
  const book = writeBook(exampleTarget, model);
  const [, table] = book.get('Tables')!;
  // Taken before the copies are added and without the titles, so that just the two original rows
  // are copied.
  const columns = book.get('Table columns')!.slice(1);
  book.get('Tables')!.push(table!.with(0, null).with(1, 'two').with(2, 'two'));
  // The ids of their table stay in the cells beside its name.
  book.get('Table columns')!.push(...columns.map((row) => row.with(0, null).with(3, 'two')));

  const { model: after, faults } = readBook(exampleTarget, model, book);
  const [, two] = after.collections ?? [];
  expect([faults, two?.collectionName]).toEqual([[], 'two']);
  // The key lists the ids of the new table's own columns, in their order.
  expect(two?.primaryKey).toMatchObject([{ compositePrimaryKey: two?.properties?.map(({ id }) => ({ keyId: id })) }]);
  expect(readBook(exampleTarget, after, book).model).toBe(after);
});

// The three ways to a name that is taken: renaming a field, renaming an entity, and adding a row
// with a GUID that the model doesn't know. The message points to the cell with the later name, and
// there is just one for each case.
test.each<[string, Edits, string]>([
  ['a field', { [`${attributes}/Name/5`]: 'address.street' }, `${attributes}, row 5, column "Name" (B5): `],
  ['a table', { 'Collections/Collection name/3': 'customers' }, 'Collections, row 3, column "Collection name" (B3): '],
  ['a row of another model', foreignRow('key'), `${attributes}, row 7, column "Name" (B7): `],
])('%s that gets the name of another one is a wrong cell', (_what, edits, place) => {
  expect(read(edits).faults).toEqual([expect.stringContaining(`${place}something else in the same place is called`)]);
});

// Two entities are called "order", one in each bucket. The name of a parent has to be understood
// within the container of its child.
test('a nested entity finds its parent, though another container has one of the same name', () => {
  // Removes the digit from the name but not from the id, so "order1" and "order2" are both called
  // "order" and can still be told apart.
  const entity = (id: string, bucketId: string, more: Partial<Extended<Entity>> = {}): Entity => ({
    id: `id of ${id}`,
    type: 'object',
    collectionName: id.replace(/\d/, ''),
    bucketId,
    properties: [],
    ...more,
  });
  const parent = 'id of order1';
  const child = 'id of line';
  const model: Model = {
    ...getEmptyModel(nestedTarget),
    buckets: [
      { id: 'a', name: 'sales', collectionIds: [parent, child] },
      { id: 'b', name: 'stock', collectionIds: ['id of order2'] },
    ],
    collections: [
      entity('order1', 'a', { childCollection: [child] }),
      entity('line', 'a', { parentCollection: parent }),
      entity('order2', 'b'),
    ],
  };
  // Has the same model id but no entities, so the parent can only be found among the rows of the
  // book.
  const empty = { ...getEmptyModel(nestedTarget), id: model.id };
  const { model: read, faults } = readBook(nestedTarget, empty, writeBook(nestedTarget, model));
  expect(faults).toEqual([]);
  // The parent is the "order" of the bucket "sales", where "line" is, too.
  expect(read.collections?.[1]).toMatchObject({ collectionName: 'line', parentCollection: parent });
});

// A name that is taken is a fault if a person types it. Here the repeated name was in the model
// before, so nobody could read the workbook if it counted as one.
test('names that repeat in the model don’t keep its workbook from being read', () => {
  const [customers, orders] = shop.collections!;
  // Repeats the buyer under another id. Its row is 7, the one that is edited below.
  const properties = [...orders!.properties!, { ...orders!.properties![0]!, id: 'again' }];
  const model = { ...shop, collections: [customers!, { ...orders!, properties }] };
  const book = editBook(writeBook(target, model), { [`${attributes}/Description/7`]: 'who pays' });
  expect(readBook(target, model, book).faults).toEqual([]);
  // An empty model gives no hint that the names were repeated before, and yet it has to take them
  // as they are.
  expect(readBook(target, { ...getEmptyModel(target), id: model.id }, book).faults).toEqual([]);
});

// A cell of a spreadsheet holds at most 32,767 characters, so a text of 40,000 comes back
// shortened without anyone having edited it.
test('a text that a spreadsheet has cut stays whole', () => {
  const long = { ...shop, description: 'x'.repeat(40_000) };
  const cut = editBook(writeBook(target, long), { 'Model/Description/2': 'x'.repeat(32_767) });
  // The cell has exactly the beginning of the text up to that limit, and therefore counts as
  // unchanged.
  expect(readBook(target, long, cut).model).toBe(long);
  const typed = editBook(writeBook(target, long), { 'Model/Description/2': 'x' });
  // A single "x" is also a beginning of the long text, but far below the limit, so it has to count
  // as typed.
  expect(readBook(target, long, typed).model.description).toBe('x');
});

// The key is no document and can't have children, so the street stays below the address. The city
// shows that a valid move in the next row still happens: "town" has no parent in its path, so the
// field is renamed and goes to the top.
test('a field that is moved below one that can hold none stays where it is, and the log says so', () => {
  const { model, warnings } = read({ [`${attributes}/Name/4`]: 'key.street', [`${attributes}/Name/5`]: 'town' });
  expect(listFields(model.collections![0]!.properties)).toEqual(['key', ['address', 'street'], 'town']);
  expect(warnings).toEqual([expect.stringMatching(/row 4, .*"key.street" names a place where this field can't be/)]);
});

// The entity already has a primary key in row 2. The flag in row 3 is refused with a warning, but
// the comment in the same row is taken, so one refused cell doesn't discard the others.
test('a second primary key changes none', () => {
  const { model, warnings } = read({ [`${attributes}/Primary key/3`]: true, [`${attributes}/Comments/3`]: 'new' });
  expect(model.collections?.[0]?.properties).toMatchObject([{ primaryKey: true }, { comments: 'new' }]);
  expect(model.collections?.[0]?.properties?.[1]?.primaryKey).toBeUndefined();
  expect(warnings).toHaveLength(1);

  // Fills row 7 with a copy of the key's row, without its GUID and with another name. So the flag
  // for the primary key is copied along, as happens when a person duplicates a row.
  const copied = read({ [`${attributes}/Name/7`]: 'copy' }, (book) => {
    const rows = book.get(attributes)!;
    rows[6] = rows[1]!.with(0, null).with(1, 'copy');
  });
  // The new field is there, but without the flag, and the first key keeps its own.
  expect(copied.model.collections?.[0]?.properties?.map((each) => each.primaryKey)).toEqual([
    true,
    undefined,
    undefined,
  ]);
  expect(copied.warnings).toHaveLength(1);
});

// "Loose" is none of the choices, and the choice and its alternative have no names. A person's
// cell with such a value would be a fault, but a new model has to take over what the other one
// had.
test('a new model gets all that another one wrote, also what nobody could enter', () => {
  const choice = field('either', 'choice', {
    name: undefined,
    choice: 'oneOf',
    properties: [field('one', 'string', { name: undefined, subschema: true })],
  });
  const buyer = field('buyer', 'objectId', { properties: [choice] });
  const entity = { ...shop.collections![1]!, id: 'new', validationLevel: 'Loose', properties: [buyer] };
  // Both entities have the same name in different buckets, so their fields have to be assigned by
  // more than the name.
  const twoShops: Model = {
    ...shop,
    buckets: [...shop.buckets!, { id: 'archive', name: 'archive', collectionIds: ['old'] }],
    collections: [
      entity,
      { ...entity, id: 'old', bucketId: 'archive', validationLevel: 'Off', properties: [field('seller', 'string')] },
    ],
  };
  const { model, faults, warnings } = readBook(
    target,
    { id: 'shop', appTarget: 'MONGODB', modelName: '' },
    writeBook(target, twoShops),
  );

  expect(faults).toEqual([]);
  // Only a warning here. The same "Loose", typed into the workbook of an existing model, is a
  // fault.
  expect(warnings.map(describeCell)).toEqual([expect.stringMatching(/row 2, .*"Loose" is none of its choices/)]);
  // The ids come from the GUID column, so the new model's items can still be matched with those of
  // the first one.
  expect(model.collections).toMatchObject([
    { id: 'new', validationLevel: 'Loose', properties: [{ id: 'buyer', properties: [{ choice: 'oneOf' }] }] },
    { id: 'old', properties: [{ id: 'seller' }] },
  ]);
});

// The last argument of `writeBook` refuses every column that it is asked about. What remains has
// to be enough to rebuild the fields with their keys and choices.
test('a new model has choices, references and primary keys of a workbook with no more columns than it needs', () => {
  const negation = field('none', 'choice', {
    choice: 'not',
    properties: [field('one', 'string', { subschema: true })],
  });
  const written = { ...shop, collections: [{ ...customers!, properties: [...customers!.properties!, negation] }] };
  const book = writeBook(target, written, {}, () => false);
  const { model } = readBook(target, getEmptyModel(target), book);
  expect(model.collections?.[0]?.properties).toMatchObject([{ primaryKey: true }, {}, { choice: 'not' }]);
});

// In this target, "shape" has children only as its subtype "point". So the subtype has to be known
// before the rows below it are judged, or they would be dropped with a warning.
test('a type that only holds fields as one of its subtypes comes with them', () => {
  const properties = [field('x', 'numeric', { childType: 'count' })];
  const point = field('place', 'document', { childType: 'shape', subType: 'point', properties });
  const model: Model = {
    ...shop,
    appTarget: 'GRAPH',
    buckets: [],
    collections: [{ ...shop.collections![1]!, properties: [point] }],
  };
  const { model: after, warnings } = readBook(graphTarget, getEmptyModel(graphTarget), writeBook(graphTarget, model));
  expect([warnings, after.collections]).toMatchObject([[], [{ properties: [point] }]]);
});

// The second table refers to the first, which isn't chosen, so the workbook has a relationship
// with one end that it doesn't contain.
test('a new model of some tables leaves out what leads to the others', async () => {
  const sql = await modelOfDdl(
    'CREATE TABLE a (id int PRIMARY KEY); CREATE TABLE b (id int, FOREIGN KEY (id) REFERENCES a (id));',
  );
  const { buckets = [], collections = [], relationships = [] } = sql;
  // Takes all buckets and relationships, but of the tables only the second.
  const chosen = new Set([collections[1]!, ...buckets, ...relationships].map(({ id }) => id));
  const book = writeBook(exampleTarget, sql, { chosen });
  const { writtenRows } = readInformation(book.get(informationSheet) ?? []);
  const { model, faults, warnings } = readBook(exampleTarget, getEmptyModel(exampleTarget), book, { writtenRows });

  // The relationship is left out instead of failing the import, because the person did nothing
  // wrong. The warning tells which row it was.
  expect([faults, model.collections?.length, model.relationships]).toEqual([[], 1, []]);
  expect(warnings.map(describeCell)).toEqual([expect.stringMatching(/^Relationships, row 2: left out/)]);
});

// A cell has few types of its own, so each value has to get back the one that it had. `false` and
// 0 must not be taken for empty, "007" has to keep its zeros, and the entity's name "2024" has to
// stay a text.
test('a new model has its values in the types that they had, whichever properties the fields’ types have', async () => {
  const values = [false, 0, '007', { level: 'low' }, { level: 'low' }, '["a"]'];
  const types = ['boolean', 'numeric', 'string', 'any', 'multiple', 'array'];
  // Pairs each value with the type at the same place in the other list, so both lists need the
  // same order and length.
  const properties = values.map((value, index) => field(`f${index}`, types[index]!, { default: value }));
  const entity = { id: 'one', type: 'object', collectionName: '2024', properties };
  const document: Model = { id: 'model', appTarget: 'JSON', modelName: '', collections: [entity] };
  const documents = readBook(jsonTarget, { ...document, collections: [] }, writeBook(jsonTarget, document));
  expect(documents.model.collections).toMatchObject([{ ...entity, properties }]);

  // The second part does the same for tables, with a default of 0 and a view that has to find its
  // table in the new model.
  const sql = await modelOfDdl('CREATE TABLE t (a bit DEFAULT 0); GO; CREATE VIEW v AS SELECT a FROM t;');
  const tables = readBook(exampleTarget, getEmptyModel(exampleTarget), writeBook(exampleTarget, sql));
  expect(tables.model.views).toMatchObject([{ name: 'v', viewOn: sql.collections![0]!.id }]);
});

// Both entities are called "orders" and the new row has no id that would decide between them.
// Taking the first would put the field in the wrong place unnoticed, so it is a fault.
test('a field that a person adds goes to no entity by a name that several have', () => {
  const entities = ['one', 'two'].map((id) => ({ id, type: 'object', collectionName: 'orders', properties: [] }));
  const twins: Model = { ...shop, buckets: [], collections: entities };
  const book = editBook(writeBook(target, twins), {
    [`${attributes}/Name/2`]: 'new',
    [`${attributes}/Entity name/2`]: 'orders',
  });
  expect(readBook(target, twins, book).faults.map(describeCell)).toEqual([
    expect.stringMatching(/row 2, column "Entity name".*several are called "orders"/),
  ]);
});

// The entity's id is still in the cell beside the name and tells where the field belongs. So a
// name that leads nowhere, or to two entities, is ignored with a warning instead of being a fault,
// and nothing moves.
test('an entity name that tells none, or several, is named where the id beside it still holds', () => {
  const twins = ['one', 'two'].map((id) => ({ id, type: 'object', collectionName: 'twins', properties: [] }));
  const model: Model = { ...shop, collections: [...shop.collections!, ...twins] };
  const cells = { [`${attributes}/Entity name/2`]: 'nobody', [`${attributes}/Entity name/6`]: 'twins' };
  const { model: after, faults, warnings } = readBook(target, model, editBook(writeBook(target, model), cells));
  expect([after, faults]).toEqual([model, []]);
  expect(warnings.map(describeCell)).toEqual([
    expect.stringMatching(/row 2, column "Entity name".*"nobody".*ignored/),
    expect.stringMatching(/row 6, column "Entity name".*"twins".*ignored/),
  ]);
});

// Only the cell with the parent table is edited. The one beside it still says "id", which is then
// read as a column of the new parent.
test('a relationship that gets another parent leads to the column of that one with the same name', async () => {
  const before = await modelOfDdl(
    'CREATE TABLE a (id int PRIMARY KEY); CREATE TABLE b (id int PRIMARY KEY); CREATE TABLE c (x int);' +
      'CREATE TABLE d (a int, FOREIGN KEY (a) REFERENCES a (id));',
  );
  const lead = (parent: string) =>
    readBook(
      exampleTarget,
      before,
      editBook(writeBook(exampleTarget, before), { 'Relationships/Parent table/2': parent }),
    );
  // The second table, b. Its column "id" is another one than that of a, though the names are
  // equal.
  const [, { id, properties }] = before.collections as [Entity, Entity];
  expect(lead('b').model.relationships).toMatchObject([
    { parentCollection: id, parentField: [[id, properties![0]!.id]] },
  ]);
  // The table c has only "x", so the old column name leads nowhere. The fault is at the column's
  // cell, although the person edited the table's.
  expect(lead('c').faults.map(describeCell)).toEqual([
    expect.stringMatching(/^Relationships, row 2, column "Parent column".*there is no "id" in "c"/),
  ]);
});

// A path in brackets ends with the name of a field, while the form without them ends with its id.
// Workbooks with either form have to stay readable.
test('a path that leads nowhere is a wrong cell, and those of earlier versions lead to the same fields', async () => {
  const before = await modelOfDdl(
    'CREATE TABLE a (id int PRIMARY KEY, x int); CREATE TABLE b (a int, FOREIGN KEY (a) REFERENCES a (id));',
  );
  const [{ id, properties: [key, x] = [] } = {}] = before.collections as readonly Entity[];
  const lead = (cell: string) => {
    const book = editBook(writeBook(exampleTarget, before), { 'Relationships/Parent column/2': cell });
    const { model, faults } = readBook(exampleTarget, before, book);
    // The first fault if there is one, and else the field to which the path leads.
    return faults[0]?.message ?? model.relationships?.[0]?.parentField;
  };
  expect(lead(`[${id} | gone]`)).toBe('there is no "gone" in "a"');
  // Both forms lead to the same pair of ids: here by the name "x", and in the next line by the id
  // of that field.
  expect(lead(`[${id} | x]`)).toEqual([[id, x!.id]]);
  expect(lead(`${id} | ${x!.id}`)).toEqual([[id, x!.id]]);
  expect(lead(`${id} | ${key!.id}`)).toEqual([[id, key!.id]]);
});

// Nesting is kept on both sides: the parent lists its children, and each child names its parent. A
// workbook has a column for each side, so an edit of one has to change the other.
test('who leaves a container or a parent does so on both sides, and who can’t is told', () => {
  const entity = (id: string, more: object = {}) => ({
    id,
    type: 'object',
    collectionName: id,
    bucketId: 'one',
    ...more,
  });
  const nested = { parentCollection: 'family' };
  const model: Model = {
    id: 'nested',
    appTarget: 'NESTED',
    modelName: '',
    buckets: [{ id: 'one', name: 'one', collectionIds: ['family', 'child', 'other', 'free'] }],
    collections: [
      entity('family', { childCollection: ['child', 'other'] }),
      entity('child', nested),
      entity('other', nested),
      entity('free'),
    ],
  };
  // Reads the edited book and then repairs the result, as the expectations are about a model whose
  // two sides agree. `atOnce` runs the repair, which works in slices, to its end.
  const change = (edits: Edits) => {
    const read = readBook(nestedTarget, model, editBook(writeBook(nestedTarget, model), edits));
    const { collections = [], buckets = [] } = atOnce(
      repairInSlices({ model: read.model, layout: emptyLayout }, nestedTarget),
    ).model;
    const parents = collections.map(({ parentCollection = '' }) => parentCollection);
    // The parents in the order of the entities, the members of the container, and the cells that
    // were complained about.
    return [parents, buckets[0]?.collectionIds, [...read.faults, ...read.warnings].map(({ place }) => place.cell)];
  };
  const all = ['family', 'child', 'other', 'free'];
  // "child" leaves its parent by its own row, and "other" keeps it.
  expect(change({ 'Entities/Parent entity/3': null })).toEqual([['', '', 'family', ''], all, []]);
  // The edit is in the parent's row this time. "other" is missing from the list and loses its
  // parent, and "free" gets one.
  expect(change({ 'Entities/Child entity/2': 'child | free' })).toEqual([['', 'family', '', 'family'], all, []]);
  // "free" leaves the container and thereby the bucket's list, of which the first three remain.
  expect(change({ 'Entities/Container/5': null })).toEqual([['', 'family', 'family', ''], all.slice(0, 3), []]);
  // "family" would be below its own child, which would make a circle. All stays as it was, and the
  // cell is named.
  expect(change({ 'Entities/Parent entity/2': 'child' })).toEqual([['', 'family', 'family', ''], all, ['I2']]);
});

// The view had the column a, and the cell now names b. The reference is kept as the ids of table
// and column, so the names in the cell have to be resolved.
test('a column of a view leads to the field whose names it has', async () => {
  const before = await modelOfDdl('CREATE TABLE t (a int, b int);\nCREATE VIEW v AS SELECT a FROM t;');
  const book = editBook(writeBook(exampleTarget, before), { 'View columns/$ref/2': '#collection/definitions/t/b' });
  const { model, warnings } = readBook(exampleTarget, before, book);
  const table = model.collections![0]!;
  const view = model.views![0]!;
  expect(warnings).toEqual([]);
  expect(view.properties).toMatchObject([{ refIdPath: [table.id, table.properties![1]!.id] }]);
});

// The definition is typed in the same workbook as the reference to it, so the reference can't be
// resolved before the definition exists.
test('a reference that leads nowhere is named', () => {
  const refer = (name: string) =>
    read({
      [`${attributes}/Name/7`]: 'place',
      [`${attributes}/Entity name/7`]: 'orders',
      [`${attributes}/Type/7`]: 'reference',
      [`${attributes}/$ref/7`]: `#model/definitions/${name}`,
      'Definitions/Name/2': 'Place',
      'Definitions/Type/2': 'document',
    });
  const { model, warnings } = refer('Place');
  expect(warnings).toEqual([]);
  // The id of the new definition is made during the import, so both sides are taken from the
  // result.
  expect(model.collections?.[1]?.properties?.[1]?.ref).toBe(model.definitions?.properties?.[0]?.id);
  // The misspelled name has no definition. The message has to contain the field and the whole
  // reference, so that the typing error can be found.
  expect(refer('Plaice').warnings).toEqual([expect.stringMatching(/row 7, .*"place".*#model\/definitions\/Plaice/)]);
});

// Row 7 has a type but no name, which is allowed for a choice. Row 8 says nothing about a parent,
// so the field must not be taken for a part of the choice above it.
test('a field that is typed behind a choice without a name stands beside that', () => {
  const { model, faults } = read({
    [`${attributes}/Entity name/7`]: 'customers',
    [`${attributes}/Type/7`]: 'choice',
    [`${attributes}/Entity name/8`]: 'customers',
    [`${attributes}/Name/8`]: 'phone',
  });
  expect(faults).toEqual([]);
  // The nameless choice is a list of its own with no children, and "phone" comes after it on the
  // same level.
  expect(listFields(model.collections![0]!.properties)).toEqual([
    'key',
    ['address', 'street', 'city'],
    [undefined],
    'phone',
  ]);
});

// The field "fullName" is derived from another one, which also determines its subtype. The edit
// can't have an effect, and exactly one message says so, be it a fault or a warning.
test('what a derived field can only have from its source is told of at its row', () => {
  const { model } = deriveOrUpdate({ target: dynamoDbTarget, model: getEmptyModel(dynamoDbTarget) });
  const edited = editBook(writeBook(dynamoDbTarget, model), { 'Table attributes/JSON Types/3': 'object' });
  const { faults, warnings } = readBook(dynamoDbTarget, model, edited);

  expect([...faults, ...warnings].map(describeCell)).toEqual([
    expect.stringMatching(/row 3: .*"fullName" is derived .*"subtype"/),
  ]);
});

// The same field is repeated in alternatives below a choice. Row 2 is the field itself, and row 5
// the one in the first alternative, after the rows of the choice and of that alternative.
test('alternatives go on naming a field that a person has renamed, unless their own row has another name', () => {
  const named = (id: string, name: string) => field(id, 'string', { name });
  // An alternative without a name, which holds a field called "card" like the one at the top.
  const branch = (id: string) =>
    field(id, 'document', { name: '', subschema: true, properties: [named(`in ${id}`, 'card')] });
  const either = field('either', 'choice', { name: '', choice: 'oneOf', properties: [branch('one'), branch('other')] });
  const payments = { ...customers!, properties: [named('card', 'card'), either] };
  const model = { ...shop, collections: [payments], views: [], relationships: [] };
  const rename = (edits: Edits) => {
    const { collections } = readBook(target, model, editBook(writeBook(target, model), edits)).model;
    return indexFields(collections![0]!);
  };
  // The names of the three fields by their ids, since their names are what changes.
  const list = (edits: Edits) => ['card', 'in one', 'in other'].map((id) => rename(edits).get(id)?.field.name);
  // The rows of the alternatives still say "card", and nobody has edited them. They follow the
  // field at the top.
  expect(list({ [`${attributes}/Name/2`]: 'pan' })).toEqual(['pan', 'pan', 'pan']);
  // An edit within an alternative stays there. It changes neither the field at the top nor the
  // other alternative.
  expect(list({ [`${attributes}/Name/5`]: 'oneOf.[0].pin' })).toEqual(['card', 'pin', 'card']);
  // With both edits, the alternative's own name wins, and the other alternative still follows the
  // top.
  expect(list({ [`${attributes}/Name/2`]: 'pan', [`${attributes}/Name/5`]: 'oneOf.[0].pin' })).toEqual([
    'pan',
    'pin',
    'pan',
  ]);
});

// The entity has no fields of its own, only a reference to the definition. Its rows still show the
// definition's fields, and an edit there has to be kept as a difference of the entity.
test('an entity that stands for a definition has its fields in a workbook, and only differs in what is changed there', () => {
  const person = field('person', 'document', { properties: [field('first', 'string'), field('last', 'string')] });
  const definitions = { id: 'definitions', type: 'definitions', properties: [person] } as const;
  const model = turnEntityIntoReference(
    { target, model: { ...shop, definitions } },
    { entityId: 'orders', refIdPath: [shop.id, definitions.id, person.id], refType: 'model' },
  );
  const book = writeBook(target, model);
  // Joins name and length of each field, "last" and 9 to "last9". An undefined length adds
  // nothing, since `join` treats it as an empty text.
  const list = ({ collections }: Model, from: Model) =>
    getShownContent(from, collections![1]!).properties!.map(({ name, maxLength }) => [name, maxLength].join(''));
  // Reading the shown fields without an edit must not turn them into fields of the entity.
  expect(readBook(target, model, book).model).toBe(model);
  const fresh = readBook(target, getEmptyModel(target), book).model;
  expect(list(fresh, fresh)).toEqual(['first', 'last']);

  const rows = book.get(attributes)!;
  // The index counts from 0 and the rows of the edits from 1, so one is added. The row is found by
  // the GUID in its first cell.
  const row = rows.findIndex(([id]) => id === 'last') + 1;
  // The row after the last one, for a field that the definition doesn't have.
  const added = rows.length + 1;
  editBook(book, {
    [`${attributes}/Max length/${row}`]: 9,
    [`${attributes}/Name/${added}`]: 'title',
    [`${attributes}/Type/${added}`]: 'string',
    [`${attributes}/Entity name/${added}`]: 'orders',
  });
  const edited = readBook(target, model, book);
  expect([edited.faults, edited.warnings]).toEqual([[], []]);
  expect(list(edited.model, edited.model)).toEqual(['first', 'last9', 'title']);
  // The length and the new field belong to this entity alone, so other users of the definition
  // don't get them.
  expect(edited.model.definitions).toEqual(model.definitions);
  // The new field has no GUID in the book, and the changed length is still there. The second
  // import has to recognise both as done.
  expect(readBook(target, edited.model, book).model).toEqual(edited.model);
});
