/*
 * Types whole schema texts into a window store and checks what becomes of the model, its history
 * and the messages. A test opens an entity, gets the text that the preview writes for it, changes
 * that text by string replacement or as parsed JSON, and types it back. The text is compared with
 * what it was written from, so most expectations are about what must stay: ids, links, notes and
 * changes made elsewhere. Calls that share one `stay` object belong to one visit to the schema,
 * which is what lets a removed field come back with its relationship.
 */
import { describe, expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { JsonSchema } from '../../formats/jsonSchema/jsonSchema.ts';
import { parseText } from '../../formats/jsonSchema/parseText.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, omit } from '../../model/objects.ts';
import { getFieldNameHelper } from '../../modelling/keys/keyFieldNames.ts';
import type { KeyRow } from '../../modelling/keys/keyLinks.ts';
import { entity, field, modelOf, referTo } from '../../testing/documentModels.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { findFaults } from '../../testing/invariants.ts';
import { findViolations } from '../../workers/sampleWorker/findViolations.ts';
import { changeFieldBusinessName } from '../editing/fields/fieldNames.ts';
import { removeFields } from '../editing/fields/removeFields.ts';
import { changeItemProperty } from '../editing/items/changeItemProperty.ts';
import { redo } from '../store/history.ts';
import { modelReplaced } from '../store/mainModel.ts';
import type { WindowServices } from '../store/services.ts';
import { createWindowStore } from '../store/store.ts';
import { leaveSchema, onSchemaChanged, type Stay } from './editSchema.ts';
import { getPreview, getSchema, type SchemaChoices, switchJsonSchema, writeText } from './preview.ts';
import { getShownData } from './sampleData.ts';
import { unappliedSchemas } from './unappliedSchemas.ts';

/**
 * Stands in for the main process. Validation runs at once in the test's own process, and a request
 * on another channel resolves to false. Typing the request as `never` lets it go to findViolations
 * without naming its type.
 */
const main = {
  request: async (channel: string, request: never) => channel === 'samples:validate' && findViolations(request),
};

/**
 * Opens one entity of a model in a store of its own. The layout is that of the shop whatever model
 * is passed. The text in `shown` is written once, here: it doesn't follow later changes of the
 * model, so a test that derives several texts from it starts from the first state each time.
 */
const open = async (
  choices: SchemaChoices,
  id = 'customers',
  mainModel = shopModel,
  target: TargetConfigs = mongoDbTarget,
) => {
  // Only `host.main` exists among the services, hence the cast. Code under test that reaches for
  // another service finds undefined.
  const { dispatch, getState } = createWindowStore({
    services: { host: { main } } as unknown as WindowServices,
    isChecked: true,
    preloadedState: { mainModel, layout: shopLayout, targets: new Map([[target.target.link, target]]) },
  });
  // The choice has to be in the state before the preview is read from it, or `shown` would be
  // written in the form of the defaults.
  await dispatch(switchJsonSchema(choices));
  const preview = getPreview(getState(), id);
  const shown = await writeText(getSchema(preview), preview);

  return {
    dispatch,
    getState,
    preview,
    shown,
    type: (text: string, stay?: Stay) => dispatch(onSchemaChanged({ id, text, stay })),
    // Looks the entity up anew on each call, so it gives the fields as they are after the latest
    // typing. The assertions hold for entities that have properties; others would give undefined
    // or throw.
    getFields: () => indexById(getState().mainModel.collections).get(id)!.properties!,
    // Judges by the MongoDB target even when `open` was given another one, so the tests that open
    // a model with exampleTarget don't call it.
    getFaults: () => findFaults(getState().mainModel, getState().layout, mongoDbTarget),
  };
};

/**
 * Replaces the properties of a JSON schema by what `change` returns: a field that it leaves out is
 * gone from the text, and the order of its keys is the order of the fields. The rest of the schema
 * stays as it was, with lists that may still name a removed field. The result is a single line, so
 * it suits no test of line numbers, and YAML can't be passed in.
 */
const editJson = (text: string, change: (properties: Record<string, object>) => object): string => {
  const schema = JSON.parse(text);
  return JSON.stringify({ ...schema, properties: change(schema.properties) });
};

test.each([
  ['full', 'json'],
  ['full', 'yaml'],
  ['extended', 'json'],
  ['extended', 'yaml'],
] as const)('an edit of the %s schema in %s changes what was edited, and nothing else', async (schemaType, mode) => {
  const { shown, type, getState, getFields, getFaults } = await open({ schemaType, mode });
  const [key, address] = getFields();

  // One more line break is another text with the same meaning. `toBe` asks for the very same model
  // object, so a text without a change must not even produce an equal copy.
  await type(`${shown}\n`);
  expect(getState().mainModel).toBe(shopModel);

  // The optional quote in the pattern serves both formats: `customerId":` in JSON and
  // `customerId:` in YAML, with `$1` putting back what was matched. The colon keeps the
  // replacement to a key, not a mention of the name in a list.
  await type(shown.replace(/customerId("?:)/, 'number$1').replace(/city("?:)/, 'town$1'));
  const [street, city] = address!.properties!;
  expect(getFields()).toEqual([
    { ...key, name: 'number' },
    { ...address, properties: [street, { ...city, name: 'town' }] },
  ]);
  expect(getFaults()).toEqual([]);
});

// customerId is missing from this validator and still stays, with its primary key and its
// relationship. In a schema that the preview wrote itself, the same absence removes a field.
// `bsonType` is translated on the way: `decimal` becomes numeric with mode decimal128, a list of
// two types becomes multipleTypes, and the outer `required` ends up on the field total.
test.each(['full', 'extended'] as const)(
  'a validator of MongoDB is read as it comes from a server, and leaves alone what it has no word for: %s',
  async (schemaType) => {
    const { type, getState, getFields, getFaults } = await open({ schemaType });
    const properties = {
      address: { bsonType: 'object', properties: { street: { bsonType: 'string' }, city: { bsonType: 'string' } } },
      since: { bsonType: ['date', 'null'] },
      total: { bsonType: 'decimal', minimum: 0 },
    };

    await type(JSON.stringify({ $jsonSchema: { bsonType: 'object', required: ['total'], properties } }));
    // An edit is kept only while there is something to say about it, so an empty record means that
    // the text was taken whole and without a message.
    expect(getState().jsonPreview.schemaEdits).toEqual({});
    expect(getFields()).toMatchObject([
      { id: 'customerId', type: 'objectId', primaryKey: true, childRelationships: ['places'] },
      { id: 'address', type: 'document', properties: [{ id: 'street' }, { id: 'city' }] },
      { name: 'since', multipleTypes: [{ type: 'date' }, { type: 'null' }] },
      { name: 'total', type: 'numeric', mode: 'decimal128', minimum: 0, required: true },
    ]);
    expect([getState().mainModel.collections![0]!.collectionName, getFaults()]).toEqual(['customers', []]);
  },
);

test('a validator takes nothing from a field that it can’t speak of, and all rules that it lacks', async () => {
  const [customers, ...others] = shopModel.collections!;
  const [key, address] = customers!.properties!;
  // A reference to a definition that has the one field town. The validator below can't express the
  // reference and spells out the fields in its place.
  const home = field('home', 'reference', {
    refType: 'model',
    ref: 'place',
    refIdPath: ['shop', 'definitions', 'place'],
    $ref: '#model/definitions/place',
  });
  // The text will call this field `nt`, by its code and not by its name. Code, comments and sample
  // have no word in a validator and must survive, while maxLength does have one, so its absence
  // there means that the rule is gone.
  const note = field('remark', 'string', { code: 'nt', comments: 'Ask Ann.', sample: 'new', maxLength: 9 });
  const place = field('place', 'document', { properties: [field('town', 'string')] });
  const { type, getFields, getFaults } = await open({ schemaType: 'full' }, 'customers', {
    ...shopModel,
    definitions: { ...shopModel.definitions!, properties: [place] },
    collections: [{ ...customers!, properties: [key!, address!, home, note] }, ...others],
  });
  const text = { bsonType: 'string' };
  const properties = {
    customerId: { bsonType: 'objectId' },
    address: { bsonType: 'object' },
    home: { bsonType: 'object', properties: { town: text } },
    nt: text,
  };

  await type(JSON.stringify({ $jsonSchema: { bsonType: 'object', properties } }));
  // The address is typed without its properties and keeps them, and home stays a reference because
  // the fields spelled out for it are those of its definition.
  expect(getFields()).toEqual([key, address, home, omit(note, ['maxLength'])]);

  // With zip, home no longer matches its definition. It keeps its id but gets properties of its
  // own.
  const wider = { ...properties, home: { bsonType: 'object', properties: { town: text, zip: text } } };
  await type(JSON.stringify({ $jsonSchema: { bsonType: 'object', properties: wider } }));
  expect(getFields()[2]).toMatchObject({ id: 'home', properties: [{ name: 'town' }, { name: 'zip' }] });
  expect(getFaults()).toEqual([]);
});

test('a field that goes takes its relationship along, unless it comes back before the person leaves', async () => {
  const { shown, type, getState, getFields, getFaults } = await open({ schemaType: 'full' });
  // Both texts are typed with this one object. It ties them together, so that the second can bring
  // back what the first removed, and the two make a single step to undo.
  const stay = {};

  await type(
    editJson(shown, ({ address }) => ({ address })),
    stay,
  );
  expect([getState().mainModel.relationships, getFaults()]).toEqual([[], []]);

  // customerId returns in another position and is still the old field, with its relationship. The
  // `$ref` of cost points into the definitions of the model, so the new field becomes a reference
  // to money and not a copy.
  await type(
    editJson(shown, ({ address, customerId }) => ({ address, customerId, cost: { $ref: '#model/definitions/money' } })),
    stay,
  );
  expect(getFields()).toMatchObject([
    { id: 'address' },
    { id: 'customerId', type: 'objectId' },
    { name: 'cost', ref: 'money' },
  ]);
  expect([getState().mainModel.relationships, getFaults()]).toEqual([shopModel.relationships, []]);
  expect(getState().history.undoable).toHaveLength(1);
});

test('a misspelt keyword is a fault, and what a text has removed is named once the person leaves', async () => {
  const { shown, type, getState, getFields, dispatch } = await open({ schemaType: 'full' });
  // Had the unknown word been passed over, the schema would have seemed to have no properties and
  // the fields would have been removed. So the text is refused as a whole.
  await type(shown.replace('"properties":', '"property":'));
  expect(getState().mainModel).toBe(shopModel);
  expect(getState().jsonPreview.schemaEdits['customers']?.messages).toMatchObject([
    { context: '"property" in "customers" is no keyword.', place: { line: expect.any(Number) } },
  ]);

  // The same object goes to leaveSchema, which names what was lost during the visit. An unknown
  // word that begins with `x-` is kept on the field, unlike `property` above.
  const stay: Stay = {};
  await type(
    editJson(shown, ({ address }) => ({ address: { ...address, 'x-owner': 'sales' } })),
    stay,
  );
  expect(getFields()).toMatchObject([{ id: 'address', 'x-owner': 'sales' }]);
  dispatch(leaveSchema('customers', stay));
  // The toast names the field and the relationship that went with it, and offers to undo both.
  expect(getState().toast).toMatchObject({ text: expect.stringContaining('customerId, places'), canUndo: true });
});

test('an index that a text has removed is named, too', async () => {
  const model = await modelOfDdl('CREATE TABLE orders (id int, placed date); CREATE INDEX by_date ON orders (placed);');
  const { id } = model.collections![0]!;
  const { shown, type, getState, dispatch } = await open({ schemaType: 'full' }, id, model, exampleTarget);
  const stay: Stay = {};
  // The indexes stand beside the properties in the text, under this keyword. Without it the fields
  // are all still there and just the index goes, so the toast has to name it by table, name and
  // column.
  await type(JSON.stringify(omit(JSON.parse(shown) as JsonSchema, ['Indxs'])), stay);
  dispatch(leaveSchema(id, stay));
  expect(getState().toast).toMatchObject({ text: expect.stringContaining('orders.by_date: placed'), canUndo: true });
});

test.each([
  ['full', 'resolved'],
  ['full', 'internal'],
  ['extended', 'resolved'],
  ['extended', 'internal'],
] as const)(
  'among copies of definitions, references last until a copy is edited: %s, %s',
  async (schemaType, definitionsRender) => {
    // The model is prepared by typing, too: cost refers to a definition of the model, tag to one
    // that the text brings along for the entity alone. The second store then shows that model with
    // the definitions written out, so the references are no longer visible as such in the text.
    const money = { id: 'money', name: 'money', type: 'numeric' };
    const start = await open({ schemaType: 'full' }, 'customers', {
      ...shopModel,
      definitions: { id: 'definitions', properties: [money] },
    });
    const properties = { cost: { $ref: '#model/definitions/money' }, tag: { $ref: '#/definitions/tag' } };
    // Nothing refers to `unused`. It is there to show that reading a text back doesn't drop a
    // definition for want of use.
    const definitions = { tag: { type: 'object', properties: { word: { type: 'string' } } }, unused: { type: 'null' } };
    await start.type(
      JSON.stringify({ ...JSON.parse(editJson(start.shown, (own) => ({ ...own, ...properties }))), definitions }),
    );
    const model = start.getState().mainModel;
    const { shown, type, getState, getFields, getFaults } = await open(
      { schemaType, definitionsRender },
      'customers',
      model,
    );
    const stay = {};

    await type(`${shown}\n`, stay);
    expect(getState().mainModel).toBe(model);

    // The new name belongs to the field and not to the copied definition, so cost stays a
    // reference. Its index is 2, after customerId and address, and tag follows unchanged.
    await type(shown.replace('"cost":', '"price":'), stay);
    expect(getFields().slice(2)).toEqual([{ ...start.getFields()[2], name: 'price' }, start.getFields()[3]]);
    expect(getState().mainModel.collections![0]!.definitions).toEqual(model.collections![0]!.definitions);

    // Made from `shown`, so the field is called cost again. The first number in the text is the
    // copy of money, and a minimum in it can't be said by a reference.
    await type(shown.replace('"type": "number"', '"type": "number", "minimum": 7'), stay);
    expect(JSON.stringify(getState().mainModel.collections![0])).toContain('"minimum":7');
    // What the field becomes depends on how definitions are written, so this only rules out a
    // reference to the model. The definition itself must not get the minimum, since other fields
    // may use it. The warning tells the person that the link was given up.
    expect(getFields()[2]!.refType).not.toBe('model');
    expect(JSON.stringify(getState().mainModel.definitions)).not.toContain('minimum');
    expect(getState().jsonPreview.schemaEdits['customers']?.messages).toMatchObject([{ isWarning: true }]);
    expect(getFaults()).toEqual([]);
  },
);

test('links follow a field that leaves its definition in the text, or gets one, and what it loses is named', async () => {
  const texts = ['street', 'zip'].map((name) => field(name, 'string'));
  const address = field('address', 'document', { properties: texts, definitionRefs: [['orders', 'billTo']] });
  const definitions = { id: 'definitions', type: 'definitions', properties: [address] } as const;
  // The key of the index names zip by its id in the definition. Once billTo has fields of its own,
  // or refers again, the key must still lead to the zip below billTo.
  const orders = entity('orders', [referTo('address', 'billTo', { $ref: '#model/definitions/address' })], {
    indexes: [{ id: 'i', name: 'i', key: [{ keyId: 'zip', type: 'ascending' }] }],
  });
  const model = modelOf([orders], { definitions });
  // Gives the first key of the first index as a path of names, so that the test can compare where
  // the key leads without knowing the ids that the copied fields get. The model must have exactly
  // the one collection.
  const readIndex = ({ collections, ...others }: Model) => {
    const [{ properties, ...entity }] = collections as readonly [Entity];
    const [key] = listRows(getProperty(listRows(getProperty(entity, 'indexes'))[0], 'key')) as KeyRow[];
    return getFieldNameHelper({ fields: properties, keyId: '', ...key, model: { ...others, collections } });
  };

  const copied = await open({ schemaType: 'full', definitionsRender: 'resolved' }, 'orders', model);
  // The added floor makes the copy differ from the definition, so billTo turns from a reference
  // into a document of its own.
  const edited = editJson(copied.shown, ({ billTo }) => ({
    billTo: { ...billTo, properties: { ...getProperty(billTo, 'properties')!, floor: { type: 'string' } } },
  }));
  await copied.type(edited);
  const { mainModel } = copied.getState();
  expect([copied.getFields()[0]?.type, readIndex(mainModel)]).toEqual(['document', 'billTo.zip']);

  const referring = await open({ schemaType: 'full', definitionsRender: 'referenced' }, 'orders', mainModel);
  // The way back: the whole document gives way to a reference. The definition has no floor, so
  // that field is lost and the warning has to name it.
  await referring.type(editJson(referring.shown, () => ({ billTo: { $ref: '#model/definitions/address' } })));
  expect([referring.getFields()[0]?.type, readIndex(referring.getState().mainModel)]).toEqual([
    'reference',
    'billTo.zip',
  ]);
  expect(referring.getState().jsonPreview.schemaEdits['orders']?.messages).toMatchObject([
    { isWarning: true, context: expect.stringMatching(/billTo.*: floor$/) },
  ]);
});

test.each([
  ['progress', []],
  ['status', []],
  ['progress', ['progress', 'status']],
  ['progress', ['progress']],
  ['status', ['status']],
])('an object that is typed around a field, %s, gets none of its links: after %o', async (name, first) => {
  const status = field('status', 'string', { description: 'Where it is' });
  const key = [{ keyId: 'status', type: 'ascending' }];
  const properties = [field('id', 'objectId'), status, field('to', 'string')];
  const model = modelOf([entity('orders', properties, { indexes: [{ id: 'i', key }] })]);
  const { shown, type, getState, getFields } = await open({ schemaType: 'full' }, 'orders', model);
  const stay = {};
  const typeFields = (change: (typed: object) => object) =>
    type(
      editJson(shown, ({ id, status: typed, to }) => ({ id, ...change(typed!), to })),
      stay,
    );

  // The empty object may have stood there first, beside the field or in place of it.
  const empty = { type: 'object', properties: {} };
  // For `status` after status this types an empty object under the very name of the field. Taken
  // for the field itself, the object would get its id, and with it the key of the index.
  if (first.length > 0)
    await typeFields((typed) => Object.fromEntries(first.map((each) => [each, each === name ? empty : typed])));
  await typeFields((typed) => ({ [name]: { ...empty, properties: { status: typed } } }));
  // The inner field equals the old one down to id and description, the object has another id, and
  // the index still points to the inner one.
  expect(getFields()[1]).toMatchObject({ name, properties: [status] });
  expect(getFields()[1]!.id).not.toBe('status');
  expect(getState().mainModel.collections?.[0]).toMatchObject({ indexes: [{ key }] });
});

test('a document with alternatives that allows no other fields can be renamed', async () => {
  // Two fields with ids of their own that share the name kind, one in each alternative.
  const alternatives = ['card', 'transfer'].map((kind) =>
    field(kind, 'document', { subschema: true, properties: [field(`${kind} kind`, 'string', { name: 'kind' })] }),
  );
  const choice = field('choice', 'choice', { choice: 'oneOf', properties: alternatives });
  const payment = field('payment', 'document', { additionalProperties: false, properties: [choice] });
  const model = modelOf([entity('orders', [payment])]);
  const { shown, type, getState, getFields } = await open({ schemaType: 'full' }, 'orders', model);
  // In JSON Schema, `additionalProperties: false` sees only the properties beside it and not those
  // inside `oneOf`. So the text has to list kind there with an empty schema, and reading must not
  // take this entry for a new field of payment.
  expect(shown).toContain('"kind": {}');
  await type(shown.replace('"payment"', '"paid"'));
  expect([getState().jsonPreview.schemaEdits, getFields()[0]?.name]).toEqual([{}, 'paid']);
});

test.each(['payment', 'orders'])(
  'so can one whose alternative is a definition, and it gets no field of that: %s',
  async (id) => {
    const card = field('card', 'document', { properties: [field('holder', 'string')] });
    const choice = field('choice', 'choice', {
      choice: 'oneOf',
      properties: [referTo('card', 'by', { subschema: true })],
    });
    const closed = { additionalProperties: false, properties: [field('total', 'string'), choice] };
    // The closed choice sits either in a document or in the entity itself. In the second case
    // there is no payment in the text, and the first replacement below does nothing.
    const orders = id === 'orders' ? entity(id, [], closed) : entity('orders', [field(id, 'document', closed)]);
    const model = modelOf([orders], { definitions: { id: 'definitions', type: 'definitions', properties: [card] } });
    const { shown, type, getState, getFields } = await open({ schemaType: 'full' }, 'orders', model);
    expect(shown).toContain('"holder": {}');
    await type(shown.replace('"payment"', '"paid"').replace('"total"', '"sum"'));
    expect(getState().jsonPreview.schemaEdits).toEqual({});
    const fields = id === 'orders' ? getFields() : getFields()[0]!.properties!;
    // The empty holder beside total stands for the field of the definition. It must not turn up
    // here as a third field.
    expect(fields.map(({ name }) => name)).toEqual(['sum', 'choice']);
  },
);

/**
 * Two fields with the same name and different ids: `city` on top and `to` inside shipping. Code
 * that looked fields up by their last name alone would mix them up, which the indexes below would
 * show.
 */
const city = field('city', 'string', { required: true, description: 'Of the buyer' });
const shippingCity = field('to', 'string', { name: 'city', required: true, comments: 'Ask Ann.' });
const byCities = entity(
  'orders',
  [
    field('id', 'objectId', { primaryKey: true }),
    city,
    field('to be', 'document', { name: 'shipping', properties: [shippingCity] }),
  ],
  {
    indexes: [
      { id: 'one', name: 'one', key: [{ keyId: 'to', type: 'ascending' }] },
      { id: 'two', name: 'two', key: [{ keyId: 'city' }, { keyId: 'id' }], comments: 'old' },
      { id: 'three', name: 'three', key: [{ name: 'from elsewhere' }, { keyId: 'id' }] },
    ],
  },
);

test.each([
  ['full', 'json'],
  ['full', 'yaml'],
  ['extended', 'json'],
] as const)(
  'an edit of one index leaves the others, and names that nobody knows are said: %s, %s',
  async (schemaType, mode) => {
    const { shown, type, getState } = await open({ schemaType, mode }, 'orders', modelOf([byCities]));
    const getIndexes = () => getState().mainModel.collections![0]!.indexes as readonly object[];
    const [one, two, three] = byCities.indexes as readonly object[];

    // `old` is the comment of the second index, so this edit touches no key.
    await type(shown.replace('old', 'new'));
    expect(getIndexes()).toEqual([one, { ...two, comments: 'new' }, three]);

    const misspelt = shown.replace('shipping.city', 'shipping.citty');
    await type(misspelt);
    // The misspelt text is made from `shown` and so says `old` again. That the comment is still
    // `new` shows that nothing of a refused text gets in, not even its sound parts.
    expect(getIndexes()).toEqual([one, { ...two, comments: 'new' }, three]);
    expect(getState().jsonPreview.schemaEdits['orders']).toMatchObject({
      text: misspelt,
      messages: [
        {
          context: expect.stringContaining('shipping.citty'),
          place: { line: shown.split('\n').findIndex((line) => line.includes('shipping.city')) + 1 },
        },
      ],
    });
  },
);

test.each(['json', 'yaml'] as const)(
  'a text in %s that is mended keeps what was done elsewhere meanwhile',
  async (mode) => {
    const { shown, type, dispatch, getState, getFields, getFaults } = await open({ schemaType: 'full', mode });
    const rename = (path: IdPath, value: string) => dispatch(changeFieldBusinessName({ path, value }));
    const edited = shown.replace(/street("?:)/, 'road$1');

    // The tail makes the text unreadable in both formats. It is kept together with what it was
    // typed on, and the model goes on to change without it.
    await type(`${edited}\n  , [`);
    rename(['customers', 'address', 'city'], 'town');
    dispatch(
      changeItemProperty({
        selected: { category: 'collection', path: ['customers'] },
        fieldKeyword: 'description',
        value: 'All',
      }),
    );
    dispatch(removeFields({ paths: [['orders', 'buyer']] }));
    const { mainModel } = getState();
    const stay = {};
    // The mended text still calls the field city, though the model says town by now. Compared with
    // the state it was typed on, it changes street alone, so town, the description and the removed
    // buyer all stay.
    await type(edited, stay);
    const [, address] = getFields();
    expect(address?.properties).toMatchObject([
      { id: 'street', name: 'road' },
      { id: 'city', name: 'town' },
    ]);
    expect(getState().mainModel.collections).toMatchObject([
      { description: 'All' },
      { properties: [{ id: 'orderId' }] },
    ]);
    expect(getState().mainModel.relationships).toEqual([]);

    // Going back to the first text in the same visit takes back road, but not what was done
    // elsewhere: the result equals the model from before the mending.
    await type(shown, stay);
    expect([getState().mainModel, getFaults()]).toEqual([mainModel, []]);
  },
);

test('a text is an edit of what it was written from, whatever is chosen and changed before it is read', async () => {
  const { preview, shown, type, dispatch, getFields } = await open({ schemaType: 'full' });
  const [key] = getFields();
  dispatch(changeFieldBusinessName({ path: ['customers', 'address', 'city'], value: 'town' }));
  await dispatch(switchJsonSchema({ schemaType: 'extended', mode: 'yaml' }));
  // By now the preview shows extended YAML, while this text is JSON of the full schema and still
  // says city. `written` tells which preview it came from, so it is read in that form and compared
  // with that state.
  await type(shown.replace('street', 'road'), { written: preview });
  expect(getFields()).toMatchObject([
    key,
    {
      properties: [
        { id: 'street', name: 'road' },
        { id: 'city', name: 'town' },
      ],
    },
  ]);
});

test('a text that is only mended leaves the model as it has become, with notes that no comparison speaks of', async () => {
  const { shown, type, dispatch, getState } = await open({ schemaType: 'full' });
  await type(`${shown}\n  , [`);
  // The views get something that a comparison of models doesn't report. Were the model written
  // anew from the differences, it could get lost unnoticed, so the test asks for the identical
  // object.
  const views = shopModel.views!.map((view) => ({ ...view, quorvelanMeta: { namingConvention: 'code' } }));
  const model = { ...shopModel, views };
  dispatch(modelReplaced({ model }));
  await type(shown);
  expect(getState().mainModel).toBe(model);
});

describe.each([
  ['full', 'json'],
  ['full', 'yaml'],
  ['extended', 'json'],
] as const)('in the %s schema in %s', (schemaType, mode) => {
  // The relationship hangs on the city inside shipping, by the path of ids `orders`, `to be`,
  // `to`. It shows whether a field in the text was recognised as this one: if it wasn't, the
  // relationship is gone.
  const model = modelOf([byCities, entity('cities', [field('name', 'string', { primaryKey: true })])], {
    relationships: [
      {
        id: 'known',
        name: 'known',
        relationshipType: 'Foreign Key',
        parentCollection: 'cities',
        parentField: [['cities', 'name']],
        childCollection: 'orders',
        childField: [['orders', 'to be', 'to']],
      },
    ],
  });
  const start = async () => {
    const opened = await open({ schemaType, mode }, 'orders', model);
    // Parsed in the chosen format, so that the tests can move fields about as objects. Writing
    // back as JSON works in YAML mode as well, since YAML reads JSON.
    const { value } = (await parseText(opened.shown, mode)) as { readonly value: JsonSchema };
    const { id, city: own, shipping } = value['properties'] as Readonly<Record<string, JsonSchema>>;
    const stay = {};
    const write = (properties: object) => opened.type(JSON.stringify({ ...value, properties }), stay);
    return {
      ...opened,
      stay,
      write,
      id,
      own,
      shipping,
      pasted: (shipping!['properties'] as Readonly<Record<string, JsonSchema>>)['city']!,
    };
  };
  test('a name that is left over in a list is no wish for a field', async () => {
    const { write, id, shipping, getState, getFields } = await start();
    // The top city is missing from the properties, but the other parts of the schema come along
    // unchanged and go on naming it. That must not create it again. Its place in the second index
    // stays, marked as lost under its last name, so the order of the keys holds.
    await write({ id, shipping, note: { type: 'string' } });
    expect(getFields()).toMatchObject([{ id: 'id' }, { id: 'to be' }, { name: 'note' }]);
    expect(getState().mainModel.collections![0]!.indexes).toMatchObject([
      {},
      { key: [{ name: 'city', isLost: true }, { keyId: 'id' }] },
      {},
    ]);
  });

  test('a copy of a field, or a new one of its name, is another one', async () => {
    const { write, id, own, shipping, pasted, getState, getFields } = await start();
    // The original is still in shipping, so the copy must be a new field and the relationship must
    // not move to it.
    await write({ id, city: own, shipping, copy: { type: 'object', properties: { city: omit(pasted, ['GUID']) } } });
    expect(getState().mainModel.relationships).toEqual(model.relationships);

    // Here the original is gone, and a city appears elsewhere in the same text. Its type is
    // another and it brings nothing of the old field along, so the name alone must not make it the
    // same one.
    const home = { type: 'object', properties: { city: { type: 'boolean' } } };
    await write({ id, city: own, home, shipping: { ...shipping, properties: {} } });
    expect(getFields()[2]?.properties?.[0]?.id).not.toBe('to');
    expect(getState().mainModel.relationships).toEqual([]);
  });

  test('a field that is cut and pasted elsewhere keeps its relationship, its keys and its notes', async () => {
    const { write, id, own, shipping, pasted, getState, getFields, shown, type, stay, dispatch } = await start();
    const getRelationships = () => getState().mainModel.relationships;
    const rest = { ...shipping, properties: {} };
    // The cut comes first and is applied on its own, so the relationship really is gone for a
    // while. The paste has to restore it from what the visit remembers.
    await write({ id, city: own, shipping: rest });
    expect(getRelationships()).toEqual([]);

    // The second round renames the pasted field. The id `to` stays either way, and the path of the
    // relationship now leads through the id of home.
    for (const name of ['city', 'town']) {
      await write({ id, city: own, home: { type: 'object', properties: { [name]: pasted } }, shipping: rest });
      const home = getFields()[2];
      expect(home?.properties).toMatchObject([{ id: 'to', name, required: true, comments: 'Ask Ann.' }]);
      expect(getRelationships()).toMatchObject([{ id: 'known', childField: [['orders', home?.id, 'to']] }]);
      expect(getState().mainModel.collections![0]!.indexes).toEqual(byCities.indexes);
    }

    const renamed = getState().mainModel;
    await write({ id, city: own, shipping: rest });
    // The first text brings back the first model, and then the visit has changed nothing, so no
    // step to undo remains. Redo leads to the model with town and not to the cut in between.
    await type(shown, stay);
    expect([getState().mainModel, getState().history.undoable]).toEqual([model, []]);
    dispatch(redo);
    expect(getState().mainModel).toEqual(renamed);
  });
});

test('a pasted schema without a name leaves the name of the entity', async () => {
  const { type, getState } = await open({ schemaType: 'full' });

  await type('{ "properties": { "note": { "type": "string" } } }');
  // Only note is left of the fields, as this text does replace them. The missing name, though,
  // counts as not said and not as removed.
  expect(getState().mainModel.collections![0]).toMatchObject({
    collectionName: 'customers',
    properties: [{ name: 'note' }],
  });
});

test('a field can be renamed though its value isn’t what the text may say, as with the defaults of scripts', async () => {
  const model = await modelOfDdl('CREATE TABLE shelves (id int PRIMARY KEY, places int DEFAULT 0);');
  const { id } = model.collections![0]!;
  const { shown, type, getFields } = await open({ schemaType: 'extended' }, id, model, exampleTarget);
  // The key in the text is the code of the column, which is why the expectation reads codes. The
  // default is the number 0 and must come through the renaming untouched.
  await type(shown.replace('"places"', '"rooms"'));
  expect(getFields()).toMatchObject([{ code: 'id' }, { code: 'rooms', default: 0 }]);
});

test('a pasted schema brings no ids of other items', async () => {
  const { shown: ofOrders } = await open({ schemaType: 'extended' }, 'orders');
  const { type, getFields, getFaults } = await open({ schemaType: 'extended' });

  // The second store has orders of its own with orderId and buyer. The pasted fields go into
  // customers and need new ids, or two items would share one.
  await type(ofOrders);
  expect([getFields().map(({ name }) => name), getFaults()]).toEqual([['orderId', 'buyer'], []]);
});

test.each([
  ['json', '{\n  "type": "object",\n  "properties": {,}\n}', 'JSON Schema error', 3],
  ['json', '{\n  "properties": {\n    "a": {\n      "type": "text"\n    }\n  }\n}', 'JSON Schema error', 4],
  ['json', '', 'JSON Schema error', 1],
  ['json', '{\n  "type": "object",\n  "properties": { "a": {},\n    "a": {} }\n}', 'JSON Schema error', 4],
  ['yaml', 'type: object\nproperties: [\n', 'YAML Schema Error', 3],
  ['yaml', 'properties:\n  a:\n    type: string\n    minLength: few', 'YAML Schema Error', 4],
  ['yaml', 'type: object\nproperties:\n  a: {}\n  a: {}', 'YAML Schema Error', 4],
] as const)('a wrong text changes nothing, and says where it is wrong: %s %j', async (mode, text, title, line) => {
  const { shown, type, getState } = await open({ schemaType: 'extended', mode });

  await type(text);
  expect(getState().mainModel).toBe(shopModel);
  expect(getState().jsonPreview.schemaEdits['customers']).toMatchObject({
    text,
    messages: [{ title, place: { line } }],
  });
  expect(unappliedSchemas.mayBeThere(getState())).toBe(true);

  // Typing the first text again changes nothing in the model, but it clears the edit with its
  // messages, and with it the unsaved work.
  await type(shown);
  expect(getState().jsonPreview.schemaEdits).toEqual({});
  expect(unappliedSchemas.mayBeThere(getState())).toBe(false);
});

test.each([
  '{ "id": 1, "title": "Dune", "type": "novel", "items": [{ "type": "page" }], "required": true }',
  '{}',
  '[{ "type": "object" }]',
  '5',
])('a document in place of the schema changes nothing, and leads to the import of documents: %s', async (text) => {
  // The first document uses words of JSON Schema such as type, items and required, but with values
  // that no schema has there. Even `{}` counts as a document, and is not read as a wish to remove
  // the fields. The message carries the command that starts the import.
  const { type, getState } = await open({ schemaType: 'full' });

  await type(text);
  expect(getState().mainModel).toBe(shopModel);
  expect(getState().jsonPreview.schemaEdits['customers']).toMatchObject({
    text,
    messages: [{ command: 'reverseEngineer:jsonDocument' }],
  });
});

test('a renamed field is renamed in queries and in keys, and keeps its relationship while its name is typed', async () => {
  const view = { id: 'openOrders', name: 'v', selectStatement: 'SELECT customerId FROM sales.customers' };
  const [customers, ...others] = shopModel.collections!;
  const { shown, type, getState, getFaults } = await open({ schemaType: 'full' }, 'customers', {
    ...shopModel,
    collections: [{ ...customers!, sharding: { key: 'customerId' } }, ...others],
    views: [view],
  });
  const before = getState().mainModel;
  const stay = {};

  // On the way to addressee a person types address, which is the name of the next field. Two equal
  // keys make the text a fault, so the model waits and the field isn't merged or lost.
  await type(shown.replace('"customerId":', '"address":'), stay);
  expect(getState().mainModel).toBe(before);
  await type(shown.replace('"customerId":', '"addressee":'), stay);

  const { views, collections, relationships } = getState().mainModel;
  // The statement and the sharding key hold the name and have to be rewritten. The relationship
  // holds the id and stays as it is.
  expect(views).toEqual([{ ...view, selectStatement: 'SELECT addressee FROM sales.customers' }]);
  expect(collections![0]).toMatchObject({ sharding: { key: 'addressee' }, properties: [{ id: 'customerId' }, {}] });
  expect([relationships, getFaults()]).toEqual([shopModel.relationships, []]);
});

test('columns that refer to a key get the type that is typed for it, also while it is being typed', async () => {
  const model = await modelOfDdl(`
    CREATE TABLE ward (id char(7) PRIMARY KEY);
    CREATE TABLE bed (ward_id char(7) REFERENCES ward (id), code char(7));`);
  const id = model.collections![0]!.id;
  const { shown, type, getState } = await open({ schemaType: 'full' }, id, model, exampleTarget);
  const stay = {};

  // The schema also has it as the longest text.
  for (const length of [12, 1, 15, 7]) {
    // Each text is made from the first one, where the length is 7. The 1 is what stands there
    // while 15 is typed. The two lengths are those of ward.id and of ward_id, which refers to it;
    // code has the same type by chance and stays at 7.
    await type(shown.replaceAll('"length": 7', `"length": ${length}`), stay);
    expect(getState().mainModel.collections!.flatMap(({ properties }) => properties)).toMatchObject([
      { length },
      { length },
      { length: 7 },
    ]);
  }
  // The last length is the first one, so no trace of those in between may remain.
  expect(getState().mainModel).toEqual(model);
});

test.each([
  ['json', '// Ask Ann.\n'],
  ['yaml', '# Ask Ann.\n'],
] as const)('a person is told that comments in %s are not kept', async (mode, comment) => {
  const { shown, type, getState } = await open({ schemaType: 'full', mode });

  // The text is read in spite of the comment, and the model stays the same object as nothing else
  // differs. The edit is kept with a warning, because the comment would vanish once the schema is
  // written anew.
  await type(comment + shown);
  expect(getState().mainModel).toBe(shopModel);
  expect(getState().jsonPreview.schemaEdits['customers']).toMatchObject({ messages: [{ isWarning: true }] });
});

test.each([
  ['standard', 'customers'],
  ['extended', 'openOrders'],
] as const)('the %s schema of %s is not applied', async (schemaType, id) => {
  // The extended schema can be typed for customers, so here it is openOrders that can't take one.
  // The standard schema is refused even for customers.
  const { type, getState } = await open({ schemaType }, id);

  await type('{}');
  expect(getState().mainModel).toBe(shopModel);
});

test.each([
  ['{ "customerId": ObjectId("507f1f77bcf86cd799439011") }', []],
  ['{ "customerId": "507f1f77bcf86cd799439011" }', [{ label: '/customerId' }]],
  ['{\n"address": {\n"city": 5 } }', [{ label: '/address/city', place: { line: 3 } }]],
  ['{\n"address": }', [{ title: 'JSON Data Syntax Error', place: { line: 2 } }]],
])('a typed document is checked against the schema: %j', async (text, messages) => {
  const { dispatch, preview } = await open({});

  // The edit is passed in directly, without going through the state. An id in plain quotes is a
  // string to the validator and breaks the rule for customerId, whereas the same digits in
  // ObjectId pass. A text that can't be parsed gives its syntax error and no violations.
  const data = await dispatch(getShownData({ preview, isTyped: false, edit: { text, mode: 'json', isTyped: false } }));
  expect(data).toMatchObject({ text, messages });
});
