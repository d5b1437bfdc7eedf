/*
 * Runs script writing with stubbed plugin calls and checks the data that each call receives. Most
 * tests go through a helper whose stub returns its own input as the script, so the payload comes
 * back along the ordinary result path and can be parsed. The tests of delta models compare two
 * versions of a model and catch the schema text in a variable instead. One test looks at the
 * handling of a rejected call, and another calls the clean-up of references directly.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { modelOfDdl } from '../../../testing/exampleDdl.ts';
import { exampleTarget } from '../../../testing/examplePlugin.ts';
import { shopModel } from '../../../testing/exampleShop.ts';
import { writeScript } from '../../../testing/scriptOf.ts';
import type { Model } from '../../../model/model.ts';
import { compareModels } from '../../../testing/writeAlter.ts';
import type { ScriptSubject } from '../writeScript.ts';
import { cleanUpStructuresReferences } from './structureReferences.ts';

/** What the plugin is asked, as it arrives in its process. */
const ask = async (subject: ScriptSubject, ...ids: string[]) => {
  // The option is described with the value false while the request chooses true, so a payload with
  // true shows that the choice of the run has replaced the described value.
  const kind = { name: 'Own', additionalOptions: [{ id: 'drop', name: 'Drop first', value: false }] };
  const [{ script = '' } = {}] = await writeScript(
    {
      target: { ...mongoDbTarget, forwardEngineeringJSON: { TargetScript: kind } },
      model: shopModel,
      kindKey: 'TargetScript',
      options: { additionalOptions: { drop: true } },
      ids: new Set(ids),
      // The method name is put beside the data so that a test can check both. A property that is
      // undefined disappears in this round trip, so it looks the same as a missing one.
      callPlugin: async (method, data) => JSON.stringify({ method, ...(data as object) }),
    },
    subject,
  );
  return JSON.parse(script);
};

test('an entity comes with its container, its parents, the definitions and a sample', async () => {
  const data = await ask({ level: 'entity', id: 'orders' });

  expect(data).toMatchObject({
    method: 'generateScript',
    relationships: [{ id: 'places' }],
    relatedEntities: ['customers'],
    options: { additionalOptions: [{ id: 'drop', value: true }] },
  });
  // The first record of each tab list carries the identifying keywords, which is why index 0 is
  // enough here.
  expect([data.entityData[0].collectionName, data.containerData[0].name]).toEqual(['orders', 'sales']);
  // Schemas, definitions and samples are texts inside the payload, so each one needs a parse of
  // its own.
  expect(JSON.parse(data.jsonSchema).properties.orderId).toMatchObject({ GUID: 'orderId', type: 'objectId' });
  expect(JSON.parse(data.relatedSchemas.customers)).toMatchObject({ GUID: 'customers', bucketName: 'sales' });
  expect(JSON.parse(data.modelDefinitions).properties).toHaveProperty('money');
  expect(JSON.parse(data.jsonData)).toHaveProperty('buyer');
});

// With the view alone, orders is listed as related. Once orders is chosen as well, it already has
// a schema in the record and leaves that list, and its own parent customers takes the place.
test('the model has the containers of what is chosen; what a view stands on is related, unless it is chosen too', async () => {
  const alone = await ask({ level: 'model' }, 'openOrders');
  const together = await ask({ level: 'model' }, 'openOrders', 'orders');

  expect(alone).toMatchObject({
    method: 'generateModelScript',
    containers: [{ id: 'sales', entities: [], views: ['openOrders'], relatedEntities: ['orders'] }],
  });
  expect(alone.containers[0].modelDefinitions).toBe(alone.modelDefinitions);
  // The lists of items are taken out of the model data; a plugin gets the items through the
  // container records.
  expect(alone.modelData).not.toHaveProperty('collections');
  expect(together.containers[0]).toMatchObject({ entities: ['orders'], relatedEntities: ['customers'] });
});

test('a plugin that writes no scripts of views has none, and nothing stops for it', async () => {
  // A rejection with this code counts as a method that the plugin doesn't have, and the result is
  // an empty list instead of a failure.
  const lacking = Object.assign(new Error('no such method'), { code: 'HANDLER_IS_NOT_DEFINED' });
  // The stub resolves to the method's own name, so the script text tells which method was called.
  const callPlugin = (method: string) =>
    method === 'generateViewScript' ? Promise.reject(lacking) : Promise.resolve(method);
  const target = { ...mongoDbTarget, forwardEngineeringJSON: { TargetScript: { name: 'Own' } } };
  const request = { target, model: shopModel, kindKey: 'TargetScript', callPlugin };

  expect(await writeScript(request, { level: 'entity', id: 'openOrders' })).toEqual([]);
  expect(await writeScript(request, { level: 'entity', id: 'orders' })).toMatchObject([{ script: 'generateScript' }]);
});

test('among chosen entities, a view on another one is left out', async () => {
  // The view stands on orders, which isn't among the chosen items. When no entity is chosen at
  // all, as in the test of the model above, the same view stays in.
  const { containers } = await ask({ level: 'model' }, 'openOrders', 'customers');

  expect(containers).toMatchObject([{ entities: ['customers'], views: [] }]);
});

test('the fixed structure of definitions is a folder in references', () => {
  const target = {
    ...mongoDbTarget,
    snippetConfigJSON: { definitions: { properties: [{ name: 'schemas', type: 'object' }] } },
  };
  // Only the segment "properties" right after the fixed structure goes away. The later one,
  // between Pet and name, belongs to the type itself and has to stay.
  const items = { $ref: '#model/definitions/schemas/properties/Pet/properties/name' };

  expect(cleanUpStructuresReferences(target, { items })).toEqual({
    items: { $ref: '#model/definitions/schemas/Pet/properties/name' },
  });
});

test('a delta model comes as a schema of its changes, each with the object as it was', async () => {
  const present = await modelOfDdl('CREATE TABLE s.orders (id int NOT NULL, note varchar(20), placed date)');
  const [entity] = present.collections!;
  // The old version has the first two fields under other names but with their ids. Compared by id,
  // they count as renamed, and the third field, placed, counts as new.
  const properties = entity!
    .properties!.slice(0, 2)
    .map((field) => ({ ...field, name: `old_${field.name}`, code: '' }));
  const model = compareModels({ ...present, collections: [{ ...entity!, properties }] }, present, 'id');
  let asked = '';
  const warnings: string[] = [];
  await writeScript(
    {
      target: exampleTarget,
      model,
      kindKey: 'TargetScript',
      format: 'queries',
      // The answer true to the question about drops leads to the warning expected below.
      callPlugin: async (method, data) => {
        asked = (data as { readonly jsonSchema: string }).jsonSchema;
        return method === 'isDropInStatements' || '';
      },
      warn: (warning) => warnings.push(warning),
    },
    { level: 'entity', id: model.collections![0]!.id },
  );
  expect(warnings).toEqual([expect.stringMatching(/^The option .* lets this script delete data/)]);

  const { added, modified } = JSON.parse(asked).properties.entities.properties;
  // The entity stands under added only because it has a new column; created is false since the
  // table itself was there before.
  expect(added.properties.orders).toMatchObject({
    compMod: { created: false, keyspaceName: 's', newProperties: [] },
    properties: { placed: { type: 'date' } },
  });
  // The role describes the table before the change, hence the old names, even in the list of
  // required fields.
  expect(modified.properties.orders).toMatchObject({
    properties: { note: { compMod: { oldField: { name: 'old_note' }, newField: { name: 'note' } } } },
    role: { collectionName: 'orders', required: ['old_id'], properties: { old_note: { type: 'varchar' } } },
  });
});

/**
 * Groups changes by kind, then by item name. A kind without changes may lack its properties, so
 * readers need a fallback.
 */
type Kinds = Readonly<
  Record<'properties', Readonly<Record<string, { readonly properties?: Readonly<Record<string, Change>> }>>>
>;

interface Change {
  readonly compMod: { readonly created: boolean };
  readonly properties?: object;
}

test('what a script that creates would have left out is new for plugins once it is activated', async () => {
  const present = await modelOfDdl(`
    CREATE TABLE s.orders (id int PRIMARY KEY, note varchar(20), placed date);
    CREATE TABLE s.items (order_id int REFERENCES s.orders (id));
    CREATE TABLE s.customers (id int, name varchar(20))`);
  const [orders, items, customers] = present.collections!;
  // In the old model the whole of orders is switched off, but in customers just the column name,
  // to tell a new table from a new column.
  const off = { isActivated: false };
  const properties = customers!.properties!.map((field) => (field.name === 'name' ? { ...field, ...off } : field));
  const old = { ...present, collections: [{ ...orders!, ...off }, items!, { ...customers!, properties }] };
  // Asks for the first entity only, yet the delta schema that arrives covers the changes of the
  // whole model.
  const ask = async (model: Model) => {
    let asked = '';
    const callPlugin = async (_: string, data: unknown) =>
      (asked = (data as { readonly jsonSchema: string }).jsonSchema);
    const request = { target: exampleTarget, model, kindKey: 'TargetScript', format: 'queries', callPlugin };
    await writeScript(request, { level: 'entity', id: model.collections![0]!.id });
    const { entities, relationships } = JSON.parse(asked).properties;
    // Prints a change on one line: customers under added with the column name becomes "added:
    // customers(name)". Relationships have no columns, so their brackets stay empty.
    const list = (group: Kinds, kind: string) =>
      Object.entries(group.properties[kind]?.properties ?? {}).map(
        ([name, { compMod, properties: columns = {} }]) =>
          `${kind}${compMod.created ? ', created' : ''}: ${name}(${Object.keys(columns)})`,
      );
    return [entities, relationships].flatMap((group) =>
      ['added', 'deleted', 'modified'].flatMap((kind) => list(group, kind)),
    );
  };

  expect(await ask(compareModels(old, present, 'id'))).toEqual([
    'added, created: orders(id,note,placed)',
    'added: customers(name)',
    'modified: customers(id)',
    'added, created: fk_orders_id_to_items_order_id()',
  ]);
  // What is deactivated stays in the database.
  expect(await ask(compareModels(present, old, 'id'))).toEqual([
    'modified: orders(id,note,placed)',
    'modified: customers(id,name)',
    'modified: fk_orders_id_to_items_order_id()',
  ]);
});
