/*
 * Checks where new fields land among their siblings and what they start out with, by kind: plain
 * fields, array items, choices, references, conditions and pattern fields. Most tests go through
 * `add`, which runs one thunk and reads the new field back from the store. The test of
 * alternatives goes further and validates a sample document against the schema written from the
 * same model.
 */
import { describe, expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../../config/builtInTargets.ts';
import { convertEntityToJsonSchema } from '../../../formats/jsonSchema/writeSchema.ts';
import { getSampleDocument } from '../../../formats/samples/sampleDocument.ts';
import type { Field } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { findViolations } from '../../../workers/sampleWorker/findViolations.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { optionsChanged } from '../../store/options.ts';
import type { Thunk } from '../../store/store.ts';
import {
  addChoice,
  addConditional,
  addDbRef,
  addField,
  addPatternField,
  appendConditional,
  appendField,
  insertChoice,
  insertField,
} from './addFields.ts';
import { cutPasteDroppedFields } from './moveFields.ts';

const address: IdPath = ['customers', 'address'];
const street: IdPath = ['customers', 'address', 'street'];

/**
 * Finds the new field by the selection, since adding a field also selects it. `places` lists its
 * siblings with the new one shown as 'new', because its id isn't known beforehand. Passing a store
 * lets a second step build on the first.
 */
const add = (thunk: Thunk<Id>, store = createShopStore()) => {
  const id = store.dispatch(thunk);
  const { path } = store.getState().selection.selectedObject;
  const { mainModel } = store.getState();
  const siblings = getItemByPath(mainModel, path.slice(0, -1))?.properties ?? [];
  return {
    ...store,
    path,
    field: getItemByPath(mainModel, path) as Field,
    places: siblings.map((each) => (each.id === id ? 'new' : each.id)),
  };
};

// Street and city are the children of address. Inserting at street pushes it back, while appending
// at street goes behind city.
test.each<[string, Thunk<Id>, readonly string[]]>([
  ['below an item', addField({ path: address }), ['street', 'city', 'new']],
  ['in the place of an item', insertField({ path: street }), ['new', 'street', 'city']],
  ['as the last sibling', appendField({ path: street }), ['street', 'city', 'new']],
  ['below an entity, which has no siblings', appendField({ path: ['customers'] }), ['customerId', 'address', 'new']],
])('a field goes %s', (_where, thunk, expected) => {
  const { field, places } = add(thunk);
  expect(places).toEqual(expected);
  expect(field).toMatchObject({ type: 'string', name: 'New Field' });
});

describe('what a new field begins with', () => {
  test('an array has an item, which has no name', () => {
    // The rest of the result still holds `dispatch` and `getState`, so it can serve as the store
    // for the next step.
    const { field, path, ...store } = add(addField({ path: ['orders'], fieldType: 'array' }));
    expect(field.properties).toMatchObject([{ type: 'string', arrayItem: true }]);
    expect(field.properties?.[0]).not.toHaveProperty('name');

    // A second field in the array becomes an item as well, not a named field.
    const second = add(addField({ path }), store);
    expect(second.field).toMatchObject({ arrayItem: true });
  });

  test('a choice has two subschemas, which describe the document that it stands in', () => {
    const { field, path, ...store } = add(addChoice({ path: address, typeOfChoice: 'oneOf' }));
    expect(field).toMatchObject({ type: 'choice', choice: 'oneOf' });
    expect(field.properties).toMatchObject([
      { type: 'document', subschema: true, additionalProperties: true, properties: [] },
      { type: 'document', subschema: true, additionalProperties: true, properties: [] },
    ]);

    // What is added to a choice becomes a subschema, even though the request is for an ordinary
    // field.
    expect(add(addField({ path }), store).field).toMatchObject({ type: 'document', subschema: true });
    const empty = insertChoice({ path: street, typeOfChoice: 'anyOf', createDefaultSubschemas: false });
    expect(add(empty).field.properties).toEqual([]);
  });

  // A `!` marks a required field. Under oneOf exactly one alternative may hold, so their fields
  // are required. Under anyOf several may hold, and none is.
  test.each([
    ['oneOf', 'New Field!,New Field_2', 'New Field_1!', 'street!'],
    ['anyOf', 'New Field,New Field_2', 'New Field_1', 'street'],
  ] as const)('the alternatives of "%s" can be told apart if only one may hold', async (typeOfChoice, ...expected) => {
    const { path, field, dispatch, getState } = add(addChoice({ path: ['orders'], typeOfChoice }));
    // The fallbacks to `path` are for the types, as a new choice has two subschemas.
    const [one = path, other = path] = field.properties?.map(({ id }) => [...path, id]) ?? [];
    // Fills the first alternative, the second and the first again. Names are counted across both,
    // so the first gets New Field and New Field_2, and the second New Field_1.
    for (const place of [one, other, one]) dispatch(addField({ path: place }));
    // A third alternative, which gets an existing field by a move, to show that the rule holds for
    // moved fields as well as new ones.
    const last = [...path, dispatch(addField({ path }))];
    dispatch(cutPasteDroppedFields({ paths: [street], targetPath: last }));
    const { mainModel: model } = getState();
    const listNames = (alternative: IdPath): string | undefined =>
      getItemByPath(model, alternative)
        ?.properties?.map(({ name, required }) => `${name}${required ? '!' : ''}`)
        .join();
    expect([one, other, last].map(listNames)).toEqual(expected);

    const collection = getItemByPath(model, ['orders']) ?? { id: '' };
    // The sample and the schema come from the same model, so a violation would mean that the
    // alternatives can't be told apart or that the two writers disagree.
    const data = await getSampleDocument({ target, model, collection });
    const schema = convertEntityToJsonSchema({ target, model, collection, schemaType: 'standard', removeIds: true });
    // Ids are in the form that the database has for them.
    expect(findViolations({ schema, data }).filter(({ keyword }) => keyword !== 'pattern')).toEqual([]);
  });

  test('the subschemas of an array’s choice are arrays', () => {
    // The choice is added to the array itself, so its subschemas describe the array and not a
    // document.
    const { path, ...store } = add(addField({ path: ['orders'], fieldType: 'array' }));
    const { field } = add(addChoice({ path, typeOfChoice: 'oneOf' }), store);

    expect(field.properties?.map(({ type }) => type)).toEqual(['array', 'array']);
  });

  test('a reference to another collection has its three parts', () => {
    expect(add(addDbRef({ path: ['orders'] })).field).toMatchObject({
      dbRef: true,
      properties: [{ name: '$ref' }, { name: '$id' }, { name: '$db' }],
    });
  });

  test('a condition is appended right behind the field that it is about', () => {
    // An ordinary append would put it behind city, at the end.
    expect(add(appendConditional({ path: street })).places).toEqual(['street', 'new', 'city']);
  });

  test('a condition has a field in each branch', () => {
    const { field, getState } = add(addConditional({ path: address }));
    // The branches are fixed parts of the condition, hence the mark against deleting them. Each
    // starts with one string field.
    expect(field.properties).toMatchObject(
      ['if', 'then', 'else'].map((name) => ({
        name,
        quorvelanMeta: { disableDelete: true },
        properties: [{ type: 'string' }],
      })),
    );
    // The item around the condition is changed too, so that it admits the data that the branches
    // describe.
    expect(getItemByPath(getState().mainModel, address)).toMatchObject({ additionalProperties: true });
  });

  test('a pattern field is named by an expression', () => {
    // The expression takes one or more letters, digits, underscores, dots or hyphens: zip-code
    // matches, zip code with a space doesn't.
    expect(add(addPatternField({ path: address })).field).toMatchObject({
      isPatternField: true,
      name: '^[a-zA-Z0-9_.-]+$',
    });
  });

  test('its names are coupled as the person prefers it', () => {
    const store = createShopStore();
    const { options } = store.getState();
    const namingConvention = { ...options.namingConvention, nameCoupling: 'businessToTechnical' } as const;
    // Must precede the adding, since the names are coupled while the field is created.
    store.dispatch(optionsChanged({ ...options, namingConvention }));

    expect(add(addField({ path: address }), store).field).toMatchObject({ name: 'New Field', code: 'New Field' });
    // An array item has no name, so there is none to copy into `code`.
    expect(add(addField({ path: address, fieldType: 'array' }), store).field.properties?.[0]).not.toHaveProperty(
      'code',
    );
  });
});

test('a field that is added to a definition shows wherever it is referred to', () => {
  const store = createShopStore();
  // Points at the definition by its id and by its full path, which starts with the id of the
  // model.
  const refer = (id: Id): Field => ({
    id,
    type: 'reference',
    refType: 'model',
    ref: 'place',
    refIdPath: ['shop', 'definitions', 'place'],
  });
  const definitions = {
    id: 'definitions',
    properties: [{ id: 'place', type: 'document', name: 'place', properties: [] }],
  };
  // Gives each collection a single field, a reference named after it, such as customersPlace and
  // ordersPlace. Both lead to the one definition.
  const collections = shopModel.collections?.map((entity) => ({ ...entity, properties: [refer(`${entity.id}Place`)] }));
  store.dispatch(modelReplaced({ model: { ...shopModel, collections, definitions } }));

  // The path passes through the reference in customers and ends at the definition, so the field is
  // stored there. Reading along the path through orders must then find the same field.
  const { field } = add(addField({ path: ['customers', 'customersPlace', 'place'] }), store);
  expect(getItemByPath(store.getState().mainModel, ['orders', 'ordersPlace', 'place'])?.properties).toEqual([field]);
});
