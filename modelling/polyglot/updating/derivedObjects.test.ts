/*
 * Checks that updating a derived model after its polyglot source has changed keeps what was
 * changed in the derived model. The usual course is to derive a model from the shop example into
 * an empty one, edit the result, change the source and call deriveOrUpdate again with both. The
 * expectations then look for values from both sides, or for the very same object where nothing
 * should change. The examples are shared between the tests, so changes are made to copies.
 */
import { expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../../config/builtInTargets.ts';
import type { Field } from '../../../model/field.ts';
import { withFormerIds } from '../../../model/formerIds.ts';
import type { Model } from '../../../model/model.ts';
import { replaceIdsByMap } from '../../../model/replaceIds.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { findRepeatedIds } from '../../../testing/invariants.ts';
import { nestedTarget } from '../../../testing/nestingPlugins.ts';
import { polyglotShop, table, deriveOrUpdate, text } from '../../../testing/polyglotShop.ts';
import { changeChildren, getChildren } from '../../edits/fieldTree.ts';
import { addReferencePathToDefinition } from '../../edits/referenceUse.ts';
import { getEmptyModel } from '../../items/newEntities.ts';
import { joinFields } from '../../relationships/joinFields.ts';

test('an update from the source leaves the keys of what follows it in their order, so that files stay alike', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const collections = polyglotShop.collections?.map((entity) => ({ ...entity, description: 'Updated' }));
  const updated = deriveOrUpdate({ target, model, polyglotModel: { ...polyglotShop, collections } }).model;

  // A new list proves that the update did run; without this, an update that did nothing would pass
  // the next check.
  expect(updated.collections).not.toBe(model.collections);
  // Comparing as text also compares the order of keys, which toEqual ignores. The new description
  // doesn't show up here because an entity is a reference and reads it from its definition.
  expect(JSON.stringify(updated.collections)).toBe(JSON.stringify(model.collections));
});

test('the name by which an earlier version notes a definition goes with it', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  // updateDerivedObject writes $ref to a relationship only if it has one already, so the note has
  // to be put there first.
  const noted = model.relationships?.map((each) => ({ ...each, $ref: `#external/definitions/${each.name}` }));
  const relationships = polyglotShop.relationships?.map((each) => ({ ...each, name: 'renamed' }));
  const updated = deriveOrUpdate({
    target,
    model: { ...model, relationships: noted },
    polyglotModel: { ...polyglotShop, relationships },
  }).model;

  // The name was not changed here, so the source's new one wins, and $ref is built again from it.
  expect(updated.relationships).toMatchObject([{ name: 'renamed', $ref: '#external/definitions/renamed' }]);
});

test('a definition goes in the same update as the last field that uses it', () => {
  const [customers, orders] = polyglotShop.collections!;
  const contact = { id: 'contact', name: 'contact', type: 'document', properties: [text('mail')] };
  const source = {
    ...polyglotShop,
    collections: [customers!, { ...orders!, properties: [...orders!.properties!, contact] }],
  };
  const derived = deriveOrUpdate({
    target: mongoDbTarget,
    model: getEmptyModel(mongoDbTarget),
    polyglotModel: source,
  }).model;
  const entity = derived.collections!.find(({ collectionName }) => collectionName === 'orders')!;
  const address = derived.definitions!.properties!.find(({ name }) => name === 'address')!;
  const refIdPath = [derived.id, derived.definitions!.id, address.id];
  const own: Field = { id: 'own', name: 'own', type: 'reference', refType: 'model', ref: address.id, refIdPath };
  // An entity is a reference, so the path to its fields goes through the id of its definition:
  // entity, definition, field.
  const path = [entity.id, entity.ref!, 'contact'];
  const extended = changeChildren(derived, path, () => [...getChildren(derived, path), own]);
  const model = addReferencePathToDefinition(extended, [...path, 'own']);

  // Both uses go at once: home is left out of customers, and orders is back without contact, which
  // takes the field own with it.
  const properties = customers!.properties!.filter(({ id }) => id !== 'home');
  const polyglotModel = {
    ...polyglotShop,
    collections: [{ ...customers!, properties }, orders!],
    definitions: { ...polyglotShop.definitions!, properties: [] },
  };
  const updated = deriveOrUpdate({ target: mongoDbTarget, model, polyglotModel }).model;
  expect(updated.definitions?.properties).toEqual([]);
  // Getting the same object back shows that the first update left nothing for a second one, such
  // as a definition that lost its last use too late.
  expect(deriveOrUpdate({ target: mongoDbTarget, model: updated, polyglotModel }).model).toBe(updated);
});

test('an entity that was nested here has those beside it that the source nests there now', () => {
  const { model } = deriveOrUpdate({ target: nestedTarget, model: getEmptyModel(nestedTarget) });
  const [customers, orders] = model.collections!;
  const nestedHere = [
    { ...customers!, childCollection: [orders!.id] },
    { ...orders!, parentCollection: customers!.id },
  ];
  const [given, other] = polyglotShop.collections!;
  const stock = { ...table('stock', []), parentCollection: 'customers' };
  const updated = deriveOrUpdate({
    target: nestedTarget,
    model: { ...model, collections: nestedHere },
    polyglotModel: { ...polyglotShop, collections: [{ ...given!, childCollection: ['stock'] }, other!, stock] },
  }).model;

  // The two children of customers are orders, nested here, and stock, nested by the source. Taking
  // either side's list whole would give 1.
  expect(updated.collections?.map(({ childCollection }) => childCollection?.length)).toEqual([2, undefined, undefined]);
});

test('a field that the source replaces by a reference keeps the name and the words that it has here', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const [customers, orders] = polyglotShop.collections!;
  const at = [model.collections![0]!.id, 'customers'];
  const own = { name: 'called', description: 'as they say it', comments: 'check this' };
  const edited = changeChildren(model, at, (fields) =>
    fields.map((field) => (field.id === 'fullName' ? { ...field, ...own } : field)),
  );
  const reference = { ...customers!.properties![2]!, id: 'fullName', name: 'fullName' };
  const collections = [{ ...customers!, properties: customers!.properties!.with(1, reference) }, orders!];
  const updated = deriveOrUpdate({ target, model: edited, polyglotModel: { ...polyglotShop, collections } }).model;

  // The name stays as it is, whereas description and comments end up together in refDescription,
  // in that order and separated by a line break.
  expect(getChildren(updated, at)[1]).toMatchObject({
    type: 'reference',
    name: 'called',
    refDescription: 'as they say it\ncheck this',
  });
});

test('a reference to a field inside of a definition is no news at the next update', () => {
  const [customers, orders] = polyglotShop.collections!;
  const refIdPath = ['polyglot', 'block', 'address', 'street'];
  const reference = { ...customers!.properties![2]!, id: 'road', name: 'road', ref: 'street', refIdPath };
  const collections = [{ ...customers!, properties: [...customers!.properties!, reference] }, orders!];
  const polyglotModel = { ...polyglotShop, collections };
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel });

  // The second update gets the same source, so the model must come back as the same object. A path
  // translated differently from the stored one would count as a change.
  expect(deriveOrUpdate({ target, model, polyglotModel }).model).toBe(model);
});

/**
 * The fields get the name street but other ids, so what was said of the old street can't be
 * carried over by id.
 */
const createStreet = (id: string): Field => ({ ...text(id), name: 'street' });
const [place] = polyglotShop.definitions!.properties!;

// Each case gives what replaces home in the source and the end of the path that leads from home to
// its street: directly to lane, or through the definition place to road.
test.each<[string, Partial<Field>, readonly string[]]>([
  ['content of its own', { type: 'document', childType: 'object', properties: [createStreet('lane')] }, ['lane']],
  ['another definition', { ref: 'place', refIdPath: ['polyglot', 'block', 'place'] }, ['place', 'road']],
])('what was said below a reference, and joined to it, stays when the source has %s there', (_, values, path) => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const [customers, orders] = polyglotShop.collections!;
  const at = [model.collections![0]!.id, 'customers', 'home'];
  const edited = changeChildren(model, at, ([street]) => [
    { ...street!, description: 'ours' },
    { ...street!, id: 'zip', name: 'zip', quorvelanMeta: { referenceDiffField: true } },
  ]);
  const buyer = [model.collections![1]!.id, 'orders', 'buyer'];
  const ends = { parentField: [[...at, 'address', 'street']], childField: [buyer], childCardinality: 'n' } as const;
  const relationships = [...edited.relationships!, ...joinFields({ target, model: edited, ...ends })];

  const reference = customers!.properties![2]!;
  // A value with a type replaces the reference completely, since keys such as ref must not remain
  // in a document. Without one, the reference stays and only points elsewhere.
  const home = values.type ? { id: 'home', name: 'home', ...values } : { ...reference, ...values };
  const collections = [{ ...customers!, properties: customers!.properties!.with(2, home as Field) }, orders!];
  // Leaves place as the only definition, so the street that the relationship was joined to is gone
  // in both cases.
  const definitions = {
    ...polyglotShop.definitions!,
    properties: [{ ...place!, id: 'place', properties: [createStreet('road')] }],
  };
  const updated = deriveOrUpdate({
    target,
    model: { ...edited, relationships },
    polyglotModel: { ...polyglotShop, collections, definitions },
  }).model;

  expect(getChildren(updated, at)).toMatchObject([{ name: 'street', description: 'ours' }, { name: 'zip' }]);
  // The joined relationship was appended, so it is the last. Its parent end has to move from
  // address and street to lane in the first case and to place and road in the second, while the
  // buyer end stays.
  expect(updated.relationships?.at(-1)).toMatchObject({ parentField: [[...at, ...path]], childField: [buyer] });
});

test('what was said inside of a condition stays when the source changes anything else', () => {
  const [customers, orders] = polyglotShop.collections!;
  const branch: Field = { id: 'if', name: 'if', type: 'conditionalItem', conditional: 'if', properties: [text('vip')] };
  const condition: Field = { id: 'condition', name: '<conditional>', type: 'conditional', properties: [branch] };
  // The condition is the same in both sources; the second one only adds the field new to the same
  // entity, so the entity changes but the condition doesn't.
  const place = (...fields: readonly Field[]): Model => ({
    ...polyglotShop,
    collections: [{ ...customers!, properties: [...customers!.properties!, ...fields] }, orders!],
  });
  const { model } = deriveOrUpdate({
    target: jsonTarget,
    model: { ...getEmptyModel(jsonTarget), dbVersion: 'draft-07' },
    polyglotModel: place(condition),
  });
  const at = [model.collections![0]!.id, 'customers', 'condition', 'if'];
  const edited = changeChildren(model, at, ([vip]) => [{ ...vip!, description: 'ours' }]);
  const updated = deriveOrUpdate({
    target: jsonTarget,
    model: edited,
    polyglotModel: place(condition, text('new')),
  });

  expect(getChildren(updated.model, at)).toMatchObject([{ name: 'vip', description: 'ours' }]);
});

test('what was said of a definition stays where the source has its content now', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const block = [model.id, model.definitions!.id, model.definitions!.properties![0]!.id];
  const edited = changeChildren(model, block, ([street]) => [{ ...street!, description: 'ours' }]);
  const [customers, orders] = polyglotShop.collections!;
  // Holds the content of the former definition directly. The id lane differs from street, but the
  // name is the same.
  const home: Field = {
    id: 'home',
    name: 'home',
    type: 'document',
    childType: 'object',
    properties: [createStreet('lane')],
  };
  const polyglotModel: Model = {
    ...polyglotShop,
    collections: [{ ...customers!, properties: customers!.properties!.with(2, home) }, orders!],
    definitions: { ...polyglotShop.definitions!, properties: [] },
  };
  const updated = deriveOrUpdate({ target, model: edited, polyglotModel }).model;

  expect(updated.definitions?.properties).toEqual([]);
  // The definition is gone, so its words have to arrive at the field home, the place where its
  // content is now.
  expect(getChildren(updated, [updated.collections![0]!.id, 'customers', 'home'])).toMatchObject([
    { id: 'lane', description: 'ours' },
  ]);
});

test('a table that normalizing makes of a document keeps its names and its columns when the source makes a definition of that', () => {
  const [customers, orders] = polyglotShop.collections!;
  const document = { id: 'work', name: 'work', type: 'document', childType: 'object', properties: [text('floor')] };
  const place = (field: Field, ...definitions: readonly Field[]): Model => ({
    ...polyglotShop,
    collections: [{ ...customers!, properties: [customers!.properties![0]!, field] }, orders!],
    definitions: { ...polyglotShop.definitions!, properties: definitions },
  });
  const normalization = true;
  const derived = deriveOrUpdate({
    target,
    model: getEmptyModel(target),
    polyglotModel: place(document),
    normalization,
  });
  const { id = '', ref = '' } = derived.model.collections!.find(({ collectionName }) => collectionName === 'work')!;
  // Normalizing gave customers the column work_id in place of the document. Renaming it, adding a
  // column to the new table and renaming that table are the changes that have to survive.
  const renamed = changeChildren(derived.model, [derived.model.collections![0]!.id, 'customers'], (columns) =>
    columns.map((column) => (column.name === 'work_id' ? { ...column, name: 'OFFICE_ID' } : column)),
  );
  const extended = changeChildren(renamed, [id, ref], (columns) => [
    ...columns,
    { ...text('own'), quorvelanMeta: { referenceDiffField: true } },
  ]);
  const collections = extended.collections!.map((each) =>
    each.id === id ? { ...each, collectionName: 'OFFICE' } : each,
  );

  const reference = { ...customers!.properties![2]!, id: 'work', name: 'work', ref: 'office' };
  const { model, warnings } = deriveOrUpdate({
    target,
    model: { ...extended, collections },
    polyglotModel: place(
      { ...reference, refIdPath: ['polyglot', 'block', 'office'] },
      { ...document, id: 'office', name: 'office' },
    ),
  });
  const shown = model.collections!.map((each) => [
    each.collectionName,
    ...getChildren(model, [each.id, each.ref ?? '']).map(({ name }) => name),
  ]);
  expect(warnings).toEqual([]);
  expect(shown[0]).toEqual(['customers', 'customerId', 'OFFICE_ID']);
  // The column id comes from normalizing, floor from the source and own from the edit.
  expect(shown.at(-1)).toEqual(['OFFICE', 'id', 'floor', 'own']);
  // A second table for the definition, beside the one kept, would make this list longer.
  expect(shown).toHaveLength(derived.model.collections!.length);
});

test('what is said of a column stays with its values when the source has several of them, which makes a table', () => {
  const [customers, orders] = polyglotShop.collections!;
  const place = (phone: Field): Model => ({
    ...polyglotShop,
    collections: [{ ...customers!, properties: [customers!.properties![0]!, phone] }, orders!],
  });
  const normalization = true;
  const { model } = deriveOrUpdate({
    target,
    model: getEmptyModel(target),
    polyglotModel: place(text('phone')),
    normalization,
  });
  const edited = changeChildren(model, [model.collections![0]!.id, 'customers'], ([key, phone]) => [
    key!,
    { ...phone!, description: 'ours' },
  ]);
  // With a list of texts instead of one, normalizing makes a table phone with a column of that
  // name for the values.
  const list: Field = { id: 'phone', name: 'phone', type: 'array', properties: [{ ...text('item'), arrayItem: true }] };
  const { collections = [], ...updated } = deriveOrUpdate({ target, model: edited, polyglotModel: place(list) }).model;

  const { id = '', ref = '' } = collections.find(({ collectionName }) => collectionName === 'phone') ?? {};
  const phone = getChildren({ ...updated, collections }, [id, ref]).find(({ name }) => name === 'phone');
  expect(phone?.description).toBe('ours');
});

test('a relationship that leads to another field here stays at the entity of that when the source leads it elsewhere', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const [bought] = model.relationships!;
  const parentField = [[model.collections![0]!.id, 'customers', 'fullName']];
  const clients = table('clients', [text('clientId')]);
  const led = { parentCollection: 'clients', parentField: [['clients', 'clientId']], description: 'theirs' };
  const updated = deriveOrUpdate({
    target,
    model: { ...model, relationships: [{ ...bought!, parentField }] },
    polyglotModel: {
      ...polyglotShop,
      collections: [...polyglotShop.collections!, clients],
      relationships: [{ ...polyglotShop.relationships![0]!, ...led }],
    },
  }).model;

  const { parentCollection } = bought!;
  // A merge value by value would keep the field fullName from here but take clients as its entity,
  // as that was unchanged here. updateDerivedObject therefore puts the entity back wherever the
  // merged fields differ from the source's.
  expect(updated.relationships).toMatchObject([{ parentCollection, parentField, description: 'theirs' }]);
});

test('what has got another id by a merge of the source is still what was derived from it', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const collections = polyglotShop.collections!.map((each) =>
    each.id === 'orders' ? { ...each, collectionName: 'purchases' } : each,
  );
  // The entity orders and the field buyer get new ids, and withFormerIds notes the old ones as the
  // link to what was derived before.
  const merged = withFormerIds(
    replaceIdsByMap({ orders: 'again', buyer: 'buyer again' }, { ...polyglotShop, collections }),
    new Map([
      ['again', ['orders']],
      ['buyer again', ['buyer']],
    ]),
  );
  const updated = deriveOrUpdate({ target, model, polyglotModel: merged });
  // Without the former ids, orders would count as removed and again as added.
  expect([updated.addedIds, updated.removedIds]).toEqual([[], []]);
  expect(updated.model.collections?.map(({ id }) => id)).toEqual(model.collections?.map(({ id }) => id));
  // The new name shows that the source's change did arrive, and that the merged entity wasn't
  // merely skipped.
  expect(JSON.stringify(updated.model.vodaravoDefinitions)).toContain('purchases');
});

test('a definition that has become one of an entity keeps its id, and the source’s gets another one', () => {
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const { definitions, collections } = model;
  // The definition address keeps its derived id inside the entity own; only the block around it
  // gets another id.
  const moved = {
    ...model,
    definitions: { ...definitions!, properties: [] },
    collections: [...collections!, { ...table('own', []), definitions: { ...definitions!, id: 'ofOwn' } }],
  };
  const updated = deriveOrUpdate({ target, model: moved, chosen: new Set(['address']) }).model;

  expect(updated.definitions?.properties).toMatchObject([{ name: 'address' }]);
  // The id that address had when it was first derived is taken by the moved definition, and using
  // it twice would make lookups by id ambiguous.
  expect(findRepeatedIds(updated)).toEqual([]);
});
