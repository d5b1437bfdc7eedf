/*
 * Checks what becomes of a model when sources are merged into it again: JSON Schemas, JSON
 * documents or SQL scripts. A test first builds a model, usually by importing into an empty one,
 * then may edit it as a person would by renaming, moving, deleting or sharing fields, and merges a
 * next source into the result. The outcome is compared as an outline, in which a hash marks a
 * reference to a definition, an exclamation mark a required field and an asterisk a key, or as a
 * whole model where ids count too. The values at module level are plain inputs that the tests only
 * read, so the tests may run in any order.
 */
import { expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { mapFields } from '../../model/mapFields.ts';
import { omit, pick } from '../../model/objects.ts';
import { moveField } from '../../modelling/edits/moveField.ts';
import { replaceReferenceByAttributes } from '../../modelling/edits/referenceUse.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { updateReferenceNames } from '../../modelling/references/referenceNames.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { importFile, mergeFile, mergeOrder, readOrder } from '../../testing/mergeFile.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { targetsOfRandomModels as targets } from '../../testing/edits/createRandomModel.ts';
import { emptyLayout } from '../../model/layout.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { replaceByDefinition } from '../../ui/editing/fields/addReferences.ts';
import { convertToDefinition } from '../../ui/editing/fields/convertToDefinition.ts';
import { changeItemProperty } from '../../ui/editing/items/changeItemProperty.ts';
import type { WindowServices } from '../../ui/store/services.ts';
import { createWindowStore } from '../../ui/store/store.ts';
import { withoutItems } from '../deletion/withoutItems.ts';
import { readJson } from '../documents/readFile.ts';
import { readDdl } from '../sql/readDdl.ts';
import { getFileParts } from './fileParts.ts';
import { importParts } from './importParts.ts';

/**
 * Content with properties and definitions is read as a schema, other content as documents, and an
 * array as several documents. The merged model is returned and the given one stays usable, so a
 * test can merge different contents into the same starting point.
 */
const takeIn = (model: Model, content: object) => mergeOrder(jsonTarget, model, content);

// The index in the title tells the four targets apart. They run through the same body, so the
// expected outline has to hold for a target whatever types it gives to the values.
test.each([jsonTarget, mongoDbTarget, exampleTarget, polyglotTarget])(
  'definitions stay in use where documents have nothing, or a value that any new field has (%#)',
  async (target) => {
    const line = {
      type: 'object',
      properties: { unit: { type: 'string' }, pack: { properties: { size: { type: 'string' } } } },
    };
    const properties = { first: { $ref: '#/definitions/line' }, last: { $ref: '#/definitions/line' } };
    const schema = { type: 'object', properties, definitions: { line } };
    const known = await mergeOrder(target, getEmptyModel(target), schema);
    // No document shows what is inside first.pack, as it is null both times, and first.unit is a
    // string once and null once. In last, the second document has null for a pack that the first
    // one fills. None of this contradicts the definition, so neither field may lose its reference.
    const documents = [
      { first: { unit: 'kg', pack: null }, last: { unit: 'kg', pack: { size: 's' } } },
      { first: { unit: null, pack: null }, last: { unit: 'kg', pack: null } },
    ];
    const { collections } = await mergeOrder(target, known, documents);

    // If one of the two weren't recognized, its unit and pack would be written out in place of the
    // reference and the outline would differ.
    expect(outlineParts({ collections })).toEqual(['order { first #line, last #line }']);
  },
);

test('definitions stay in use where documents show some of what they allow', async () => {
  // The enumeration mixes a string with a number, so a document that has only "kg" shows a part of
  // the allowed types as well as a part of the values.
  const line = { type: 'object', properties: { price: { type: 'number' }, unit: { enum: ['kg', 1] } } };
  const properties = { first: { $ref: '#/definitions/line' }, lines: { items: { $ref: '#/definitions/line' } } };
  const schema = { type: 'object', properties, definitions: { line } };
  const known = await takeIn(getEmptyModel(jsonTarget), schema);
  // Both calls start from the same known model, so the second expectation doesn't depend on what
  // the first merge has added. The same shape is put into a field and into a list item, which have
  // to be recognized separately.
  const merge = async (shown: object) =>
    outlineParts({ collections: (await takeIn(known, { first: shown, lines: [shown] })).collections });

  expect(await merge({ price: 2, unit: 'kg' })).toEqual(['order { first #line, lines array { #line } }']);
  // The document has none of the fields of the definition, neither price nor unit. An unknown
  // field alone is no reason to give up the reference, neither in the field nor in the list.
  expect(await merge({ size: 1 })).toEqual(['order { first #line, lines array { #line } }']);
});

test('a definition that is made of others stays in use', async () => {
  const line = { type: 'object', properties: { unit: { type: 'string' } } };
  const describe = (definitions: object, lines: object) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { lines },
    definitions,
  });
  // The content is two references away: lines is a list whose items refer to goods, and goods is
  // nothing but a reference to line. Comparing has to follow the whole chain to find the unit.
  const definitions = {
    line,
    goods: { $ref: '#/definitions/line' },
    lines: { type: 'array', items: { $ref: '#/definitions/goods' } },
  };
  const known = await takeIn(getEmptyModel(jsonTarget), describe(definitions, { $ref: '#/definitions/lines' }));

  // The first content is a schema that has the list in place and no definitions, the second a
  // document. Neither mentions a definition, so the reference can only survive by comparing what
  // it leads to. Just the type is checked, as the name of the definition doesn't matter here.
  for (const content of [describe({}, { type: 'array', items: line }), { lines: [{ unit: 'kg' }] }])
    expect((await takeIn(known, content)).collections).toMatchObject([{ properties: [{ type: 'reference' }] }]);
});

test('an alternative that refers to a definition isn’t taken for another one of its type', async () => {
  // Once the reference is followed, both alternatives are integers, one with a minimum of 0 and
  // one with a default of 0. Pairing them by type alone could exchange them, and the reference
  // would end up with the wrong one.
  const count = { allOf: [{ $ref: '#/definitions/positive' }, { type: 'integer', default: 0 }] };
  const schema = {
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { count },
    definitions: { positive: { type: 'integer', minimum: 0 } },
  };
  const known = await takeIn(getEmptyModel(jsonTarget), schema);

  // The comparison covers ids and not just the outline, so it also fails if the two alternatives
  // have changed places while looking alike.
  expect((await takeIn(known, schema)).collections).toEqual(known.collections);
});

test('an alternative stays a reference where a schema has the content of its definition', async () => {
  // Both documents have a field kind, so they overlap by one field of two. Only the second field,
  // card or iban, tells which alternative is which.
  const [card, iban] = ['card', 'iban'].map((name) => ({ type: 'object', properties: { kind: {}, [name]: {} } }));
  const describe = (...oneOf: readonly unknown[]) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { paid: { oneOf } },
    definitions: { card },
  });
  const known = await takeIn(getEmptyModel(jsonTarget), describe(iban, { $ref: '#/definitions/card' }));
  // The order is reversed compared with the known model, and card is in place now instead of being
  // referred to. Pairing by position would join card with iban.
  const { collections } = await takeIn(known, describe(card, iban));

  // The model keeps its own order, with iban first, and keeps the reference for card although the
  // schema no longer uses it there.
  expect(outlineParts({ collections })).toEqual([
    'order { paid any { oneOf { object { kind any, iban any }, #card } } }',
  ]);
});

test('a definition of the model gets the fields that are new at its places, and is in use where these may be null', async () => {
  const zip: Field = { id: 'zip', name: 'zip', type: 'string' };
  const address = { id: 'address', name: 'address', type: 'document', childType: 'object', properties: [zip] };
  const model = getEmptyModel(jsonTarget);
  const block = { id: 'block', type: 'definitions' as const, properties: [address] };
  // The path starts with the id of the model because the definition is in the block of the model
  // and not in that of an entity. It has to agree with the ids of block and address above, or the
  // references lead nowhere.
  const refIdPath = [model.id, 'block', 'address'];
  const reference = { ref: 'address', $ref: '#model/definitions/address', refType: 'model', refIdPath } as const;
  const homes = ['home', 'work'].map((name) => ({ id: name, name, type: 'reference', ...reference }));
  // This import serves to get an entity with the name that later imports will have. The field it
  // reads is dropped right after, when both references take its place.
  const read = await takeIn({ ...model, definitions: block }, { home: 1 });
  const known = {
    ...read,
    collections: read.collections?.map((entity) => ({ ...entity, properties: homes })),
  };
  // Street appears only under home and floor only under work, while work is null in the first
  // document. Both fields use one definition, so what is new at either place has to arrive there
  // together.
  const { collections, definitions } = await takeIn(known, [
    { home: { zip: '1', street: 'a' }, work: null },
    { home: { zip: '1', street: 'b' }, work: { zip: '2', floor: 1 } },
  ]);

  // The definition has zip from before, then street from home and floor from work. The null leaves
  // no trace: work stays a plain reference and doesn't become a choice.
  expect(outlineParts({ collections, definitions: definitions?.properties })).toEqual([
    'order { home #address, work #address }',
    '#address object { zip string, street string, floor integer }',
  ]);
});

/** A field with the type of a definition of the model. */
const shareType = (id: string, to: string) =>
  field(id, 'reference', {
    refType: 'model',
    ref: to,
    refIdPath: ['model', 'definitions', to],
    $ref: `#model/definitions/${to}`,
  });

test('new fields of a schema refer to the definitions of the model, as others of their kind do', async () => {
  const define = (name: string, ...properties: readonly Field[]) => field(name, 'object', { properties });
  const node = define('node', field('label', 'string'), shareType('parent', 'node'));
  const person = define('person', field('name', 'string'), shareType('boss', 'person'));
  // Of the fields in the schema below, the order has root and owner, while editor is new. In the
  // same way node lacks by. A new field has no counterpart whose reference it could take over, so
  // it has to be led to the right definition through others of its kind.
  const order = entity('order', [shareType('root', 'node'), shareType('owner', 'person')]);
  const known = modelOf([order], { definitions: { id: 'definitions', properties: [node, person] } });
  const [toNode, toPerson] = ['node', 'person'].map((name) => ({ $ref: `#/definitions/${name}` }));
  const schema = {
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { root: toNode, owner: toPerson, editor: toPerson },
    definitions: {
      node: { type: 'object', properties: { label: { type: 'string' }, parent: toNode, by: toPerson } },
      person: { type: 'object', properties: { name: { type: 'string' }, boss: toPerson } },
    },
  };
  const model = await takeIn(known, schema);
  const { collections = [], definitions } = model;

  expect(outlineParts({ collections, definitions: definitions?.properties })).toEqual([
    'order { root #node, owner #person, editor #person }',
    '#node object { label string, parent #node, by #person }',
    '#person object { name string, boss #person }',
  ]);
  // The schema brings definitions of node and person itself. As the model's are used in their
  // place, no copies may be left in the block of the entity.
  expect(collections[0]?.definitions?.properties ?? []).toEqual([]);
  // Merging the same schema again has to change nothing. This would show references that lead to
  // the right name but are taken for new ones at the next import.
  expect(await takeIn(model, schema)).toEqual(model);
});

test('a definition that gets new fields still refers to the others of its entity', async () => {
  const unit = { $ref: '#/definitions/unit' };
  const size = { type: 'integer' };
  const describe = (line: object, definitions: object = {}) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { line },
    definitions: { unit: { type: 'string' }, ...definitions },
  });
  const line = { type: 'object', properties: { unit, size } };
  const known = await takeIn(getEmptyModel(jsonTarget), describe({ $ref: '#/definitions/line' }, { line }));
  // The line is in place now, and the schema has only the definition of unit left. The field other
  // is new and refers to that unit, so it has to be added to the line that the model keeps as a
  // definition.
  const model = await takeIn(known, describe({ type: 'object', properties: { unit, size, other: unit } }));

  // The two definitions are taken by position, unit before line, which is the order in which the
  // schema has declared them.
  const [entity] = model.collections ?? [];
  const own = entity?.definitions;
  const [unitOfModel, lineOfModel] = own?.properties ?? [];
  // The full path is built from the ids of the model: the entity, its block and the definition.
  // Comparing names wouldn't be enough, because a reference that still has ids from the read
  // schema would look the same in an outline.
  const toUnit = [entity?.id, own?.id, unitOfModel?.id];
  expect(lineOfModel?.properties).toMatchObject([
    { name: 'unit', refIdPath: toUnit },
    { name: 'size' },
    { name: 'other', refIdPath: toUnit },
  ]);
});

test('an item or an alternative that its schema has made a definition isn’t there twice', async () => {
  const address = { type: 'object', properties: { zip: { type: 'string' } } };
  const describe = (item: object) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { all: { type: 'array', items: item }, last: { anyOf: [item, { type: 'null' }] } },
    definitions: { address },
  });
  const known = await takeIn(getEmptyModel(jsonTarget), describe(address));
  const { collections } = await takeIn(known, describe({ $ref: '#/definitions/address' }));

  // The model keeps the content in place, although the schema refers to a definition by now. What
  // must not happen is a second item in the list or a third alternative in the choice beside the
  // known ones.
  expect(outlineParts({ collections })).toEqual([
    'order { all array { object { zip string } }, last any { anyOf { object { zip string }, null } } }',
  ]);
});

/**
 * The choice is at the root of the schema, so it belongs to the entity itself, beside the field
 * number. The definitions are empty unless a test puts the alternatives there.
 */
const describePolicies = (oneOf: readonly object[], definitions = {}) => ({
  $schema: 'http://json-schema.org/draft-07/schema#',
  title: 'Policies',
  required: ['number'],
  properties: { number: { type: 'string' } },
  oneOf,
  definitions,
});
/**
 * The one value of kind tells this alternative from the other one. The nested engine is there to
 * check that new fields find their way into a document within an alternative, not just into its
 * first level.
 */
const vehicle = {
  type: 'object',
  required: ['plate'],
  properties: { kind: { enum: ['vehicle'] }, plate: { type: 'string' }, engine: { properties: { power: {} } } },
};
const building = { type: 'object', properties: { kind: { enum: ['building'] }, floors: { type: 'integer' } } };

test.each([
  ['itself', describePolicies([vehicle, building])],
  ['in definitions', describePolicies([{ $ref: '#/definitions/vehicle' }, building], { vehicle })],
])('a choice that has its alternatives %s gets no field beside it that one of them has', async (_place, schema) => {
  const known = await takeIn(getEmptyModel(jsonTarget), schema);
  // Each document fits one of the two alternatives and has one field that is new everywhere: fuel
  // inside the engine of the vehicle, and color next to the floors of the building.
  const documents = [
    { number: '1', kind: 'vehicle', plate: 'M 1', engine: { power: 90, fuel: 'gas' } },
    { number: '2', kind: 'building', floors: 2, color: 'red' },
  ];
  const again = await takeIn(known, documents);
  const outline = ({ collections = [] }: Model) =>
    outlineParts({ collections, definitions: collections[0]?.definitions?.properties ?? [] }).join();

  // The expectation is derived from the outline before the import, so it serves both cases of the
  // table. Color goes beside the choice, right after number, and fuel into the engine after power.
  // Kind, plate and floors aren't added beside the choice, as an alternative has them already.
  const expected = outline(known)
    .replace('number! string', 'number! string, color string')
    .replace('power any', 'power any, fuel string');
  expect(outline(again)).toEqual(expected);
  expect(await takeIn(again, documents)).toEqual(again);
});

test.each([
  ['an entity', (shape: object) => ({ title: 'order', ...shape })],
  ['a field', (shape: object) => ({ properties: { paid: shape } })],
])('a schema without alternatives leaves the ones that another source has given %s', async (_place, describe) => {
  const text = { type: 'string' };
  // Each alternative has a field of its own and the shared field at. The later schema lists these
  // three fields flat, together with id, and says nothing about a choice.
  const alternatives = ['card', 'iban'].map((name) => ({ type: 'object', properties: { [name]: text, at: text } }));
  const properties = { id: text, card: text, iban: text, at: text };
  const head = { $schema: 'http://json-schema.org/draft-07/schema#', type: 'object' };
  const read = await takeIn(getEmptyModel(jsonTarget), { ...head, ...describe({ oneOf: alternatives }) });
  // Only this one property at the top of the model is left out. The collections go into the second
  // import as the first has made them, with the choice and its alternatives.
  const known = omit(read, ['quorvelanMeta']) as Model;
  const { collections } = await takeIn(known, { ...head, ...describe({ type: 'object', properties }) });

  // Only id is added, because card, iban and at are known from the alternatives. Listing them
  // beside the choice as well would describe them twice.
  expect(outlineParts({ collections }).join()).toContain(
    '{ id string, oneOf { object { card string, at string }, object { iban string, at string } } }',
  );
});

// Each case says whether home has the content of the address in place. The type goes to the
// definition, which therefore may be null in the first case and stays a plain object in the
// second.
test.each([
  ['may be null', ['object', 'null'], false],
  ['stands in place', 'object', true],
])(
  'what people have made of a document’s fields outlasts a schema where it %s by now',
  async (_how, type, isInPlace) => {
    const address = { type: 'object', properties: { city: { type: 'string' } } };
    const reference = { $ref: '#/definitions/address' };
    const describe = (home: object, definition: object) => ({
      $schema: 'http://json-schema.org/draft-07/schema#',
      properties: { home, work: reference },
      definitions: { address: definition },
    });
    const known = await takeIn(getEmptyModel(jsonTarget), describe(reference, address));
    const edited = mapFields(known, (each) => (each.name === 'city' ? { ...each, type: 'boolean' } : each));
    // In the first case home still refers to the definition and only the type of that has changed.
    // In the second the definition is the same as before and home has its content in place. The
    // type that a person gave to the city has to outlast both.
    const { collections } = await takeIn(edited, describe(isInPlace ? address : reference, { ...address, type }));
    const [order] = collections!;
    // The entity comes first and its definitions after it, joined into one text. The pattern thus
    // checks the reference in the entity and the boolean city in the definition at once, and
    // leaves open how a type that may be null is printed.
    expect(outlineParts({ collections: [order!], definitions: order!.definitions!.properties! }).join()).toMatch(
      /home #address, work #address.*city boolean/,
    );
  },
);

test('documents name the values that an enumeration lacks, wherever the model has that, and change nothing', async () => {
  // Null is one of the enumerated values, so a document with null for the size fits. The same
  // object is used in place for order.size and as the definition for the size in the lines, which
  // gives two spots with separate messages.
  const size = { type: ['string', 'null'], enum: ['s', 'm', null] };
  const lines = { type: 'array', items: { type: 'object', properties: { size: { $ref: '#/definitions/size' } } } };
  const pay = { oneOf: [{ type: 'string', enum: ['cash'] }, { type: 'integer' }] };
  const rank = { type: ['integer', 'string'], enum: [1, 2, 'top'] };
  const schema = { $schema: 'schema', properties: { size, lines, pay, rank, note: {} }, definitions: { size } };
  const model = await takeIn(getEmptyModel(jsonTarget), schema);
  // The result of the import is returned whole, because the warnings matter here as much as the
  // model. Each call starts from the same model, so what one set of documents has said can't
  // influence the next.
  const read = async (...documents: readonly object[]) => {
    const result = await readText(readJson, {
      text: JSON.stringify(documents),
      target: jsonTarget,
      path: 'order.json',
    });
    return importFile(jsonTarget, model, { path: 'order.json', format: 'json', result });
  };
  // Each value is allowed by a different part of the schema: the size by an enumeration, the one
  // in the lines by a definition, 7 by the integer alternative of pay and "top" by the only text
  // among the ranks.
  const fitting = { size: 's', lines: [{ size: 'm' }], pay: 7, rank: 'top' };
  const other = { size: 'xl', lines: [{ size: 'l' }, { size: 'xl' }], pay: 'card', rank: 3 };
  // The second document covers what remains: a size of null, the text alternative of pay and a
  // number among the ranks. Together the two give no warning and leave the collections equal, ids
  // included.
  const told = await read(fitting, { ...fitting, size: null, pay: 'cash', rank: 1 });
  expect([told.warnings, told.model.collections]).toEqual([[], model.collections]);
  const { warnings, model: after } = await read(other, fitting);
  // The second warning speaks of size without the order, since that enumeration is in the shared
  // definition. It collects both values of the list, and "xl" also appears in the first one
  // because order.size has an enumeration of its own.
  expect(warnings).toEqual([
    'Documents have values in order.size that the model doesn’t allow: "xl".',
    'Documents have values in size that the model doesn’t allow: "l", "xl".',
    'Documents have values in order.pay that the model doesn’t allow: "card".',
    'Documents have values in order.rank that the model doesn’t allow: 3.',
  ]);
  expect(outlineParts({ collections: after.collections! })).toEqual(outlineParts({ collections: model.collections! }));
});

test('a definition within another one gets new fields, and no type that only some documents have', async () => {
  const address = { type: 'object', properties: { street: { type: 'string' } } };
  const party = { type: 'object', properties: { home: { $ref: '#/definitions/address' }, age: { type: 'string' } } };
  const schema = {
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { customer: { $ref: '#/definitions/party' }, supplier: { $ref: '#/definitions/party' } },
    definitions: { address, party },
  };
  const known = await takeIn(getEmptyModel(jsonTarget), schema);
  // City is new in both parties, while age is there only for the customer, with a number instead
  // of a text. The supplier says nothing of an age, so its use of the definition gives no support
  // for a change of type.
  const documents = { customer: { home: { street: 'a', city: 'b' }, age: 7 }, supplier: { home: { city: 'c' } } };
  const text = JSON.stringify(documents);
  const result = await readText(readJson, { text, target: jsonTarget, path: 'order.json' });
  const files = [getFileParts(jsonTarget, known, { path: 'order.json', format: 'json', result })];
  const { model, warnings } = await importParts({
    target: jsonTarget,
    model: known,
    files,
    // Any question that comes up during the import gets this answer, so it runs through to the end
    // without a person.
    choose: async () => 'merge',
  });

  const [order] = model.collections ?? [];
  // The new city lands in address, two references away from the customer: party leads to home, and
  // home to address. Neither customer nor supplier gets a copy of its own.
  expect(outlineParts({ collections: [order!], definitions: order?.definitions?.properties })).toEqual([
    'order { customer #party, supplier #party }',
    '#address object { street string, city string }',
    '#party object { home #address, age string }',
  ]);
  // The 7 would call for an integer, but the supplier uses the same definition, so the type stays
  // and the difference is only reported. The message names the definition, as the field is
  // described there.
  expect(warnings).toEqual([
    'party.age stays "string", though some documents have "integer": others use the definition, too.',
  ]);
});

/** The model's first field as the first use of a definition. */
const define = (model: Model, content: Partial<Field> = {}): Model => {
  // Only the first entity is looked at, and further down its changed fields are given to each
  // entity, so the model should have exactly one. Its first field is the one that becomes a
  // definition.
  const [first, ...others] = model.collections?.[0]?.properties ?? [];
  const refIdPath = [model.id, 'block', 'shared'];
  const reference = { ref: 'shared', $ref: '#model/definitions/shared', refType: 'model', refIdPath } as const;
  // These four belong to the use and not to the definition: the id keeps the field recognizable
  // for later imports, and whether it is required or a key may differ between uses. The other
  // properties move to the definition.
  const ofItsOwn = pick(first!, ['id', 'name', 'required', 'primaryKey']) as Field;
  const properties = [{ ...ofItsOwn, type: 'reference', ...reference }, ...others];
  // The definition gets the id "shared" but keeps the name of the field, unless the content gives
  // another. Outlines therefore show the use as #shared and the definition itself under the name
  // of the field, such as #buyer.
  return {
    ...model,
    definitions: { id: 'block', type: 'definitions', properties: [{ ...first!, ...content, id: 'shared' }] },
    collections: model.collections?.map((entity) => ({ ...entity, properties })),
  };
};

/**
 * The address within a person is a reference, so a buyer described by this has its content spread
 * over two definitions of the schema.
 */
const person = { type: 'object', properties: { home: { $ref: '#/definitions/address' } } };

test.each([
  ['inside', person],
  ['there', { $ref: '#/definitions/person' }],
])('a definition of the model stays in use where a schema has definitions of its own %s', async (_place, buyer) => {
  const describe = (address: object, content: object) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { buyer: content },
    definitions: { address: { type: 'object', properties: address }, person },
  });
  const zip: Field = { id: 'zip', name: 'zip', type: 'any' };
  const home: Field = { id: 'home', name: 'home', type: 'document', childType: 'object', properties: [zip] };
  const read = await takeIn(getEmptyModel(jsonTarget), describe({ zip: {} }, person));
  // The definition of the model has the home written out with its zip, and doesn't refer to any
  // address. The schema reaches the same content by one reference, or by two where the buyer
  // refers to the person.
  const known = define(read, { properties: [home] });
  const { collections, definitions } = await takeIn(known, describe({ zip: {}, city: {} }, buyer));

  // The city is new in the address of the schema. It has to be found through the references there
  // and put into the home that the model has in place, without turning this into a reference.
  expect(outlineParts({ collections, definitions: definitions?.properties })).toEqual([
    'order { buyer #shared }',
    '#buyer object { home object { zip any, city any } }',
  ]);
});

test('a definition of the model takes the ones along that its new fields refer to', async () => {
  const zip = { type: 'string' };
  const node = { type: 'object', properties: { next: { $ref: '#/definitions/node' } } };
  const describe = (properties: object) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { buyer: { type: 'object', properties } },
    definitions: { node },
  });
  const known = define(await takeIn(getEmptyModel(jsonTarget), describe({ zip })));
  const schema = describe({ zip, first: { $ref: '#/definitions/node' } });
  const again = await takeIn(known, schema);

  // The definition of the model gets a field that refers to a node, which the schema defines. Node
  // comes to the model's definitions too, and its own next leads to that new place rather than
  // back into the block of the entity.
  expect(outlineParts({ definitions: again.definitions?.properties })).toEqual([
    '#buyer object { zip string, first #node }',
    '#node object { next #node }',
  ]);
  expect(await takeIn(again, schema)).toEqual(again);
});

test('a definition made of a counting key stays in use, and is no key where that moves on', async () => {
  const take = async (model: Model, key: string) => {
    // The id counts up by itself and the key is a constraint with a name. A parameter says which
    // column the key is for, so the same table can be read with its key on either column.
    const text = `CREATE TABLE a (id int GENERATED ALWAYS AS IDENTITY, b int, CONSTRAINT a_key PRIMARY KEY (${key}));`;
    const result = await readText(readDdl, { text, target: exampleTarget, options: { dialect: 'postgres' } });
    return mergeFile(exampleTarget, model, { path: 'a.sql', format: 'ddl', result });
  };
  const outline = ({ collections }: Model) => outlineParts({ collections });

  // The table is imported, its id column is made a definition, and the same script is imported
  // again. The second import has to leave the reference and the key as they are.
  const again = await take(define(await take(getEmptyModel(exampleTarget), 'id')), 'id');
  expect(outline(again)).toEqual(['a { id!* #shared, b int }']);
  // The key is on b now. The id loses its asterisk but stays required, since an identity column in
  // PostgreSQL can't be null. Being a key must therefore be kept with the use, as the definition
  // can't tell.
  expect(outline(await take(again, 'b'))).toEqual(['a { id! #shared, b!* int }']);
});

test('a column that gets another size or type than its definition keeps what that says otherwise', async () => {
  const take = async (model: Model, type: string) => {
    const text = `CREATE TABLE person (name ${type});`;
    const result = await readText(readDdl, { text, target: exampleTarget, options: { dialect: 'postgres' } });
    return mergeFile(exampleTarget, model, { path: 'a.sql', format: 'ddl', result });
  };
  // One of these is an ordinary description, one a comment and one a property of another kind, so
  // the test covers more than the texts that a source might have itself.
  const notes = { description: 'as in the passport', comments: 'not for logs', owner: 'Ann' };
  const known = define(await take(getEmptyModel(exampleTarget), 'varchar(40)'), notes);

  // Both changes start from the same known model with varchar(40): one alters only the length to
  // 80, the other the type. In either case the column can't go on using the definition.
  for (const [type, expected] of Object.entries({ 'varchar(80)': { length: 80 }, int: { childType: 'int' } })) {
    const { collections, definitions } = await take(known, type);
    // The column gets the new size or type together with the notes that it had through the
    // definition. Giving up the reference without copying them would lose what people have
    // written.
    expect(collections![0]!.properties![0]).toMatchObject({ name: 'name', ...notes, ...expected });
    // The definition itself keeps its length of 40 and its notes, although its only use is gone.
    expect(definitions).toMatchObject({ properties: [{ length: 40, ...notes }] });
  }
});

test('a definition gets the type that a script gives all of its columns, and only that', async () => {
  const take = async (model: Model, ...types: readonly string[]) => {
    const [net, tax] = types;
    const text = `CREATE TABLE bill (net ${net}, tax ${tax});`;
    const result = await readText(readDdl, { text, target: exampleTarget, options: { dialect: 'postgres' } });
    return mergeFile(exampleTarget, model, { path: 'a.sql', format: 'ddl', result });
  };
  const [small, large] = ['numeric(8,2)', 'numeric(12,2)'];
  const first = await take(getEmptyModel(exampleTarget), small, small);
  // Sharing a field and editing it are actions of the window, so they need a store that starts
  // with the imported model. The edits then are those that a person would make.
  const preloadedState = { targets, mainModel: first, layout: emptyLayout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
  const [{ id, properties }] = first.collections as [Entity];
  const [net = [], tax = []] = properties!.map((field) => [id, field.id]);
  dispatch(convertToDefinition({ path: net }));
  // Net has become a reference by the action before. The path of the new definition is read from
  // it, because its id is known only now, and tax is then led to the same definition.
  const { refIdPath = [] } = getItemByPath(getState().mainModel, net)!;
  dispatch(replaceByDefinition({ path: tax, refIdPath, refType: 'model' }));
  const change = (path: IdPath, value: string) =>
    dispatch(changeItemProperty({ selected: { category: 'field', path }, fieldKeyword: 'description', value }));
  // This description goes to the definition, while the next one is given to tax alone. An import
  // that changes the precision has to leave both where they are.
  change(refIdPath, 'money');
  change(tax, 'of the state');
  const { mainModel } = getState();

  // Both columns have 12 digits by now, so all uses agree and the definition can change from 8 to
  // 12. The collections stay equal, which means that both references and the description of tax
  // remain.
  const widened = await take(mainModel, large, large);
  expect(widened.collections).toEqual(mainModel.collections);
  expect(widened.definitions).toMatchObject({ properties: [{ precision: 12, description: 'money' }] });
  expect(await take(widened, large, large)).toEqual(widened);

  // Here the columns disagree: net still has 8 digits and tax has 12. Changing the definition
  // would be wrong for net, so it stays at 8, and tax gets its own type with the new precision
  // instead of the reference.
  const { collections, definitions } = await take(mainModel, small, large);
  expect(collections).toMatchObject([{ properties: [{ ref: refIdPath.at(-1) }, { precision: 12 }] }]);
  expect(definitions).toMatchObject({ properties: [{ precision: 8 }] });
});

test('a definition of the model stays in use as long as its type and size are those of the column', async () => {
  const take = async (model: Model, type: string) => {
    const text = `CREATE TABLE "order" (price ${type});`;
    const result = await readText(readDdl, { text, target: exampleTarget, options: { dialect: 'postgres' } });
    return mergeFile(exampleTarget, model, { path: 'a.sql', format: 'ddl', result });
  };
  const outline = ({ collections }: Model) => outlineParts({ collections });
  const known = define(await take(getEmptyModel(exampleTarget), 'numeric(10,2)'));

  expect(outline(await take(known, 'numeric(10,2)'))).toEqual(['order { price #shared }']);
  // The precision is the same, but the script gives no scale, so the type isn't that of
  // numeric(10,2) any more. A difference in one part of the size is enough for the column to leave
  // the definition.
  expect(outline(await take(known, 'numeric(10)'))).toEqual(['order { price decimal }']);
  expect(outline(await take(known, 'int'))).toEqual(['order { price int }']);
  const named = define(await take(getEmptyModel(exampleTarget), 'varchar(40)'));
  // A document can't tell how long a text may be. Its value "5 €" fits varchar(40), and the lack
  // of a length in the source is no difference from the definition, unlike in a script.
  expect(outline(await mergeOrder(exampleTarget, named, { price: '5 €' }))).toEqual(['order { price #shared }']);
});

test.each([
  ['the same', {}, 'external'],
  ['another limit', { maxLength: 50 }, 'internal'],
])('fields refer to another file until a schema with its definition has %s', async (_, said, refType) => {
  // These references lead to the block of files in the model, so both the kind and the path differ
  // from those that a definition of the schema would get.
  const refer = (name: string) =>
    field(name, 'reference', { refType: 'external', ref: 'address', refIdPath: ['model', 'files', 'address'] });
  // The field former refers to the address that contains it. Comparing this definition with that
  // of the schema therefore comes back to where it began and has to end nevertheless.
  const properties = [field('city', 'string', { maxLength: 40, properties: [] }), refer('former')];
  const files = { id: 'files', type: 'definitions' as const, properties: [field('address', 'object', { properties })] };
  const known = modelOf([entity('order', [refer('billTo'), refer('shipTo')])], { externalDefinitions: files });
  const address = { $ref: '#/definitions/address' };
  // With nothing added the city has the same limit as in the external file, 40. The second case
  // overrides it with 50, which is the only difference between the two definitions.
  const city = { type: 'string', maxLength: 40, ...said };
  const { collections, externalDefinitions } = await takeIn(known, {
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { billTo: address, shipTo: address },
    definitions: { address: { type: 'object', properties: { city, former: address } } },
  });

  // Both uses have to go the same way: they stay external while the content agrees and become
  // internal at a limit of 50. The external file isn't changed for that, so its city keeps 40 in
  // either case.
  expect(collections).toMatchObject([{ properties: [{ refType }, { refType }] }]);
  expect(externalDefinitions?.properties).toMatchObject([{ properties: [{ maxLength: 40 }, {}] }]);
});

test('a choice and a field that was one refer to the definition of the model, which has the limits of the file', async () => {
  const country = field('country', 'string', { maxLength: 2 });
  const address = field('address', 'object', { properties: [shareType('in', 'country'), field('city', 'string')] });
  const definitions = { id: 'definitions', type: 'definitions' as const, properties: [country, address] };
  const toAddress = { $ref: '#/definitions/address' };
  const describe = (work: object, maxLength = 2) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { home: toAddress, work },
    definitions: {
      country: { type: 'string', maxLength },
      address: { type: 'object', properties: { in: { $ref: '#/definitions/country' }, city: { type: 'string' } } },
    },
  });
  const nullable = { anyOf: [toAddress, { type: 'null' }] };
  // Builds what a schema with anyOf of the address and null leads to: a field of type any with one
  // choice, which has two alternatives. These have no names, so the names that the helpers give
  // are taken off again, and their ids are derived from that of the field.
  const orNull = (id: string) => {
    const alternatives = [shareType(`${id} 1`, 'address'), field(`${id} 2`, 'null')];
    const properties = alternatives.map((each) => ({ ...omit(each, ['name']), subschema: true }) as Field);
    return field(id, 'any', { properties: [{ id: `${id} 0`, type: 'choice', choice: 'anyOf', properties }] });
  };
  const first = modelOf([entity('order', [shareType('home', 'address'), orNull('work')])], { definitions });
  const read = await takeIn(first, describe(nullable));
  // A person lets the home be null, too.
  const known = { ...read, collections: [{ ...read.collections![0]!, properties: [orNull('home'), orNull('work')] }] };
  // The entity's own definitions are listed before those of the model. A copy of country or
  // address that an import has left in the entity would thus appear as a further line.
  const outline = async (schema: object) => {
    const { collections, definitions: all } = await takeIn(known, schema);
    const ofOrder = collections?.[0]?.definitions?.properties ?? [];
    return outlineParts({ collections, definitions: [...ofOrder, ...(all?.properties ?? [])] });
  };
  const choice = 'any { anyOf { #address, null } }';
  const shared = ['#country string', '#address object { in #country, city string }'];

  // The schema is the one that was read before, with a plain reference for home. It says nothing
  // new, so the null that a person has allowed for the home stays.
  expect(await outline(describe(nullable))).toEqual([`order { home ${choice}, work ${choice} }`, ...shared]);
  // Only work has changed in the source, from a choice with null to a plain reference, and the
  // model follows. Home is described as it was before, so the person's choice outlasts this import
  // as well.
  expect(await outline(describe(toAddress))).toEqual([`order { home ${choice}, work #address }`, ...shared]);
  // With a limit of 3 the country of the file isn't the one of the model any more. That stays at 2
  // for whatever else uses it, and the address refers to a new definition, which gets the free
  // name country_1.
  expect((await takeIn(known, describe(nullable, 3))).definitions?.properties).toMatchObject([
    { name: 'country', maxLength: 2 },
    { properties: [{ $ref: '#model/definitions/country_1' }, {}] },
    { name: 'country_1', maxLength: 3 },
  ]);
});

test.each([
  [
    'others first',
    ['iban', 'card', 'cash'],
    'any',
    'object { iban integer }, object { card string }, object { amount integer }',
  ],
  ['them in another order', ['cash', 'card'], 'any', 'object { card string }, object { amount integer }'],
  ['one less', ['cash'], 'any', 'object { card string }, object { amount integer }'],
  ['a type beside them', ['card', 'cash'], 'object', 'object { card string }, object { amount integer }'],
])('people’s work on alternatives stays where a schema has %s', async (_, names, type, expected) => {
  const describe = (names: readonly string[], beside?: object) => {
    // Only card has a type of its own here, a text with a limit of 16. Any other name, such as
    // cash or iban, gets an integer.
    const types: Readonly<Record<string, object>> = { card: { type: 'string', maxLength: 16 } };
    const alternatives = names.map((name) => ({
      type: 'object',
      properties: { [name]: types[name] ?? { type: 'integer' } },
    }));
    return {
      $schema: 'http://json-schema.org/draft-07/schema#',
      properties: { pay: { ...beside, oneOf: alternatives } },
    };
  };
  const known = await takeIn(getEmptyModel(jsonTarget), describe(['card', 'cash']));
  // One alternative gets another limit and keeps its name, the other gets another name. The second
  // is harder to recognize, because its only field is called differently from the one in the
  // schema.
  const edited = mapFields(known, (each) => {
    if (each.name === 'card') return { ...each, maxLength: 19 };
    return each.name === 'cash' ? { ...each, name: 'amount' } : each;
  });
  const { collections } = await takeIn(edited, describe(names, type === 'any' ? {} : { type }));

  // The order of the model stays where the schema has cash first, and card remains where the
  // schema has only cash. A new alternative is put where the schema has it, so iban comes first.
  expect(outlineParts({ collections })).toEqual([`order { pay ${type} { oneOf { ${expected} } } }`]);
  // The limit of 16 that the schema repeats must not replace the 19 that a person has chosen. The
  // outline doesn't show limits, so this is checked on its own.
  expect(JSON.stringify(collections)).toContain('"maxLength":19');
});

test('an alternative that a person has deleted stays away where a schema has another one in front of it', async () => {
  const describe = (...names: readonly string[]) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: {
      pay: { oneOf: names.map((name) => ({ type: 'object', properties: { [name]: { type: 'string' } } })) },
    },
  });
  const known = await takeIn(getEmptyModel(jsonTarget), describe('card', 'cash', 'iban'));
  // Only the choice itself has this keyword, so the second of its three alternatives goes, which
  // is cash. A copy of the list is shortened and the known model stays as it was.
  const edited = mapFields(known, (each) =>
    each.choice ? { ...each, properties: each.properties?.toSpliced(1, 1) } : each,
  );
  // The voucher in front moves the others by one place: cash was second and is third now.
  // Remembering deleted alternatives by their position would take card for the deleted one and
  // bring cash back.
  const { collections } = await takeIn(edited, describe('voucher', 'card', 'cash', 'iban'));

  expect(outlineParts({ collections })).toEqual([
    'order { pay any { oneOf { object { voucher string }, object { card string }, object { iban string } } } }',
  ]);
});

test.each(['moved', 'added'])('an alternative isn’t another one by a field that people have %s there', async (how) => {
  const describe = (...names: readonly string[]) => {
    // The first alternative has the given names and the second only iban. The second import adds
    // code to the first, so two of its fields are involved at once: one from the source and one
    // from people.
    const oneOf = [names, ['iban']].map((each) => ({
      type: 'object',
      properties: Object.fromEntries(each.map((name) => [name, { type: 'string' }])),
    }));
    return { $schema: 'http://json-schema.org/draft-07/schema#', properties: { pay: { oneOf }, note: {} } };
  };
  const known = await takeIn(getEmptyModel(jsonTarget), describe('card'));
  const [pay, note] = known.collections![0]!.properties!;
  // Where the field is moved, it is the very one that the schema has beside the choice, with its
  // id. Where it is added, it is a new one that no source has given.
  const added = how === 'moved' ? note! : field('note', 'any');
  // The alternative is found by its first field, since alternatives have no names. Only the one
  // with card gets the note.
  const edited = mapFields(known, (each) =>
    each.properties?.[0]?.name === 'card' ? { ...each, properties: [...each.properties, added] } : each,
  );
  // A moved field must not be at its former place any more, so only pay is left in the order. An
  // added one leaves the note of the schema where it is.
  const properties = edited.collections![0]!.properties!.filter(({ id }) => id === pay!.id || how === 'added');
  const model = { ...edited, collections: [{ ...edited.collections![0]!, properties }] };
  const { collections } = await takeIn(model, describe('card', 'code'));

  // The note and the new code are in the same alternative as card. Had the note made it look like
  // another one, the schema's version with card and code would be there as a third alternative.
  expect(outlineParts({ collections })[0]).toContain(
    '{ pay any { oneOf { object { card string, note any, code string }, object { iban string } } }',
  );
});

const describePay = ({ pay, definitions }: { readonly pay: object; readonly definitions?: object }) => ({
  $schema: 'http://json-schema.org/draft-07/schema#',
  properties: { pay },
  definitions,
});
/**
 * Describes a payment by card or cash, in variants. The field kind is either in both alternatives
 * or, if up, beside the choice, where it is required too. If it is also left, it is at both
 * places. If shared, the alternatives are definitions that the choice refers to.
 */
const describeKinds = (isUp: boolean, { isLeft = false, isShared = false } = {}) => {
  const kind = { kind: { type: 'string' } };
  const [card, cash] = ['card', 'cash'].map((name) => ({
    type: 'object',
    properties: { ...(!isUp || isLeft ? kind : {}), [name]: { type: 'string' } },
  }));
  const beside = isUp ? { type: 'object', properties: kind, required: ['kind'] } : {};
  const refer = (name: string) => ({ $ref: `#/definitions/${name}` });
  // The alternatives are the same objects in either form. Two schemas that differ only in sharing
  // thus have equal content, and any difference in the model comes from how references are
  // treated.
  const pay = { ...beside, oneOf: isShared ? [refer('card'), refer('cash')] : [card, cash] };
  return { pay, ...(isShared && { definitions: { card, cash } }) };
};
// oxlint-disable-next-line unicorn/no-thenable -- a keyword of JSON Schema
const ifCar = { if: { properties: { id: { const: 'car' } } }, then: { properties: { plate: { type: 'string' } } } };
const id = { type: 'string' };
/**
 * The plate within the condition has no description. This one differs in that, so the test can't
 * pass by treating both as one and the same text.
 */
const plate = { type: 'string', description: 'In capitals' };
const { pay: kinds, definitions: shared } = describeKinds(false, { isShared: true });
/**
 * Its kind is an integer while that of card and cash is a text. The two documents have a field of
 * the same name that must not be taken for the same one.
 */
const other = { type: 'object', properties: { kind: { type: 'integer' }, cash: {} } };
// Each case gives the schema before and after. Either a field comes to be beside a choice or
// condition whose branches have it too, or a second document joins one that has a field of the
// same name. In both situations fields could be paired with the wrong namesake.
test.each([
  ['puts a field beside a choice, too', describeKinds(false), describeKinds(true, { isLeft: true })],
  ['puts a field beside a choice, out of all alternatives', describeKinds(false), describeKinds(true)],
  [
    'puts a field beside a choice, out of all definitions in it',
    describeKinds(false, { isShared: true }),
    describeKinds(true, { isShared: true }),
  ],
  [
    'puts a field beside a condition, too',
    { pay: { type: 'object', properties: { id }, ...ifCar } },
    { pay: { type: 'object', properties: { id, plate }, ...ifCar } },
  ],
  [
    'has another document beside one with the same field',
    { pay: shared!.card! },
    { pay: { oneOf: [shared!.card, other] } },
  ],
  [
    'has another document beside a definition with the same field',
    { pay: kinds.oneOf[0]!, definitions: shared },
    { pay: { oneOf: [kinds.oneOf[0]!, other] }, definitions: shared },
  ],
])('a model has what a new one would where a schema %s', async (_, before, after) => {
  const empty = getEmptyModel(jsonTarget);
  const known = await takeIn(empty, describePay(before));
  const outline = ({ collections }: Model) => outlineParts({ collections });
  const next = await takeIn(known, describePay(after));
  // There is no outline written out here. The model that has been through both schemas has to look
  // like one that has only ever seen the second, so nothing of the first may remain.
  expect(outline(next)).toEqual(outline(await takeIn(empty, describePay(after))));
  expect(await takeIn(next, describePay(after))).toEqual(next);

  // Each field called kind gets a comment, in the alternatives as well as in definitions. The
  // import is then repeated from this edited model rather than from the plain one.
  const noted = mapFields(known, (each) => (each.name === 'kind' ? { ...each, comments: 'Ours' } : each));
  // Splitting gives one part more than there are comments, on both sides alike, so comparing the
  // numbers is still right. A higher number would mean that a comment was copied, a lower one that
  // it was lost.
  const count = (model: Model) => JSON.stringify(model).split('Ours').length;
  expect(count(await takeIn(noted, describePay(after)))).toBe(count(noted));
});

test.each([
  ['puts them into definitions', false],
  ['has the content of their definitions in place', true],
])('alternatives with fields that people have renamed are there once where a schema %s', async (_, isShared) => {
  // The two tests are opposites: the first goes from alternatives in place to shared ones, the
  // second back. The flag tells how the model starts, so its negation is the form that comes next.
  const [before, after] = [isShared, !isShared].map((each) => describeKinds(false, { isShared: each }));
  const known = await takeIn(getEmptyModel(jsonTarget), describePay(before!));
  const names = new Map([
    ['kind', 'type'],
    ['card', 'number'],
  ]);
  // A definition may have the name of its field.
  const edited = mapFields(known, (each) =>
    names.has(each.name ?? '') && each.type === 'string' ? { ...each, name: names.get(each.name!)! } : each,
  );
  const next = await takeIn(edited, describePay(after!));
  // Ids are compared too, so neither the renamed fields nor the alternatives may have been
  // replaced by similar ones.
  expect(next.collections).toEqual(edited.collections);

  const { pay, definitions } = after!;
  // Now the whole choice becomes the item of a list. The renamed fields are one level deeper than
  // before, and their new names still have to be found there.
  const { collections } = await takeIn(next, describePay({ pay: { type: 'array', items: pay }, definitions }));
  const [list, first] = [collections, edited.collections].map((each) => outlineParts({ collections: each })[0]);
  // The expected text is made from the outline of the edited model: a list is put around the
  // choice, with one more closing brace at the end. Everything inside has to be the same,
  // including the names that people gave.
  expect(list).toBe(first!.replace('pay any { oneOf', 'pay array { any { oneOf').replace(/ }$/, ' } }'));
});

test.each([
  ['in place', false],
  ['in a definition', true],
])('a field that people have moved out of a document %s isn’t another one in an alternative', async (_, isShared) => {
  const card = { type: 'object', properties: { kind: { type: 'string' }, card: {} } };
  const item = isShared ? { $ref: '#/definitions/card' } : card;
  const describe = (pay: object) => describePay({ pay, definitions: { card } });
  const known = await takeIn(getEmptyModel(jsonTarget), describe(item));
  const [order] = known.collections!;
  // The way to the document depends on the case: through the block of definitions to the first
  // one, or directly to the field pay. Its first field, kind, is the one that gets moved.
  const holder = isShared ? [order!.definitions!, order!.definitions!.properties![0]!] : [order!.properties![0]!];
  const path = [...holder.map(({ id: each }) => each), holder.at(-1)!.properties![0]!.id];
  const edited = moveField({ target: jsonTarget, model: known }, [order!.id, ...path], {
    parentPath: [order!.id],
  }).model;

  // The same document now appears twice, as the item of a list and as an alternative, next to
  // another document that has a kind of its own as an integer.
  const next = { oneOf: [{ type: 'array', items: item }, other, item] };
  const { collections } = await takeIn(edited, describe(next));
  // Both appearances of the card lack the kind, since people have moved it to the order, where it
  // is expected once after pay. The integer kind of the other document is a different field and
  // stays.
  const alternatives = `array { ${isShared ? '#card' : 'object { card any }'} }, object { kind integer, cash any }`;
  expect(outlineParts({ collections })[0]).toContain(
    `order { pay any { oneOf { ${alternatives}, ${isShared ? '#card' : 'object { card any }'} } }, kind string`,
  );
});

/**
 * The limit of 9 marks what the source says about the count. People will change both the name and
 * the limit, so a value of 9 in the result shows that the source's field has come back.
 */
const line = { type: 'object', properties: { sku: { type: 'string' }, count: { type: 'integer', maximum: 9 } } };
const cash = { type: 'object', properties: { cash: { type: 'number' } } };
// Each case gives the shape before, the one after and the expected outline. The line moves into or
// out of a list, a choice or a definition, or changes from one to the other. Only the last case
// names a target, and the others use the default in the parameters of the test.
test.each([
  ['a list', { type: 'array', items: line }, line, 'object { sku string, quantity integer }'],
  ['a definition', { $ref: '#/definitions/line' }, line, '#line'],
  ['another definition', { $ref: '#/definitions/line' }, { $ref: '#/definitions/row' }, '#row'],
  [
    'any of',
    { anyOf: [cash, line] },
    { oneOf: [cash, line] },
    'any { oneOf { object { cash number }, object { sku string, quantity integer } } }',
  ],
  ['a choice', { oneOf: [cash, line] }, line, 'object { sku string, quantity integer }'],
  ['no list', line, { type: 'array', items: line }, 'array { object { sku string, quantity integer } }'],
  [
    'no choice',
    line,
    { anyOf: [line, { type: 'null' }] },
    'any { anyOf { object { sku string, quantity integer }, null } }',
  ],
  [
    'a list without null',
    { type: 'array', items: line },
    { type: 'array', items: { ...line, type: ['object', 'null'] } },
    'array { object|null { properties multipleDocument { sku string, quantity integer } } }',
  ],
  [
    'a list of choices',
    { type: 'array', items: { oneOf: [cash, line] } },
    { type: 'array', items: line },
    'array { object { sku string, quantity integer } }',
  ],
  [
    'a choice without null',
    { oneOf: [cash, line] },
    { oneOf: [{ type: 'null' }, cash, line] },
    'null|document { properties multipleDocument, oneOf { null, document { cash numeric }, document { sku string, quantity integer64 } } }',
    mongoDbTarget,
  ],
])(
  'a field that people have renamed is there once where its schema had %s before',
  async (_, before, after, expected, target = jsonTarget) => {
    // Line and row have the same content under two names. A field that changes from one to the
    // other has to take along what people have done, although its reference leads to a definition
    // that it has not used before.
    const describe = (item: object) => ({
      $schema: 'http://json-schema.org/draft-07/schema#',
      properties: { first: item },
      definitions: { line, row: line },
    });
    const known = await mergeOrder(target, getEmptyModel(target), describe(before));
    const edited = mapFields(known, (each) =>
      each.name === 'count' ? { ...each, name: 'quantity', maximum: 20 } : each,
    );
    const { collections = [] } = await mergeOrder(target, edited, describe(after));

    // The new shape comes from the schema, while the name quantity comes from people. The two
    // checks after this one look for the old limit and the old name anywhere in the entity, its
    // definitions included, where the outline wouldn't show them.
    expect(outlineParts({ collections })).toEqual([`order { first ${expected} }`]);
    expect(JSON.stringify(collections)).not.toContain('"maximum":9');
    expect(JSON.stringify(collections)).not.toContain('"count"');
  },
);

test('what people have renamed in a definition, or taken out of it, is there once, whether its source has that in place or not', async () => {
  const geo = { type: 'object', properties: { lat: {}, lon: {} } };
  const address = { type: 'object', properties: { floor: {}, zip: {}, geo } };
  const describe = (home: object, definitions = {}) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { home, work: home },
    definitions,
  });
  // Both describe the same address for home and work. Only the first has a definition for it, so
  // changing between them changes nothing in what the source means.
  const [shared, inPlace] = [describe({ $ref: '#/definitions/address' }, { address }), describe(address)];
  const names: Readonly<Record<string, string>> = { address: 'place', zip: 'code', geo: 'position', lat: 'latitude' };
  const known = await takeIn(getEmptyModel(jsonTarget), shared);
  const [order] = known.collections!;
  const { id, properties: [definition] = [] } = order!.definitions!;
  // The first field of the address is floor. It is moved out to the order, while the others are
  // renamed at two levels, the nested geo and its lat as well as the zip.
  const path = [order!.id, id, definition!.id, definition!.properties![0]!.id];
  const moved = moveField({ target: jsonTarget, model: known }, path, { parentPath: [order!.id] }).model;
  // The definition itself is renamed too, from address to place. Its references carry that name,
  // so they have to be brought up to date before the outline is taken.
  let model = updateReferenceNames(
    mapFields(moved, (each) => ({ ...each, name: names[each.name ?? ''] ?? each.name })),
  );
  const outline = ({ collections }: Model) =>
    outlineParts({ collections, definitions: collections![0]!.definitions!.properties! });
  const before = outline(model);
  // Each result is the start of the next import, so a change that only shows after going from one
  // form to the other and back isn't missed. The last form comes twice, which also checks that
  // repeating it changes nothing.
  for (const content of [[{ home: { zip: '1', geo: { lat: '1' } } }], inPlace, shared, inPlace, inPlace]) {
    model = await takeIn(model, content);
    expect(outline(model)).toEqual(before);
  }
});

test.each([
  ['a field', (home: object) => home, 'object { zip integer }'],
  [
    'a choice',
    (home: object) => ({ anyOf: [home, { type: 'null' }] }),
    'any { anyOf { object { zip integer }, null } }',
  ],
])('%s that has types of its own by now leaves the definition that others still use', async (_, put, expected) => {
  const address = { type: 'object', properties: { zip: { type: 'string' } } };
  const work = { $ref: '#/definitions/address' };
  const describe = (home: object) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { home, work },
    definitions: { address },
  });
  const known = await takeIn(getEmptyModel(jsonTarget), describe(work));
  // The zip is an integer here while the definition says string. Home therefore can't stay a
  // reference, and changing the definition instead would change work, which the schema still leads
  // to it.
  const home = put({ type: 'object', properties: { zip: { type: 'integer' } } });
  const { collections } = await takeIn(known, describe(home));

  expect(outlineParts({ collections, definitions: collections![0]!.definitions!.properties! })).toEqual([
    `order { home ${expected}, work #address }`,
    '#address object { zip string }',
  ]);
});

test('what people have renamed in a definition is there once where its source has that in place in a list or a choice', async () => {
  const address = { type: 'object', properties: { zip: { type: 'string' }, city: {} } };
  // The address appears as a list item, as an alternative beside null and as the second item of a
  // fixed list, behind an area. Area has a zip as well, so names alone don't say which definition
  // an item belongs to.
  const describe = (item: object) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: {
      all: { items: item },
      last: { anyOf: [item, { type: 'null' }] },
      pair: { type: 'array', items: [{ $ref: '#/definitions/area' }, item] },
    },
    definitions: { address, area: { type: 'object', properties: { zip: {}, size: {} } } },
  });
  const known = await takeIn(getEmptyModel(jsonTarget), describe({ $ref: '#/definitions/address' }));
  // The old type becomes a part of the new name. The zip of the address is called "string code"
  // and that of the area "any code", so a mix-up of the two would be visible in the comparison.
  const edited = mapFields(known, (each) =>
    each.name === 'zip' ? { ...each, name: `${String(each.type)} code`, type: 'boolean' } : each,
  );

  expect((await takeIn(edited, describe(address))).collections).toEqual(edited.collections);
});

test('what people have made of a field stays where its document becomes a list or a choice', async () => {
  const price = { type: 'object', properties: { amount: { type: 'string' }, currency: { type: 'string' } } };
  const describe = (shape: object) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { price: shape },
    definitions: { price, rate: { type: 'object', properties: { rate: {} } } },
  });
  const known = await takeIn(getEmptyModel(jsonTarget), describe(price));
  const edited = mapFields(known, (each) => (each.name === 'amount' ? { ...each, type: 'boolean' } : each));

  const [shared, rate] = ['price', 'rate'].map((name) => ({ $ref: `#/definitions/${name}` }));
  // Each shape is merged into the same edited model, not into the result of the one before. In the
  // last shape another definition comes first, so taking simply the first alternative for the
  // former document would fail.
  for (const shape of [
    { type: 'array', items: price },
    { anyOf: [price, { type: 'null' }] },
    { type: 'array', items: shared },
    { anyOf: [shared, { type: 'null' }] },
    { oneOf: [rate, shared] },
  ]) {
    const { collections } = await takeIn(edited, describe(shape));
    expect(outlineParts({ collections }).join()).toContain('{ amount boolean, currency string }');
  }
});

test('a field that people have moved out of an alternative, beside it, is the one that its schema has there by now', async () => {
  const known = await takeIn(getEmptyModel(jsonTarget), describePay(describeKinds(false)));
  const [order] = known.collections!;
  const [pay] = order!.properties!;
  const [choice] = pay!.properties!;
  const [card] = choice!.properties!;
  const path = [order!, pay!, choice!, card!, card!.properties![0]!].map((item) => item.id);
  // The kind of the first alternative moves up to the field pay, whose path is the first two ids.
  // This is the place where the next schema will have a field of that name.
  const { model } = moveField({ target: jsonTarget, model: known }, path, { parentPath: path.slice(0, 2) });

  const { collections } = await takeIn(model, describePay(describeKinds(true, { isLeft: true })));
  // The field kind has to be beside the choice without a second one called kind_1, the name that a
  // new field would get if the moved one weren't recognized. The lookahead checks this for the
  // rest of the outline.
  expect(outlineParts({ collections })[0]).toMatch(/\{ pay object \{ (?!.*kind_1).*kind string/);
});

/**
 * The constant tells this alternative from the one by bank. Expires is the third field, and that
 * is how the test below finds it.
 */
const payByCard = { type: 'object', properties: { kind: { type: 'string', const: 'card' }, card: {}, expires: {} } };
const payByBank = { type: 'object', properties: { kind: { type: 'string', const: 'bank' }, iban: {}, bic: {} } };

test.each([
  ['in another order', [payByBank, payByCard]],
  ['behind a new one', [cash, payByCard, payByBank]],
])('a field that people have moved to another alternative is there once where these come %s', async (_, oneOf) => {
  const known = await takeIn(getEmptyModel(jsonTarget), describePay({ pay: { oneOf: [payByCard, payByBank] } }));
  const [order] = known.collections!;
  const [pay] = order!.properties!;
  const [choice] = pay!.properties!;
  const [card, bank] = choice!.properties!;
  const above = [order!, pay!, choice!].map(({ id }) => id);
  // Expires moves from the alternative by card to the one by bank, where no schema has it. The
  // source will list it under card again, and it has to be known there as moved even when the
  // positions of both have changed.
  const { model } = moveField({ target: jsonTarget, model: known }, [...above, card!.id, card!.properties![2]!.id], {
    parentPath: [...above, bank!.id],
  });

  const { collections } = await takeIn(model, describePay({ pay: { oneOf } }));
  expect(
    outlineParts({ collections })
      .join()
      .match(/expires/g),
  ).toHaveLength(1);
});

test('a new field beside a choice doesn’t get the name that people have given to one in an alternative', async () => {
  const oneOf = [payByCard, payByBank];
  const known = await takeIn(getEmptyModel(jsonTarget), describePay({ pay: { oneOf } }));
  // The way down leads through the field pay, its choice and the first alternative to the kind in
  // there. The id is taken because the second alternative has a field of the same name that must
  // keep it.
  const { id } = known.collections![0]!.properties![0]!.properties![0]!.properties![0]!.properties![0]!;
  const edited = mapFields(known, (each) => (each.id === id ? { ...each, name: 'way', comments: 'planned' } : each));

  const beside = { type: 'object', properties: { kind: { type: 'string' } }, required: ['kind'], oneOf };
  const { collections } = await takeIn(edited, describePay({ pay: beside }));
  // The field beside the choice is new and required, and has the name of the source. Taking it for
  // the renamed one would call it way and carry the comment over to it.
  expect(outlineParts({ collections })[0]).toContain('pay object { kind! string');
});

test('no message says that people’s type was replaced where a schema has the choice of a definition in place', async () => {
  // The definition is a choice by itself and is used as an alternative of another choice. Where
  // the schema has it in place, one choice is directly within another.
  const toggle = { oneOf: [{ enum: ['on', 'off'] }, { type: 'boolean' }] };
  const describe = (item: object) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { rule: { oneOf: [item, { type: 'object', properties: { level: {} } }] } },
    definitions: { toggle },
  });
  const model = await takeIn(getEmptyModel(jsonTarget), describe({ $ref: '#/definitions/toggle' }));
  const text = JSON.stringify(describe(toggle));
  const result = await readText(readJson, { text, target: jsonTarget, path: 'order.json' });
  // Only the form has changed, from a reference to equal content. Nothing that people have chosen
  // is replaced, so there is nothing to tell them.
  expect((await importFile(jsonTarget, model, { path: 'order.json', format: 'json', result })).replaced).toEqual([]);
});

test('what people have renamed or deleted in place of a reference isn’t doubled, and is named when it is back', async () => {
  const home = { $ref: '#/definitions/address' };
  const address = { type: 'object', properties: { zip: {}, city: {} } };
  const schema = { $schema: 'schema', properties: { home, work: home }, definitions: { address } };
  const known = await takeIn(getEmptyModel(jsonTarget), schema);
  const path = [known.collections![0]!.id, known.collections![0]!.properties![0]!.id];
  // Home gets its own copy of the address, while work goes on referring to the definition. The
  // edits that follow are made to this copy, so the source has no field in the place where they
  // are.
  const copied = replaceReferenceByAttributes(jsonTarget, known, path);
  const [zip, city] = copied.collections![0]!.properties![0]!.properties!;
  const renamed = mapFields(copied, (each) => (each.id === zip!.id ? { ...each, name: 'code' } : each));
  const edited = withoutItems({ target: jsonTarget, model: renamed }, [[...path, city!.id]]);

  const result = await readText(readJson, { text: JSON.stringify(schema), target: jsonTarget, path: 'order.json' });
  const read = await importFile(jsonTarget, edited, { path: 'order.json', format: 'json', result });
  // The renamed zip is there once, as code. The deleted city comes back with the source, and that
  // is why its place is reported. Work isn't affected by either.
  expect([outlineParts({ collections: read.model.collections }), read.returnedNames]).toEqual([
    ['order { home object { code any, city any }, work #address }'],
    ['order.home.city'],
  ]);
});

const home = { type: 'object', properties: { zip: {}, city: {} } };
test.each([
  ['may be null', { ...home, type: ['object', 'null'] }, 'any { anyOf { #shared, null } }'],
  ['is null or that', { anyOf: [{ type: 'null' }, home] }, 'any { anyOf { null, #shared } }'],
  ['is a list', { type: 'array', items: home }, 'array { #shared }'],
  ['is another document', { type: 'object', properties: { size: {} } }, 'object { size any }'],
])('a field goes on using the definition that people have made of it where it %s by now', async (_, next, expected) => {
  const describe = (item: object) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { home: item },
  });
  // The definition exists only in the model. The schema has the home in place before and after, so
  // no name in it could lead to the definition.
  const known = define(await takeIn(getEmptyModel(jsonTarget), describe(home)));
  const edited = mapFields(known, (each) => (each.name === 'zip' ? { ...each, name: 'code' } : each));
  const model = await takeIn(edited, describe(next));
  expect(outlineParts({ collections: model.collections })).toEqual([`order { home ${expected} }`]);
  // The definition stays the same in all four cases, with the name that people gave to the zip.
  // That includes the last one, where the field has nothing in common with it any more and is
  // described in place.
  expect(model.definitions?.properties?.[0]?.properties).toEqual(edited.definitions?.properties?.[0]?.properties);
  expect(await takeIn(model, describe(next))).toEqual(model);
});

// The third case has one more entry, the place of the field that is expected back. The other two
// have none, so the rest parameter of the test is empty for them.
test.each([
  ['renamed', (model: Model) => mapFields(model, (each) => (each.name === 'lat' ? { ...each, name: 'north' } : each))],
  [
    'taken out of',
    (model: Model, path: IdPath) =>
      moveField({ target: jsonTarget, model }, path, { parentPath: [model.collections![0]!.id] }).model,
  ],
  [
    'deleted from',
    (model: Model, path: IdPath) => withoutItems({ target: jsonTarget, model }, [path]),
    'order.geo.lat',
  ],
])(
  'what people have %s a definition that has gone along with a shared one isn’t doubled, and is named when it is back',
  async (_, edit, ...returned) => {
    const geo = { $ref: '#/definitions/geo' };
    const schema = {
      $schema: 'http://json-schema.org/draft-07/schema#',
      properties: { home: { $ref: '#/definitions/address' }, at: geo },
      definitions: { address: { type: 'object', properties: { geo } }, geo: { properties: { lat: {}, lon: {} } } },
    };
    const known = await takeIn(getEmptyModel(jsonTarget), schema);
    const [{ id = '', definitions } = {}] = known.collections!;
    const block = [known.id, known.definitions!.id];
    const path = [id, definitions!.id, definitions!.properties![0]!.id];
    // Only address is moved to the definitions of the model. Geo, which it refers to, has to go
    // along, and the next line relies on finding it there.
    const shared = moveField({ target: jsonTarget, model: known }, path, { parentPath: block }).model;
    const { id: geoId, properties: [lat] = [] } = shared.definitions!.properties!.find(({ name }) => name === 'geo')!;
    const edited = edit(shared, [...block, geoId, lat!.id]);
    const read = await readOrder(jsonTarget, edited, schema);

    // A deleted field comes back, so the outline has to be the one from before the edit. Renamed
    // or moved fields stay as people left them, and nothing is reported.
    const expected = returned.length > 0 ? shared : edited;
    const outline = ({ collections, definitions: ofModel }: Model) =>
      outlineParts({ collections, definitions: ofModel!.properties });
    expect([outline(read.model), read.returnedNames]).toEqual([outline(expected), returned]);
    // This checks the premise rather than the import: after the move both definitions belong to
    // the model, and the order and the address refer to the same geo.
    expect(outline(shared)).toEqual([
      'order { home #address, at #geo }',
      '#address object { geo #geo }',
      '#geo object { lat any, lon any }',
    ]);
  },
);

test.each(['document', 'definition', 'shared definition'])(
  'a new field gets a name of its own where people have put another one of its name into its %s',
  async (kind) => {
    const describe = (properties: object, address: object) => ({
      $schema: 'http://json-schema.org/draft-07/schema#',
      properties: { ...properties, home: kind === 'document' ? address : { $ref: '#/definitions/address' } },
      definitions: kind === 'document' ? {} : { address },
    });
    const [note, address] = [{ note: { type: 'string' } }, { type: 'object', properties: { zip: {} } }];
    // The address has a note of its own now, as a number. The one that people have moved there
    // from the order is a text, so the types tell the two apart in the outline.
    const withNote = { ...address, properties: { zip: {}, note: { type: 'number' } } };
    const known = await takeIn(getEmptyModel(jsonTarget), describe(note, address));
    const [{ id = '', properties: [first, home] = [], definitions } = {}] = known.collections!;
    const own = [id, definitions?.id ?? '', definitions?.properties?.[0]?.id ?? ''];
    const block = [known.id, known.definitions!.id];
    const isShared = kind === 'shared definition';
    const shared = isShared ? moveField({ target: jsonTarget, model: known }, own, { parentPath: block }).model : known;
    // The lookup has entries for a document and a definition only. For a shared definition it
    // yields nothing, and the path is then built from the model's block and the id of the
    // definition, which stays the same when it moves.
    const parentPath = { document: [id, home!.id], definition: own }[kind] ?? [...block, own.at(-1)!];
    const { model } = moveField({ target: jsonTarget, model: shared }, [id, first!.id], { parentPath });

    const outline = async (content: object) => {
      const { collections, definitions: ofModel } = await takeIn(model, content);
      const all = [...(collections![0]!.definitions?.properties ?? []), ...(ofModel?.properties ?? [])];
      return outlineParts({ collections, definitions: all }).join();
    };
    // The source still has its own note in the order, so the moved text is that one and the number
    // is new. Both are in the same document now, and the later one gets the free name note_1.
    expect(await outline(describe(note, withNote))).toContain('{ zip any, note string, note_1 number }');
    // The source has moved it, too.
    expect(await outline(describe({}, withNote))).toContain('{ zip any, note number }');
  },
);

const card = { type: 'object', properties: { number: {} } };
test.each([
  ['all of one definition', { allOf: [{ $ref: '#/definitions/home' }] }, { ...home, type: ['object', 'null'] }],
  [
    'one of several definitions',
    { oneOf: [{ $ref: '#/definitions/home' }, { $ref: '#/definitions/card' }] },
    { ...home, type: ['object', 'null'] },
  ],
  [
    'a definition or null',
    { anyOf: [{ $ref: '#/definitions/home' }, { type: 'null' }] },
    { type: ['array', 'null'], items: home },
  ],
])('a field that was %s has only what its schema says by now', async (_, former, next) => {
  const describe = (item: object) => ({
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { home: item },
    definitions: { home, card },
  });
  // The definitions aren't outlined, as only the field itself counts. What it has after both
  // schemas is compared with what an empty model gets from the second one.
  const outline = ({ collections = [] }: Model) => outlineParts({ collections });
  const model = await takeIn(getEmptyModel(jsonTarget), describe(former));
  const fresh = await takeIn(getEmptyModel(jsonTarget), describe(next));
  expect(outline(await takeIn(model, describe(next)))).toEqual(outline(fresh));
});

test.each([
  ['a document', { properties: { lat: {}, lon: {} } }],
  ['a value', { type: 'integer', minimum: 1 }],
])('%s that people have shared doesn’t come back for another definition that refers to it', async (_, content) => {
  const [toHome, toGeo] = ['home', 'geo'].map((name) => ({ $ref: `#/definitions/${name}` }));
  const schema = {
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { home: toHome },
    definitions: { home: { type: 'object', properties: { geo: toGeo } }, geo: content },
  };
  const known = await takeIn(getEmptyModel(jsonTarget), schema);
  const [{ id = '', definitions } = {}] = known.collections!;
  const geo = definitions!.properties!.find(({ name }) => name === 'geo')!;
  const parentPath = [known.id, known.definitions!.id];
  // Geo is moved to the definitions of the model, while the home that refers to it stays with the
  // entity. The schema still has both side by side.
  const { model } = moveField({ target: jsonTarget, model: known }, [id, definitions!.id, geo.id], { parentPath });
  const { collections: [order] = [] } = await takeIn(model, schema);
  // Only home may be left in the entity. A geo beside it would mean that the import has created
  // the definition again because home needs it.
  expect(order?.definitions?.properties?.map(({ name }) => name)).toEqual(['home']);
});

test('documents of a server widen each type that can’t hold their values, those of a file only where a text could not', async () => {
  // These are the forms in which MongoDB writes a date and an object id in JSON. They let a
  // document have types that plain JSON doesn't know.
  const [date, id] = [{ $date: '2026-12-31T00:00:00Z' }, { $oid: '65f000000000000000000001' }];
  // The format is the only difference between the two runs: one takes the documents as those of a
  // server, the other as those of a file.
  const read = async (format: 'instance' | 'json', model: Model, content: object) => {
    const result = await readText(readJson, { text: JSON.stringify(content), target: mongoDbTarget, path: 'a.json' });
    return mergeFile(mongoDbTarget, model, { path: 'a.json', format, result });
  };
  const first = { id, at: date, text: 'a', price: 5.5, count: 1, list: ['a'] };
  // Each field is changed in another way: the id and the date become texts, the text becomes a
  // date, the price a whole number and the list null. Only the count is as before.
  const next = { id: 'x', at: 'soon', text: date, price: 3, count: 1, list: null };
  const merge = async (format: 'instance' | 'json') => {
    const model = await read(format, await read(format, getEmptyModel(mongoDbTarget), first), next);
    // Merging the same document once more has to change nothing, so a type that has been widened
    // isn't widened again or taken back.
    expect(await read(format, model, next)).toEqual(model);
    return outlineParts({ collections: model.collections });
  };

  const list = 'list array|null { items multipleArray { string } }';
  // A server's values are taken as they are, so "x" adds string to the objectId and "soon" adds it
  // to the date. The prices 5.5 and 3 have two number types, which together become numeric.
  expect(await merge('instance')).toEqual([
    `a { id! objectId|string, at! date|string, text! string|date, price! numeric, count! integer32, ${list} }`,
  ]);
  // In a file an id or a date may simply be written as text, so those two types stay. A date in
  // place of the text "a" is a real difference and is added. The price stays double, since a 3
  // fits it.
  expect(await merge('json')).toEqual([
    `a { id! objectId, at! date, text! string|date, price! double, count! integer32, ${list} }`,
  ]);
});

test('a server says more exactly what a schema has said in plain JSON, and leaves a number that people have chosen', async () => {
  const read = async (model: Model, content: object) => {
    const result = await readText(readJson, {
      text: JSON.stringify(content),
      target: mongoDbTarget,
      path: 'order.json',
    });
    return importFile(mongoDbTarget, model, { path: 'order.json', format: 'instance', result });
  };
  const [id, at] = [{ $oid: '65f000000000000000000001' }, { $date: '2026-12-31T00:00:00Z' }];
  const text = { type: 'string' };
  const schema = { $schema: 'schema', properties: { id: text, at: text, count: { type: 'integer' } } };
  const described = await mergeOrder(mongoDbTarget, getEmptyModel(mongoDbTarget), schema);
  // The schema could only say string for the id and the date, which the server now makes more
  // exact. The count keeps integer64, as a 1 is no reason for a change, and price is new and comes
  // as double.
  const { model } = await read(described, { id, at, count: 1, price: 5.5 });
  expect(outlineParts({ collections: model.collections })).toEqual([
    'order { id objectId, at date, count integer64, price double }',
  ]);

  const edited = mapFields(model, (field) => (field.name === 'price' ? { ...field, mode: 'decimal128' } : field));
  // The id gets string as a further type and the count becomes numeric because of 1.5. The price
  // was set to decimal128 by a person, so it stays in spite of the 3, and only a warning tells of
  // it.
  const next = await read(edited, [{ id: 'x', at, count: 1.5, price: 3 }]);
  expect(next.warnings).toEqual(['price stays "decimal128", though some documents have "integer32".']);
  expect(outlineParts({ collections: next.model.collections })).toEqual([
    'order { id objectId|string, at date, count numeric, price decimal128 }',
  ]);
});

test('documents name the columns of a script that can’t hold their values, and leave them as they are', async () => {
  const text = 'CREATE TABLE "order" (id int PRIMARY KEY, at date, size int, note varchar(9))';
  const result = await readText(readDdl, { text, target: exampleTarget, options: { dialect: 'postgres' } });
  const model = await mergeFile(exampleTarget, getEmptyModel(exampleTarget), { path: 'a.sql', format: 'ddl', result });
  // An empty text is no date and 1.5 is no int, so both are reported. The number for the varchar
  // column isn't, as it can be written as a text.
  const { warnings, ...after } = await readOrder(exampleTarget, model, { id: 1, at: '', size: 1.5, note: 1 });
  // Only the part of a warning before its first comma is compared, which names the column and the
  // type that stays.
  expect(warnings.map((each) => each.split(',')[0])).toEqual(['at stays "date"', 'size stays "int"']);
  expect(outlineParts({ collections: after.model.collections })).toEqual(
    outlineParts({ collections: model.collections }),
  );
});

test('what a constant or a shared definition doesn’t allow is named, also if it is null', async () => {
  const home = { type: 'object', properties: { zip: { type: 'string' } } };
  const share = { $ref: '#/definitions/home' };
  const schema = { properties: { kind: {}, home: share, work: share }, definitions: { home } };
  const model = await takeIn(getEmptyModel(jsonTarget), schema);
  // The constant is set in the model alone, as the schema allows anything for the kind. The
  // warning therefore has to come from comparing the documents with the model, not with what was
  // read before.
  const known = mapFields(model, (each) => (each.name === 'kind' ? { ...each, const: 'parcel' } : each));
  const { warnings } = await readOrder(jsonTarget, known, { kind: 'letter', home: null });
  // The two messages differ in kind. The letter is a value that isn't allowed, while null is a
  // type that the shared definition lacks. Work uses the definition too, so home can't have it
  // changed.
  expect(warnings).toEqual([
    'Documents have values in order.kind that the model doesn’t allow: "letter".',
    'home stays "object", though some documents have "null": others use the definition, too.',
  ]);
});

test('what only documents have required isn’t any more where one lacks it, also if its document was null meanwhile', async () => {
  let model = getEmptyModel(jsonTarget);
  // The first document makes both b and c required. The null says nothing about either, and the
  // third lacks c. The import has to remember across the null that c was required only because
  // earlier documents had it.
  for (const a of [{ b: 1, c: 2 }, null, { b: 1 }]) model = await takeIn(model, { a });
  expect(outlineParts({ collections: model.collections })).toEqual([
    'order { a object|null { properties multipleDocument { b! integer, c integer } } }',
  ]);
});

test('that is so for what people have renamed or made a definition, too, and not for a definition of their own', async () => {
  // The three fields stand for three situations: lines will be renamed, home will be made a
  // definition from what was read, and work, empty here, will get a definition that people have
  // written.
  const model = await takeIn(getEmptyModel(jsonTarget), { lines: [{ b: 1, c: 2 }], home: { b: 1, c: 2 }, work: {} });
  const field = (id: string): Field => ({ id, name: id, type: 'integer', required: true });
  const home = model.collections![0]!.properties!.find(({ name }) => name === 'home')!;
  const content = { type: 'document', childType: 'object' };
  // The first definition takes over the fields that were read from the documents, with their ids.
  // The second has fields made by hand, which are required because a person said so.
  const properties: readonly Field[] = [
    { ...home, ...content, id: 'home' },
    { ...content, id: 'work', name: 'work', properties: [field('b'), field('c')] },
  ];
  const edited = mapFields({ ...model, definitions: { id: 'block', type: 'definitions', properties } }, (each) => {
    if (each.name === 'lines') return { ...each, name: 'rows' };
    // A definition has the same name as the field that it is for. Comparing the ids as well keeps
    // the definitions from being turned into references to themselves.
    const definition = properties.find(({ id, name }) => name === each.name && id !== each.id);
    if (!definition) return each;
    const refIdPath = [model.id, 'block', definition.id];
    const reference = { ref: definition.id, $ref: `#model/definitions/${definition.id}`, refType: 'model', refIdPath };
    return { id: each.id, name: each.name, type: 'reference', ...reference } as Field;
  });
  const { model: read, warnings } = await readOrder(jsonTarget, edited, {
    lines: [{ b: 1 }],
    home: { b: 1 },
    work: { b: 1 },
  });
  expect(outlineParts({ collections: read.collections })).toEqual([
    'order { rows! array { object { b! integer, c integer } }, home #home, work #work }',
  ]);
  // In the home c isn't required any more, as only documents had said so. In the work it still is,
  // and the warning below names it, since documents don't overrule what people have decided.
  const required = read.definitions?.properties?.map((each) => each.properties?.map((field) => field.required));
  expect(required).toEqual([
    [true, false],
    [true, true],
  ]);
  expect(warnings).toEqual(['These stay required, though some documents lack them: work.c.']);
});

test('a server takes no type away that its documents have had before their holder was null', async () => {
  let model = getEmptyModel(mongoDbTarget);
  // The sizes 1 and 1.5 make the type numeric. After the null comes a whole number again, which on
  // its own would suggest an integer.
  for (const home of [{ size: 1 }, { size: 1.5 }, null, { size: 1 }]) {
    const text = JSON.stringify({ home });
    const result = await readText(readJson, { text, target: mongoDbTarget, path: 'a.json' });
    model = await mergeFile(mongoDbTarget, model, { path: 'a.json', format: 'instance', result });
  }
  // The type is still numeric. Had the null made the import forget the earlier documents, the last
  // one would have narrowed it.
  expect(outlineParts({ collections: model.collections })).toEqual([
    'a { home document|null { properties multipleDocument { size! numeric } } }',
  ]);
});

test('a definition stays as its other uses have it where a schema has another document in place of a choice', async () => {
  const text = { type: 'string' };
  const card = { type: 'object', properties: { holder: text } };
  const write = (payment: object) => ({
    properties: { refund: { $ref: '#/definitions/card' }, payment: { type: 'object', ...payment } },
    definitions: { card },
  });
  // The payment is a choice between the card and a schema without content, and the refund refers
  // to the same card. The definition thus has a use that the next schema doesn't touch.
  const known = await takeIn(getEmptyModel(jsonTarget), write({ oneOf: [{ $ref: '#/definitions/card' }, {}] }));
  // The payment gets a field called holder, like the one in the card, but as a document instead of
  // a text. Taking the payment for the former card would carry this into the definition.
  const holder = { type: 'object', properties: { name: text } };

  const { collections } = await takeIn(known, write({ properties: { holder } }));
  // The whole block is compared, ids included. The holder of the card has to stay a text, because
  // the refund is still described by it.
  expect(collections?.[0]?.definitions).toEqual(known.collections?.[0]?.definitions);
});
