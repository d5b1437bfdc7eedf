/*
 * Checks that work done in a derived model follows its fields and entities when the source moves,
 * nests, removes or restores them. The tests mostly derive from one source into an empty model,
 * edit the result and derive again from a changed source. Some then go back to the first source
 * and expect the edited state again, which shows that nothing was lost on the way. Ids of entities
 * are read from the derived model, and paths go on from there with the id of the origin and those
 * of the fields. Fields that exist only here are marked with referenceDiffField.
 */
import { expect, test } from 'vitest';
import { couchbaseTarget, mongoDbTarget as target, polyglotTarget } from '../../../config/builtInTargets.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { polyglotShop, deriveOrUpdate, text } from '../../../testing/polyglotShop.ts';
import { changeChildren, getChildren } from '../../edits/fieldTree.ts';
import { moveField } from '../../edits/moveField.ts';
import { changeShownItem, getShownItem } from '../../edits/shownItems.ts';
import { withoutObjects } from '../../edits/withoutObjects.ts';
import { getEmptyModel } from '../../items/newEntities.ts';
import { getItemByPath } from '../../navigation.ts';
import { linkFields } from '../../relationships/fieldLinks.ts';
import { joinFields } from '../../relationships/joinFields.ts';

/**
 * The id doubles as the name, so a test that needs them to differ has to override one of them.
 */
const document = (id: string, properties: readonly Field[]): Field => ({
  id,
  name: id,
  type: 'document',
  childType: 'object',
  properties,
});
const phone = document('phone', [text('number')]);
/**
 * The same phone as a list: it keeps its id, but its number is one level deeper, in an unnamed
 * item. The path to it becomes phone, item, number.
 */
const list: Field = {
  ...document('phone', [{ ...document('item', phone.properties!), name: '', arrayItem: true }]),
  type: 'array',
  childType: 'array',
};
const [customers, orders] = polyglotShop.collections!;
/**
 * Customers keeps just its first field before the given ones, while orders keeps all of its fields
 * and gets the given ones at the end. Views are left out, so that none refers to a field that is
 * not there.
 */
const place = (ofCustomers: readonly Field[], ofOrders: readonly Field[] = []): Model => ({
  ...polyglotShop,
  views: [],
  collections: [
    { ...customers!, properties: [customers!.properties![0]!, ...ofCustomers] },
    { ...orders!, properties: [...orders!.properties!, ...ofOrders] },
  ],
});

const { definitions } = polyglotShop;
const refIdPath = ['polyglot', 'block', 'phones'];
/**
 * Phone becomes a reference, and its content goes to a new definition with the id phones. The
 * field is passed in, so a test can choose whether the number keeps its id there.
 */
const define = (field: Field): Model => ({
  ...place([{ id: 'phone', name: 'phone', type: 'reference', refType: 'model', ref: 'phones', refIdPath }]),
  definitions: {
    ...definitions!,
    properties: [...definitions!.properties!, { ...phone, id: 'phones', properties: [field] }],
  },
});

/** A derived model in which people have worked on the number of a phone. */
const workOnPhone = (): Model => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: place([phone]) });
  // An entity here has an id of its own, which differs from that in the source, so paths can't be
  // written down beforehand.
  const [people, sales] = model.collections!.map(({ id }) => id) as [string, string];
  const number = [people, 'customers', 'phone', 'number'];
  // Without its last id the path leads to the phone, whose fields are then changed: the number
  // gets a description, and an extension is added that the source doesn't know.
  const described = changeChildren(model, number.slice(0, -1), (fields) => [
    { ...fields[0]!, description: 'ours' },
    { ...text('extension'), quorvelanMeta: { referenceDiffField: true } },
  ]);
  const ends = { parentField: [number], childField: [[sales, 'orders', 'buyer']], childCardinality: 'n' } as const;
  // The relationship is added at the end of the list, where the test finds it again with at(-1).
  const relationships = [...model.relationships!, ...joinFields({ target, model, ...ends })];
  return linkFields({ ...described, relationships }, new Set([people, sales]));
};

// A row holds the changed source, the index of the entity that has the phone afterwards, and the
// path from there to what holds the number. In the last row the number has the id digits and only
// its name is the same, so a match by id alone would fail.
test.each<[string, Model, number, IdPath]>([
  ['into a document', place([document('contact', [phone])]), 0, ['customers', 'contact', 'phone']],
  ['to another entity', place([], [phone]), 1, ['orders', 'phone']],
  ['into a list', place([list]), 0, ['customers', 'phone', 'item']],
  ['into a definition', define(text('number')), 0, ['customers', 'phone', 'phones']],
  [
    'into a definition that was there',
    define({ ...text('digits'), name: 'number' }),
    0,
    ['customers', 'phone', 'phones'],
  ],
])(
  'a field that the source has moved %s keeps what was said of it here, and its relationships',
  (_, moved, at, path) => {
    const edited = workOnPhone();
    const after = deriveOrUpdate({ target, model: edited, polyglotModel: moved });
    // The entity's id is taken from the model before the update, so this also checks that the
    // update leaves that id as it is.
    const movedTo = [edited.collections![at]!.id, ...path];
    const fields = getChildren(after.model, movedTo);
    expect(fields).toMatchObject([{ name: 'number', description: 'ours' }, { name: 'extension' }]);
    // The end has to follow the field to its new path. The id is read from the result, as it is
    // digits in one of the rows.
    expect(after.model.relationships?.at(-1)).toMatchObject({
      parentCollection: movedTo[0],
      parentField: [[...movedTo, fields[0]!.id]],
    });
    expect(after.warnings).toEqual([]);
  },
);

test('a field that was deleted here with what held it stays deleted when the source moves it out of that', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: place([phone]) });
  const at = [model.collections![0]!.id, 'customers'];
  const edited = changeChildren(model, at, (fields) => fields.filter(({ id }) => id !== 'phone'));
  // The number now stands beside an empty phone. It was deleted along with the phone, so neither
  // may come back, and the key is all that remains.
  const moved = place([{ ...phone, properties: [] }, ...phone.properties!]);
  const after = deriveOrUpdate({ target, model: edited, polyglotModel: moved }).model;

  expect(getChildren(after, at).map(({ id }) => id)).toEqual(['customerId']);
});

test('a field that was deleted here stays so when the source moves it to another entity', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: place([text('fax')]) });
  const at = [model.collections![0]!.id, 'customers'];
  const edited = changeChildren(model, at, (fields) => fields.filter(({ id }) => id !== 'fax'));
  const after = deriveOrUpdate({ target, model: edited, polyglotModel: place([], [text('fax')]) }).model;
  // Here the index tells which entity to read, and the id is that of its origin, which is the
  // second step of the path.
  const listFields = (index: number, id: string) => getChildren(after, [after.collections![index]!.id, id]);
  // Fax must be missing from both lists: neither left in customers nor brought in as a new field
  // of orders.
  expect([...listFields(0, 'customers'), ...listFields(1, 'orders')].map(({ id }) => id)).toEqual([
    'customerId',
    'orderId',
    'buyer',
    'tags',
  ]);
});

test.each([true, false])(
  'a field that was moved to another entity here gets what the source changes of it, also inside of a document (derived: %s)',
  (isDerived) => {
    // Called twice with different arguments, this gives the source before and after. The
    // description of the number is the same both times, so nothing but the length, the name of fax
    // and the added fields count as changes.
    const source = (maxLength: number, name: string, ...added: readonly Field[]) =>
      place([
        text('fax', { maxLength, name }),
        document('phone', [text('number', { maxLength, description: 'Theirs' }), ...added]),
      ]);
    const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: source(5, 'fax') });
    const [people, sales] = model.collections!.map(({ id }) => id) as [string, string];
    // An entity that was derived has its fields below the id of its origin, so the path has two
    // steps. One that was made here has no origin and needs its own id alone.
    const to = isDerived ? [sales, 'orders'] : ['own'];
    const own: Entity = { id: 'own', type: 'object', collectionName: 'own', properties: [] };
    const extended: Model = { ...model, collections: [...model.collections!, own] };
    // Each move starts from the model that the one before it has returned; starting both from the
    // extended model would lose the first.
    const edited = ['fax', 'phone'].reduce(
      (changed, id) => moveField({ target, model: changed }, [people, 'customers', id], { parentPath: to }).model,
      extended,
    );
    const described = changeChildren(edited, to, (fields) =>
      fields.map((field) => (field.name === 'fax' ? { ...field, description: 'Ours' } : field)),
    );
    const after = deriveOrUpdate({
      target,
      model: described,
      polyglotModel: source(9, 'telefax', text('prefix')),
    }).model;
    // The source still has both fields in customers, but the update must not put them back there
    // as if they were new.
    expect(getChildren(after, [people, 'customers']).map(({ name }) => name)).toEqual(['customerId']);
    // Name and length come from the source and the description from here, so the changes are
    // merged value by value. The prefix shows that fields added within a moved document arrive as
    // well.
    expect(getChildren(after, to).slice(-2)).toMatchObject([
      { name: 'telefax', maxLength: 9, description: 'Ours' },
      { name: 'phone', properties: [{ maxLength: 9, description: 'Theirs' }, { name: 'prefix' }] },
    ]);
  },
);

test('what was made a definition here gets what the source adds to it', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: place([phone]) });
  // Definitions are held in a block, and a path to that starts with the id of the model.
  const parentPath = [model.id, model.definitions!.id];
  const edited = moveField({ target, model }, [model.collections![0]!.id, 'customers', 'phone'], { parentPath }).model;
  const polyglotModel = place([document('phone', [...phone.properties!, text('prefix')])]);
  const after = deriveOrUpdate({ target, model: edited, polyglotModel }).model;
  // The new definition is the last of the block. It has no counterpart in the source, where the
  // phone is still a document of customers, and yet the prefix has to reach it.
  expect(after.definitions?.properties?.at(-1)).toMatchObject({
    name: 'phone',
    properties: [{ name: 'number' }, { name: 'prefix' }],
  });
});

test('an entity that the source nests keeps all that was said of it here, as a field and when it is one of its own again', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: place([]) });
  const [people, sales] = model.collections!.map(({ id }) => id) as [string, string];
  const at = [sales, 'orders'];
  // Two kinds of work are tried at once: a description on a field of the source, and a field that
  // exists only here.
  const extended = changeChildren(model, at, ([first, ...fields]) => [
    { ...first!, description: 'ours' },
    ...fields,
    { ...text('own'), quorvelanMeta: { referenceDiffField: true } },
  ]);
  // The path is a parameter because the same view is expected again at the end, with the entity's
  // new id in its references.
  const show = (path: IdPath): readonly Field[] =>
    ['buyer', 'own'].map((ref) => ({
      ...text(`shown ${ref}`),
      type: 'reference',
      refType: 'collectionReference',
      ref,
      refIdPath: [...path, ref],
    }));
  const edited: Model = {
    ...extended,
    collections: extended.collections!.map((each) => (each.id === sales ? { ...each, collectionName: 'sold' } : each)),
    views: [{ id: 'view', name: 'view', viewOn: sales, properties: show(at) }],
  };
  // The source links the two entities as parent and child, which makes orders a document within
  // customers in the derived model.
  const nested: Model = {
    ...place([]),
    collections: [
      { ...customers!, childCollection: ['orders'] },
      { ...orders!, parentCollection: 'customers' },
    ],
  };

  const folded = deriveOrUpdate({ target, model: edited, polyglotModel: nested });
  // The last step of the reference is the field itself, so the rest is the path to the nested
  // document. Taking it from the view also checks that the reference was updated.
  const { refIdPath = [] } = folded.model.views![0]!.properties![0]!;
  expect(folded.warnings).toEqual([]);
  expect(folded.model.collections).toHaveLength(1);
  // The view was on orders, which is no entity any more, so it has to be on the one that now holds
  // its fields.
  expect(folded.model.views![0]!.viewOn).toBe(people);
  expect(getItemByPath(folded.model, refIdPath.slice(0, -1))).toMatchObject({
    name: 'sold',
    properties: [{ description: 'ours' }, { id: 'buyer' }, { id: 'tags' }, { name: 'own' }],
  });

  const apart = deriveOrUpdate({ target, model: folded.model, polyglotModel: place([]) }).model;
  const again = apart.collections![1]!;
  // The id and the definitions are copied from the result and so are not compared, but all else
  // has to be as it was before the nesting, including the name sold.
  expect(again).toEqual({ ...edited.collections![1]!, id: again.id, definitions: again.definitions });
  expect(apart.views![0]).toEqual({
    ...edited.views![0]!,
    viewOn: again.id,
    properties: show([again.id, 'orders']),
  });
});

test('a view that has its own query keeps it when the source loses its entity, and the person is told', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  // The pipeline is plain text that names a field of the entity. An update can't carry it over as
  // it does a reference, so the person is told to look at it.
  const pipeline = '[{"$match":{"fullName":"Ann"}}]';
  const edited = { ...model, views: model.views!.map((view) => ({ ...view, pipeline })) };
  const polyglotModel = withoutObjects(polyglotTarget, polyglotShop, new Set(['customers']));
  const after = deriveOrUpdate({ target, model: edited, polyglotModel });

  expect(after.model.views).toMatchObject([{ viewOn: '', pipeline }]);
  expect(after.warnings).toEqual([expect.stringMatching(/queries.*names/)]);
});

test('an entity with fields of its own stays when the source loses it, unless what holds those is in another one now', () => {
  const own = { ...text('extension'), quorvelanMeta: { referenceDiffField: true } };
  // Without arguments the extension is put into orders itself, and with phone it is put into that
  // document. The two cases differ in nothing else.
  const extend = (...below: IdPath) => {
    const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: place([], [phone]) });
    return changeChildren(model, [model.collections![1]!.id, 'orders', ...below], (fields) => [...fields, own]);
  };
  // Orders is dropped together with the relationships, which would otherwise have an end in an
  // entity that is gone.
  const without = (model: Model): Model => ({ ...model, relationships: [], collections: [model.collections![0]!] });

  // The extension is directly in orders and has no other place to go, so the entity stays with its
  // link to the origin, and a warning names it.
  const kept = deriveOrUpdate({ target, model: extend(), polyglotModel: without(place([])) });
  expect(kept.warnings).toEqual([expect.stringContaining('orders')]);
  expect(kept.model.collections![1]).toMatchObject({ collectionName: 'orders', ref: 'orders' });

  // The phone is in customers now and takes the extension along. Nothing of this model's own is
  // left in orders, so it can go without a warning.
  const merged = deriveOrUpdate({ target, model: extend('phone'), polyglotModel: without(place([phone])) });
  expect(merged.warnings).toEqual([]);
  expect(merged.model.collections).toHaveLength(1);
  expect(getChildren(merged.model, [merged.model.collections![0]!.id, 'customers', 'phone'])).toMatchObject([
    { name: 'number' },
    { name: 'extension' },
  ]);
});

test('a document that becomes a text in the source holds no fields here either, and the person is told which are gone', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: place([phone]) });
  const at = [model.collections![0]!.id, 'customers', 'phone'];
  const own = { ...text('extension'), quorvelanMeta: { referenceDiffField: true } };
  const edited = changeChildren(model, at, (fields) => [...fields, own]);
  // The type changes while the id stays, so the phone is still the same field, but one that can't
  // hold others.
  const after = deriveOrUpdate({ target, model: edited, polyglotModel: place([text('phone', { properties: [] })]) });

  expect(after.warnings).toEqual([expect.stringContaining('customers.phone.extension')]);
  // The difference must not go on listing the phone's own field either; otherwise the extension
  // would remain there without a parent that can show it.
  expect(after.model.collections![0]!.referenceDiff?.properties?.map(({ id }) => id)).toEqual(['customerId']);
});

test('an index of this model stays on its field when the source makes a definition of the document around that, and back', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: place([phone]) });
  // The key names its field by id alone, without a path, so it has to be rewritten if the field
  // gets another id.
  const index = (keyId: string) => [{ id: 'byNumber', name: 'byNumber', key: [{ keyId, type: 'ascending' }] }];
  const [people, sales] = model.collections!;
  // The index is set on the entity as it is shown, and changeShownItem turns that into what the
  // entity stores.
  const indexed = changeShownItem(model, people!, (shown) => ({ ...shown, indexes: index('number') })) as Entity;
  const edited = { ...model, collections: [indexed, sales!] };
  const getIndexes = (one: Model) => getShownItem(one, one.collections![0]!)['indexes'];

  const defined = deriveOrUpdate({
    target,
    model: edited,
    polyglotModel: define({ ...text('digits'), name: 'number' }),
  }).model;
  // The number has the id digits in the definition, so the key changes from number to digits, and
  // the way back has to change it to number again.
  expect(getIndexes(defined)).toEqual(index('digits'));
  expect(getIndexes(deriveOrUpdate({ target, model: defined, polyglotModel: place([phone]) }).model)).toEqual(
    index('number'),
  );
  // It can't name a field of another entity.
  const { warnings } = deriveOrUpdate({ target, model: edited, polyglotModel: place([], [phone]) });
  // With the phone in orders, the index of customers has lost its field. The warning ends with the
  // name of the entity that has the index.
  expect(warnings).toEqual([expect.stringMatching(/indexes here have lost fields.*: customers\.$/)]);
});

test('the person is told of an index in a container that has lost a field', () => {
  const couchbase = { target: couchbaseTarget };
  const { model } = deriveOrUpdate({
    ...couchbase,
    model: getEmptyModel(couchbaseTarget),
    polyglotModel: place([phone]),
  });
  const path = [model.collections![0]!.id, 'customers', 'phone'];
  // This index belongs to a container, so its key needs the whole path, starting with the entity,
  // to tell which field is meant.
  const indexes = [{ id: 'byPhone', name: 'byPhone', indxType: 'Secondary', indxKey: [{ keyId: 'phone', path }] }];
  const edited = { ...model, buckets: [{ ...model.buckets![0]!, indexes }] };
  const { warnings } = deriveOrUpdate({ ...couchbase, model: edited, polyglotModel: place([]) });

  // Here the warning names the container, as that is what holds the index.
  expect(warnings).toEqual([expect.stringMatching(/indexes here have lost fields.*: sales\.$/)]);
});

const refer = (id: string, ref: string): Field => ({
  ...text(id),
  type: 'reference',
  refType: 'model',
  ref,
  refIdPath: ['polyglot', 'block', ref],
});
/**
 * The home of customers refers to the definition contact, and the given fields replace all
 * definitions of the shop. The relationships are cleared, so the tests see only what concerns
 * definitions.
 */
const withContact = (...properties: readonly Field[]): Model => ({
  ...place([refer('home', 'contact')]),
  relationships: [],
  definitions: { ...definitions!, properties },
});

// The last value of a row is the path from contact to the phone's fields after the change. It is
// longer than the former path, which was just phone, so the differences have to move down by a
// level.
test.each<[string, Model, IdPath]>([
  [
    'a definition of its own',
    withContact(document('contact', [refer('phone', 'phones')]), { ...phone, id: 'phones' }),
    ['phone', 'phones'],
  ],
  ['another document', withContact(document('contact', [document('work', [phone])])), ['work', 'phone']],
  [
    'a definition two references deep',
    withContact(refer('contact', 'person'), document('person', [phone])),
    ['person', 'phone'],
  ],
])('what is said of one use of a definition stays when a document in that becomes %s', (_, changed, below) => {
  const polyglotModel = withContact(document('contact', [phone]));
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  // The path goes through the reference into the definition. An edit at its end is kept with
  // customers and holds for this one use, not for the definition.
  const home = [model.collections![0]!.id, 'customers', 'home', 'contact'];
  const edited = changeChildren(model, [...home, 'phone'], ([number]) => [
    { ...number!, description: 'ours' },
    { ...text('extension'), quorvelanMeta: { referenceDiffField: true } },
  ]);

  const updated = deriveOrUpdate({ target, model: edited, polyglotModel: changed });
  // The entity itself has no change in the source, as only definitions differ, but its stored
  // differences have moved, so it has to count as changed.
  expect(updated.changedIds).toContain(home[0]);
  expect(getItemByPath(updated.model, [...home, ...below])?.properties).toMatchObject([
    { name: 'number', description: 'ours' },
    { name: 'extension' },
  ]);
  // Going back to the first source must restore the entities exactly, so no trace of the longer
  // path may stay behind.
  expect(deriveOrUpdate({ target, model: updated.model, polyglotModel }).model.collections).toEqual(edited.collections);
});

// The path is found by a function, because the ids at its start are given when the model is
// derived and are not known in this table.
test.each<[string, Model, (model: Model) => IdPath]>([
  [
    'an entity',
    { ...withContact(document('contact', [])), collections: place([phone]).collections! },
    ({ collections }) => [collections![0]!.id, 'customers', 'phone'],
  ],
  [
    'another definition',
    withContact(document('contact', []), document('person', [phone])),
    ({ id, definitions: block }) => [id, block!.id, block!.properties![1]!.id, 'person', 'phone'],
  ],
])('what is said of a field of a definition goes with it into %s', (_, changed, find) => {
  // The definition person is there from the beginning, so in the second row the phone moves
  // between two definitions that are both known already.
  const polyglotModel = withContact(document('contact', [phone]), document('person', []));
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  const contact = [model.id, model.definitions!.id, model.definitions!.properties![0]!.id, 'contact', 'phone'];
  // This edit is made in the definition itself and not below a reference, so it belongs to all
  // uses of it.
  const edited = changeChildren(model, contact, ([number]) => [{ ...number!, description: 'ours' }]);

  const updated = deriveOrUpdate({ target, model: edited, polyglotModel: changed }).model;
  expect(getChildren(updated, find(updated))).toMatchObject([{ name: 'number', description: 'ours' }]);
});

test('what is said of one use of a definition stays when the source has its fields back in that place', () => {
  const polyglotModel = withContact(document('contact', [text('number'), text('prefix')]));
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  // The callback gives back just these two fields, so it fits definitions that have exactly a
  // number and a prefix.
  const describe = (one: Model, path: IdPath, description: string): Model =>
    changeChildren(one, path, ([number, prefix]) => [{ ...number!, description }, prefix!]);
  const own = describe(model, [model.collections![0]!.id, 'customers', 'home', 'contact'], 'of this use');
  const { id, definitions: block } = own;
  // The definition gets other words for the number and loses its prefix here, so that its
  // differences contradict those of the use in customers.
  const both = changeChildren(
    describe(own, [id, block!.id, block!.properties![0]!.id, 'contact'], 'of all'),
    [id, block!.id, block!.properties![0]!.id, 'contact'],
    ([number]) => [number!],
  );

  const back = { ...place([document('home', [text('number'), text('prefix')])]), relationships: [] };
  const updated = deriveOrUpdate({ target, model: both, polyglotModel: back }).model;
  // The words of this use win over those of the definition. The prefix is there too, as it was
  // deleted from the definition and not from this place.
  expect(getChildren(updated, [updated.collections![0]!.id, 'customers', 'home'])).toMatchObject([
    { name: 'number', description: 'of this use' },
    { name: 'prefix' },
  ]);
});

test('what is said of a document in a definition stays there alone when the source makes a definition of that document', () => {
  const polyglotModel = withContact(document('contact', [phone]));
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  const contact = [model.id, model.definitions!.id, model.definitions!.properties![0]!.id, 'contact', 'phone'];
  const edited = changeChildren(model, contact, ([number]) => [{ ...number!, description: 'ours' }]);

  const made = withContact(document('contact', [refer('phone', 'phones')]), { ...phone, id: 'phones' });
  const updated = deriveOrUpdate({ target, model: edited, polyglotModel: made }).model;
  // The path is longer by the new definition's id. The words stay with contact, through which they
  // were written.
  expect(getChildren(updated, [...contact, 'phones'])).toMatchObject([{ description: 'ours' }]);
  // The new definition may have other uses later, so the words about one of them must not be noted
  // on it.
  expect(updated.definitions!.properties![1]).not.toHaveProperty('referenceDiff');
});

test('what is said below a copy of a derived reference stays there when the source moves a field within its definition', () => {
  const polyglotModel = withContact(document('contact', [text('number'), document('more', [])]));
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });
  const home = getChildren(model, [model.collections![0]!.id, 'customers'])[1]!;
  // The copy has another id and is in an entity made here, so no field of the source corresponds
  // to it. Only the definition that it refers to ties it to the source.
  const own: Entity = { id: 'own', type: 'object', collectionName: 'own', properties: [{ ...home, id: 'copy' }] };
  const edited = changeChildren(
    { ...model, collections: [...model.collections!, own] },
    ['own', 'copy', 'contact'],
    ([number, more]) => [{ ...number!, description: 'ours' }, more!],
  );

  // The number moves into the document beside it, within the same definition, so the path below
  // the copy gets the step more.
  const moved = withContact(document('contact', [document('more', [text('number')])]));
  const updated = deriveOrUpdate({ target, model: edited, polyglotModel: moved }).model;
  expect(getChildren(updated, ['own', 'copy', 'contact', 'more'])).toMatchObject([{ description: 'ours' }]);
});

test('what is said of a field goes with it into a definition that its entity uses, for that use alone, and back', () => {
  // A local helper hides the outer one of the same name. Customers refers to contact twice, as
  // home and as work, and the number is either in the entity or in the definition.
  const place = (ofEntity: readonly Field[], ofContact: readonly Field[]): Model => {
    const polyglotModel = withContact(document('contact', [text('prefix'), ...ofContact]));
    const [people, sales] = polyglotModel.collections!;
    return {
      ...polyglotModel,
      collections: [
        { ...people!, properties: [...people!.properties!, refer('work', 'contact'), ...ofEntity] },
        sales!,
      ],
    };
  };
  const outside = place([text('number')], []);
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: outside });
  const at = [model.collections![0]!.id, 'customers'];
  const edited = changeChildren(model, at, (fields) =>
    fields.map((field) => (field.id === 'number' ? { ...field, description: 'ours' } : field)),
  );

  const inside = deriveOrUpdate({ target, model: edited, polyglotModel: place([], [text('number')]) }).model;
  // Gives the descriptions of prefix and number, in this order, as one use of the definition shows
  // them.
  const describe = (use: string) => getChildren(inside, [...at, use, 'contact']).map(({ description }) => description);
  // One field has become two, one for each use. The words go to the first use and are not repeated
  // in the second, nor does the prefix get any.
  expect([describe('home'), describe('work')]).toEqual([
    [undefined, 'ours'],
    [undefined, undefined],
  ]);
  // On the way back the two uses become one field again, which has to have its words as before.
  expect(deriveOrUpdate({ target, model: inside, polyglotModel: outside }).model.collections).toEqual(
    edited.collections,
  );
});

test('a document that is a text here stays one when the source adds a field to it', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: place([phone]) });
  const at = [model.collections![0]!.id, 'customers'];
  // The phone keeps its id but has become a text here, so the source's document and this field are
  // still the same to an update.
  const edited = changeChildren(model, at, ([key]) => [key!, { id: 'phone', name: 'phone', type: 'string' }]);
  const longer = { ...phone, properties: [...phone.properties!, text('prefix')] };
  const { model: updated } = deriveOrUpdate({ target, model: edited, polyglotModel: place([longer]) });

  // The type was changed on this side and wins. The added prefix has nowhere to go and must not
  // turn the text into a document again.
  expect(getChildren(updated, at)[1]).toMatchObject({ name: 'phone', type: 'string' });
  expect(getChildren(updated, [...at, 'phone'])).toEqual([]);
});

test('a field that comes to the place of one that is gone, and is called so, keeps its own words', () => {
  const { model } = deriveOrUpdate({
    target,
    model: getEmptyModel(target),
    polyglotModel: place([text('phone')], [{ ...text('line'), name: 'phone' }]),
  });
  // The last field of both entities is called phone, and is described by the name of its entity,
  // so the result shows which of them the words came from.
  const edited = model.collections!.reduce(
    (changed, { id, ref = '', collectionName }) =>
      changeChildren(changed, [id, ref], (fields) => [
        ...fields.slice(0, -1),
        { ...fields.at(-1)!, description: collectionName! },
      ]),
    model,
  );
  // The source drops the phone of customers and puts the line of orders in its place, under the
  // same name. Only the id still tells them apart.
  const moved = place([{ ...text('line'), name: 'phone' }]);
  const updated = deriveOrUpdate({ target, model: edited, polyglotModel: moved }).model;

  // The description is orders, so the words have come with the field and were not taken over from
  // the one that had its place and name.
  expect(getChildren(updated, [updated.collections![0]!.id, 'customers']).at(-1)).toMatchObject({
    name: 'phone',
    description: 'orders',
  });
});

test('what was said here of fields that the source lacks for a while holds again, relationships included', () => {
  const edited = workOnPhone();
  const update = (model: Model, polyglotModel: Model) => deriveOrUpdate({ target, model, polyglotModel }).model;
  // Two updates in a row lack the phone, so what was said of it has to outlast more than the one
  // that removes it. The fax makes the second a real change.
  const lacking = update(update(edited, place([])), place([text('fax')]));
  expect(lacking.relationships).toHaveLength(1);
  // Comparing the whole model covers the description, the extension and the relationship at once,
  // along with the order in which they are listed.
  expect(update(lacking, place([phone]))).toEqual(edited);
});
