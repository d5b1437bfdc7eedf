/*
 * Checks reading a JSON schema into an entity, writing the entity back, and applying an edited
 * schema text to a model. Round trips pass an entity through the writer and the reader and compare
 * both ends, with blanked ids where a schema can't carry them. The edit tests share an order of
 * calls: write the schema as `before`, change a copy of it, let `copyIds` bring ids back if the
 * copy was written without them, then pass both to `applySchemaEdit`. Since `toMatchObject`
 * ignores further properties but not the length of a list, many expectations pin down the number
 * and order of fields without spelling out their defaults.
 */
import { expect, test } from 'vitest';
import {
  couchbaseTarget,
  dynamoDbTarget,
  jsonTarget,
  mongoDbTarget,
  polyglotTarget,
} from '../../config/builtInTargets.ts';
import { jsonSchemaDrafts } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit } from '../../model/objects.ts';
import { isMultipleStructureField, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { getField } from '../../modelling/items/newFields.ts';
import { getItemByPath } from '../../modelling/navigation.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { entity, field, modelOf, referTo } from '../../testing/documentModels.ts';
import { modelOfSchema, orderSchema } from '../../testing/exampleSchemas.ts';
import { applySchemaEdit } from './applySchemaEdit.ts';
import { copyIds } from './copyIds.ts';
import type { JsonSchema } from './jsonSchema.ts';
import { convertJsonSchemaToEntity } from './readSchema.ts';
import { convertEntityToJsonSchema } from './writeSchema.ts';

/** The types and the parts of a field of several types have no subschema that could carry their ids. */
const comparable = (entity: TreeItem) =>
  mapFieldsBelow(entity, (field, { parent }) =>
    parent.type === 'multiple' || isMultipleStructureField(field) ? { ...field, id: '' } : field,
  );

test('types are known in any letters, and one that is unknown is named', () => {
  const types = ['INT', 'NVARCHAR', 'DATETIME2', 'GEOPOINT'];
  const warnings: string[] = [];
  const { properties } = convertJsonSchemaToEntity({
    target: exampleTarget,
    model: getEmptyModel(exampleTarget),
    schema: { type: 'object', properties: Object.fromEntries(types.map((type) => [type, { type }])) },
    warn: (text) => warnings.push(text),
  });
  // The fields keep the order of the keys, so the last one is GEOPOINT. It falls back to `varchar`
  // and still becomes a field instead of being dropped.
  expect(properties?.map(typeOf)).toEqual(['int', 'nvarchar', 'datetime2', 'varchar']);
  // A list with exactly one entry also proves that the three types in capitals cause no warning.
  expect(warnings).toEqual([expect.stringContaining('"GEOPOINT"')]);
});

test.each(jsonSchemaDrafts)('to a schema of %s and back is the same entity', (draft) => {
  // The keywords `if` and `then` came with draft-07, so the two older drafts could not give them
  // back.
  const hasConditions = draft !== 'draft-04' && draft !== 'draft-06';
  const request = modelOfSchema(hasConditions ? orderSchema : omit(orderSchema, ['if', 'then']), { draft });

  // Both directions use the same request, so the draft and the model that write the schema are
  // also the ones that read it.
  const back = convertJsonSchemaToEntity({ ...request, schema: convertEntityToJsonSchema(request) });
  // Ids take part in this comparison except where `comparable` blanks them. Both sides need the
  // blanking, or the parts of fields of several types would differ by their new ids.
  expect(comparable(back)).toEqual(comparable(request.collection));
});

test.each([jsonTarget, mongoDbTarget, dynamoDbTarget, couchbaseTarget, polyglotTarget, exampleTarget])(
  'a new field of each type of $target.link comes back as it was',
  (target) => {
    const model = getEmptyModel(target);
    // Each field is named after its type, so a failing comparison shows which type did not
    // survive.
    const properties = Object.keys(target.fieldConfiguration.options).map((type) =>
      getField({ target, type, data: { name: type } }),
    );
    const schema = convertEntityToJsonSchema({
      target,
      model,
      collection: { id: 'e', type: 'object', properties },
    });

    // Empty texts are taken out of the expectation only. A new field may hold a property as '',
    // which need not come back from the schema.
    const filled = properties.map((field) =>
      Object.fromEntries(Object.entries(field).filter(([, value]) => value !== '')),
    );
    // `toMatchObject` lets the field that was read have more properties than the new one, but
    // there must be as many fields, in the same order.
    expect(convertJsonSchemaToEntity({ target, model, schema }).properties).toMatchObject(filled);
  },
);

test('a choice of an open object and a text stays open when its extended schema is read', () => {
  const target = dynamoDbTarget;
  // The map says itself that it is open, and the schema is marked as extended for the same target.
  // What is checked is that `additionalProperties: true` survives beside the text type, in the
  // reading and in the writing after it.
  const schema = {
    properties: { either: { oneOf: [{ type: 'map', additionalProperties: true }, { type: 'string' }] } },
    quorvelanMeta: { schemaType: 'extended', target: target.target.link },
  };
  const model = getEmptyModel(target);
  const collection = convertJsonSchemaToEntity({ target, model, schema });

  expect(convertEntityToJsonSchema({ target, model, collection })).toMatchObject({
    properties: { either: { additionalProperties: true } },
  });
});

test('a schema that is read and written says what it said', () => {
  const written = convertEntityToJsonSchema({
    ...modelOfSchema(orderSchema),
    schemaType: 'standard',
    removeIds: true,
  });

  // The written schema may say more than `orderSchema`, but whatever that says must be there with
  // the same value.
  expect(written).toMatchObject(orderSchema);
});

/**
 * Reads a schema as the property `a` of an object and returns the field made of it. Further
 * properties of the collection are not looked at, so it suits schemas that make a single field.
 */
const readField = (schema: unknown, target: TargetConfigs = jsonTarget) =>
  modelOfSchema({ properties: { a: schema } }, { target }).collection.properties![0]!;

// Most rows have no `type`, so it must follow from other keywords: `minimum` leads to a number,
// `maxItems` to an array even inside `not`. Alternatives are taken together: a text and a number
// make `multiple`, while `const: 1` and a nested `enum: [2]` are both numbers and make one
// `numeric` field. A type that the target lacks, such as `objectId` here, becomes a text.
test.each<[JsonSchema | boolean, TargetConfigs, string]>([
  [true, jsonTarget, 'any'],
  [{}, mongoDbTarget, 'string'],
  [{ enum: [1, 2] }, mongoDbTarget, 'numeric'],
  [{ minimum: 1 }, mongoDbTarget, 'numeric'],
  [{ not: { maxItems: 1 } }, mongoDbTarget, 'array'],
  [{ items: {} }, dynamoDbTarget, 'list'],
  [{ patternProperties: {} }, dynamoDbTarget, 'map'],
  [{ oneOf: [{ type: 'string' }, { type: 'number' }] }, mongoDbTarget, 'multiple'],
  [{ oneOf: [{ const: 1 }, { anyOf: [{ enum: [2] }] }] }, mongoDbTarget, 'numeric'],
  [{ type: 'integer' }, couchbaseTarget, 'number'],
  [{ type: 'objectId' }, jsonTarget, 'string'],
  [{ type: 'string', format: 'date' }, exampleTarget, 'date'],
])('the type of %j', (schema, target, type) => {
  expect(typeOf(readField(schema, target))).toBe(type);
});

// The first two rows sit on both sides of the limit: 2147483647 is the largest signed number of 32
// bits, and 2147483648 needs 64. The long number is written as a marked text because a JavaScript
// number would round 9223372036854775807 to 9223372036854775808.
test.each([
  [{ maximum: 2 ** 31 - 1 }, 'integer32'],
  [{ maximum: 2 ** 31 }, 'integer64'],
  [{ enum: ['$__number_9223372036854775807'] }, 'integer64'],
  [{ format: 'int64' }, 'integer64'],
])('a whole number with %j is an %s', (limits, mode) => {
  expect(readField({ type: 'integer', ...limits }, mongoDbTarget)).toMatchObject({ mode });
});

test('a required name that nobody declares becomes a field of any type', () => {
  // `x` is declared nowhere, but `y` is declared inside `allOf`. So only `x` gets a field of its
  // own, followed by the choice; a second field for `y` would make the list too long.
  const { properties } = readField({ type: 'object', required: ['x', 'y'], allOf: [{ properties: { y: {} } }] });

  expect(properties).toMatchObject([{ name: 'x', type: 'any', required: true }, { choice: 'allOf' }]);
});

test.each([jsonTarget, mongoDbTarget, dynamoDbTarget, couchbaseTarget, polyglotTarget])(
  'a name that is only required may hold anything in $target.link, also after an edit elsewhere',
  (target) => {
    const request = modelOfSchema({ required: ['when'], properties: { a: { type: 'boolean' } } }, { target });
    // `shown` is the text without ids that a person would edit, while `before` has the same
    // content with ids. `copyIds` needs both to carry the ids over to the edited text.
    const shown = convertEntityToJsonSchema({ ...request, schemaType: 'full', removeIds: true });
    const before = convertEntityToJsonSchema({ ...request, schemaType: 'full' });
    const edited = copyIds({ before, shown, edited: { ...shown, description: 'New' } });
    const { collections } = applySchemaEdit({ ...request, collectionId: request.collection.id, before, edited });

    // The name that is only required is written as a property too, behind the declared one, and
    // remains in `required`.
    expect([Object.keys(shown['properties'] as object), shown['required']]).toEqual([['a', 'when'], ['when']]);
    // Only the description was edited, so the fields must still match those of the request, the
    // one for `when` included.
    expect(collections![0]!.properties).toMatchObject(request.collection.properties!);
  },
);

test('alternatives that only require names stay as they are where nobody edits them', () => {
  const request = modelOfSchema({ properties: { a: {}, b: {} }, anyOf: [{ required: ['a'] }, { required: ['b'] }] });
  const before = convertEntityToJsonSchema(request);
  const edited = convertEntityToJsonSchema({ ...request, removeIds: true });

  const typed = copyIds({ before, shown: edited, edited });
  // `toBe` compares identity: an edit that changes nothing must return the very same model, not an
  // equal copy.
  expect(applySchemaEdit({ ...request, collectionId: request.collection.id, before, edited: typed })).toBe(
    request.model,
  );
});

// Each row holds the `required` list of the edited text and the names that should be required
// afterwards. A list that still says `a` means the renamed field, so ['a', 'b'] gives `x` and `b`.
// With ['a', 'x'] both names mean one field, which is listed once.
test.each([
  [
    ['a', 'b'],
    ['x', 'b'],
  ],
  [['x'], ['x']],
  [['a', 'x'], ['x']],
])('of a field a that is called x now, the required names %j are %j', (required, expected) => {
  const schema = { properties: { a: { type: 'string' }, b: { type: 'null' } }, dependentRequired: { b: ['a'] } };
  const request = modelOfSchema({ ...schema, required: ['a', 'b'] });
  const before = convertEntityToJsonSchema(request);
  const { a, b } = schema.properties;
  const text = convertEntityToJsonSchema({ ...request, removeIds: true });
  // The key changes from `a` to `x` while its subschema stays the same, and the edited text
  // carries no ids. That the field is still the same one has to come out of `copyIds`.
  const edited = copyIds({ before, edited: { ...text, properties: { x: a, b }, required } });
  const model = applySchemaEdit({ ...request, collectionId: request.collection.id, before, edited });
  const { properties = [] } = model.collections![0]!;

  // The same id under a new name shows a renaming, not a deletion with a new field beside it.
  expect(properties[0]).toMatchObject({ id: request.collection.properties![0]!.id, name: 'x' });
  expect(properties.flatMap(({ name, required }) => (required ? name : []))).toEqual(expected);
  // `dependentRequired` in the text still says `a`, yet the dependency must point to the id of the
  // field that is now `x`.
  expect(properties.find(({ name }) => name === 'b')).toMatchObject({ dependencies: [properties[0]!.id] });
});

test('a field that is added to the text moves no choice, and a column gets its length', () => {
  const text = { type: 'string' };
  const request = modelOfSchema({ properties: { a: text, b: text }, oneOf: [{ required: ['a'] }] });
  const { collection } = request;
  const [a, b, choice] = collection.properties!;
  // Reading puts the choice behind both fields, so it is moved between them here. A schema keeps
  // `oneOf` apart from `properties` and can't tell this place, which therefore has to come from
  // the model.
  const entity = { ...collection, properties: [a!, choice!, b!] } as Entity;
  const model = { ...request.model, collections: [entity] };
  const before = convertEntityToJsonSchema({ ...request, model, collection: entity, schemaType: 'full' });
  const edited = { ...before, properties: { c: text, ...(before['properties'] as object) } };
  const { collections } = applySchemaEdit({ ...request, model, collectionId: entity.id, before, edited });
  // The new field stands first as in the text, and the choice keeps its place between `a` and `b`.
  expect(collections![0]!.properties!.map(({ name, choice }) => name ?? choice)).toEqual(['c', 'a', 'oneOf', 'b']);

  // For a type whose fields have a length but no `maxLength`, `withLength` renames the keyword, so
  // 20 arrives as `length`.
  const ofTable = modelOfSchema({ properties: { a: { ...text, maxLength: 20 } } }, { target: exampleTarget });
  expect(ofTable.collection.properties).toMatchObject([{ childType: 'varchar', length: 20 }]);
});

test("the target's own schema brings back no default that its entity lacked", () => {
  // The field has no length and the entity says nothing of additional properties. Reading could
  // fill in defaults for both, which would change an entity that nobody edited.
  const collection = { id: 'e', type: 'object', properties: [{ id: 'a', name: 'a', type: 'varchar' }] };
  const request = { target: exampleTarget, model: getEmptyModel(exampleTarget) };
  const schema = convertEntityToJsonSchema({ ...request, collection });
  const back = convertJsonSchemaToEntity({ ...request, schema });

  expect([back.additionalProperties, back.properties![0]!.length]).toEqual([undefined, undefined]);
});

test('a subschema that is kept as text keeps the definitions that it names', () => {
  const list = { type: 'array', contains: { $ref: '#/definitions/n' } };
  const request = modelOfSchema({ properties: { list }, definitions: { n: { type: 'integer' } } });

  // The definition moves from `definitions` to `$defs`, so the reference inside the kept
  // `contains` must be rewritten along with it, or it would lead nowhere.
  expect(convertEntityToJsonSchema({ ...request, definitionsRender: 'internal' })).toMatchObject({
    properties: { list: { contains: { $ref: '#/$defs/n' } } },
    $defs: { n: { type: 'integer' } },
  });
});

test('a schema cannot set what holds a model together', () => {
  // The text has to go through `JSON.parse`, which makes `__proto__` an ordinary key. In an object
  // literal the same key would set the prototype, and the property would be missing from the test.
  const hostile = JSON.parse(
    '{ "properties": { "__proto__": { "type": "string", "GUID": "same", "choice": "not", "__proto__": { "x": 1 } }, "b": { "GUID": "same" } } }',
  );
  const request = modelOfSchema(hostile);
  const [first, second] = request.collection.properties!;

  // The keyword `choice` is not taken over, the nested `__proto__` lends the field no `x`, and two
  // equal GUIDs do not lead to equal ids, on which lookups by id depend.
  expect([first!.choice, getProperty(first!, 'x'), first!.id === second!.id]).toEqual([undefined, undefined, false]);
  // As the name of a field, `__proto__` is legitimate and has to survive the way back.
  expect(Object.keys(convertEntityToJsonSchema(request)['properties'] as object)).toEqual(['__proto__', 'b']);
});

test('references lead to definitions, wherever the schema has what they mean', () => {
  const warnings: string[] = [];
  // The references become the fields `r0` to `r4`, in this order: a nested definition, a property,
  // the whole schema, an anchor and a target that does not exist.
  const refs = ['#/definitions/group/member', '#/properties/own', '#', '#mark', '#/definitions/none'];
  const schema = {
    title: 'tree',
    properties: { own: { type: 'string' }, ...Object.fromEntries(refs.map(($ref, place) => [`r${place}`, { $ref }])) },
    definitions: { group: { member: { type: 'null' } }, marked: { $anchor: 'mark' } },
  };
  const entity = convertJsonSchemaToEntity({
    target: jsonTarget,
    model: getEmptyModel(jsonTarget),
    schema,
    warn: (text) => warnings.push(text),
  });

  // `slice(1)` skips `own`. The property it describes and the root become definitions, the latter
  // named by its title, and the anchor is replaced by the name of its definition. The last
  // reference leads nowhere, so its field gets the type `any` but keeps its `$ref`.
  expect(entity.properties!.slice(1).map(({ type, $ref }) => [type, $ref])).toEqual([
    ['reference', '#/definitions/group/member'],
    ['reference', '#/definitions/own'],
    ['reference', '#/definitions/tree'],
    ['reference', '#/definitions/marked'],
    ['any', '#/definitions/none'],
  ]);
  // Index 4 is `r3`, the reference by anchor, because `own` comes first. The definition lists its
  // users as paths of ids from the entity down to the field.
  expect(entity.definitions!.properties![1]!.definitionRefs).toContainEqual([entity.id, entity.properties![4]!.id]);
  expect(warnings).toEqual([expect.stringContaining('#/definitions/none')]);
});

test('an edit inside of an external reference that shows differences becomes one of them', () => {
  const text = (id: string): Field => ({ id, name: id, type: 'string' });
  const address: Field = {
    id: 'address',
    name: 'address',
    type: 'object',
    properties: [text('city'), text('street')],
  };
  const reference: Field = {
    id: 'home',
    name: 'home',
    type: 'reference',
    refType: 'external',
    ref: 'address',
    refIdPath: ['model', 'files', 'address'],
    referenceDiff: { properties: [{ id: 'city', maxLength: 9 }] },
    childRelationships: ['lives'],
  };
  const collection = { id: 'person', type: 'object', collectionName: 'person', properties: [reference] };
  const model: Model = {
    ...getEmptyModel(jsonTarget),
    id: 'model',
    collections: [collection],
    externalDefinitions: { id: 'files', type: 'definitions', properties: [address] },
  };
  const request = { target: jsonTarget, model, collection, schemaType: 'full' } as const;
  const before = convertEntityToJsonSchema(request);
  // The replacement puts `zip` before `street` and a description at the start of `street`. The
  // comma at its end needs the written subschema of `street` to have a keyword already, or the
  // text could not be parsed.
  const edited = JSON.parse(
    JSON.stringify(before).replace('"street":{', '"zip":{"type":"boolean"},"street":{"description":"With number",'),
  ) as JsonSchema;
  const changed = applySchemaEdit({ ...request, collectionId: 'person', before, edited });
  const [home] = changed.collections![0]!.properties!;

  expect(home).toMatchObject({ type: 'reference', ref: 'address' });
  expect(home?.referenceDiff).not.toHaveProperty('childRelationships');
  // The new field must not land on the reference itself: it belongs to the differences and shows
  // only when the path goes on into `address`.
  expect(home?.properties ?? []).toEqual([]);
  expect(getItemByPath(changed, ['person', 'home', 'address'])?.properties).toMatchObject([
    { id: 'city' },
    { name: 'zip', type: 'boolean' },
    { id: 'street' },
  ]);
  // The difference that existed before the edit must outlive it, next to the new ones.
  expect(getItemByPath(changed, ['person', 'home', 'address', 'city'])).toMatchObject({ maxLength: 9 });
  expect(getItemByPath(changed, ['person', 'home', 'address', 'street'])).toMatchObject({ description: 'With number' });
});

test('an index on the second use of a definition stays with that in a schema, and when somebody edits it', () => {
  const address = field('address', 'document', { properties: [field('city', 'string'), field('zip', 'string')] });
  const path = ['orders', 'billTo', 'address', 'city'];
  // Only `city` has a path, which leads through `billTo`, the second of two references to one
  // definition. The id alone could not tell which use is meant.
  const key = [{ keyId: 'zip' }, { keyId: 'city', path }];
  const indexes = [{ id: 'i', name: 'i', key }];
  const collection = entity('orders', [referTo('address', 'shipTo'), referTo('address', 'billTo')], { indexes });
  const definitions = { id: 'definitions', type: 'definitions', properties: [address] } as const;
  const model = modelOf([collection], { definitions });
  const request = { target: mongoDbTarget, model, collection };
  const schema = convertEntityToJsonSchema(request);
  expect(JSON.stringify(schema)).toContain('"billTo.city"');
  // In the schema the dotted name takes the place of the path, so reading has to find the path
  // again from that name.
  expect(JSON.stringify(schema)).not.toContain('"path"');

  const back = convertJsonSchemaToEntity({ ...request, collectionId: 'orders', schema });
  expect(getProperty(back, 'indexes')).toMatchObject([{ key }]);

  // Applies a change to the serialized schema and returns the indexes afterwards. A `replace` with
  // a text as its pattern changes the first match only, so '{' touches just the root.
  const edit = (change: (text: string) => string) => {
    const before = convertEntityToJsonSchema({ ...request, schemaType: 'full' });
    const edited = JSON.parse(change(JSON.stringify(before))) as JsonSchema;
    const changed = applySchemaEdit({ ...request, collectionId: 'orders', before, edited });
    return getProperty(changed.collections?.[0], 'indexes');
  };
  expect(edit((text) => text.replace('{', '{"description":"New",'))).toMatchObject([{ key }]);
  const typed = edit((text) => text.replace('"billTo.city"', '"billTo.zip"'));
  // `with(-1, 'zip')` copies the path with its last id replaced and leaves `path` as it is. The
  // edited key follows to the other field but stays on the use in `billTo`.
  expect(typed).toMatchObject([{ key: [{ keyId: 'zip' }, { keyId: 'zip', path: path.with(-1, 'zip') }] }]);
});
