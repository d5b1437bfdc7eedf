import { expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { table, text } from '../../testing/polyglotShop.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { type Normalization, normalize } from './normalize.ts';

const key = (id: string): Field => text(id, { primaryKey: true });
const document = (id: string, properties: readonly Field[]): Field => ({ id, name: id, type: 'document', properties });
const array = (id: string, item: Field): Field => ({
  id,
  name: id,
  type: 'array',
  properties: [{ ...item, arrayItem: true }],
});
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
  expect(normalize(request)).toEqual(normalize(request));
  return outlineParts(normalize(request));
};

test('an array of foreign keys becomes a junction entity', () => {
  const entities = [table('actor', [key('no')]), table('film', [key('isan'), array('cast', text('item'))])];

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

  expect(outline(entities, { relationships: [join(['person', 'no'], ['person', 'friends', 'item'])] })).toEqual([
    'person { no* varchar }',
    'friends { person_no!* varchar, friends_no!* varchar }',
    'friends.friends_no -> person.no (n)',
    'friends.person_no -> person.no (n)',
  ]);
});

test('items without a key keep their other fields behind the keys', () => {
  const roles = array('roles', document('item', [text('part'), text('who')]));
  const entities = [table('actor', [key('no')]), table('film', [key('isan'), roles])];

  expect(outline(entities, { relationships: [join(['actor', 'no'], ['film', 'roles', 'item', 'who'])] })).toEqual([
    'actor { no* varchar }',
    'film { isan* varchar }',
    'roles { film_isan!* varchar, who!* varchar, part varchar }',
    'roles.who -> actor.no (n)',
    'roles.film_isan -> film.isan (n)',
  ]);
});

test('items that refer to nothing have a key of their own', () => {
  const lines = array('lines', document('item', [text('amount')]));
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

  expect(made[0]?.properties?.map(({ description }) => description)).toEqual(['of title\nany name', 'of made by']);
});

test('nested entities share the key of their root', () => {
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

  expect(names).toEqual([
    [undefined, 'bag'],
    ['box', 'box'],
    [undefined, 'size_1'],
    ['size', 'size'],
  ]);
  expect(normalizeAll(['bag'], former).map(({ collectionName }) => collectionName)).toEqual(['bag', 'size']);
});

test('a name that had to be counted on is the same each time', () => {
  const collections = ['size', 'size_1', 'box'].map((id) => table(id, [key('no')]));
  const [size, second, box] = collections;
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
  expect(run(first)).toEqual(first);
});
