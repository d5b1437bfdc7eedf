/*
 * Runs small models through normalize and checks the flat tables, keys and relationships that
 * result. Most tests go through a shared helper that turns the result into lines of text: "!"
 * marks a required column, "*" a part of the primary key, and an arrow leads from the foreign key
 * to the key it refers to, followed by the cardinality of the child. Ids double as names in the
 * sample data, so a test that renames something has to leave its id alone. Tests of updates feed
 * the result of one run into the next as the former items, and check which names and keys survive.
 */
import { expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { deriveOrUpdate, polyglotShop, table, text } from '../../testing/polyglotShop.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { type Normalization, normalize } from './normalize.ts';

const key = (id: string): Field => text(id, { primaryKey: true });
const int = { type: 'numeric', childType: 'int', mode: 'int' };
const document = (id: string, properties: readonly Field[]): Field => ({ id, name: id, type: 'document', properties });
/**
 * Whether the item is a plain value or a document decides the kind of link: a plain value gives
 * "values", a document gives "items".
 */
const array = (id: string, item: Field): Field => ({
  id,
  name: id,
  type: 'array',
  properties: [{ ...item, arrayItem: true }],
});
/**
 * Both paths are those before normalization, so they may lead through an array and its item. The
 * first id of each is the entity, and normalize has to point the rest to the new columns.
 */
const join = (parent: IdPath, child: IdPath) => ({
  id: 'known',
  name: 'known',
  parentCollection: parent[0],
  parentField: [parent],
  childCollection: child[0],
  childField: [child],
  childCardinality: 'n' as const,
});

const outline = (collections: readonly Entity[], more: Partial<Normalization> = {}) => {
  const request = { target: exampleTarget, model: getEmptyModel(exampleTarget), collections, ...more };
  // Two runs on the same input must agree completely, ids included. This holds only if new ids are
  // derived from those of their sources, which later updates rely on to find the items again.
  expect(normalize(request)).toEqual(normalize(request));
  return outlineParts(normalize(request));
};

test('an array of foreign keys becomes a junction entity', () => {
  const entities = [table('actor', [key('no')]), table('film', [key('isan'), array('cast', text('item'))])];

  // The only column of the items is a foreign key, so it joins the primary key, and the copied key
  // of the film is put before it. The value is called after the entity it leads to: "actor" and
  // "no" give "actor_no".
  expect(outline(entities, { relationships: [join(['actor', 'no'], ['film', 'cast', 'item'])] })).toEqual([
    'actor { no* varchar }',
    'film { isan* varchar }',
    'cast { film_isan!* varchar, actor_no!* varchar }',
    'cast.actor_no -> actor.no (n)',
    'cast.film_isan -> film.isan (n)',
  ]);
});

test('so does one that leads to its own entity', () => {
  const entities = [table('person', [key('no'), array('friends', text('item'))])];

  // The value leads to the entity that holds the array, so it takes its prefix from the array
  // instead: "friends" and "no" give "friends_no". With the entity's name, both columns would want
  // to be "person_no".
  expect(outline(entities, { relationships: [join(['person', 'no'], ['person', 'friends', 'item'])] })).toEqual([
    'person { no* varchar }',
    'friends { person_no!* varchar, friends_no!* varchar }',
    'friends.friends_no -> person.no (n)',
    'friends.person_no -> person.no (n)',
  ]);
});

test('items that say more than what they refer to may do so twice', () => {
  const lines = array('lines', document('item', [text('amount'), text('sku')]));
  const entities = [table('product', [key('no')]), table('order', [key('no'), lines])];

  // Since "amount" refers to nothing, the items don't form a junction. They get a key "id" of
  // their own, and the foreign key to the order is added last, outside the primary key.
  expect(outline(entities, { relationships: [join(['product', 'no'], ['order', 'lines', 'item', 'sku'])] })).toEqual([
    'product { no* varchar }',
    'order { no* varchar }',
    'lines { id!* varchar, amount varchar, sku varchar, order_no varchar }',
    'lines.sku -> product.no (n)',
    'lines.order_no -> order.no (n)',
  ]);
});

test('names that are made differ from all others by more than the case of their letters', () => {
  const entities = [
    table('Tags', []),
    table('film', [
      key('ID'),
      { ...text('Home_id'), ...int },
      document('home', [key('id')]),
      array('tags', text('tag')),
    ]),
  ];

  // "Home_id" is an int and can't be joined to the varchar key of "home", so a new column is
  // needed. Its name "home_id" differs from the present one only by case and gets a number, as
  // does "tags" beside "Tags".
  expect(outline(entities)).toEqual([
    'Tags',
    'film { ID* varchar, Home_id int, home_id_1 varchar }',
    'home { id* varchar }',
    'tags_1 { id!* varchar, tags varchar, film_ID varchar }',
    'film.home_id_1 -> home.id (1)',
    'tags_1.film_ID -> film.ID (n)',
  ]);
});

test('the key of a document may stand beside it, unless an earlier update has made one, and keeps its place under other names', () => {
  const cast = array('cast', document('item', [text('film_no')]));
  const inside = [document('home', [text('city')]), document('studio', [key('no')]), cast];
  // The two versions of the film differ only in the columns that stand beside the documents: none
  // before, "home_id" and "studioNo" now.
  const [before, now] = [[], [{ ...text('home_id'), ...int }, text('studioNo')]].map((beside) => [
    table('film', [key('no'), ...beside, ...inside]),
  ]) as [Entity[], Entity[]];
  const items = ['cast { id!* varchar, film_no varchar, film_no_1 varchar }', 'cast.film_no_1 -> film.no (n)'];

  // "home" has no key, so the one made for it takes the type int from "home_id". "studioNo"
  // matches "studio_no" by its words. The items of "cast" are no document beside a key, so their
  // "film_no" isn't reused and the foreign key becomes "film_no_1".
  expect(outline(now)).toEqual([
    'film { no* varchar, home_id int, studioNo varchar }',
    'home { id!* int, city varchar }',
    'studio { no* varchar }',
    items[0],
    'film.home_id -> home.id (1)',
    'film.studioNo -> studio.no (1)',
    items[1],
  ]);
  // Entities and relationships go into one list, because the former entities show which foreign
  // keys were made, and the former relationships show which columns were used as keys.
  const derive = (collections: readonly Entity[]) => {
    const derived = normalize({ target: exampleTarget, model: getEmptyModel(exampleTarget), collections });
    return [...derived.collections, ...derived.relationships] as unknown as readonly TreeItem[];
  };
  // The former model already has foreign keys made for both documents, so these are kept and the
  // columns beside them stay ordinary ones. The made key of "home" then has the default type, not
  // int.
  expect(outline(now, { former: derive(before) })[0]).toBe(
    'film { no* varchar, home_id int, studioNo varchar, home_id_1 varchar, studio_no varchar }',
  );

  // Only names change here. Neither "address" beside "home" nor "studioNo" beside "company" would
  // be found by its words, so the match has to come from the field ids in the former
  // relationships.
  const renamed = now.map((film) => ({
    ...film,
    properties: film.properties?.map((field) => ({
      ...field,
      name: { home_id: 'address', studio: 'company' }[field.id] ?? field.name,
    })),
  })) as Entity[];
  const outlined = outline(renamed, { former: derive(now) });
  expect(outlined[0]).toBe('film { no* varchar, address int, studioNo varchar }');
  expect(outlined).toContain('film.address -> home.id (1)');
  expect(outlined).toContain('film.studioNo -> company.no (1)');
});

test('a table has the description of the field that it was, and leads to a required object with a required key', () => {
  const described = [
    { ...document('ship', [text('city')]), description: 'Where to', required: true },
    { ...array('lines', document('item', [text('amount')])), description: 'What' },
    { ...array('tags', text('tag')), description: 'How' },
  ];
  const collections = [{ ...table('order', [key('no'), ...described]), bucketId: 'sales' }];
  const polyglotModel = { ...polyglotShop, collections, relationships: [], views: [] };
  const target = exampleTarget;
  const model = getEmptyModel(target);
  const derived = deriveOrUpdate({ target, model, polyglotModel, normalization: true }).model;
  // The same expectations must hold for a direct call and for a whole derivation with
  // normalization switched on.
  for (const made of [normalize({ target, model, collections }).collections, derived.vodaravoDefinitions?.properties]) {
    const tables: readonly TreeItem[] = made?.filter((each) => 'collectionName' in each) ?? [];
    expect(tables.map(({ description }) => description)).toEqual([undefined, 'Where to', 'What', 'How']);
    // Foreign keys follow the entity's own fields, and the arrays leave no column behind, so the
    // key to the ship comes right after "no".
    expect(tables[0]?.properties?.[1]).toMatchObject({ name: 'ship_id', required: true });
  }
});

test('items that refer to nothing have a key of their own', () => {
  const lines = array('lines', document('item', [text('amount')]));
  // Without a relationship, even an array of single values is no junction. Its value column is
  // named after the array, since the item has no name in the result.
  expect(outline([table('order', [key('no'), lines, array('tags', text('item'))])])).toEqual([
    'order { no* varchar }',
    'lines { id!* varchar, amount varchar, order_no varchar }',
    'tags { id!* varchar, tags varchar, order_no varchar }',
    'lines.order_no -> order.no (n)',
    'tags.order_no -> order.no (n)',
  ]);
});

test('an inverted document has the key of its holder, unless it has its own', () => {
  const fields = [key('isan'), document('plot', [text('words')]), document('studio', [key('land'), key('no')])];

  // "plot" has no key and is used once, so the link is turned round: it takes "isan" without a
  // prefix, and may be absent (0..1). "studio" has a key of two parts, so the film keeps a column
  // for each.
  expect(outline([table('film', fields)], { invertsDocuments: true })).toEqual([
    'film { isan* varchar, studio_land varchar, studio_no varchar }',
    'plot { isan!* varchar, words varchar }',
    'studio { land* varchar, no* varchar }',
    'plot.isan -> film.isan (0..1)',
    'film.studio_land+film.studio_no -> studio.land+studio.no (1)',
  ]);
});

test('foreign keys have technical names where their sources have', () => {
  const fields = [{ ...key('Order number'), code: 'NO' }, array('lines', document('item', [text('amount')]))];
  const collections = [{ ...table('Sales order', fields), code: 'ORD' }];
  const [, lines] = normalize({ target: exampleTarget, model: getEmptyModel(exampleTarget), collections }).collections;

  // Name and code are joined separately, from "Sales order" and "Order number" and from "ORD" and
  // "NO". The foreign key is the last field because it is appended after "amount".
  expect(lines?.properties?.at(-1)).toMatchObject({ name: 'Sales order_Order number', code: 'ORD_NO' });
});

test('what was said of a reference is said of the column in its place', () => {
  const refer = (id: string, ref: string): Field => ({
    id,
    name: id,
    type: 'reference',
    ref,
    refDescription: `of ${id}`,
  });
  const definitions = [{ ...text('Name'), description: 'any name' }, document('Studio', [key('no')])];
  const collections = [table('film', [refer('title', 'Name'), refer('made by', 'Studio')])];
  const { collections: made } = normalize({
    target: exampleTarget,
    model: getEmptyModel(exampleTarget),
    collections,
    definitions,
  });

  // "Name" is plain text, so its column carries both descriptions. "Studio" becomes an entity, and
  // the foreign key that replaces the reference has the reference's description alone.
  expect(made[0]?.properties?.map(({ description }) => description)).toEqual(['of title\nany name', 'of made by']);
});

test('nested entities share the key of their root', () => {
  // The entities are listed from the innermost outwards on purpose: "crew" must get its key from
  // "person" before "pilot" can copy it, whatever the order of the input.
  const entities = [
    { ...table('pilot', [text('hours')]), parentCollection: 'crew' },
    { ...table('crew', [text('rank')]), parentCollection: 'person' },
    table('person', [key('no')]),
  ];

  expect(outline(entities)).toEqual([
    'pilot { no!* varchar, hours varchar }',
    'crew { no!* varchar, rank varchar }',
    'person { no* varchar }',
    'crew.no -> person.no (0..1)',
    'pilot.no -> crew.no (0..1)',
  ]);
});

test('what was made before keeps its name when something else is called so now, and another one of that name gets a number', () => {
  // Each nested document is called "size" but has an id of its own, such as "box size", so the
  // documents compete for one name while remaining distinct sources.
  const item = (id: string) => document(id, [{ ...document('size', [text('width')]), id: `${id} size` }]);
  const normalizeAll = (ids: readonly string[], former: readonly Entity[] = []) => {
    const collections = ids.map((id) => table(id, [key('no'), ...item(id).properties!]));
    return normalize({ target: exampleTarget, model: getEmptyModel(exampleTarget), collections, former }).collections;
  };
  const former = normalizeAll(['box']);
  const names = normalizeAll(['bag', 'box'], former).map(({ id, collectionName }) => [
    former.find((each) => each.id === id)?.collectionName,
    collectionName,
  ]);

  // The former "size" belongs to the box and stays reserved for it, although the bag is handled
  // first. The bag's document therefore becomes "size_1".
  expect(names).toEqual([
    [undefined, 'bag'],
    ['box', 'box'],
    [undefined, 'size_1'],
    ['size', 'size'],
  ]);
  // Once the box is gone, its former "size" can't be made any more and no longer reserves the
  // name.
  expect(normalizeAll(['bag'], former).map(({ collectionName }) => collectionName)).toEqual(['bag', 'size']);
});

test('a name that had to be counted on is the same each time', () => {
  const collections = ['size', 'size_1', 'box'].map((id) => table(id, [key('no')]));
  const [size, second, box] = collections;
  // The nested document shares its name with the second entity but needs another id, since tables
  // are looked up by the id of their source.
  const holding = {
    ...box!,
    properties: [...box!.properties!, { ...document('size_1', [text('width')]), id: 'its size' }],
  };
  const run = (former: readonly Entity[]) =>
    normalize({
      target: exampleTarget,
      model: getEmptyModel(exampleTarget),
      collections: [size!, second!, holding],
      former,
    }).collections;
  const first = run([]);
  expect(first.map(({ collectionName }) => collectionName)).toEqual(['size', 'size_1', 'box', 'size_2']);
  // The former "size_2" doesn't match the wanted "size_1", but that name is taken and both are
  // "size" without their numbers, so it is kept instead of being counted on again.
  expect(run(first)).toEqual(first);
});
