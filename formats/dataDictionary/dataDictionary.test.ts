/*
 * Publishes models with writeModel, reads them back with readDomain and checks that their meaning
 * survives the journey. In most tests a variant of shop or trade is written, store turns the
 * publication into the domain that a dictionary would hold, the test edits that domain as a person
 * could, and read yields parts and warnings. Some tests pass the parts on to importParts, to see
 * the model that results. The attribute texts are lists in the publication and one string joined
 * by ";" in the domain. Ids in the domain are "asset " and the asset's name, which is how the
 * edits address them. The fixtures are shared, so each test spreads them into a copy of its own.
 */
import { expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import { customizeTarget } from '../../config/plugins/customizeTarget.ts';
import { markCustom } from '../../config/plugins/markCustom.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { omit } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { createNetwork, networkTarget } from '../../testing/graphPlugin.ts';
import { findFaults } from '../../testing/invariants.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { importParts } from '../importing/importParts.ts';
import type { FoundDomain, Publication } from './assets.ts';
import { assetTypes, type RelationKind, relationTypes } from './operatingModel.ts';
import { readDomain } from './readDomain.ts';
import { writeModel } from './writeModel.ts';
import { field } from '../../testing/documentModels.ts';

/**
 * The order of the items matters, because tests pick them by position: customers is the first
 * entity, orders the second, and "home" the last field of customers. A refIdPath begins with the
 * owner of the definitions: "customers" for the entity's own "measure", "shop" for the model's
 * "place". The index and the array item are there because they are easy to lose: the index leads
 * to a nested field by its id, and the item has no name.
 */
const shop: Model = {
  id: 'shop',
  appTarget: 'MONGODB',
  modelName: 'Shop',
  buckets: [{ id: 'sales', name: 'sales', code: 'SALES', collectionIds: ['customers', 'orders'] }],
  collections: [
    {
      id: 'customers',
      type: 'object',
      collectionName: 'customers',
      bucketId: 'sales',
      description: 'Who buys',
      indexes: [{ id: 'index', name: 'byCity', key: [{ id: 'row', keyId: 'city' }] }],
      properties: [
        field('key', 'objectId', { primaryKey: true, required: true }),
        field('address', 'document', { properties: [field('city', 'string', { maxLength: 80 })] }),
        field('tags', 'array', { properties: [{ id: 'tag', type: 'string', arrayItem: true }] }),
        field('size', 'reference', {
          refType: 'internal',
          ref: 'measure',
          refIdPath: ['customers', 'ownDefinitions', 'measure'],
          $ref: '#/definitions/measure',
        }),
        field('home', 'reference', {
          refType: 'model',
          ref: 'place',
          refIdPath: ['shop', 'definitions', 'place'],
          $ref: '#model/definitions/place',
        }),
      ],
      definitions: { id: 'ownDefinitions', type: 'definitions', properties: [field('measure', 'int32')] },
    },
    {
      id: 'orders',
      type: 'object',
      collectionName: 'orders',
      bucketId: 'sales',
      properties: [field('buyer', 'objectId')],
      definitions: { id: 'noDefinitions', type: 'definitions', properties: [] },
    },
  ],
  views: [{ id: 'open', name: 'open', bucketId: 'sales', viewOn: 'orders', properties: [] }],
  relationships: [
    {
      id: 'places',
      name: 'places',
      relationshipType: 'Foreign Key',
      parentCollection: 'customers',
      parentField: [['customers', 'key']],
      childCollection: 'orders',
      childField: [['orders', 'buyer']],
    },
  ],
  definitions: {
    id: 'definitions',
    type: 'definitions',
    properties: [field('place', 'document', { properties: [field('street', 'string')] })],
  },
};

const breathe = async () => {};

/** As the dictionary has it after the publication. Mapping specifications lie in another domain. */
const store = ({ assets, complexRelations }: Publication): FoundDomain => ({
  assets: assets
    .filter(({ kind }) => kind !== 'mapping')
    .map(({ name, displayName, kind, attributes }) => ({
      id: `asset ${name}`,
      name,
      displayName,
      type: assetTypes[kind],
      attributes: Object.fromEntries(
        Object.entries(attributes).flatMap(([key, texts]) => (texts.length > 0 ? [[key, texts.join(';')]] : [])),
      ),
    })),
  relations: assets.flatMap(({ name, parts, whole }) => {
    // Which end is the source depends on the kind of relation, so the pair is turned as
    // relationTypes says. In the relations that tests below write by hand, entityToAttribute has
    // the column, a part, as its source, while containerToView has the container, the whole.
    const join = (kind: RelationKind, wholeName: string, part: string) => {
      const [source, target] = relationTypes[kind].whole === 'source' ? [wholeName, part] : [part, wholeName];
      return { kind, source: `asset ${source}`, target: `asset ${target}` };
    };
    // An asset can tell of a relation from either side: parts names what lies in it, whole names
    // what it lies in. Both end up in the same form. A whole without a name yields no relation.
    return [
      ...Object.entries(parts).flatMap(([kind, names]) => names.map((part) => join(kind as RelationKind, name, part))),
      ...(whole?.name ? [join(whole.relation, whole.name, name)] : []),
    ];
  }),
  complexRelations: complexRelations.map(({ kind, legs, attribute }) => ({
    kind,
    legs: { parent: `asset ${legs.parent}`, relationship: `asset ${legs.relationship}`, child: `asset ${legs.child}` },
    attribute,
  })),
});

/**
 * The ids are fixed so that tests can say where a reference must lead in a model other than the
 * published one: ["shop", "definitions", "place"] has to become ["new", "newDefinitions",
 * "place"].
 */
const emptyModel: Model = {
  ...getEmptyModel(mongoDbTarget),
  id: 'new',
  definitions: { id: 'newDefinitions', type: 'definitions' },
};

/**
 * Reads a domain into emptyModel, which gets the link of the target as its appTarget. What is in
 * more is spread last, so a test can replace the id or the definitions and thereby decide which
 * references find their goal.
 */
const read = (target: TargetConfigs, domain: FoundDomain, more: Partial<Model> = {}) => {
  const model = { ...emptyModel, appTarget: target.target.link, ...more };
  // Nothing was read earlier, progress goes nowhere, and each question is answered with yes, so no
  // test waits for a person.
  const request = { target, model, earlier: [], options: {}, report: () => {}, ask: async () => true };
  return readDomain(request, domain);
};

test('a model comes back as it was published, for a new model too', async () => {
  const published = await writeModel({ target: mongoDbTarget, model: shop, modelLink: 'https://link', breathe });
  const { parts, warnings } = read(mongoDbTarget, store(published));
  expect(parts.modelProperties).toEqual({ modelName: 'Shop' });
  expect(published.assets[0]?.attributes).toMatchObject({ 'QZV Model Link': ['https://link'] });

  // A string as the pattern of replace changes the first match only. That is enough, since the
  // path of "home" is the one place in shop that starts with the model's id and its definitions.
  // The path of "size" starts with the entity's id and must come back unchanged.
  const asNew = JSON.parse(JSON.stringify(shop).replace('["shop","definitions"', '["new","newDefinitions"')) as Model;
  expect(warnings).toEqual([]);
  // The definitions of orders hold no fields. They come back as a container whose id may be a new
  // one, so any string will do; for customers, whose definitions hold "measure", the id must be
  // the old one.
  expect(parts.collections).toMatchObject([
    asNew.collections?.[0],
    { ...asNew.collections?.[1], definitions: { ...asNew.collections?.[1]?.definitions, id: expect.any(String) } },
  ]);
  // The definitions among the parts are a plain list of fields, without the container that the
  // model has around them.
  expect(parts.definitions).toMatchObject(asNew.definitions?.properties ?? []);
  expect(parts).toMatchObject({
    views: asNew.views,
    relationships: asNew.relationships,
    buckets: [{ id: 'sales', code: 'SALES' }],
  });
});

test('entities of one name stay apart by their containers, and a field may be called "[1]"', async () => {
  // Both entities are called "orders" and only the id and the container tell them apart. As store
  // makes ids out of names, two assets of one name would also share an id here. The field's name
  // looks like a position in an array, yet must come back as a name.
  const buckets = ['sales', 'archive'].map((id) => ({ id, name: id, collectionIds: [`${id}.orders`] }));
  const collections = buckets.map(({ id }) => ({
    id: `${id}.orders`,
    collectionName: 'orders',
    bucketId: id,
    properties: [{ ...field(`${id}.first`, 'string'), name: '[1]' }],
  }));
  const model = { ...shop, buckets, collections, views: [], relationships: [] };
  const found = store(await writeModel({ target: mongoDbTarget, model, breathe }));

  // toMatchObject compares the length of arrays as well, so the test fails if the two entities are
  // merged into one or if one is lost. For exampleTarget the ids and names are enough to show
  // this.
  expect(read(mongoDbTarget, found).parts.collections).toMatchObject(collections);
  expect(read(exampleTarget, found).parts.collections).toMatchObject(
    collections.map(({ id }) => ({ id, collectionName: 'orders' })),
  );
});

test('another target gets its own types, and what the dictionary has by itself comes too', async () => {
  const [customers, orders] = shop.collections!;
  const count = field('count', 'numeric', { mode: 'integer32' });
  // The mode has to survive the change of target: "numeric" alone doesn't say that the count is a
  // whole number, and with "integer32" it becomes an "int" in exampleTarget.
  const added = [...orders!.properties!, count, field('at', 'date')];
  const model = { ...shop, collections: [customers!, { ...orders!, properties: added }] };
  const published = store(await writeModel({ target: mongoDbTarget, model, breathe }));
  // A column as a person would add it, with no attribute that writeModel has written. All that can
  // be known of the field comes from its display name, its id and the technical type, of which
  // "DECIMAL(10,2)" gives the precision 10 and the scale 2.
  const own = { id: 'a1', name: 'sales > orders > total', displayName: 'total', type: 'Column' };
  // The column is joined both to orders and to itself. Reading must still come to an end, and
  // "total" must appear once, after the three published fields.
  const { parts } = read(exampleTarget, {
    ...published,
    assets: [...published.assets, { ...own, attributes: { 'Technical Data Type': 'DECIMAL(10,2)' } }],
    relations: [
      ...published.relations,
      { kind: 'entityToAttribute', source: 'a1', target: 'asset sales.orders' },
      // People can join assets in circles.
      { kind: 'attributeToAttribute', source: 'a1', target: 'a1' },
    ],
  });

  expect(parts.collections?.[1]?.properties).toMatchObject([
    { name: 'buyer', childType: 'varchar' },
    { name: 'count', childType: 'int' },
    { name: 'at', childType: 'datetime2' },
    { name: 'total', id: 'a1', childType: 'decimal', precision: 10, scale: 2 },
  ]);
  expect(parts.relationships).toMatchObject([
    { parentField: [['customers', 'key']], childField: [['orders', 'buyer']] },
  ]);
});

test.each([
  ['string,number', { type: 'multiple', multipleTypes: [{ type: 'string' }, { type: 'numeric' }] }],
  ['varchar(40)', { type: 'string', maxLength: 40 }],
  // The target has no such type, and its fractions of a second are no length of a text.
  ['datetime2(3)', { type: 'string', maxLength: undefined }],
])('a column of the type "%s" is a field that holds the same', async (written, expected) => {
  // The column has no properties of its own from a publication, so its field is built from the
  // written type alone. "varchar(40)" gives a string with the maxLength 40, and "string,number"
  // one field with two types.
  const published = store(await writeModel({ target: mongoDbTarget, model: shop, breathe }));
  const own = { id: 'a1', name: 'sales > orders > size', displayName: 'size', type: 'Column' };
  const { parts } = read(mongoDbTarget, {
    ...published,
    assets: [...published.assets, { ...own, attributes: { 'Technical Data Type': written } }],
    relations: [...published.relations, { kind: 'entityToAttribute', source: 'a1', target: 'asset sales.orders' }],
  });
  const size = parts.collections?.[1]?.properties?.find(({ name }) => name === 'size');
  // toMatchObject wants an expected key to be present even if its value is undefined, so the key
  // is put in first. A maxLength that was read overrides it, which makes the "datetime2(3)" case
  // fail if the 3 is taken for a length. If no field "size" was found, the type is absent and the
  // case fails too.
  expect({ maxLength: undefined, ...size }).toMatchObject(expected);
});

test('in another target too, references lead to where they led, and a view knows its entity', async () => {
  // The view is published without viewOn. Its one field leads to orders through the first step of
  // refIdPath, and that has to be enough for the view to come back with "orders" as its entity.
  const path = { refType: 'collectionReference', refIdPath: ['orders', 'buyer'] } as const;
  const shown = field('shown', 'reference', { ...path, ref: 'buyer', $ref: '#collection/definitions/orders/buyer' });
  const model = { ...shop, views: [{ id: 'buyers', name: 'buyers', bucketId: 'sales', properties: [shown] }] };
  const { parts } = read(exampleTarget, store(await writeModel({ target: mongoDbTarget, model, breathe })));

  expect(parts.views).toMatchObject([{ viewOn: 'orders', properties: [shown] }]);
  // The two paths are treated differently: an entity brings its own definitions along, so that
  // path stays, whereas the model's definitions now belong to the model that is read into, and the
  // path starts with its ids.
  const references = parts.collections?.[0]?.properties?.filter(({ type }) => type === 'reference');
  expect(references).toMatchObject([
    { refIdPath: ['customers', 'ownDefinitions', 'measure'], $ref: '#/definitions/measure' },
    { refIdPath: ['new', 'newDefinitions', 'place'], $ref: '#model/definitions/place' },
  ]);
});

test('only what was changed in the dictionary changes the model', async () => {
  const found = store(await writeModel({ target: mongoDbTarget, model: shop, breathe }));
  // Each edit tests something else: a plain attribute, a text that is valid JSON but has a 5 where
  // a list of types belongs, two attributes of one field, and a technical type that must not
  // change the field. An asset without an edit gets undefined spread into its attributes, which
  // adds nothing.
  const edits: Readonly<Record<string, object>> = {
    'asset sales.orders': { Description: 'What they buy' },
    'asset sales.customers': { 'QZV Properties': '{"type": "object", "multipleTypes": 5}' },
    'asset sales.orders.buyer': { 'Is Nullable': 'FALSE', 'Technical Data Type': 'STRING' },
    'asset sales.customers.key': { 'Technical Data Type': 'CHAR(24)' },
  };
  const assets = found.assets.map((asset) => ({ ...asset, attributes: { ...asset.attributes, ...edits[asset.id] } }));
  const { parts, warnings } = read(mongoDbTarget, { ...found, assets });

  expect(parts.collections?.[1]).toMatchObject({
    description: 'What they buy',
    properties: [{ ...shop.collections?.[1]?.properties?.[0], type: 'string', required: true }],
  });
  // One warning for four edits: only the unusable properties are reported, and they are named by
  // their asset. The entity still has its name and description, which it can get from the other
  // attributes.
  expect(warnings).toMatchObject([{ message: expect.stringMatching(/^sales\.customers: .*QZV Properties/) }]);
  expect(parts.collections?.[0]).toMatchObject({ collectionName: 'customers', description: 'Who buys' });
  // "CHAR(24)" leaves the key exactly as it was, an objectId, whereas "STRING" has turned "buyer"
  // into a string above. So a changed type text doesn't always mean a changed type.
  expect(parts.collections?.[0]?.properties?.[0]).toMatchObject(shop.collections![0]!.properties![0]!);
});

test('each pair of a composite key is found again, and no two relationships are one', async () => {
  // Both entities have the fields a, b and c. Their ids begin with the entity's name, as otherwise
  // the two ends of a pair would have the same id.
  const ids = ['a', 'b', 'c'];
  const ends = { parentCollection: 'customers', childCollection: 'orders', relationshipType: 'Foreign Key' };
  const model: Model = {
    ...shop,
    collections: ['customers', 'orders'].map((name) => ({
      id: name,
      collectionName: name,
      properties: ids.map((id) => ({ ...field(`${name}.${id}`, 'string'), name: id })),
    })),
    relationships: [
      {
        ...ends,
        id: 'r1',
        name: 'same',
        parentField: ids.map((id) => ['customers', `customers.${id}`]),
        childField: ids.map((id) => ['orders', `orders.${id}`]),
      },
      {
        ...ends,
        id: 'r2',
        name: 'same',
        parentField: [['customers', 'customers.a']],
        childField: [['orders', 'orders.c']],
      },
    ],
  };
  // A complex relation joins one pair of fields, so r1 takes three of them. They share the leg
  // "same-r1", the attribute counts the pairs from 1, and the external id gets that number from
  // the second pair on: r1, r1:2, r1:3. Both relationships are called "same", so the id in the
  // name of the leg is what keeps r2 out of the group.
  const published = await writeModel({ target: mongoDbTarget, model, breathe });

  expect(
    published.complexRelations.map(({ externalId, attribute, legs }) => [externalId, attribute, legs.relationship]),
  ).toEqual([
    ['r1', '1', 'same-r1'],
    ['r1:2', '2', 'same-r1'],
    ['r1:3', '3', 'same-r1'],
    ['r2', '1', 'same-r2'],
  ]);
  // The three pairs must be gathered into r1 again in their old order, since the first field of
  // one end belongs to the first of the other. The pair of r2 joins a with c, which would show up
  // at once if it were mixed with the others.
  expect(read(mongoDbTarget, store(published)).parts.relationships).toMatchObject(model.relationships ?? []);
});

test('a relationship without fields, and one with more at one end, are what they were', async () => {
  const [places] = shop.relationships ?? [];
  // Neither relationship can be told by pairs alone: "bare" has none, and the second has two
  // fields at the parent's end but one at the child's, so "city" has no partner.
  const relationships = [
    { ...places!, id: 'bare', name: 'bare', parentField: [], childField: [] },
    {
      ...places!,
      parentField: [
        ['customers', 'key'],
        ['customers', 'address', 'city'],
      ],
    },
  ];
  const published = store(await writeModel({ target: mongoDbTarget, model: { ...shop, relationships }, breathe }));

  expect(read(mongoDbTarget, published).parts.relationships).toMatchObject(relationships);
  // In another target only what the pairs say remains. "bare" still knows its two entities, and
  // "places" keeps the pair of "key" and "buyer" but loses "city". This is no reason for a
  // warning.
  const elsewhere = read(exampleTarget, published);
  expect(elsewhere.warnings).toEqual([]);
  expect(elsewhere.parts.relationships).toMatchObject([
    { name: 'bare', parentCollection: 'customers', childCollection: 'orders', parentField: [] },
    { name: 'places', parentField: [['customers', 'key']] },
  ]);
});

test('a property that a person has added to the target has an attribute of its own', async () => {
  const steward = {
    propertyName: 'Steward',
    propertyKeyword: 'steward',
    propertyType: 'select',
    options: ['Ann', 'Bo'],
  };
  // withCustom in attributes.ts passes over descriptors that aren't marked with isCustom, so the
  // configuration goes through markCustom before it is merged into the target.
  const target = customizeTarget(
    mongoDbTarget,
    markCustom({
      package: { name: 'own' },
      properties_pane: { entity_level: { entityLevelConfig: [{ tabName: 'Details', structure: [steward] }] } },
    }),
  );
  const model = { ...shop, collections: shop.collections?.map((each) => ({ ...each, steward: 'Ann' })) };
  const { assets, attributes } = await writeModel({ target, model, breathe });

  // The new attribute is the last one because withCustom adds it behind the fixed entries. Its
  // type "select" is what gives it the kind SINGLE_VALUE_LIST and the options as allowedValues.
  expect(attributes.collectionLevel.at(-1)).toEqual({
    name: 'QZV Steward',
    kind: 'SINGLE_VALUE_LIST',
    propertyKeyword: 'steward',
    allowedValues: ['Ann', 'Bo'],
  });
  expect(assets.find(({ id }) => id === 'orders')?.attributes).toMatchObject({ 'QZV Steward': ['Ann'] });
});

test('the edges of a graph keep their fields, and are no relationships of fields elsewhere', async () => {
  const network = createNetwork(['ann', 'bo'], ['ann knows bo']).model;
  const [edge] = network.graphConnections ?? [];
  // Builds the same edge for both sides of the comparison. Only the path differs: it starts at the
  // network's definitions when it is published and at those of emptyModel when it is expected
  // back.
  const referTo = (...refIdPath: readonly string[]) => [
    { ...edge!, properties: [field('met', 'reference', { refType: 'model', ref: 'place', refIdPath })] },
  ];
  const model: Model = {
    ...network,
    graphConnections: referTo('network', 'definitions', 'place'),
    definitions: { ...network.definitions!, properties: [field('place', 'text')] },
  };
  const published = store(await writeModel({ target: networkTarget, model, breathe }));

  const { relationships, graphConnections } = read(networkTarget, published).parts;
  expect(relationships).toMatchObject(model.relationships ?? []);
  // toEqual is stricter than toMatchObject here: the edge may neither lose nor gain a property on
  // the way.
  expect(graphConnections).toEqual(referTo('new', 'newDefinitions', 'place'));
  // The second target is one without graph connections, so the edge must not turn into a
  // relationship between fields. It is dropped, with a warning that mentions "knows".
  const elsewhere = read(mongoDbTarget, published);
  expect(elsewhere.parts.relationships).toEqual([]);
  expect(elsewhere.warnings).toMatchObject([{ message: expect.stringContaining('knows') }]);
});

test('a view that somebody else has described shows the fields that its columns are mapped to', async () => {
  const found = store(await writeModel({ target: mongoDbTarget, model: { ...shop, views: [] }, breathe }));
  // Makes an asset as a person would: no attributes, and an id without the "asset " that store
  // puts in front. The url is there to be found again as assetUrl of the view.
  const add = (id: string, type: string) => ({
    id,
    name: `sales.${id}`,
    displayName: id,
    type,
    attributes: {},
    url: id,
  });
  // The container's asset is addressed by its code, "SALES", although the names of its entities
  // begin with "sales". In the mapping, the parent is the column that the data come from and the
  // child is the view's column. Its middle leg, "elsewhere", is not among the assets, just as
  // store leaves out the mapping specifications, and the mapping must count nevertheless.
  const { parts, warnings } = read(mongoDbTarget, {
    assets: [...found.assets, add('recent', 'Database View'), add('who', 'Column'), add('free', 'Column')],
    relations: [
      ...found.relations,
      { kind: 'containerToView', source: 'asset SALES', target: 'recent' },
      ...['who', 'free'].map((source) => ({ kind: 'viewToAttribute', source, target: 'recent' }) as const),
    ],
    complexRelations: [
      ...found.complexRelations,
      { kind: 'mapping', legs: { parent: 'asset sales.orders.buyer', relationship: 'elsewhere', child: 'who' } },
    ],
  });

  expect(warnings).toEqual([]);
  // That the view shows orders follows from the mapping of "who" to "buyer". "free" is mapped to
  // nothing, so it can't be a reference and becomes a field of its own with the type string.
  expect(parts.views).toMatchObject([
    {
      name: 'recent',
      bucketId: 'sales',
      viewOn: 'orders',
      assetUrl: 'recent',
      properties: [
        { name: 'who', refIdPath: ['orders', 'buyer'], $ref: '#collection/definitions/orders/buyer' },
        { name: 'free', type: 'string' },
      ],
    },
  ]);
});

test('a target that says so gets the pipelines of views out of their scripts', async () => {
  // The text in the pipeline contains "] | [" on purpose. Whoever looks for the end of the list by
  // its brackets alone, without regard to strings, would stop at the first "]" and get half a
  // pipeline.
  const script = (source: string) => `db.createView("open", "${source}", [{ $match: { note: "] | [" } }]);`;
  const features = { ...mongoDbTarget.featuresConfigJSON, enableReFromViewPipeline: true };
  // The link is changed so that the feature flag, and not the name of the target, has to decide.
  // The model is still written with mongoDbTarget; only the reading uses this target.
  const target = { ...mongoDbTarget, target: { ...mongoDbTarget.target, link: 'OTHER' }, featuresConfigJSON: features };
  const readWith = async (source: string) => {
    const viewScripts = new Map([['open', script(source)]]);
    return read(target, store(await writeModel({ target: mongoDbTarget, model: shop, viewScripts, breathe })));
  };

  expect((await readWith('orders')).parts.views).toMatchObject([
    { viewOn: 'orders', pipeline: '[{ $match: { note: "] | [" } }]' },
  ]);
  // The script names a source that is no entity of the domain. The rest of the view is still read,
  // and a warning tells that its pipeline was not taken over.
  const { parts, warnings } = await readWith('elsewhere');
  expect(parts.views).toMatchObject([{ viewOn: '', pipeline: '' }]);
  expect(warnings).toMatchObject([{ message: expect.stringContaining('pipeline') }]);
});

test('of an API’s model only the chosen schemas are published, out of the structure that holds them', async () => {
  const features = { ...jsonTarget.featuresConfigJSON, apiTarget: true };
  const target: TargetConfigs = { ...jsonTarget, featuresConfigJSON: features };
  const structure = { type: 'object', structureType: true };
  const schemas = {
    ...structure,
    quorvelanMeta: { source: true },
    properties: [field('pet', 'object'), field('owner', 'object')],
  };
  // The definitions hold two structures, and the schemas lie one level deeper than definitions
  // usually do. "responses" has nothing that was chosen, and "owner" is a neighbour of the chosen
  // schema; neither may be published.
  const properties = [field('responses', 'object', structure), field('schemas', 'object', schemas)];
  const model: Model = {
    ...shop,
    appTarget: 'JSON',
    definitions: { id: 'definitions', type: 'definitions', properties },
  };
  const published = await writeModel({ target, model, chosen: new Set(['pet']), breathe });

  // The publication has to say that it is a part of the model. The asset of "pet" needs the assets
  // around it to have a place, so those of the definitions and of "schemas" come along.
  expect(published.isWhole).toBe(false);
  expect(published.assets.map(({ name }) => name)).toEqual([
    'definitions',
    'definitions.schemas',
    'definitions.schemas.pet',
  ]);
  // The structure comes back with its own properties, such as structureType, and with "pet" as the
  // only schema in it.
  expect(read(target, store(published)).parts).toMatchObject({
    definitions: [
      { name: 'schemas', structureType: true, quorvelanMeta: { source: true }, properties: [{ name: 'pet' }] },
    ],
  });
});

test('nothing leads to a column, a table or a definition that somebody has deleted in the dictionary', async () => {
  const views = [
    {
      id: 'all',
      name: 'all',
      viewOn: 'orders',
      properties: [
        field('shown', 'reference', {
          refType: 'collectionReference',
          refIdPath: ['orders', 'buyer'],
          ref: 'buyer',
          $ref: '#collection/definitions/orders/buyer',
        }),
      ],
    },
  ];
  const found = store(await writeModel({ target: mongoDbTarget, model: { ...shop, views }, breathe }));
  // Only the assets are taken away. Relations and complex relations still name their ids, so the
  // reader meets ends that don't exist.
  const deleted = ['sales.orders', 'sales.customers.address.city', 'definitions.place'].map((name) => `asset ${name}`);
  const left = { ...found, assets: found.assets.filter(({ id }) => !deleted.includes(id)) };
  const { parts } = read(mongoDbTarget, left);

  // Without orders the relationship has lost an end and the view's only field its goal, so both
  // go. The index stays, although its key is empty without "city".
  expect(parts).toMatchObject({ relationships: [], views: [{ viewOn: '', properties: [] }] });
  expect(parts.collections).toMatchObject([{ indexes: [{ name: 'byCity', key: [] }] }]);
  // toEqual proves that nothing is left of the reference: a remaining refIdPath or $ref would lead
  // to the deleted "place".
  expect(parts.collections?.[0]?.properties?.at(-1)).toEqual({ id: 'home', name: 'home', type: 'string' });

  // This time the model that is read into has the id "shop" and the old definitions, so the path
  // ["shop", "definitions", "place"] has a goal although the asset is gone. The reference then
  // stays as it was.
  const own = read(mongoDbTarget, left, { id: 'shop', definitions: shop.definitions });
  expect(own.parts.collections?.[0]?.properties?.at(-1)).toEqual(shop.collections?.[0]?.properties?.at(-1));
});

test('a column that somebody makes a table or a schema is left out', async () => {
  const found = store(await writeModel({ target: mongoDbTarget, model: shop, breathe }));
  const types: Readonly<Record<string, string>> = { 'sales.orders.buyer': 'Table', 'sales.customers.tags': 'Schema' };
  const assets = found.assets.map((asset) => ({ ...asset, type: types[asset.name] ?? asset.type }));
  const { parts, warnings } = read(mongoDbTarget, { ...found, assets });

  // There are still one container and two entities, so neither column has become one because of
  // its new type. "buyer" was the only field of orders, whose list is now empty, and both columns
  // are named in a warning with the type they were given.
  expect([parts.buckets?.length, parts.collections?.length, parts.collections?.[1]?.properties]).toEqual([1, 2, []]);
  expect(warnings?.map(({ message }) => message)).toEqual([
    expect.stringMatching(/tags.*Schema/),
    expect.stringMatching(/buyer.*Table/),
  ]);
});

test('what somebody has joined in the dictionary in another way leads nowhere wrong', async () => {
  const found = store(await writeModel({ target: mongoDbTarget, model: shop, breathe }));
  // The column "size" is misused twice: it is moved from customers to orders, and it takes the
  // place of the relationship in each complex relation. A column can't be a relationship, so none
  // comes back.
  const size = 'asset sales.customers.size';
  const { parts } = read(mongoDbTarget, {
    ...found,
    relations: found.relations.map((each) => (each.source === size ? { ...each, target: 'asset sales.orders' } : each)),
    complexRelations: found.complexRelations.map((each) => ({ ...each, legs: { ...each.legs, relationship: size } })),
  });

  // It refers to a definition of the entity that it has left.
  expect(parts.collections?.[1]?.properties).toMatchObject([{ id: 'buyer' }, { id: 'size', type: 'string' }]);
  expect(parts.relationships).toEqual([]);
});

test('a key finds the way through a reference again, and a model its definitions from other files', async () => {
  // The steps are the entity, its reference field, the definition that this leads to, and a field
  // in the definition. The asset of the column has to bring back all four, not just the first and
  // the last.
  const path = ['customers', 'home', 'place', 'street'];
  const [places] = shop.relationships ?? [];
  const refIdPath = ['shop', 'others', 'site'];
  const site = field('buyer', 'reference', { refType: 'external', refIdPath, $ref: '/other.json#/definitions/site' });
  const model = {
    ...shop,
    collections: [shop.collections![0]!, { ...shop.collections![1]!, properties: [site] }],
    relationships: [{ ...places!, parentField: [path] }],
    externalDefinitions: { id: 'others', type: 'definitions', properties: [field('site', 'string')] },
  } as Model;
  const published = store(await writeModel({ target: mongoDbTarget, model, breathe }));

  const { externalDefinitions } = model;
  const request = { earlier: [], options: {}, report: () => {}, ask: async () => true };
  // The model has the definitions from the other file at hand, so the reference of "buyer" finds
  // "site" and keeps its path, without a warning.
  const own = readDomain(
    { ...request, target: mongoDbTarget, model: { ...emptyModel, externalDefinitions } },
    published,
  );
  expect(own).toMatchObject({ warnings: [], parts: { relationships: [{ parentField: [path] }] } });
  expect(own.parts.collections?.[1]?.properties).toMatchObject([site]);

  // Here those definitions are not in the model that is read into, so the warning names "buyer".
  // The field itself remains and is still the child's end of the relationship.
  const elsewhere = read(exampleTarget, published);
  expect(elsewhere.parts.relationships).toMatchObject([{ parentField: [path], childField: [['orders', 'buyer']] }]);
  expect(elsewhere.warnings).toMatchObject([{ message: expect.stringContaining('"buyer"') }]);
});

test.each([
  ['merge', 'its own definitions'],
  ['replace', 'its own definitions'],
  ['merge', 'those of the polyglot model'],
] as const)(
  'a derived model is as it was after it was read back: %s, with references to %s',
  async (strategy, definitions) => {
    const target = mongoDbTarget;
    const derived = deriveOrUpdate({ target, model: emptyModel }).model;
    const isOwn = definitions === 'its own definitions';
    // For the last case the model's own definitions are emptied, so that the references can only
    // be resolved through vodaravoDefinitions. These are also given to read, since emptyModel does
    // not get them from the derived model.
    const model = isOwn ? derived : { ...derived, definitions: { ...derived.definitions!, properties: [] } };
    const { vodaravoDefinitions } = model;
    const published = store(await writeModel({ target, model, breathe }));
    const { parts } = read(target, published, { vodaravoDefinitions });
    const files = [{ path: 'Shop', sourceKind: 'instance', parts, containerName: undefined }] as const;

    const imported = await importParts({ target, model, files, choose: async () => strategy });
    // Where its definitions are used is counted again, and what the dictionary says is noted.
    const updated = ['quorvelanMeta', ...(isOwn ? [] : ['vodaravoDefinitions'])];
    // Both models lose the same keys before they are compared, so all the rest has to be equal.
    // vodaravoDefinitions is left out only in the last case; where the model uses its own
    // definitions, it must not change either.
    const [before, after] = [model, imported.model].map((each) => omit<object>(each, updated));
    expect(after).toEqual(before);
  },
);

test('a reference that differs from its polyglot definition leads to the model’s own one where there is no polyglot model', async () => {
  const derived = deriveOrUpdate({ target: mongoDbTarget, model: emptyModel }).model;
  // Changes one field below the definition of "home": the description of "street". The reference
  // thereby says something that the definition it leads to does not.
  const referenceDiff = { properties: [{ id: 'street', description: 'With its number' }] };
  const vodaravoDefinitions = mapFieldsBelow(derived.vodaravoDefinitions!, (each) =>
    each.id === 'home' ? { ...each, referenceDiff } : each,
  );
  const model = { ...derived, vodaravoDefinitions };
  const published = await writeModel({ target: mongoDbTarget, model, breathe });
  expect(published.assets.map(({ name }) => name)).toContain('sales.customers.home.street');

  // Neither reading gets vodaravoDefinitions from the derived model. The field must then lead to
  // the address among the parts, by a path through the id "other" and the definitions of
  // emptyModel, and must not become a plain document.
  for (const target of [mongoDbTarget, exampleTarget]) {
    const { parts, warnings } = read(target, store(published), { id: 'other' });
    expect(warnings).toEqual([]);
    const [address] = parts.definitions ?? [];
    expect(parts.collections?.[0]?.properties?.at(-1)).toMatchObject({
      name: 'home',
      type: 'reference',
      refType: 'model',
      refIdPath: ['other', 'newDefinitions', address?.id],
      $ref: '#model/definitions/address',
    });
  }
});

test.each<[string, string, (text: string) => string]>([
  ['the id of an entity', 'sales.customers', () => 'clients'],
  ['the ends of a relationship', 'places', (text) => text.replace('"orders","buyer"', '"elsewhere","buyer"')],
  ['a key', 'sales.customers', (text) => text.replace(/"key":\[.*?\]/, '"key":[null]')],
  ['the type of an entity', 'sales.customers', (text) => text.replace('"type":"object"', '"type":"reference"')],
])('somebody garbles %s, and the model is sound', async (what, name, garble) => {
  const found = store(await writeModel({ target: mongoDbTarget, model: shop, breathe }));
  // The description of the case decides which attribute is garbled: the identifier for the first
  // row, the stored properties for the other three.
  const attribute = what.startsWith('the id') ? 'QZV Identifier' : 'QZV Properties';
  const assets = found.assets.map((asset) => {
    const text = asset.attributes[attribute] ?? '';
    return asset.name === name ? { ...asset, attributes: { ...asset.attributes, [attribute]: garble(text) } } : asset;
  });
  // Makes sure that something was garbled at all. The rows replace pieces of the stored JSON, and
  // if its form changed, a replace without a match would leave the text as it is and the test
  // would prove nothing.
  expect(assets).not.toEqual(found.assets);

  const { parts } = read(mongoDbTarget, { ...found, assets });
  const files = [{ path: 'Shop', sourceKind: 'instance', parts, containerName: undefined }] as const;
  const { model } = await importParts({ target: mongoDbTarget, model: emptyModel, files, choose: async () => 'merge' });
  // findFaults takes a diagram along with the model, so each entity, view and container gets a
  // box. Where the boxes lie is of no interest here.
  const toBoxes = (items: readonly { readonly id: string }[] = []) =>
    items.map(({ id }) => ({ id, x: 0, y: 0, width: 1, height: 1 }));
  const erd = toBoxes([...model.collections!, ...model.views!]);
  expect(findFaults(model, { erd, buckets: toBoxes(model.buckets), decorativeSymbols: [] })).toEqual([]);
  // A garbled text may cost details but not the relationship: in all four rows it is still there,
  // even where its stored ends name an entity that doesn't exist.
  expect(model.relationships).toHaveLength(1);
});

/**
 * Makes a reference to one of the model's definitions. The path is given from the definition on,
 * and its last step is also the ref: refer("land", "country") has the path ["shop", "definitions",
 * "country"]. trade takes its id from shop, so the path fits there too.
 */
const refer = (id: string, ...refIdPath: readonly string[]): Field =>
  field(id, 'reference', { refType: 'model', ref: refIdPath.at(-1), refIdPath: ['shop', 'definitions', ...refIdPath] });

/** Definitions that lead to each other, and a key and a view that lead through them. */
const trade: Model = {
  ...shop,
  buckets: [],
  collections: ['orders', 'bills'].map((id) => ({
    id,
    type: 'object',
    collectionName: id,
    properties: ['shipTo', 'billTo'].map((end) => ({ ...refer(`${id}.${end}`, 'place'), name: end })),
  })),
  views: [],
  relationships: [
    {
      id: 'where',
      name: 'where',
      relationshipType: 'Foreign Key',
      parentCollection: 'orders',
      parentField: [['orders', 'orders.shipTo', 'place', 'city']],
      childCollection: 'bills',
      childField: [['bills', 'bills.billTo', 'place', 'land', 'country', 'code']],
    },
  ],
  definitions: {
    id: 'definitions',
    type: 'definitions',
    properties: [
      field('place', 'document', { properties: [field('city', 'string'), refer('land', 'country')] }),
      field('country', 'document', { properties: [field('code', 'string'), refer('capital', 'place')] }),
      refer('site', 'place'),
    ],
  },
};

test('what a reference leads to is found below it, and stays in its definition', async () => {
  const published = await writeModel({ target: mongoDbTarget, model: trade, breathe });
  // The definitions form a circle: place has "land", which leads to country, whose "capital" leads
  // to place again. The columns below "shipTo" go down to "capital" and stop there, because place
  // is already open on this way. The list also shows the order, in which a column comes after
  // those below it.
  const below = published.assets.map(({ name }) => name).filter((name) => name.includes('orders.shipTo'));
  expect(below.map((name) => name.replace('Undefined Database.', ''))).toEqual([
    'orders.shipTo.city',
    'orders.shipTo.land.code',
    'orders.shipTo.land.capital',
    'orders.shipTo.land',
    'orders.shipTo',
  ]);
  // The definitions' ids are steps of the path but not of the name: ["bills", "bills.billTo",
  // "place", "land", "country", "code"] is the column billTo.land.code.
  expect(published.complexRelations).toMatchObject([
    {
      legs: { parent: expect.stringMatching(/orders.shipTo.city$/), child: expect.stringMatching(/billTo.land.code$/) },
    },
  ]);

  const found = store(published);
  for (const target of [mongoDbTarget, exampleTarget]) {
    const { parts, warnings } = read(target, found);
    expect(warnings).toEqual([]);
    const [{ parentField, childField }] = trade.relationships as [RelationshipRecord];
    expect(parts.relationships).toMatchObject([{ parentField, childField }]);
    // Two entities with two fields each make four. The columns below the references exist in the
    // dictionary only; as fields they would double what the definitions say.
    expect(parts.collections?.flatMap(({ properties = [] }) => properties)).toHaveLength(4);
    // The id of a column below a reference contains a slash, as in "last.use/d1.d39" further down.
    // Such an id must not get into the model, where no field has it.
    expect(JSON.stringify(parts)).not.toContain('/city');
    for (const { properties = [] } of parts.collections ?? [])
      for (const each of properties) expect(each).toMatchObject({ type: 'reference', ref: 'place' });
  }
});

test('what an array holds is found below the array', async () => {
  // An item of an array has no name, so it can't give its column one. Its fields follow the array
  // directly: the sku of a line is orders.lines.sku.
  const list = (id: string, item: Field) => field(id, 'array', { properties: [{ ...item, name: undefined }] });
  const line = field('line', 'document', { properties: [field('sku', 'string')] });
  const properties = [list('lines', line), list('stops', refer('stop', 'site'))];
  const model = { ...trade, collections: [{ id: 'orders', collectionName: 'orders', properties }], relationships: [] };
  const published = await writeModel({ target: mongoDbTarget, model, breathe });

  // "stops" holds a reference to "site", which is itself a reference to "place". Both have to be
  // followed before "city" and "land" appear below the array.
  const names = published.assets.map(({ name }) => name.replace('Undefined Database.', ''));
  expect(names).toEqual(expect.arrayContaining(['orders.lines.sku', 'orders.stops.city', 'orders.stops.land.code']));
  expect(new Set(names).size).toBe(names.length);
});

test('somebody changes, adds and joins columns below references', async () => {
  const found = store(await writeModel({ target: mongoDbTarget, model: trade, breathe }));
  const idOf = (name: string) => `asset Undefined Database.${name}`;
  // The new column lies below a reference and has no counterpart in the definition, and the
  // changed "city" belongs to the definition that "billTo" uses too. Neither edit can be kept in
  // the entity, so each gets a warning and the references stay without properties.
  const zip = { id: 'zip', name: 'orders.shipTo.zip', displayName: 'zip', type: 'Column', attributes: {} };
  const { parts, warnings } = read(mongoDbTarget, {
    assets: [
      ...found.assets.map((asset) =>
        asset.id === idOf('orders.shipTo.city')
          ? { ...asset, attributes: { ...asset.attributes, Description: 'Town' } }
          : asset,
      ),
      zip,
    ],
    relations: [...found.relations, { kind: 'attributeToAttribute', source: 'zip', target: idOf('orders.shipTo') }],
    complexRelations: found.complexRelations.map((each) => ({
      ...each,
      legs: { ...each.legs, parent: idOf('orders.billTo.city') },
    })),
  });

  expect(warnings).toMatchObject([
    { message: expect.stringMatching(/^orders.shipTo.zip was left out/) },
    { message: expect.stringMatching(/orders.shipTo.city was changed/) },
  ]);
  expect(parts.collections?.[0]?.properties?.map(({ name, properties }) => [name, properties])).toEqual([
    ['shipTo', undefined],
    ['billTo', undefined],
  ]);
  // Unlike the two edits, the join can be kept: the column billTo.city stands for a path through
  // "place", and the relationship now starts there.
  expect(parts.relationships).toMatchObject([{ parentField: [['orders', 'orders.billTo', 'place', 'city']] }]);
});

test('definitions that all use each other don’t multiply without end, and the first level is there', async () => {
  const ids = Array.from({ length: 40 }, (_, index) => `d${index}`);
  // Each of the 40 definitions leads to all 40. Below one reference this makes 40 columns, then up
  // to 1,600, then tens of thousands, so the number of assets needs a limit and not only a check
  // for circles.
  const definitions = {
    ...trade.definitions!,
    properties: ids.map((id) => field(id, 'document', { properties: ids.map((to) => refer(`${id}.${to}`, to)) })),
  };
  const collections = ['first', 'last'].map((id) => ({
    id,
    collectionName: id,
    properties: [refer(`${id}.use`, 'd1')],
  }));
  const model = { ...trade, collections, relationships: [], definitions };
  const { assets, warnings } = await writeModel({ target: mongoDbTarget, model, breathe });

  expect(assets.length).toBeLessThan(12_000);
  // The last entity must not pay for the first: even if the limit is reached long before it, the
  // 40 columns directly below its reference are there, d39 included.
  expect(assets.map(({ id }) => id)).toContain('last.use/d1.d39');
  // All that was cut off is told in a single warning, which names a place below the first entity
  // and ends in an ellipsis.
  expect(warnings).toEqual([expect.stringMatching(/: first\.first\.use\.d.*…$/)]);
});

test('a table that somebody has copied in the dictionary shares nothing with the first', async () => {
  const [first, ...others] = shop.collections!;
  const collections = [{ ...first!, properties: first!.properties!.slice(1) }, ...others];
  const model = { ...shop, collections, relationships: [] };
  const found = store(await writeModel({ target: mongoDbTarget, model, breathe }));
  // Only the ids and names get "guests". The attributes are copied as they are, so the ids stored
  // in them now occur twice, which is what happens when somebody duplicates a table. A relation is
  // doubled if either end lies in the table; an end outside, such as the container, contains no
  // "sales.customers" and stays the same.
  const copy = (text: string) => text.replace('sales.customers', 'sales.guests');
  const isOfTable = (id: string) => id.startsWith('asset sales.customers');
  const { parts, warnings } = read(mongoDbTarget, {
    ...found,
    assets: found.assets.flatMap((asset) =>
      isOfTable(asset.id)
        ? [
            asset,
            {
              ...asset,
              id: copy(asset.id),
              name: copy(asset.name),
              displayName: asset.displayName?.replace('customers', 'guests'),
            },
          ]
        : asset,
    ),
    relations: found.relations.flatMap((each) =>
      isOfTable(each.source) || isOfTable(each.target)
        ? [each, { ...each, source: copy(each.source), target: copy(each.target) }]
        : each,
    ),
  });

  expect(warnings).toEqual([]);
  const [customers, guests] = (parts.collections ?? []).filter(({ id }) => id !== 'orders');
  // The first table keeps its old ids. In the copy they are taken, so the asset's id is used
  // instead, and the key of its index must follow: it leads to the city of guests, not to that of
  // customers.
  expect(customers).toMatchObject({ indexes: shop.collections?.[0]?.indexes });
  expect(guests).toMatchObject({
    collectionName: 'guests',
    indexes: [{ name: 'byCity', key: [{ keyId: 'asset sales.guests.address.city' }] }],
  });
  const idsOfGuests = collectIds(guests);
  // Compares all the ids inside both entities, since one shared id deep in a definition or an
  // index would be enough to make a change to one table reach the other.
  expect([...collectIds(customers)].filter((id) => idsOfGuests.has(id))).toEqual([]);
  // The copied reference still says "customers" in its stored path. It has to be led to the copy's
  // own definitions, step by step: the new entity, its definitions, and the copied "measure".
  expect(guests?.properties?.find(({ name }) => name === 'size')?.refIdPath).toEqual([
    guests?.id,
    guests?.definitions?.id,
    'asset sales.guests.definitions.measure',
  ]);
});
