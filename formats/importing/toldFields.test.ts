/*
 * Mongoose modules are read here into models that already know the same collection, to check which
 * changes of a module arrive and which edits of the model stay. Many tests start from a JSON
 * schema, print it as a module with `scriptOf`, and then alter that text or the model. The text
 * goes through `readText` with `readMongoose`, and `mergeFile` or `importFile` puts the result
 * into the model. Both steps must get the same model, as the reading already depends on it.
 * Outlines from `outlineParts` show the outcome, and feeding a result into the same reading again
 * shows whether it is stable.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { mapFields, mapFieldsBelow } from '../../model/mapFields.ts';
import { omit } from '../../model/objects.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { addFieldToMultiple } from '../../modelling/convert/multipleTypes.ts';
import { replaceReferenceByAttributes } from '../../modelling/edits/referenceUse.ts';
import { arrangeParts } from '../../modelling/edits/multipleParts.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { field } from '../../testing/documentModels.ts';
import { importFile, mergeFile, mergeOrder } from '../../testing/mergeFile.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { readText } from '../../testing/readText.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { readMongoose } from '../mongoose/readMongoose.ts';

test('what somebody changes in a Mongoose file changes the fields behind references and in alternatives', async () => {
  const text = { type: 'string' };
  // The same schema serves twice below: as the definition behind `home` and written out in `flat`.
  // One change in the module therefore has to arrive both behind a reference and in a plain
  // document.
  const address = { type: 'object', properties: { street: { ...text, maxLength: 40 }, floor: { type: 'integer' } } };
  const card = { type: 'object', properties: { number: text, size: { type: 'integer' } }, required: ['number'] };
  const cash = { type: 'object', properties: { paid: text } };
  const known = await mergeOrder(target, getEmptyModel(target), {
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { home: { $ref: '#/definitions/address' }, pay: { oneOf: [card, cash] }, flat: address },
    definitions: { address },
  });
  const script = await scriptOf({ target, model: known, kindKey: 'Mongoose Schema' });
  // `replaceAll` is needed because the street is printed for the definition and for `flat`. The
  // pattern for `paid` allows for the line break and indentation that the printed script has after
  // the brace.
  const changed = script
    .replaceAll('"maxlength": 40', '"maxlength": 50, "required": true')
    .replace(/"paid": \{\s+"type": String/, '"paid": { "type": Date');
  const merge = async (model: Model) => {
    const result = await readText(readMongoose, { text: changed, target, model, path: 'order.js' });
    return mergeFile(target, model, { path: 'order.js', format: 'mongoose', result });
  };
  const model = await merge(known);
  const [order] = model.collections!;
  // An exclamation mark stands for a required field: `street` gets it from the changed text, while
  // `number` has had it since the JSON schema. In `pay`, only the second alternative changes, from
  // string to date.
  expect(outlineParts({ collections: [order!], definitions: order!.definitions!.properties! })).toEqual([
    'order { home #address, pay document { oneOf { document { number! string, size integer64 }, document { paid date } } }, flat document { street! string, floor integer64 } }',
    '#address document { street! string, floor integer64 }',
  ]);
  // Outlines leave out lengths, so these are looked up in the JSON. Two matches of 50 mean that
  // the definition and `flat` both have the new limit, and that no 40 is left.
  expect(JSON.stringify(order).match(/"maxLength":\d+/g)).toEqual(['"maxLength":50', '"maxLength":50']);
  // The module has already been taken over, so reading it once more must not change the model, its
  // notes included.
  expect(await merge(model)).toEqual(model);
});

test('what somebody changes in a Mongoose file reaches fields of several types, and people’s later edits outlast it', async () => {
  const properties = { maybe: { type: ['string', 'null'] }, mix: { type: ['string', 'integer'] } };
  const known = await mergeOrder(target, getEmptyModel(target), { $schema: 'schema', properties });
  const script = await scriptOf({ target, model: known, kindKey: 'Mongoose Schema' });
  // A string pattern replaces only its first match. The limit and the `required` go into `maybe`,
  // and the first mixed type, which is that of `mix`, becomes a date.
  const text = script
    .replace('"maybe": {', '"maybe": { "maxlength": 5, "required": true,')
    .replace('"type": Schema.Types.Mixed', '"type": Date');
  const read = async (model: Model): Promise<Model> => {
    const result = await readText(readMongoose, { text, target, model, path: 'order.js' });
    return mergeFile(target, model, { path: 'order.js', format: 'mongoose', result });
  };
  const model = await read(known);
  // A module can't say "string or null", so `maybe` keeps both types and only becomes required.
  // `mix` is different: a date fits neither of its types, so it replaces them.
  expect(outlineParts({ collections: model.collections })).toEqual(['order { maybe! string|null, mix date }']);
  // The limit belongs to the string alternative at index 0. The null type beside it has to stay as
  // it is.
  expect(model.collections?.[0]?.properties?.[0]?.multipleTypes).toMatchObject([{ maxLength: 5 }, { type: 'null' }]);
  // The text still says `required: true`, but it has said so since the last reading. That isn't
  // news, so the `false` set here must win.
  const edited = mapFields(model, (each) => (each.name === 'maybe' ? { ...each, required: false } : each));
  expect(await read(edited)).toEqual(edited);
});

test('a field that somebody adds to the documents of a list is read from the own module', async () => {
  const lines = { type: 'array', items: { type: 'object', properties: { sku: { type: 'string' } } } };
  const known = await mergeOrder(target, getEmptyModel(target), { $schema: 'schema', properties: { lines } });
  const script = await scriptOf({ target, model: known, kindKey: 'Mongoose Schema' });
  // The new field is put before `sku`, and the outline below expects it there too: the order of
  // the module counts, not the order of arrival.
  const text = script.replace('"sku":', '"due": { "type": Date }, "sku":');
  const result = await readText(readMongoose, { text, target, model: known, path: 'order.js' });
  const { collections } = await mergeFile(target, known, { path: 'order.js', format: 'mongoose', result });
  expect(outlineParts({ collections })).toEqual(['order { lines array { document { due date, sku string } } }']);
});

test('a module leaves what it has no words for: patterns, a choice with null, and a list that the model shares', async () => {
  const text = { type: 'string' };
  const party = { $ref: '#/definitions/party' };
  const known = await mergeOrder(target, getEmptyModel(target), {
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: {
      lines: { type: 'array', items: { type: 'object', properties: { sku: text } } },
      maybe: { anyOf: [party, { type: 'null' }] },
      tags: { type: 'object', patternProperties: { '^k': text } },
      tree: { $ref: '#/definitions/node' },
    },
    definitions: { party: { type: 'object', properties: { name: text } }, node: { properties: { by: party } } },
  });
  // The script is printed before the model is rearranged below. It still spells out the documents
  // of `lines` in place, while the model then only refers to them.
  const script = await scriptOf({ target, model: known, kindKey: 'Mongoose Schema' });
  const [order] = known.collections!;
  // The order of the properties above decides what these names get; `others` holds just `tree`.
  const [lines, maybe, tags, ...others] = order!.properties!;
  const reference = { ref: 'shared', $ref: '#model/definitions/lines', refType: 'model' } as const;
  // The reference takes over the id of the old `lines`, so it counts as the same field of the
  // order. Its path leads from the model through the block of definitions to the field with the id
  // `shared`, which must match the ids given below.
  const shared = { ...field('lines', 'reference', reference), refIdPath: [known.id, 'block', 'shared'], id: lines!.id };
  const mixed = arrangeParts(target, addFieldToMultiple(target, tags!, 'string'));
  const model: Model = {
    ...known,
    definitions: { id: 'block', type: 'definitions', properties: [{ ...lines!, id: 'shared' }] },
    collections: [{ ...order!, properties: [shared, maybe!, mixed, ...others] }],
  };
  // The module loses `tree` and gets `wood` with the same schema, so this reading has to deal with
  // a missing and a new field at once.
  const read = async (into: Model) => {
    const result = await readText(readMongoose, {
      text: script.replace('"tree":', '"wood":'),
      target,
      model: into,
      path: 'order.js',
    });
    return mergeFile(target, into, { path: 'order.js', format: 'mongoose', result });
  };
  const merged = await read(model);
  // `tree` stays although the module lacks it, and `wood` refers to the existing `#node` instead
  // of bringing a copy. The reference of `lines`, the null in `maybe`, and the pattern `^k` with
  // the second type of `tags` are kept too.
  expect(outlineParts({ collections: merged.collections!, definitions: merged.definitions!.properties! })).toEqual([
    'order { lines #lines, maybe document|null { properties multipleDocument, anyOf { #party, null } }, tags document|string { properties multipleDocument { ^k string } }, tree #node, wood #node }',
    '#lines array { document { sku string } }',
    '#party document { name string }',
    '#node document { by #party }',
  ]);
  const again = await read(merged);
  expect([again.collections, again.definitions]).toEqual([merged.collections, merged.definitions]);
});

test('the item of a list gets neither the name nor the ids of the schema that its module has for it', async () => {
  const lines = { type: 'array', items: { type: 'object', properties: { sku: { type: 'string' } } } };
  const known = await mergeOrder(target, getEmptyModel(target), { $schema: 'schema', properties: { lines } });
  const text = await scriptOf({ target, model: known, kindKey: 'Mongoose Schema' });
  // Only the model gets a second type for `lines`. The text was printed before that and still
  // describes a plain list.
  const edited = mapFields(known, (each) =>
    each.name === 'lines' ? arrangeParts(target, addFieldToMultiple(target, each, 'string')) : each,
  );
  const result = await readText(readMongoose, { text, target, model: edited, path: 'order.js' });
  const { collections, definitions } = await mergeFile(target, edited, {
    path: 'order.js',
    format: 'mongoose',
    result,
  });
  // These are the ids that occur both in the collection and in the definitions of the model. An id
  // found in both would make two different fields look like one, so the list has to be empty.
  const ofItems = [...collectIds(collections)].filter((id) => collectIds(definitions?.properties).has(id));
  // No name stands before the inner `document`, since items of a list have none. A name taken from
  // the schema of the module would show up here.
  const expected = ['order { lines array|string { items multipleArray { document { sku string } } } }'];
  expect([outlineParts({ collections }), ofItems]).toEqual([expected, []]);
});

/**
 * `node` loses its fields, which the module must bring back, whereas `zip` gets another name,
 * which must outlast the module's own. The first row below expects `code` and no second field
 * `zip`.
 */
const renameInDefinition = (each: Field): Field =>
  each.name === 'node' ? { ...each, properties: [] } : each.name === 'zip' ? { ...each, name: 'code' } : each;
/**
 * The old field moves one level down and keeps its id, as only its name is overwritten. The
 * document around it takes over the name and needs an id of its own, such as `new maybe`.
 */
const putIntoDocument = (each: Field): Field =>
  each.name === 'maybe' || each.name === 'lines'
    ? field(each.name, 'document', { id: `new ${each.name}`, properties: [{ ...each, name: 'inner' }] })
    : each;
const giveType = (each: Field): Field => (each.name === 'zip' ? { ...each, type: 'boolean' } : each);
const removeBelow = (each: Field): Field => (each.name === 'home' ? { ...each, properties: [] } : each);

/**
 * This is source text for a module, not a schema. It relies on the helper `s`, which only exists
 * once the test has put its own lines before it.
 */
const party = 's({ name: String, home: s({ zip: { type: String, required: true } }) })';
/**
 * One constant is used in three places, once within another document. The text has to define
 * `top`, because the test builds the model of the module from it.
 */
const shared = `const party = ${party}; const top = { buyer: s({ inner: party }), maybe: party, tree: s({ by: party }) };`;
/**
 * `replace` changes only the first `String`, so `name` becomes a buffer and `zip` remains a
 * string. The schema is then written out a second time for `by`, with equal fields but as another
 * object. The last row expects both to end up in `#buyer`.
 */
const apart = `const own = ${party.replace('String', 'Buffer')};
  const top = { buyer: own, maybe: own, tree: s({ next: s({ next: {}, by: own }), by: ${party.replace('String', 'Buffer')} }) };`;

// A row holds the end of the title, an edit of the model, the text of a module and the expected
// outline. Where the text is `undefined`, the module is printed from the unedited model.
test.each([
  [
    'has other names in a definition',
    renameInDefinition,
    undefined,
    ['#party document { name string, home document { code string } }', '#node document { next document, by #party }'],
  ],
  [
    'has fields in documents of their own',
    putIntoDocument,
    undefined,
    [
      'order { buyer #party, maybe document { inner document|null { properties multipleDocument, anyOf { #party, null } } }, lines document { inner array { document { sku string } } }, tree #node }',
      '#party document { name string, home document { zip string } }',
      '#node document { next #node, by #party }',
    ],
  ],
  [
    'has another type in a definition',
    giveType,
    shared,
    [
      '#party document { name string, home document { zip! boolean }, inner #maybe }',
      '#node document { next #node, by #party }',
      '#maybe document { name string, home #home }',
      '#home document { zip! string }',
    ],
  ],
  [
    'lacks fields of a definition',
    removeBelow,
    shared,
    [
      '#party document { name string, home document { zip string }, inner #maybe }',
      '#node document { next #node, by #party }',
      '#maybe document { name string, home #home }',
      '#home document { zip! string }',
    ],
  ],
  [
    'shares what the module has twice',
    (each: Field) => each,
    apart,
    [
      '#party document { name binary, home document { zip! string } }',
      '#node document { next #node, by #buyer }',
      '#buyer document { name binary, home #home }',
      '#home document { zip! string }',
    ],
  ],
])('a module that is read twice tells a model nothing new that %s', async (_, edit, script, expected) => {
  // The names must stand in the order of the variables: `person` becomes a reference to `party`
  // and `node` one to `node`, followed by the plain text type.
  const [person, node, text] = [
    ...['party', 'node'].map((name) => ({ $ref: `#/definitions/${name}` })),
    { type: 'string' },
  ];
  const documentOf = (properties: object) => ({ type: 'object', properties });
  const known = await mergeOrder(target, getEmptyModel(target), {
    ...documentOf({
      buyer: person,
      maybe: { anyOf: [person, { type: 'null' }] },
      lines: { type: 'array', items: documentOf({ sku: text }) },
      tree: node,
    }),
    $schema: 'http://json-schema.org/draft-07/schema#',
    definitions: {
      party: documentOf({ name: text, home: documentOf({ zip: text }) }),
      node: documentOf({ next: node, by: person }),
    },
  });
  // Mongoose adds an `_id` to schemas by default. The helper turns that off, as these fields would
  // otherwise appear in the outlines. The third argument of `model` is the name of the collection,
  // by which it fits the known `order`.
  const module = script
    ? `const { Schema, model } = require('mongoose'); const s = (fields) => new Schema(fields, { _id: false });
      ${script} model('order', s(top), 'order');`
    : await scriptOf({ target, model: known, kindKey: 'Mongoose Schema' });
  const read = async (into: Model) => {
    const result = await readText(readMongoose, { text: module, target, model: into, path: 'order.js' });
    return mergeFile(target, into, { path: 'order.js', format: 'mongoose', result });
  };
  // The edit is made before the first reading, so that the module meets a model which already
  // differs from it.
  const first = await read(mapFields(known, edit));
  const { collections, definitions } = first;
  // Definitions of the order come before those of the model. The next check depends on this, since
  // it compares only the end of the outline: a row with four entries is held against the last
  // four, and what comes before isn't checked.
  const all = [...collections![0]!.definitions!.properties!, ...definitions!.properties!];
  expect(outlineParts({ collections: collections!, definitions: all }).slice(-expected.length)).toEqual(expected);
  const again = await read(first);
  expect([again.collections, again.definitions]).toEqual([collections, definitions]);
});

test('a field that leaves a shared schema changes alone, and a new one shares what the model has for that', async () => {
  const home = { $ref: '#/definitions/address' };
  const known = await mergeOrder(target, getEmptyModel(target), {
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { home, ship: home, work: home, tags: { type: 'array', items: { type: 'string' } } },
    definitions: { address: { type: 'object', properties: { floor: { type: 'integer' } } } },
  });
  const script = await scriptOf({ target, model: known, kindKey: 'Mongoose Schema' });
  // The replaced pieces end within an open brace, so the rest of the printed field closes what the
  // new text opens. `home` leaves the shared schema, `shop` comes to it, `ship` becomes a list of
  // it, and the items of `tags` become numbers.
  const text = script
    .replace(
      /"home": \{\s+"type": addressSchema/,
      '"shop": { "type": addressSchema }, "home": { "type": Schema.Types.ObjectId',
    )
    .replace(/"ship": \{\s+"type": addressSchema/, '"ship": { "type": [addressSchema]')
    .replace(/"tags": \{\s+"type": \[\s+\{\s+"type": String/, '"tags": { "type": [{ "type": Number');
  const read = async (model: Model) => {
    const result = await readText(readMongoose, { text, target, model, path: 'order.js' });
    return importFile(target, model, { path: 'order.js', format: 'mongoose', result });
  };
  const { model, keptNames } = await read(known);
  // No field counts as lost: `home`, `ship` and `tags` have other types now, but the module still
  // has them.
  expect(keptNames).toEqual([]);
  const [order] = model.collections!;
  // Only the changed fields differ. `work` still refers to `#address`, whose `floor` is untouched,
  // and `shop` and the items of `ship` share that definition too.
  expect(outlineParts({ collections: [order!], definitions: order!.definitions!.properties! })).toEqual([
    'order { shop #address, home objectId, ship array { #address }, work #address, tags array { numeric } }',
    '#address document { floor integer64 }',
  ]);
  expect(model.definitions!.properties).toEqual([]);
  // Only the notes of its source get what is behind the new references.
  const { quorvelanMeta, ...noted } = (await read(model)).model;
  expect(noted).toEqual(omit(model, ['quorvelanMeta']));

  // The notes come from the second reading, because those of the first are not yet complete and
  // the full comparison below would fail. The module still says `order`, yet the name `purchase`
  // has to stay.
  const renamed = { ...noted, quorvelanMeta, collections: [{ ...order!, collectionName: 'purchase' }] };
  expect((await read(renamed)).model).toEqual(renamed);
});

test('what people have made of a module’s fields outlasts the next reading, also beside its discriminators', async () => {
  const text = `const { Schema, model } = require('mongoose');
    const Event = model('Event', new Schema({ at: Date, size: { type: Number, max: 9 } }, { discriminatorKey: 'kind' }));
    Event.discriminator('Click', new Schema({ url: { type: String, maxlength: 5 } }));`;
  const read = async (model: Model) => {
    const result = await readText(readMongoose, { text, target, model, path: 'event.js' });
    return mergeFile(target, model, { path: 'event.js', format: 'mongoose', result });
  };
  // The keys are the names that the fields have in the module. `url` is also renamed, so the next
  // reading has to recognise it without its name.
  const edits: Readonly<Record<string, object>> = {
    at: { type: 'string' },
    size: { maximum: 20, required: true },
    url: { name: 'address', maxLength: 80 },
  };
  const edited = mapFields(await read(getEmptyModel(target)), (each) => ({ ...each, ...edits[each.name ?? ''] }));
  // This makes sure that the edits reach into the discriminator, where `url` is. Otherwise the
  // next comparison could succeed without having tested that.
  expect(JSON.stringify(edited)).toContain('"maxLength":80');
  expect(await read(edited)).toEqual(edited);

  // A module has no words for these alternatives.
  const pay = field('pay', 'choice', { choice: 'anyOf', properties: [field('card', 'document', { subschema: true })] });
  const [event] = edited.collections!;
  const extended = { ...edited, collections: [{ ...event!, properties: [...event!.properties!, pay] }] };
  expect(await read(extended)).toEqual(extended);

  // The last reading had 9 and a person has made it 20. As long as the module says 9, the 20
  // stays; with 8 it says something new, which replaces the 20 and is reported.
  const newer = await readText(readMongoose, { text: text.replace('max: 9', 'max: 8'), target, model: extended });
  const { replaced } = await importFile(target, extended, { path: 'event.js', format: 'mongoose', result: newer });
  expect(replaced).toEqual(['Event.size, Max value: "20" was replaced by "8".']);
});

test('people’s edits outlast a module that has a schema of its own for what the model shares under another name', async () => {
  const text = { type: 'string', maxLength: 5 };
  const documents = ['card', 'iban'].map((name) => ({ type: 'object', properties: { [name]: text } }));
  const known = await mergeOrder(target, getEmptyModel(target), {
    $schema: 'http://json-schema.org/draft-07/schema#',
    properties: { first: { $ref: '#/definitions/payment' }, last: { $ref: '#/definitions/payment' } },
    definitions: { payment: { type: 'object', oneOf: documents } },
  });
  // The module has `card`, `iban` and `at` side by side in one schema, whereas the model has the
  // first two in separate alternatives. Its schema is also called `pay` instead of `payment`.
  const module = `const { Schema, model } = require('mongoose');
    const pay = new Schema({ card: { type: String, maxlength: 5 }, iban: { type: String, maxlength: 9 }, at: Date }, { _id: false });
    model('order', new Schema({ first: pay, last: pay }), 'order');`;
  const read = async (model: Model) => {
    const result = await readText(readMongoose, { text: module, target, model, path: 'order.js' });
    return mergeFile(target, model, { path: 'order.js', format: 'mongoose', result });
  };
  const merged = await read(known);
  const [order] = merged.collections!;
  // Known fields are found within their alternatives and stay there, and `at` is added beside the
  // choice. Both references keep `#payment`, so no second definition appears for `pay`.
  expect(outlineParts({ collections: [order!], definitions: order!.definitions!.properties! })).toEqual([
    'order { first #payment, last #payment }',
    '#payment document { at date, oneOf { document { card string }, document { iban string } } }',
  ]);
  expect(merged.definitions!.properties).toEqual([]);
  const edited = mapFields(merged, (each) =>
    each.name === 'iban' ? { ...each, name: 'account', maxLength: 34 } : each,
  );
  expect(await read(edited)).toEqual(edited);
});

/**
 * `base` adds fields beside the discriminators and `inEach` adds them to every one of them. A kind
 * also gives its discriminator a field of its own, so `Click` has `click`. Left out, both options
 * only leave a trailing comma, which JavaScript allows.
 */
const readEvents = async (model: Model, kinds: readonly string[], { base = '', inEach = '' } = {}) => {
  const text = `const { Schema, model } = require('mongoose');
    const Event = model('Event', new Schema({ at: Date, ${base} }));
    ${kinds.map((kind) => `Event.discriminator('${kind}', new Schema({ ${kind.toLowerCase()}: String, ${inEach} }));`).join('\n')}`;
  const result = await readText(readMongoose, { text, target, model, path: 'event.js' });
  return importFile(target, model, { path: 'event.js', format: 'mongoose', result });
};

test('a module brings new discriminators, and those that it has lost stay and are named', async () => {
  const { model } = await readEvents(getEmptyModel(target), ['Click', 'View']);
  const { keptNames, ...result } = await readEvents(model, ['View', 'Buy']);
  // `Click` keeps its place although the second module lacks it, and `Buy` follows the known kinds
  // but comes before the closing alternative with `not`.
  expect(outlineParts({ collections: result.model.collections! })).toEqual([
    'Event { _id!* objectId, at date, oneOf { document { __t! string, click string }, document { __t! string, view string }, document { __t! string, buy string }, document { not } } }',
  ]);
  expect(keptNames).toEqual(['Event.Click']);
});

test('a field that a module moves out of all discriminators is only beside them, and isn’t named as lost', async () => {
  const { model } = await readEvents(getEmptyModel(target), ['Click', 'View'], { inEach: 'user: String' });
  const { keptNames, ...result } = await readEvents(model, ['Click', 'View'], { base: 'user: String' });
  // `user` has to leave both alternatives when it arrives beside them; otherwise the collection
  // would have it three times.
  expect(outlineParts({ collections: result.model.collections! })).toEqual([
    'Event { _id!* objectId, at date, user string, oneOf { document { __t! string, click string }, document { __t! string, view string }, document { not } } }',
  ]);
  expect(keptNames).toEqual([]);
});

test.each([
  ['a field', (home: string) => home],
  ['a list', (home: string) => `[${home}]`],
])(
  'what people have renamed in the shared schema of %s is there once where its module has that in place',
  async (_, print) => {
    // `home` is a piece of source text: either the name of the constant or an object written in
    // place. The constant stays in the module in both cases, even when no field uses it.
    const read = async (model: Model, home: string) => {
      const text = `const { Schema, model } = require('mongoose');
      const address = new Schema({ street: String, zip: String }, { _id: false });
      model('Order', new Schema({ home: ${print(home)}, work: ${print(home)} }, { _id: false }));`;
      const result = await readText(readMongoose, { text, target, model, path: 'order.js' });
      return mergeFile(target, model, { path: 'order.js', format: 'mongoose', result });
    };
    const known = await read(getEmptyModel(target), 'address');
    const edited = mapFields(known, (each) => (each.name === 'zip' ? { ...each, name: 'code' } : each));
    const { definitions } = await read(edited, '{ street: String, zip: String }');
    // The names of all definitions of the model are put into one list, so a second definition with
    // the same fields would show up as duplicates.
    const names = definitions!.properties!.flatMap(({ properties = [] }) => properties.map(({ name }) => name));
    // Mongoose gives objects in a list an `_id` unless told otherwise, so that name is left out of
    // the comparison. What remains must have `code` in place of `zip`, not beside it.
    expect(names.filter((name) => name !== '_id')).toEqual(['street', 'code']);
  },
);

test('copies of a shared schema keep the names that people have given them, and get what its module says anew', async () => {
  const read = async (model: Model, length: number) => {
    const text = `const { Schema, model } = require('mongoose');
      const address = new Schema({ zip: { type: String, maxlength: ${length} } }, { _id: false });
      model('Order', new Schema({ home: address, work: address, shop: address }, { _id: false }));`;
    const result = await readText(readMongoose, { text, target, model, path: 'order.js' });
    return mergeFile(target, model, { path: 'order.js', format: 'mongoose', result });
  };
  const known = await read(getEmptyModel(target), 5);
  // The first property is skipped because it is the `_id` of the collection.
  const [{ id, properties: [, home, work] = [] } = {}] = known.collections!;
  // Each step works on the model that the previous one returns, so both replacements add up.
  // `shop` isn't in the list and keeps its reference to the shared schema.
  const copied = [home, work].reduce(
    (model, copy) => replaceReferenceByAttributes(target, model, [id!, copy!.id]),
    known,
  );
  // The names are used up in the order of the fields: `code` for the copy in `home`, `postcode`
  // for that in `work`. Exactly two fields are called `zip` below the collection, as the third is
  // in the definitions.
  const names = ['code', 'postcode'];
  const order = mapFieldsBelow(copied.collections![0]!, (each) =>
    each.name === 'zip' ? { ...each, name: names.shift()! } : each,
  );
  // The length is still 5, so the module says nothing new and the copies must keep their names.
  const again = await read({ ...copied, collections: [order] }, 5);
  expect(again.collections).toEqual([order]);
  const { definitions, collections } = await read(again, 9);
  expect(outlineParts({ collections: collections! })).toEqual([
    'Order { _id!* objectId, home document { code string }, work document { postcode string }, shop #address }',
  ]);
  // The new length has to arrive three times: in `code`, in `postcode` and in the shared schema
  // behind `shop`. The renamed copies thus still follow the `zip` of the module.
  expect(JSON.stringify([collections, definitions]).match(/"maxLength":9/g)).toHaveLength(3);
});
