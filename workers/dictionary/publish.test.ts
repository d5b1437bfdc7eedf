/*
 * Runs whole publications against a test server that keeps a dictionary in memory. A model goes
 * through writeModel into a script, the service applies that over HTTP, and the assertions then
 * read the server's maps of assets and relations or its log of requests. Each test starts its own
 * server, so nothing carries over between tests. Within a test the order of publications matters,
 * since each one meets what the earlier ones left. The options "instead" and "isFull" replace
 * single answers or make imports fail.
 */
import type { ServerResponse } from 'node:http';
import { expect, onTestFinished, test, vi } from 'vitest';
import { mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import { dictionaryLogins, identityProviders } from '../../config/connections/dataDictionary.ts';
import { type PublicationRequest, writeModel } from '../../formats/dataDictionary/writeModel.ts';
import type { ApplyRequest, ServiceContext } from '../../formats/databases/service.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { listRows } from '../../model/objects.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import { polyglotShop, deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { type DictionaryOptions, startDictionary } from '../../testing/servers/dictionaryServer.ts';
import { createServerRequests } from '../databases/serverRequests.ts';
import { openClient } from './client.ts';
import { dictionaryService } from './dictionaryService.ts';
import { viewNames } from './views.ts';

// The stand-in's jobs are done at once.
vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }));

/**
 * The cast hides that this is only a part of a context. If the service starts to read another
 * member, the type check stays silent and the tests fail at run time.
 */
const contextOf = ({ origin }: { readonly origin: string }) =>
  ({
    connection: { path: origin, username: 'ann', dictionaryPassword: 'right' },
    settings: { queryRequestTimeout: 10_000 },
    log: () => {},
    report: () => {},
    findProxy: async () => undefined,
  }) as unknown as ServiceContext;

type Leave = Pick<ApplyRequest, 'mayReplaceAssets' | 'mayCreateTypes'>;

/**
 * Opens one service and returns a function that publishes through it, so several publications in a
 * test share a session. Types may be created by default, but consent to replace the assets of
 * others has to be given explicitly.
 */
const open = async (server: { readonly origin: string }) => {
  const service = await dictionaryService(contextOf(server));
  onTestFinished(service.close);
  return async (
    model: Model,
    { mayReplaceAssets, mayCreateTypes = true, ...more }: Partial<PublicationRequest & Leave> = {},
    database = 'Shop',
  ) => {
    // The rest comes last so that a test can replace the target, as those with the polyglot model
    // do.
    const request = { target: mongoDbTarget, model, breathe: async () => {}, ...more };
    const { assets, ...others } = await writeModel(request);
    // The first line of the script holds everything about the publication but its assets, and each
    // further line holds one asset.
    const script = [others, ...assets].map((each) => JSON.stringify(each)).join('\n');
    return service.apply?.({ script, database, mayCreateTypes, mayReplaceAssets });
  };
};

test('another publication leaves no container, no pair of a key and no name as they were', async () => {
  await using server = await startDictionary();
  const publish = await open(server);

  const [customers, orders] = shopModel.collections ?? [];
  const [places] = shopModel.relationships ?? [];
  // Splits pairs of fields into the two parallel lists of a key. The pairs customerId/buyer and
  // address/orderId become the parent fields customerId and address, and the child fields buyer
  // and orderId, so equal positions belong together.
  const keyOf = (fields: readonly (readonly [string, string])[]) => ({
    ...places!,
    parentField: fields.map(([parent]) => ['customers', parent]),
    childField: fields.map(([, child]) => ['orders', child]),
  });
  // Has the collection name of the orders but another id, so that two objects compete for one
  // name.
  const sameName = { ...orders!, id: 'others', properties: [] };
  const pairs = [
    ['customerId', 'buyer'],
    ['address', 'orderId'],
  ] as const;
  await publish({
    ...shopModel,
    collections: [customers!, orders!, sameName],
    relationships: [keyOf(pairs)],
  });
  // One complex relation for each pair of fields.
  expect(server.complexRelations.size).toBe(2);

  // Takes the collection out of its container by leaving out bucketId; the renamed variable only
  // serves to drop it.
  const { bucketId: _, ...moved } = orders!;
  const later = { ...shopModel, collections: [customers!, moved, { ...sameName, bucketId: undefined }] } as Model;
  await publish({ ...later, relationships: [keyOf(pairs.slice(0, 1))] });
  // The key has one field pair now. The relation of the second pair isn't wanted any more and has
  // to go, although both of its columns still exist.
  expect(server.complexRelations.size).toBe(1);
  // Both collections named "orders" have left the container, so only the customers and the view
  // remain as its parts.
  const inContainer = [...server.relations.values()].filter(({ source }) => source === 'id of shop/sales');
  expect(inContainer.map(({ target }) => target)).toEqual([
    'id of shop/sales.customers',
    'id of shop/sales.openOrders',
  ]);

  const before = [...server.assets].find(([name]) => name.endsWith('.orders'));
  // Publishes only one of the two collections with the same name. The other isn't chosen, and the
  // asset found by this ending must keep its key and its content.
  await publish(later, { chosen: new Set(['others']) });
  expect([...server.assets].find(([name]) => name.endsWith('.orders'))).toEqual(before);
});

test('a model keeps its relationships in each domain that it is published to, and what is there isn’t written again', async () => {
  let imports = '';
  // Serves as a recorder here: it collects the text of all imports and returns false, so none of
  // them fails.
  await using server = await startDictionary({ isFull: (records) => ((imports += records), false) });
  const publish = await open(server);
  const list = () =>
    [...server.complexRelations.values()].map(({ legs }) => legs.map(({ assetReference }) => assetReference.id));
  // The legs in their order: the parent column, the relationship and the child column.
  const keyIn = (domain: string) =>
    ['sales.customers.customerId', 'places', 'sales.orders.buyer'].map((name) => `id of ${domain}/${name}`);

  await publish(shopModel);
  // As it was published before domains were told apart.
  const [[key, relation]] = [...server.complexRelations] as [[string, never]];
  // Only the key of the map changes, while the legs stay. A later publication can thus recognise
  // the relation by its assets alone, as compareRelations does.
  server.complexRelations.clear();
  server.complexRelations.set(key.replace('shop:', ''), relation);
  await publish(shopModel, {}, 'Concepts');
  // The relation in the first domain stays although the second publication went elsewhere, because
  // its relationship isn't among the assets being joined there.
  expect(list()).toEqual([keyIn('shop'), keyIn('concepts')]);

  // Forgets the earlier imports, so that the last assertion is about the next publication only.
  imports = '';
  await publish(shopModel);
  expect(list()).toEqual([keyIn('shop'), keyIn('concepts')]);
  expect(imports).not.toContain('"Complex Relation"');
});

test('columns below a reference follow its definition, whatever becomes of that', async () => {
  await using server = await startDictionary();
  const publish = await open(server);
  // Lists the columns below "home" with the rest of their name, their id and whether they are
  // marked as removed. For example, "sales.customers.home.city" gives "city". Removed columns stay
  // in the list, since their assets are marked and not deleted.
  const listBelow = () =>
    [...server.assets.values()].flatMap(({ fullName, id, attributes }) =>
      /home\./.test(String(fullName))
        ? [[String(fullName).split('home.')[1], id, listRows(attributes['QZV Removed']).length > 0]]
        : [],
    );
  const [customers, orders] = shopModel.collections ?? [];
  const text = (id: string, name = id) => ({ id, name, type: 'string' });
  const home = { ...text('home'), type: 'reference', refType: 'model', refIdPath: ['shop', 'definitions', 'place'] };
  // The path to the parent field leads through the reference into the definition: customers, home,
  // place, city. The relationship therefore ends at a column that only exists because the
  // reference is followed.
  const where = { ...shopModel.relationships![0]!, parentField: [['customers', 'home', 'place', 'city']] };
  const withPlace = (properties: readonly Field[]) =>
    ({
      ...shopModel,
      collections: [{ ...customers!, properties: [home] }, orders!],
      relationships: [where],
      definitions: { ...shopModel.definitions, properties: [{ ...text('place'), type: 'document', properties }] },
    }) as Model;

  await publish(withPlace([text('city'), text('street')]));
  const before = listBelow();
  expect(before).toEqual([
    ['city', expect.any(String), false],
    ['street', expect.any(String), false],
  ]);
  // The field keeps the id "city" and gets the name "town", while "street" is gone. The first must
  // keep its asset under the new name, and the second must be marked as removed.
  await publish(withPlace([text('city', 'town')]));
  expect(listBelow()).toEqual([
    ['town', before[0]?.[1], false],
    ['street', before[1]?.[1], true],
  ]);
  // The relationship still points to the same asset, so renaming a field in a definition doesn't
  // break a join.
  expect([...server.complexRelations.values()].map(({ legs }) => legs[0]?.assetReference.id)).toEqual([before[0]?.[1]]);
  await publish({ ...shopModel, collections: [customers!, orders!] });
  expect(listBelow().every(([, , isRemoved]) => isRemoved)).toBe(true);
});

test('objects that swap their names keep what people have added to their assets', async () => {
  await using server = await startDictionary();
  const publish = await open(server);
  // Maps the id of each object to the full name of its asset. Assets without an identifier all
  // fall under the empty key, which the assertions don't look at.
  const listNames = () =>
    Object.fromEntries(
      [...server.assets.values()].map(({ attributes, fullName }) => {
        const [{ value } = { value: '' }] = (attributes['QZV Identifier'] ?? []) as { value: string }[];
        return [value, fullName];
      }),
    );
  await publish(shopModel);
  const before = [...server.assets.values()].map(({ id, attributes }) => [id, attributes['QZV Identifier']]);

  const [customers, orders] = shopModel.collections ?? [];
  // Each collection takes the name that the other one still has in the dictionary. Names are
  // unique in a domain, so matchAssets first moves the holder aside under a name that ends in its
  // id, and only then gives the final names.
  await publish({
    ...shopModel,
    collections: [
      { ...customers!, collectionName: 'orders' },
      { ...orders!, collectionName: 'customers' },
    ],
  });
  // Each asset still belongs to the same object. Matching by name would have exchanged the two,
  // along with all that people had added to them.
  expect([...server.assets.values()].map(({ id, attributes }) => [id, attributes['QZV Identifier']])).toEqual(
    expect.arrayContaining(before),
  );
  // No asset was created in place of another.
  expect(server.assets.size).toBe(before.length);
  expect(listNames()).toMatchObject({
    customers: 'sales.orders',
    orders: 'sales.customers',
    buyer: 'sales.customers.buyer',
  });
});

test('a person whose sign-in can’t be renewed signs in again', async () => {
  // The handlers may use the server's origin before the declaration is complete, because they only
  // run once a request arrives. The token endpoint carries the flow on in its query and refuses
  // any other flow, so the metadata address must be used with its query intact. Each attempt to
  // renew gets status 400.
  await using server = await startDictionary({
    instead: {
      'GET /provider': ({ query }) => ({
        authorization_endpoint: 'https://login.example.com',
        token_endpoint: `${server.origin}/token?flow=${query.get('flow')}`,
      }),
      'POST /token': ({ body, query, response }) =>
        query.get('flow') !== 'staff' || body.includes('refresh_token=')
          ? void response.writeHead(400).end('{"description": "Too old"}')
          : // It is over at once.
            { access_token: 'MARKED granted', refresh_token: 'old', expires_in: 60 },
    },
  });
  const authorize = vi.fn(async () => ({ grant_type: 'authorization_code', code: 'real' }));
  const service = await dictionaryService({
    connection: {
      path: server.origin,
      authenticationType: dictionaryLogins.oAuth,
      identityProvider: identityProviders.general,
      metadataURL: `${server.origin}/provider?flow=staff`,
    },
    settings: { queryRequestTimeout: 10_000 },
    log: () => {},
    report: () => {},
    findProxy: async () => undefined,
    signIn: { authorize },
  } as unknown as ServiceContext);
  onTestFinished(service.close);

  expect(await service.listDatabases?.()).toContain('Shops / Shop');
  // As renewing is refused, the service has to ask the person again instead of giving up.
  expect(authorize.mock.calls.length).toBeGreaterThan(1);
});

test('a session that ran out while the person thought begins anew', async () => {
  let hasRunOut = true;
  await using server = await startDictionary({
    instead: {
      'GET communities': ({ response }) => {
        if (!hasRunOut) return { results: [{ id: 'shops', name: 'Shops' }] };
        // Cleared before the answer, so exactly one request gets status 401 and the repeated one
        // succeeds.
        hasRunOut = false;
        return void response.writeHead(401).end();
      },
    },
  });
  const publish = await open(server);
  expect(await publish(shopModel, {}, 'Shops / Shop')).toMatchObject({ published: { domainId: 'shop' } });
});

test('pages that never end, or that are empty, are no trouble', async () => {
  let count = 0;
  // Communities give a new cursor with each answer, so comparing a cursor with the last one
  // wouldn't end the loop, while the content repeats. Domains do the opposite: the first page is
  // empty but has a cursor, and the domain is on the second. Stopping at an empty page would miss
  // it.
  await using server = await startDictionary({
    instead: {
      'GET communities': () => ({ results: [{ id: 'shops', name: 'Shops' }], nextCursor: `${(count += 1)}` }),
      'GET domains': ({ query }) =>
        query.get('cursor')
          ? { results: [{ id: 'shop', name: 'Shop', community: { id: 'shops' } }] }
          : { results: [], nextCursor: 'next' },
    },
  });
  const publish = await open(server);
  expect(await publish(shopModel, {}, 'Shops / Shop')).toMatchObject({ published: { domainId: 'shop' } });
});

test('another model takes over what has its names with consent, and nothing else', async () => {
  await using server = await startDictionary();
  const publish = await open(server);
  const [customers, orders] = shopModel.collections ?? [];
  // Gives the block of definitions a single field, whose id is its name. The two models thus have
  // different parts in the same block: "email" and "phone".
  const define = (name: string) => ({ ...shopModel.definitions!, properties: [{ id: name, name, type: 'string' }] });
  await publish({
    ...shopModel,
    collections: [{ ...customers!, description: 'Typed' }, orders!],
    definitions: define('email'),
  });
  const before = JSON.stringify([...server.assets]);
  // Shares the names of the container, of one table and of the block of definitions with the first
  // model, but none of the ids of its collections and containers. Only the table counts as a
  // clash, since containers and the block may belong to several models.
  const others: Model = {
    ...shopModel,
    id: 'others',
    modelName: 'Others',
    buckets: [{ id: 'sales of others', name: 'sales' }],
    collections: [{ id: 'people', collectionName: 'customers', bucketId: 'sales of others', type: 'object' }],
    views: [],
    relationships: [],
    definitions: define('phone'),
  };

  // The message names the other model, the count of one and the table. The container isn't
  // counted.
  await expect(publish(others)).rejects.toMatchObject({
    code: 'assetsOfOthers',
    message: expect.stringMatching(/"Shop".* 1 .*sales\.customers/),
  });
  // The clash is found before anything is written, so a refusal leaves the assets untouched.
  expect(JSON.stringify([...server.assets])).toBe(before);

  await publish(others, { mayReplaceAssets: true });
  // Even when it has nothing there any more.
  await publish({ ...others, buckets: [], collections: [], definitions: { ...others.definitions!, properties: [] } });
  // Lists the other ends of the relations that have the given asset at the given place. With
  // "source" it lists the parts that a container points to, with "target" the columns that point
  // to the block.
  const list = (place: string, whole: string) =>
    [...server.relations.values()].flatMap(({ source, target }) => {
      const [part, end] = place === 'source' ? [target, source] : [source, target];
      return end === `id of shop/${whole}` ? part : [];
    });
  // The definition of the first model survives both publications of the second. "phone" is still
  // joined to the block, although it is marked as removed.
  expect(list('target', 'definitions')).toEqual(['phone', 'email'].map((name) => `id of shop/definitions.${name}`));
  expect(list('source', 'sales')).toContain('id of shop/sales.orders');
  const removed = [...server.assets].flatMap(([name, { attributes }]) =>
    listRows(attributes['QZV Removed']).length > 0 ? name : [],
  );
  // Only what the second model had owned is marked. Removed assets no longer count as another
  // model's in isOfOther, so the copy below needs no consent to take the table back.
  expect(removed.toSorted()).toEqual(['shop/definitions.phone', 'shop/sales.customers']);
  // The second model's collection has no description. Taking over the table doesn't erase the one
  // that was there.
  expect(server.assets.get('shop/sales.customers')?.attributes['Description']).toEqual([{ value: 'Typed' }]);

  // A copy of the file has the same objects.
  await publish({ ...shopModel, id: 'copy' });
});

test('a description that the model has no more goes, and one that somebody has written in the dictionary stays', async () => {
  await using server = await startDictionary();
  const publish = await open(server);
  const [customers, orders] = shopModel.collections ?? [];
  const describe = (description?: string): Model => ({
    ...shopModel,
    collections: [
      { ...customers!, description },
      { ...orders!, description },
    ],
  });
  const getDescription = (name: string) => server.assets.get(`shop/sales.${name}`)?.attributes['Description'];

  await publish(describe('Typed'));
  const written = [{ value: 'Written there' }];
  // Changes the entry on the server directly, as somebody would in the dictionary, so its text
  // differs from the one that was published.
  server.assets.get('shop/sales.orders')!.attributes['Description'] = written;
  await publish(describe());
  // Both descriptions are gone from the model. The published one is emptied, the changed one is
  // kept.
  expect([getDescription('customers'), getDescription('orders')]).toEqual([[], written]);
});

test('a derived model tells which columns come from the polyglot one, and a view which it shows', async () => {
  await using server = await startDictionary({ hasStewardship: true });
  const publish = await open(server);
  const { model } = deriveOrUpdate({ target: mongoDbTarget, model: getEmptyModel(mongoDbTarget) });
  const sources = [{ name: 'shop', modelId: polyglotShop.id, linkId: '' }];
  // Describes each mapping as "source > column", with names looked up by id. The middle leg, the
  // mapping itself, is skipped, and only mappings into the domain of the derived model are listed.
  const listMappings = () => {
    const names = new Map([...server.assets].map(([key, { id }]) => [id, key]));
    const mappings = [...server.complexRelations.values()].filter(({ type }) => type['name'] === 'QZV Column Mapping');
    return mappings
      .map(({ legs }) => legs.map(({ assetReference }) => names.get(assetReference.id)))
      .flatMap(([source, , column = '']) => (column.startsWith('shop/') ? `${source} > ${column}` : []));
  };
  const ofView = 'shop/sales.customers.fullName > shop/sales.names.fullName';

  // The polyglot model isn't in the dictionary yet, so its columns can't be found. That gives a
  // warning and not an error, and the mapping within the model is made all the same.
  expect(await publish(model, { sources })).toMatchObject({ warnings: [expect.stringContaining('"shop"')] });
  expect(listMappings()).toEqual([ofView]);
  await publish(polyglotShop, { target: polyglotTarget }, 'Concepts');
  // The same publication again, now that its source exists. Nothing else changed, so the ten
  // further mappings come from finding the source's columns.
  await publish(model, { sources });
  expect(listMappings()).toEqual([
    ofView,
    ...['definitions.address', 'definitions.address.street', 'sales.customers.customerId', 'sales.customers.fullName']
      .concat(
        'sales.customers.home',
        'sales.customers.home.street',
        'sales.orders.orderId',
        'sales.orders.buyer',
        'sales.orders.tags',
      )
      .concat('sales.orders.tags[0]')
      .map((name) => `concepts/${name} > shop/${name}`),
  ]);
  // Containers are joined to their source too, by a plain relation and not by a mapping.
  expect([...server.relations.values()]).toContainEqual(
    expect.objectContaining({ source: 'id of concepts/sales', target: 'id of shop/sales' }),
  );

  const all = listMappings();
  // Without all sources a mapping that isn't wanted proves nothing about the model, so
  // compareRelations keeps those that exist.
  await publish(model, { hasAllSources: false });
  expect(listMappings()).toEqual(all);

  // Of the eleven mappings, the one of the view and the eight of tables go. The two of
  // "definitions.address" and its street stay, as the definitions are still in the model.
  await publish({ ...model, collections: [], views: [] }, { sources });
  expect(listMappings()).toHaveLength(2);
  // This domain already holds the polyglot model that the derived one comes from, so it is refused
  // as a target.
  await expect(publish(model, { sources }, 'Concepts')).rejects.toThrow('Choose another domain');
});

test('without stewardship the views of a model are published, but nothing that comes from elsewhere', async () => {
  await using server = await startDictionary();
  const publish = await open(server);

  await expect(publish(polyglotShop, { target: polyglotTarget })).rejects.toMatchObject({ code: 'noStewardship' });
  // The refusal comes before the first import, so no half of a model is left behind.
  expect(server.assets.size).toBe(0);
  const { model } = deriveOrUpdate({ target: mongoDbTarget, model: getEmptyModel(mongoDbTarget) });
  // This model is published even so, and a warning tells what is left out.
  expect(await publish(model)).toMatchObject({ warnings: [expect.stringContaining('which tables the views read')] });
  expect(server.types['domains']).toHaveLength(2);
});

test.each([{ isOld: false }, { isOld: true }])(
  'types take what a model brings beside all that they took before ($isOld)',
  async ({ isOld }) => {
    await using server = await startDictionary({ isOld });
    const publish = await open(server);
    const column = server.assignments[2]!;
    const [given] = column.characteristicTypes;
    // Leaves the type with a domain type that the publication doesn't need. It has to add its own
    // beside this one instead of replacing the list.
    column.domainTypeIds = ['type Glossary'];
    await publish(shopModel);
    // Counts requests that change or create an assignment. The number must not grow when a model
    // is published again, as everything it needs is there already.
    const countChanges = () => server.lines.filter((line) => /^(PATCH|POST) assignments/.test(line)).length;
    const changes = countChanges();
    await publish(shopModel);
    expect(countChanges()).toBe(changes);
    expect(column.characteristicTypes[0]).toEqual(given);
    expect(column.domainTypeIds).toEqual(['type Glossary', 'type Physical Data Dictionary']);

    // Somebody has added a type of attributes since, and wants it in each table.
    server.types['attributeTypes']!.push({ id: 'owner', name: 'Owner', kind: 'STRING' });
    const table = server.assignments[1]!;
    const [first, , ...others] = table.characteristicTypes;
    const owner = { id: 'owner', type: 'AttributeType', min: 1 };
    // Puts the new entry in the place of the second one, so the length stays the same while one
    // type of the publication is lacking. The minimum of 1 must survive too.
    table.characteristicTypes = [first!, owner, ...others];
    const before = table.characteristicTypes.length;
    // Without the right to create types the publication only reports what is lacking. The pattern
    // runs to the end of the message, so the added "Owner" isn't reported for the table.
    await expect(publish(shopModel, { mayCreateTypes: false })).rejects.toMatchObject({
      code: 'missingTypes',
      message: expect.stringMatching(/\nData Table: QZV [\w ]+$/),
    });
    await publish(shopModel);
    // Grows by exactly one: the lacking type is back, and the added entry is neither lost nor
    // doubled.
    expect(table.characteristicTypes).toHaveLength(before + 1);
    expect(table.characteristicTypes).toContainEqual(owner);
  },
);

test('what a type takes stays as it is where it can’t be read whole', async () => {
  // An entry with a property that the code can't know. Writing such a list back could lose that
  // part, so it must not be written at all.
  const entries = [{ id: 'entry', minimumOccurrences: 0, somethingNew: { id: 'type Description' } }];
  await using server = await startDictionary({
    instead: { 'GET assignments/assetType/': () => [{ id: 'any', characteristicTypes: entries, domainTypes: [] }] },
    isFull: () => true,
  });
  const publish = await open(server);
  // The failing import shows that the publication went on past the types. The assertion below thus
  // doesn't hold merely because it stopped early.
  await expect(publish(shopModel)).rejects.toThrow('disk is full');
  expect(server.lines.join()).not.toMatch(/(PATCH|POST) assignments/);
});

test('an export has all assets, however many pages they fill', async () => {
  await using server = await startDictionary();
  const [type] = server.types['assetTypes']!;
  // Both ends are included, which makes 5001 assets. They are put straight into the server's map,
  // since publishing so many would only slow the test down.
  for (let index = 0; index <= 5000; index += 1)
    server.assets.set(`shop/${index}`, { id: `${index}`, fullName: `${index}`, type, attributes: {} });
  // Uses the client without the service, so the count is that of a single export.
  const { send, close } = await createServerRequests(contextOf(server));
  onTestFinished(close);
  const client = await openClient(contextOf(server), send);
  expect(await client.exportAssets(viewNames('shop', new Map()))).toHaveLength(5001);
});

const glossary = { id: 'terms', name: 'Terms', community: { id: 'shops' }, type: { id: 'type Glossary' } };

test('a domain for other things takes no tables, and no types are created for it', async () => {
  await using server = await startDictionary();
  server.types['domains']!.push(glossary);
  const publish = await open(server);
  await expect(publish(shopModel, {}, 'Terms')).rejects.toThrow('"Terms" takes no tables');
  // The domain is checked before types are created, so a wrong choice leaves no traces in the
  // dictionary.
  expect(server.lines.join()).not.toMatch(/POST \w+Types/);
});

test('tables aren’t let into a domain of which the dictionary doesn’t say what it takes', async () => {
  // Answers with status 404, so the dictionary doesn't tell which types of assets the domain
  // takes.
  const refuse = ({ response }: { readonly response: ServerResponse }) => void response.writeHead(404).end();
  await using server = await startDictionary({ instead: { 'GET assignments/domain/terms/assetTypes': refuse } });
  server.types['domains']!.push(glossary);
  const publish = await open(server);
  await expect(publish(shopModel, {}, 'Terms')).rejects.toThrow("can't lie in terms");
  // The type of tables must not be widened to glossaries on a mere guess. Its list of domain types
  // is as it was.
  expect(server.assignments[1]!.domainTypeIds).toEqual(['type Physical Data Dictionary']);
});

// Each row has a title, the options that make the server fail and the sentence expected. In the
// patterns a dot doesn't match a line break, so the part after "\n" must open the second line,
// which says how far the publication got: nothing written, or all objects but not all that joins
// them.
test.each<[string, DictionaryOptions, RegExp]>([
  [
    'a right that the person lacks',
    {
      instead: { 'POST attributeTypes': ({ response }) => void response.writeHead(403).end('{"message": "No admin"}') },
    },
    /doesn’t let this user do that: No admin.*"System administration"/,
  ],
  [
    'a page of a proxy',
    { instead: { 'GET domains': ({ response }) => void response.end('<html>') } },
    /proxy or a sign-in/,
  ],
  ['an answer without assets', { instead: { 'GET files/': () => ({ page: 'Maintenance' }) } }, /something other/],
  ['a failure at once', { isFull: () => true }, /disk is full.*\nNone of the model’s entities/],
  [
    'a failure in the middle',
    { isFull: (records) => records.includes('"Complex Relation"') },
    /disk is full.*\nAll of the model’s objects were published, but not all that joins them/,
  ],
])('%s ends a publication with a sentence', async (_, options, sentence) => {
  await using server = await startDictionary(options);
  const publish = await open(server);
  await expect(publish(shopModel)).rejects.toThrow(sentence);
});

test('a publication that fails after its renames says so, and the next one goes on', async () => {
  let isFull = false;
  // Fails only those imports that contain a type, and only while the flag is set. Renames pass, so
  // the publication breaks off right after them.
  await using server = await startDictionary({ isFull: (records) => isFull && records.includes('"type":') });
  const publish = await open(server);
  await publish(shopModel);
  const [customers, ...others] = shopModel.collections ?? [];
  const renamed = { ...shopModel, collections: [{ ...customers!, collectionName: 'people' }, ...others] };
  const listNames = () => [...server.assets.values()].map(({ fullName }) => fullName);

  isFull = true;
  await expect(publish(renamed)).rejects.toThrow(/disk is full.*\nBy then, \d+ assets had got new names/);
  // The new name has already reached the dictionary, although the publication failed.
  expect(listNames()).toContain('sales.people');
  isFull = false;
  // The asset now has both the name and the id of its object, so matchAssets claims it at once and
  // no second rename is needed.
  await publish(renamed);
  expect(listNames()).not.toContain('sales.customers');
});
