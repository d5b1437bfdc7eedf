/*
 * Runs whole comparisons of small models and checks which differences come out, in most tests as
 * one short text for each changed row. The helpers build a model with a single collection, so that
 * a test spells out just what matters to it; one test reads its models from a DDL script instead.
 * `compare` runs the comparison to its end in one go and keeps the flat list of differences, which
 * `describe` turns into text. Several tests give the two sides different ids on purpose, to see
 * that matching by names still pairs what belongs together.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Extended, Definition, Field } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { compareModelObjects } from './compareModels.ts';
import type { ComparedRow, ComparisonOptions } from './comparison.ts';

/**
 * Left is the old state and right the current one, so what only the right model has counts as
 * added. Without options, objects are matched by id.
 */
const compare = (left: Model, right: Model, options: ComparisonOptions = {}, target: TargetConfigs = mongoDbTarget) =>
  atOnce(
    compareModelObjects({
      target,
      left: { model: left, layout: emptyLayout },
      right: { model: right, layout: emptyLayout },
      options,
    }),
  ).differences;

/**
 * Gives a text such as 'sum modified description': the name, the kinds of change, then the
 * keywords of the changed properties. For a renamed field the name is the one on the right.
 */
const describe = ({ item, types, properties }: ComparedRow) =>
  [item.collectionName ?? item.name, ...types, ...properties.map(({ keyword }) => keyword)].join(' ');

/**
 * The id equals the name unless `more` brings another, since it is spread last. Tests of matching
 * by names rely on that to give both sides different ids.
 */
const field = (name: string, more: Partial<Extended<Field>> = {}): Field => ({
  id: name,
  name,
  type: 'string',
  ...more,
});
/**
 * The collection has the id 'orders' in each model, so the two sides pair up. `more` goes into the
 * collection; what belongs to the model itself has to be spread around the result.
 */
const shop = (properties: readonly Field[], more: object = {}): Model => ({
  id: 'shop',
  appTarget: 'MONGODB',
  modelName: 'Shop',
  collections: [{ id: 'orders', collectionName: 'orders', type: 'object', properties, ...more }],
});

test('only what is out of the common order has moved', () => {
  // Without 'old' and 'new', the common fields go from id, sum, date to date, id, sum. Since id
  // and sum keep their order, only date counts as moved.
  const left = shop([field('id'), field('sum'), field('old'), field('date')]);
  const right = shop([field('new'), field('date'), field('id'), field('sum', { description: 'In euros' })]);

  // Rows follow the order of the right side, and a deleted field stands after the one it followed
  // on the left: 'old' after 'sum'.
  expect(compare(left, right).map(describe)).toEqual([
    'new added',
    'date moved',
    'sum modified description',
    'old deleted',
  ]);
});

test('what is empty, off or usual says as much as what isn’t there; plain lists have no order', () => {
  const left = field('id', { enum: [1, 2, 1], required: false, description: '', isActivated: true });
  expect(compare(shop([left]), shop([field('id', { enum: [1, 1, 2] })]))).toEqual([]);
  // Duplicates count: 1, 2, 2 has the same distinct values as 1, 2, 1, but not the same number of
  // each.
  expect(compare(shop([left]), shop([field('id', { enum: [1, 2, 2], isActivated: false })])).map(describe)).toEqual([
    'id modified enum isActivated',
  ]);
});

test('the types of a field have no order', () => {
  const listOf = (...types: readonly string[]) =>
    shop([field('id', { type: 'multiple', multipleTypes: types.map((type) => ({ id: type, type })) })]);
  expect(compare(listOf('string', 'numeric'), listOf('numeric', 'string'))).toEqual([]);
  // The list of types differs as one value, so the text names the property and not the single type
  // that was replaced.
  expect(compare(listOf('string', 'numeric'), listOf('numeric', 'bool')).map(describe)).toEqual([
    'id modified multipleTypes',
  ]);
});

test('the same source that was read at another time is the same', () => {
  // The time goes into the ids, the GUID and the timestamp, both in the model's source and in the
  // field's. The file name is the same at each reading.
  const readAt = (time: string) => {
    const source = { id: time, lineageFilePathName: 'shop.sql', lineageTimestamp: time };
    return { ...shop([field('id', { sources: [{ id: `${time} 1`, lineageSourceGUID: time }] })]), sources: [source] };
  };
  expect(compare(readAt('2026-01-01'), readAt('2026-02-02'))).toEqual([]);
});

test('a reference to the same definition of its entity is the same, whatever that lies in', () => {
  // Only the middle of the path differs, which is the id of the block that holds the definitions.
  // The entity and the definition at its two ends stay the same.
  const shopWith = (block: string) =>
    shop([field('price', { type: 'reference', refType: 'internal', refIdPath: ['orders', block, 'money'] })], {
      definitions: { id: block, type: 'definitions', properties: [field('money')] },
    });
  expect(compare(shopWith('one'), shopWith('two'))).toEqual([]);
});

test('rows of lists and values inside of records are differences of their own', () => {
  const index = (name: string, more = {}) => ({ id: name, name, key: [{ id: `${name} key`, keyId: 'id' }], ...more });
  const left = shop([field('id')], { indexes: [index('a'), index('b')], collation: { locale: 'en' } });
  const right = shop([field('id')], {
    indexes: [index('a', { unique: true }), index('c')],
    collation: { locale: 'de' },
  });
  // The only difference is the collection's row. Its properties `indexes` and `collation` hold
  // what changed inside them as `parts`.
  const keys = compare(left, right)[0]?.properties.flatMap(({ parts = [] }) =>
    parts.map(({ key, type }) => [key, type]),
  );

  // The key of a list's row is the list's keyword and the row's id; that of a value is the block's
  // keyword and its own. The deleted index b keeps its place between a and c.
  expect(keys).toEqual([
    ['indexes/a', 'modified'],
    ['indexes/b', 'deleted'],
    ['indexes/c', 'added'],
    ['collation/locale', 'modified'],
  ]);
});

/**
 * Has many places where one object points at another: a key of two columns, a foreign key to
 * another schema and one to its own table, an index and a view. All of these have to agree again
 * once ids are aligned.
 */
const script = `
  CREATE SCHEMA sales; CREATE SCHEMA people;
  CREATE TABLE people.customers (id int PRIMARY KEY, name varchar(50) NOT NULL, boss int REFERENCES people.customers(id));
  CREATE TABLE sales.orders (
    number int, line int, buyer int, total decimal(10, 2) DEFAULT 0,
    CONSTRAINT pk_orders PRIMARY KEY (number, line),
    CONSTRAINT fk_buyer FOREIGN KEY (buyer) REFERENCES people.customers(id),
    CONSTRAINT positive CHECK (total > 0)
  );
  CREATE INDEX by_buyer ON sales.orders (buyer, total);
  CREATE VIEW sales.totals AS SELECT buyer, total FROM sales.orders;`;

test('matched by names, a script that was read twice gives the same model, and a changed one its changes', async () => {
  const left = await modelOfDdl(script);
  const again = await modelOfDdl(script);
  // The column is renamed in the key as well, because the constraint would otherwise name a column
  // that the table lacks.
  const changed = await modelOfDdl(
    script
      .replace('varchar(50)', 'varchar(80)')
      .replace('line int,', 'place int,')
      .replace('(number, line)', '(number, place)'),
  );
  const options = { matching: 'businessName' } as const;

  // Without different ids the next check would prove nothing, since matching by id would pass it
  // too.
  expect(left.collections?.[0]?.id).not.toBe(again.collections?.[0]?.id);
  expect(compare(left, again, options, exampleTarget).map(describe)).toEqual([]);
  // By name, a renamed column is one column deleted and another added. The primary key counts as
  // modified because it now holds 'place'; the foreign key, the index and the view don't use that
  // column and stay out.
  expect(compare(left, changed, options, exampleTarget).map(describe)).toEqual([
    'name modified length',
    'orders modified primaryKey',
    'line deleted',
    'place added',
  ]);
});

test('matched by names, a field with another name is another one, also under the same id', () => {
  const left = shop([field('city')]);
  const right = shop([field('town', { id: 'city' }), field('city', { id: 'new' })]);
  // By id, the left 'city' pairs with the right 'town', which took over its id. By name it pairs
  // with the right 'city', whose id is 'new', and 'town' is left over as added.
  expect(compare(left, right).map(describe)).toEqual(['town modified name', 'city added']);
  expect(compare(left, right, { matching: 'businessName' }).map(describe)).toEqual(['town added']);
});

test('matched by names, what a reference adds to its definition is found too', () => {
  const shopOf = (made: string): Model => {
    const address = field('address', { id: `address ${made}`, type: 'document', properties: [] });
    // This field is in the reference's `referenceDiff` alone and not in the definition, whose
    // properties are empty. Its id is aligned only if the matching looks in there too.
    const added = field('floor', { id: `floor ${made}`, quorvelanMeta: { referenceDiffField: true } });
    const reference = {
      type: 'reference',
      refType: 'external' as const,
      ref: address.id,
      refIdPath: ['shop', made, address.id],
    };
    const home = field('home', { ...reference, id: `home ${made}`, referenceDiff: { properties: [added] } });
    return { ...shop([home]), externalDefinitions: { id: made, type: 'definitions', properties: [address] } };
  };
  expect(compare(shopOf('once'), shopOf('again'), { matching: 'businessName' }).map(describe)).toEqual([]);
});

test('matched by names, it makes no difference whether a field was added to a derived entity or to its definition', () => {
  // Builds the same visible entity in two ways: `title` comes either from the entity's own
  // `referenceDiff` or from the definition that it refers to. Each id ends in `made`, so no id is
  // common to both sides.
  const shopOf = (made: string, place: 'entity' | 'definition'): Model => {
    const idOf = (name: string): string => `${name} ${made}`;
    const title = field('title', { id: idOf('title') });
    const definition = (name: string, properties: readonly Field[]): Definition =>
      field('Book', { id: idOf(name), link: 'shop.json', definitionEntityType: 'collection', properties });
    const added = { ...title, quorvelanMeta: { referenceDiffField: true } };
    const book = {
      id: idOf('book'),
      collectionName: 'books',
      type: 'reference',
      refType: 'vodaravo' as const,
      ref: idOf('used'),
      refIdPath: ['shop', made, idOf('used')],
      ...(place === 'entity' && { referenceDiff: { properties: [added] } }),
    };
    const used = definition('used', place === 'definition' ? [title] : []);
    // Nobody refers to this one of the same name any more.
    const left = place === 'definition' ? [definition('left', [])] : [];
    // The unused definition comes first and has the same name as the used one, so taking the first
    // 'Book' by name would pair the wrong two.
    return {
      ...shop([]),
      collections: [book],
      vodaravoDefinitions: { id: made, type: 'definitions', properties: [...left, used] },
    };
  };
  const options = { matching: 'businessName' } as const;
  // Both directions are checked, as the two sides don't play the same part in the alignment.
  expect(compare(shopOf('once', 'entity'), shopOf('again', 'definition'), options).map(describe)).toEqual([]);
  expect(compare(shopOf('once', 'definition'), shopOf('again', 'entity'), options).map(describe)).toEqual([]);
});

test('a field shows what a polyglot model defines, also where the other side has the whole entity from there', () => {
  const referTo = (id: string) =>
    ({ type: 'reference', refType: 'vodaravo', ref: id, refIdPath: ['shop', 'made', id] }) as const;
  // The same field says two things about `additionalProperties`: false where it comes from
  // 'address' alone, true where 'order' contains it with a value of its own.
  const home = field('home', referTo('address'));
  const address = field('address', { type: 'document', additionalProperties: false });
  const order = field('order', {
    type: 'document',
    definitionEntityType: 'collection',
    properties: [{ ...home, additionalProperties: true }],
  });
  const vodaravoDefinitions = { id: 'made', type: 'definitions', properties: [address, order] } as const;
  const left = { ...shop([home]), vodaravoDefinitions };
  // Here the whole collection refers to 'order' and has no fields of its own, while on the left it
  // holds `home` itself. The collection differs as well, so the check only asks that the field's
  // row is among the results.
  const right = { ...shop([], referTo('order')), vodaravoDefinitions };
  expect(compare(left, right).map(describe)).toContain('home modified additionalProperties');
});

test('a change of type that the target has no way for is marked, unless the column has another name', () => {
  // `to` names the one type that a column of this type can be changed to; without it the type
  // lists none.
  const type = (name: string, to?: string) => ({
    name,
    parentType: 'string',
    defaultValues: {},
    ...(to && { compatibilityType: { to: { childType: to } } }),
  });
  const target = buildTarget({
    package: { name: 'strict', contributes: { features: { disableMultipleTypes: true } } },
    types: { char: type('char', 'text'), text: type('text'), blob: type('blob') },
  });
  const column = (childType: string, name = 'note') => field('note', { name, childType });
  // Reads the marks of the first difference, which is the field's row, with one entry for each
  // changed property.
  const findMark = (right: Field) =>
    compare(shop([column('char')]), shop([right]), {}, target)[0]?.properties.map(
      ({ isIncompatible }) => isIncompatible,
    );

  expect(findMark(column('text'))).toEqual([undefined]);
  expect(findMark(column('blob'))).toEqual([true]);
  // The id is still 'note', so this is one field with two changed properties, its name and its
  // type, and neither is marked.
  expect(findMark(column('blob', 'picture'))).toEqual([undefined, undefined]);
});

test('matched by names, a property that is chosen from the sources of the model is the same for the same source', () => {
  // The value of this property is the id of one of the model's sources, and `propertySource` tells
  // where these are listed.
  const origin = {
    fieldKeyword: 'origin',
    fieldType: 'select',
    propertySource: { level: 'model', source: 'sources.*.sourceName' },
  };
  const { fieldConfiguration } = mongoDbTarget;
  const structure = { ...fieldConfiguration.structure, string: [origin as PropertyDescriptor] };
  const target = { ...mongoDbTarget, fieldConfiguration: { ...fieldConfiguration, structure } };
  // For '1' and 'erp' the field holds '1erp', the id of the source named 'erp' on that side. The
  // other side holds '2erp', another text for the same source.
  const read = (time: string, chosen: string): Model => ({
    ...shop([field('id', { origin: time + chosen })]),
    sources: ['erp', 'crm'].map((sourceName) => ({ id: time + sourceName, sourceName })),
  });
  const list = (chosen: string) =>
    compare(read('1', 'erp'), read('2', chosen), { matching: 'businessName' }, target).map(describe);

  expect([list('erp'), list('crm')]).toEqual([[], ['id modified origin']]);
});
