/*
 * Checks the way from a target's model to a polyglot model and back: convertToPolyglot makes or
 * fills the polyglot model, then dependOnPolyglot or the helper deriveOrUpdate lets the first
 * model depend on it. The conversions are generators, which atOnce runs to their end. Object ids
 * in the polyglot model are derived ones, so expectations look them up in objectIds.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { couchbaseTarget, jsonTarget as target, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { table, deriveOrUpdate, text } from '../../testing/polyglotShop.ts';
import { listNames } from '../items/idToNames.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { asOwnItem } from './asOwnItem.ts';
import { createLink } from './links.ts';
import { convertToPolyglot, dependOnPolyglot } from './toPolyglot.ts';

test('a model of definitions alone gives an entity for each, with what they refer to and what joins them', () => {
  const pathOf = (...ids: readonly string[]) => ['model', 'block', ...ids];
  const document = (id: string, field: Field): Field => ({
    id,
    name: id.toUpperCase(),
    type: 'document',
    properties: [field],
  });
  // The person's home refers to the address. Resolving it puts the content of the address in its
  // place, which is why a street is expected inside home.
  const properties = [
    document('address', { id: 'a', name: 'street', type: 'string' }),
    document('person', {
      id: 'b',
      name: 'home',
      type: 'reference',
      refType: 'model',
      ref: 'address',
      refIdPath: pathOf('address'),
    }),
  ];
  // These ends are paths through the definitions. Once the definitions are entities, everything
  // before the entity is cut off: model, block, address, a becomes address, a, and then address
  // gets its new id.
  const ends = { parentField: [pathOf('address', 'a')], childField: [pathOf('person', 'b')] };
  const model = {
    ...getEmptyModel(target),
    id: 'model',
    definitions: { id: 'block', properties },
    relationships: [{ id: 'r', name: 'lives', parentCollection: 'address', childCollection: 'person', ...ends }],
  };
  const { polyglotModel, objectIds } = atOnce(
    convertToPolyglot({
      target,
      polyglotTarget,
      model,
      withViews: false,
    }),
  );

  // The fields keep the ids a and b, since without views or an existing model there is nothing
  // that renames fields. The definitions end up empty because each has become an entity.
  expect(polyglotModel).toMatchObject({
    buckets: [{ name: 'New container', collectionIds: [objectIds['address'], objectIds['person']] }],
    collections: [
      { collectionName: 'ADDRESS', properties: [{ name: 'street', childType: 'varchar' }] },
      { collectionName: 'PERSON', properties: [{ name: 'home', properties: [{ name: 'street' }] }] },
    ],
    relationships: [{ parentField: [[objectIds['address'], 'a']], childField: [[objectIds['person'], 'b']] }],
    definitions: { properties: [] },
  });
});

test('an entity that shows a definition gets fields of its own, also where another has had those from an earlier time', () => {
  const empty = getEmptyModel(target);
  const reference = {
    refType: 'model',
    ref: 'address',
    refIdPath: [empty.id, empty.definitions!.id, 'address'],
  } as const;
  // Returns the model as it is before the conversion to the polyglot target, but with references
  // already replaced by content.
  const convert = (...others: readonly Entity[]) => {
    const definition: Field = { id: 'address', name: 'address', type: 'document', properties: [text('street')] };
    const collections = [{ ...table('home', []), ...reference, type: 'reference' as const }, ...others];
    const definitions = { ...empty.definitions!, properties: [definition] };
    const model = { ...empty, collections, definitions };
    return atOnce(convertToPolyglot({ target, polyglotTarget, model, withViews: false })).own;
  };
  const [home] = convert().collections!;
  // The second entity holds the very fields that the first run gave to home, ids included, so
  // filling home again could repeat them.
  const { collections = [] } = convert(table('copy', home!.properties!));

  const [own, copied] = collections.map(({ properties = [] }) => properties[0]);
  // The entity that had the fields already keeps them unchanged. It is home, filled only now, that
  // has to get another id.
  expect([own?.name, copied]).toEqual(['street', home!.properties![0]]);
  expect(own?.id).not.toBe(copied?.id);
});

test('a model takes normalized copies of itself again and again, and repeats no id', () => {
  const featuresConfigJSON = { ...mongoDbTarget.featuresConfigJSON, enableComplexTypesNormalization: true };
  const normalizing = { target: { ...mongoDbTarget, featuresConfigJSON }, normalization: true };
  const nest = (id: string, field: Field): Field => ({ id, name: id, type: 'document', properties: [field] });
  // Refers to a field of another entity by its path, so normalizing meets content that is used in
  // two places.
  const atHome = {
    type: 'reference',
    refType: 'collectionReference',
    ref: 'home',
    refIdPath: ['people', 'home'],
  } as const;
  const collections = [
    table('people', [nest('home', nest('place', text('street')))]),
    table('pets', [{ id: 'kept', name: 'kept', ...atHome }]),
  ].map((entity) => ({ ...entity, bucketId: undefined }));
  let model: Model = { ...getEmptyModel(mongoDbTarget), collections };
  // One path comes twice in a row, so taking the same source again is covered as well as taking a
  // further one. Each round starts from the model that the last one left, which lets a repeated id
  // show up even if it takes several rounds to arise.
  for (const path of ['one.json', 'two.json', 'two.json', 'three.json']) {
    const { polyglotModel } = atOnce(convertToPolyglot({ ...normalizing, polyglotTarget, model, withViews: true }));
    ({ model } = deriveOrUpdate({ ...normalizing, model, polyglotModel, path }));
    for (const each of [polyglotModel, model]) {
      // An id that stands twice makes the set smaller than the list. The path in the message tells
      // which round failed.
      const ids = listNames(getTopItems(each)).map(([id]) => id);
      expect(new Set(ids).size, path).toBe(ids.length);
    }
  }
});

test('a merge fills the gaps of a polyglot model that people have worked on, and says what stays', () => {
  const own = getEmptyModel(mongoDbTarget);
  const model: Model = {
    ...own,
    collections: [
      {
        ...table('orders', [
          text('id', { primaryKey: true }),
          text('note', { description: 'as read', maxLength: 5, pattern: '^a' }),
          text('paid'),
          text('sum', { description: 'with tax' }),
        ]),
        bucketId: undefined,
        description: 'as read',
      },
    ],
  };
  const convert = (existing?: Model) =>
    atOnce(convertToPolyglot({ target: mongoDbTarget, polyglotTarget, model, withViews: false, existing }));
  const first = convert().polyglotModel;
  const [orders] = first.collections!;
  // The edits cover three cases: a value that contradicts the model (the description of note, the
  // type of sum), one that the model doesn't have (required, precision), and an empty one (the
  // description of sum), which counts as a gap.
  const edits: Readonly<Record<string, Partial<Field>>> = {
    note: { description: 'by hand', required: true },
    sum: { type: 'numeric', childType: 'decimal', description: '', precision: 9 },
  };
  const properties = orders!.properties!.map((field): Field => ({ ...field, ...edits[field.name ?? ''] }));
  const existing = { ...first, collections: [{ ...orders!, description: 'by hand', properties }] };
  const made = convert(existing);

  const [merged] = made.polyglotModel.collections ?? [];
  expect(merged).toMatchObject({ description: 'by hand' });
  // The pattern of note and the description of sum are filled in from the model, while everything
  // set by hand stays.
  expect(merged?.properties).toMatchObject([
    { name: 'id' },
    { name: 'note', description: 'by hand', required: true, pattern: '^a' },
    { name: 'paid' },
    { name: 'sum', childType: 'decimal', description: 'with tax', precision: 9 },
  ]);
  // Only contradictions are reported. That note is required or that sum has a precision isn't
  // listed, as the model says nothing about either.
  expect(made.kept).toEqual([
    { what: 'Description', where: 'orders.note, orders' },
    { what: 'Type', where: 'orders.sum' },
  ]);

  const link = createLink(own, 'general.json');
  const dependent = atOnce(dependOnPolyglot({ target: mongoDbTarget, polyglotTarget, made, link }));
  const [derived] = dependent.collections ?? [];
  // The derived model still shows its own values, although the polyglot model says "by hand" and
  // decimal: what differs is held as a difference from the definition. Empty objects stand for
  // fields that aren't checked here.
  expect(asOwnItem(dependent, derived!)).toMatchObject({
    description: 'as read',
    properties: [{}, { description: 'as read' }, {}, { type: 'string' }],
  });
});

test.each([mongoDbTarget, couchbaseTarget, exampleTarget])(
  'a model of $target.link that has just been converted is up to date',
  (own) => {
    const { model } = deriveOrUpdate({ target: own, model: getEmptyModel(own) });
    const made = atOnce(convertToPolyglot({ target: own, polyglotTarget, model, withViews: true }));
    const link = createLink(made.own, 'general.json');
    const dependent = atOnce(dependOnPolyglot({ target: own, polyglotTarget, made, link }));
    // Writing and parsing drops properties that are undefined, as happens when a model is saved
    // and opened. An update must not take their absence for a change.
    const opened = JSON.parse(JSON.stringify(dependent)) as Model;
    const { polyglotModel } = made;
    // The path is that of the link above and the polyglot model is the same, so any changed id
    // would be a change that nobody has made.
    const updated = deriveOrUpdate({ target: own, model: opened, polyglotModel, path: 'general.json' });
    expect(updated.changedIds).toEqual([]);
    // Compares identity, not content: an update that finds nothing to do has to return the model
    // it was given.
    expect(updated.model).toBe(opened);
  },
);
