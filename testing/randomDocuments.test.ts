/*
 * Property tests that read documents, schemas, validators and Mongoose modules into a model which
 * already exists, and check what the merge keeps, adds and reports. A seeded picker draws a
 * draft-07 schema, which is merged into an empty model; the result is varied, by moving its
 * definitions or adding a field, and becomes the known model. The tests then read something into
 * that model and compare the two, by ids, by equality or by running generated values through the
 * schemas written before and after. Failure messages carry the seed, so a run can be repeated.
 */
import { expect, test } from 'vitest';
import { isEqual } from '../common/records.ts';
import { jsonTarget, mongoDbTarget } from '../config/builtInTargets.ts';
import { type JsonSchema, listNamedSchemas, listSchemas } from '../formats/jsonSchema/jsonSchema.ts';
import { convertEntityToJsonSchema } from '../formats/jsonSchema/writeSchema.ts';
import { readDatabases } from '../formats/mongoDb/readDatabases.ts';
import { getSchema, writeJsonSchemaValidator } from '../formats/mongoDb/writeValidator.ts';
import { readMongoose } from '../formats/mongoose/readMongoose.ts';
import { print } from '../formats/writing/javaScript.ts';
import type { Field, TreeItem } from '../model/field.ts';
import { mapFields, mapFieldsBelow } from '../model/mapFields.ts';
import type { Model } from '../model/model.ts';
import { omit, recordOrEmpty } from '../model/objects.ts';
import { collectIds } from '../model/replaceIds.ts';
import { listFields } from '../model/treeWalks.ts';
import { updateReferenceNames } from '../modelling/references/referenceNames.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { createValidator } from '../workers/sampleWorker/findViolations.ts';
import { createPicker, listSeeds } from './edits/chance.ts';
import { importFile, mergeFile, mergeOrder, readOrder } from './mergeFile.ts';
import { readText } from './readText.ts';
import { scriptOf } from './scriptOf.ts';

type Pick = ReturnType<typeof createPicker>;

const refer = (name: string): JsonSchema => ({ $ref: `#/definitions/${name}` });

/**
 * Draws a random schema by picking one kind, which may call this again with one level less. At
 * depth 0 only the first three kinds remain; these must stay the ones that hold no further schema,
 * or the recursion wouldn't end. A draw at depth 2 can be a document whose field is a list of
 * integers, but nothing deeper.
 */
const describe = (pick: Pick, depth: number): JsonSchema => {
  const below = (): JsonSchema => describe(pick, depth - 1);
  const documentOf = (...names: readonly string[]): JsonSchema => ({
    type: 'object',
    properties: Object.fromEntries(names.map((name) => [name, below()])),
    required: names.slice(0, 1),
  });
  const close = (schema: JsonSchema): JsonSchema => ({ ...schema, additionalProperties: false });
  // The kinds are functions so that only the picked one is built. As plain values, the nested ones
  // would be built on each call, at depth 0 too, without end.
  const kinds: readonly (() => JsonSchema)[] = [
    () => ({ type: pick(['string', 'integer', 'number', 'boolean']) }),
    () => ({ type: ['string', 'null'] }),
    () =>
      pick([
        { type: 'integer', maximum: 5 },
        { type: 'string', pattern: '^[^x]' },
      ]),
    () => refer(pick(['party', 'node'])),
    () => documentOf('a', 'b'),
    () => ({ type: 'array', items: below() }),
    () => ({ type: 'array', items: describe(pick, 0), uniqueItems: true }),
    () => ({ type: 'object', patternProperties: { '^k\\d$': below() } }),
    () => ({ [pick(['oneOf', 'anyOf'])]: [documentOf('card', 'b'), documentOf('iban')] }),
    () => ({ oneOf: [close(documentOf('card', 'b')), close(documentOf('iban'))] }),
    () => ({ ...documentOf('a'), oneOf: [documentOf('card'), documentOf('iban', 'b')] }),
    () => ({ anyOf: [pick([documentOf('a', 'b'), refer('party')]), { type: 'null' }] }),
  ];
  return pick(depth > 0 ? kinds : kinds.slice(0, 3))();
};

/**
 * Follows a reference by its last segment alone: '#/definitions/party' looks up 'party' in the
 * definitions of the whole schema. Callers take a part without a reference as an empty list.
 */
const getDefinition = ({ definitions }: JsonSchema, { $ref }: JsonSchema): readonly JsonSchema[] =>
  listSchemas(typeof $ref === 'string' ? recordOrEmpty(definitions)[$ref.split('/').at(-1)!] : undefined);

/** A value for a part of the schema. */
const createValue = (pick: Pick, whole: JsonSchema, part: JsonSchema): unknown => {
  const create = (each: JsonSchema): unknown => createValue(pick, whole, each);
  // A node can refer to itself without end, but its next is optional and left out by chance, which
  // is what stops the recursion.
  const [definition] = getDefinition(whole, part);
  if (definition) return create(definition);
  const alternatives = [part['oneOf'], part['anyOf']].flatMap(listSchemas);
  const chosen = alternatives.length > 0 ? create(pick(alternatives)) : {};
  if (!part['type']) return chosen;
  const type = String(pick([part['type']].flat()));
  // The numbers only give the length, of zero, one or two items. Two items can come out equal,
  // which uniqueItems refuses, so callers have to check whether a created value is accepted.
  if (type === 'array') return pick([[], [1], [1, 2]]).map(() => create(listSchemas(part['items'])[0]!));
  // A string is always 'x', which the pattern '^[^x]' refuses, so that schema yields a value its
  // own validator turns down. A type not listed here, such as 'null', becomes null.
  if (type !== 'object') return { string: 'x', integer: 1, number: 1.5, boolean: true }[type] ?? null;
  const required = [part['required']].flat();
  const fields = listNamedSchemas(part['properties']).filter(
    ([name]) => required.includes(name) || pick([true, false]),
  );
  const keys = listNamedSchemas(part['patternProperties']).flatMap(([, each]) => [
    ['k1', each] as const,
    ['k2', each] as const,
  ]);
  const entries = [...fields, ...pick([keys, []])].map(([name, each]) => [name, create(each)]);
  // Fields of the chosen alternative win over the part's own of the same name. A part with the
  // field a and the alternative card can give { a: 'x', card: 1 }.
  return { ...Object.fromEntries(entries), ...recordOrEmpty(chosen) };
};

/** The value with something new in one place: another field, or another type. */
const change = (pick: Pick, value: unknown): unknown => {
  // Only the first item changes, so a list of two can end up with items of different types. An
  // empty list stays empty.
  if (Array.isArray(value)) return value.length > 0 ? [change(pick, value[0]), ...value.slice(1)] : value;
  if (typeof value !== 'object' || !value) return pick([value, 'x', 7, true, null]);
  // An existing name leads one level down, until the walk changes a plain value, puts null in
  // place of a branch or adds the field new.
  const name = pick([...Object.keys(value), 'new']);
  const below = recordOrEmpty(value)[name];
  return { ...value, [name]: name === 'new' ? pick([1, 'x', { n: 1 }]) : pick([change(pick, below), null]) };
};

/** The names in a value that none of these schemas has there. */
const listMissing = (whole: JsonSchema, parts: readonly JsonSchema[], value: unknown): readonly string[] => {
  // Collects the schemas that may speak about the same value: the part, its definition, its
  // alternatives, and theirs in turn. It doesn't enter properties or items, so a definition that
  // refers to itself through a field isn't followed in circles.
  const open = (part: JsonSchema): readonly JsonSchema[] => [
    part,
    ...[getDefinition(whole, part), listSchemas(part['oneOf']), listSchemas(part['anyOf'])].flat().flatMap(open),
  ];
  const all = parts.flatMap(open);
  const items = all.flatMap((part) => listSchemas(part['items']));
  if (Array.isArray(value)) return value.flatMap((item) => listMissing(whole, items, item));
  return Object.entries(recordOrEmpty(value)).flatMap(([name, below]) => {
    const found = all.flatMap((part) => [
      ...listNamedSchemas(part['properties']).filter(([key]) => key === name),
      ...listNamedSchemas(part['patternProperties']).filter(([key]) => RegExp(key).test(name)),
    ]);
    const schemas = found.map(([, each]) => each);
    // All schemas that have the name are carried down together, whichever alternative they come
    // from. For { v: { new: 1 } } the walk goes on with the schemas of v and returns 'new' if none
    // of them has it; below a missing name it looks no further.
    return found.length > 0 ? listMissing(whole, schemas, below) : name;
  });
};

/** The model with the definitions of its entity as its own ones. */
const shareDefinitions = ({ collections: [entity] = [], ...model }: Model): Model => {
  // The definitions move with their ids, so a comparison of ids before and after a merge still
  // finds them. The entity's own list is emptied so that no definition exists twice.
  const definitions = { ...model.definitions!, properties: entity!.definitions?.properties };
  const withoutOwn = { ...entity!, definitions: { ...entity!.definitions!, properties: [] } };
  // References have to follow their definitions to the new place. Only the first # of $ref is
  // replaced, so '#/definitions/party' would become '#model/definitions/party'.
  return mapFields({ ...model, collections: [withoutOwn], definitions }, (field) =>
    field.type === 'reference'
      ? {
          // A reference that people make doesn't say that it may be missing.
          ...(omit(field, field.required ? [] : ['required']) as Field),
          refType: 'model',
          $ref: field.$ref?.replace('#', '#model'),
          refIdPath: [model.id, definitions.id, field.ref ?? ''],
        }
      : field,
  );
};

const write = (model: Model, definitionsRender: 'internal' | 'resolved' = 'internal'): JsonSchema =>
  convertEntityToJsonSchema({
    target: jsonTarget,
    model,
    collection: model.collections![0]!,
    definitionsRender,
    schemaType: 'standard',
  });

const read = (model: Model, content: object) => readOrder(jsonTarget, model, content);

const createSchema = (pick: Pick): JsonSchema => {
  const definitions = {
    party: { type: 'object', properties: { a: { type: 'string' }, home: describe(pick, 1) }, required: ['a'] },
    node: { type: 'object', properties: { label: { type: 'string' }, next: refer('node'), by: refer('party') } },
  };
  const properties = { v: describe(pick, 2), w: describe(pick, 2) };
  return { $schema: 'http://json-schema.org/draft-07/schema#', type: 'object', properties, definitions };
};

/** The same model with another field in one of its documents, which may be one more use of a definition. */
const addField = (pick: Pick, model: Model, uses: readonly Field[] = []): Model => {
  const isDocument = ({ properties = [], type, multipleTypes }: TreeItem): boolean =>
    type !== 'definitions' && !multipleTypes && properties.some(({ name, isPatternField }) => name && !isPatternField);
  // The entity itself is a candidate, which is why add runs on it as well as on the fields below
  // it. Definitions of the model aren't, as only the collections are mapped at the end.
  const used = [...model.collections!, ...model.collections!.flatMap(listFields)].filter(isDocument);
  const { id } = pick(used);
  // A copied use must not bring along that it is required or that it is an alternative. Without
  // uses the pick can only be {}, and the field is a plain string.
  const use = omit(pick([{}, ...uses]), ['required', 'subschema']);
  // The spread comes before id and name, so callers find the new field as 'extra' whatever it was
  // copied from, while a type in the copied use replaces 'string'.
  const extra = { type: 'string', ...use, id: 'extra', name: 'extra' } as Field;
  const add = <Item extends TreeItem>(item: Item): Item =>
    item.id === id ? { ...item, properties: [...(item.properties ?? []), extra] } : item;
  return { ...model, collections: model.collections!.map((entity) => add(mapFieldsBelow(entity, add))) };
};

test('documents only widen a model: it accepts what it accepted, has all that was read, and loses nothing', async () => {
  for (const seed of listSeeds(80)) {
    const pick = createPicker(seed);
    const imported = await mergeOrder(
      jsonTarget,
      { ...getEmptyModel(jsonTarget), dbVersion: 'draft-07' },
      createSchema(pick),
    );
    const known = pick([imported, omit(imported, ['quorvelanMeta']) as Model, shareDefinitions(imported)]);

    const before = write(known);
    const accepts = createValidator('draft-07').compile(before);
    const create = (): unknown => createValue(pick, before, before);
    // A document is either made for the schema or changed afterwards. The changed ones may be
    // refused by the known model, which is what forces it to widen.
    const documents = [1, 2, 3].map(() => pick([create, () => change(pick, create())])());
    // Only values that the schema accepted before can show that it became narrower. Three of them
    // are created here and never read, so a model fitted to the documents alone would fail.
    const accepted = [...documents, create(), create(), create()].filter((each) => accepts(each));
    const { model, warnings } = await read(known, documents);

    const after = write(model);
    const acceptsNow = createValidator('draft-07').compile(after);
    const ids = collectIds([model.collections, model.definitions]);
    const again = await read(model, documents);
    // One object holds all results, so a failure shows each broken rule of the seed at once.
    // Refused documents count only if there was no warning.
    expect(
      {
        refusedNow: accepted.filter((each) => !acceptsNow(each)),
        refused: warnings.length > 0 ? [] : documents.filter((each) => !acceptsNow(each)),
        missing: documents.flatMap((each) => listMissing(after, [after], each)),
        lost: [...collectIds([known.collections, known.definitions])].filter((id) => !ids.has(id)),
        isSameAgain: isEqual(again.model, model),
      },
      `${seed}: ${JSON.stringify(before)} ${JSON.stringify(documents)}`,
    ).toEqual({ refusedNow: [], refused: [], missing: [], lost: [], isSameAgain: true });
  }
});

test('a schema changes only what it says anew: what it accepts is accepted or named, and nobody’s field is gone unnamed', async () => {
  for (const seed of listSeeds(80)) {
    const pick = createPicker(seed);
    const first = createSchema(pick);
    const imported = await mergeOrder(jsonTarget, { ...getEmptyModel(jsonTarget), dbVersion: 'draft-07' }, first);
    const unnoted = omit(imported, ['quorvelanMeta']) as Model;
    const model = pick([imported, unnoted, shareDefinitions(imported), shareDefinitions(unnoted)]);
    const known = addField(pick, model);

    const before = write(known);
    const inPlace = write(known, 'resolved');
    const schema = pick([first, before, inPlace, createSchema(pick)]);
    const [accepted, accepts] = [before, schema].map((each) => createValidator('draft-07').compile(each));
    const create = (whole: JsonSchema): unknown => createValue(pick, whole, whole);
    const documents = [schema, schema, schema].map(create).filter((each) => accepts!(each));
    // Made from the known model, these must pass the schema as well: a value that the schema
    // itself refuses may be refused after the merge.
    const ofBoth = [before, before, before].map(create).filter((each) => accepted!(each) && accepts!(each));
    const { model: merged, ...told } = await read(known, schema);

    const after = write(merged);
    const acceptsNow = createValidator('draft-07').compile(after);
    // An entry in one of the three lists excuses a refused document, whereas a lost field is
    // excused by warnings alone.
    const isNamed = [told.warnings, told.replaced, told.keptNames].some(({ length }) => length > 0);
    const again = await read(merged, schema);
    // The comparison is by identity, so a newly drawn schema doesn't count as repeated. For the
    // other three the written result must stay equal, even for first, which was drawn before the
    // extra field was added and doesn't have it.
    const isRepeated = [first, before, inPlace].includes(schema);
    const shared = merged.definitions?.properties ?? [];
    expect(
      {
        refusedNow: ofBoth.filter((each) => !acceptsNow(each)),
        refused: isNamed ? [] : documents.filter((each) => !acceptsNow(each)),
        missing: documents.flatMap((each) => listMissing(after, [after], each)),
        isKept: told.warnings.length > 0 || JSON.stringify([merged.collections, merged.definitions]).includes('extra'),
        hasChanged: isRepeated && !isEqual(after, before),
        // What is required is said of a use.
        isUseInDefinition: shared.some((definition) => 'required' in definition),
        isSameAgain: isEqual(again.model, merged),
      },
      `${seed}: ${JSON.stringify(before)} ${JSON.stringify(schema)}`,
    ).toEqual({
      refusedNow: [],
      refused: [],
      missing: [],
      isKept: true,
      hasChanged: false,
      isUseInDefinition: false,
      isSameAgain: true,
    });
  }
});

/** The model without where its definitions are used, which reading brings up to date. */
const withoutUses = (model: Model): Model => mapFields(model, (field) => omit(field, ['definitionRefs']) as Field);

test('the application’s own validators, and a database without any, change nothing', async () => {
  const target = mongoDbTarget;
  const key = { id: 'key', name: '_id', type: 'objectId', required: true, primaryKey: true };
  const planned = { validationLevel: 'Strict', validationAction: 'Error' };
  for (const seed of listSeeds(60)) {
    const pick = createPicker(seed);
    const imported = await mergeOrder(target, getEmptyModel(target), createSchema(pick));
    const [order] = imported.collections!;
    const complete = { ...order!, ...planned, properties: [key, ...order!.properties!] };
    const model = omit(withoutUses({ ...imported, collections: [complete] }), ['quorvelanMeta']) as Model;
    const known = addField(pick, pick([model, shareDefinitions(model)]));
    const text = print(writeJsonSchemaValidator(getSchema(target, known, known.collections![0]!), true));
    // The server gets no comments.
    const validator = JSON.parse(text.replaceAll(/\/\*.*?\*\//g, ''));
    const options = pick([{}, { validator }, { validator }]);
    const request = { target, model: known, earlier: [], options: {}, report: () => {}, ask: async () => false };
    const collections = [{ draft: { id: 'read', name: 'order', fields: [] }, options, indexes: [] }];
    const found = { databases: [{ name: known.buckets![0]!.name!, collections, views: [] }], links: [], warnings: [] };
    const file = { path: 'shop', format: 'instance', result: readDatabases(request, found) } as const;
    // A file may have a validator, too.
    const { model: merged, ...told } = await (options.validator && pick([true, false])
      ? readOrder(target, known, options.validator)
      : importFile(target, known, file));

    // toMatchObject accepts properties that reading adds to an object, but each known value must
    // still be there and lists must keep their length.
    expect(withoutUses(merged), String(seed)).toMatchObject({
      collections: known.collections!,
      definitions: known.definitions!,
    });
    // Without a validator in the database the planned level stays in the model, and the report has
    // to name it as kept.
    expect(told, String(seed)).toMatchObject({
      warnings: [],
      replaced: [],
      keptNames: options.validator ? [] : ['order (Validation level)'],
    });
  }
});

test('the application’s own Mongoose file only says what was added, though it has no words for much of the model', async () => {
  const target = mongoDbTarget;
  for (const seed of listSeeds(40)) {
    const pick = createPicker(seed);
    const imported = await mergeOrder(target, getEmptyModel(target), createSchema(pick));
    const known = pick([imported, omit(imported, ['quorvelanMeta']) as Model, shareDefinitions(imported)]);
    const subject = { level: 'entity', id: known.collections![0]!.id } as const;
    const writeModule = (model: Model) => scriptOf({ target, model, kindKey: 'Mongoose Schema' }, subject);
    const readBack = async (text: string, into = known) => {
      const result = await readText(readMongoose, { text, target, model: into, path: 'order.js' });
      return withoutUses(await mergeFile(target, into, { path: 'order.js', format: 'mongoose', result }));
    };
    const { collections, definitions } = withoutUses(known);
    expect(await readBack(await writeModule(known)), String(seed)).toMatchObject({ collections, definitions });

    // The model may not have used the definition before.
    const uses = [...known.collections!, known.definitions!].flatMap(listFields);
    const text = await writeModule(
      addField(
        pick,
        known,
        uses.filter(({ refType }) => refType === 'model'),
      ),
    );
    // A list of several types has no schema there.
    if (!text.includes('extra')) continue;
    const model = await readBack(text);
    const fields = [...model.collections!.flatMap(listFields), ...listFields(model.definitions!)];
    const before = [...collections!.flatMap(listFields), ...listFields(definitions!)];
    const added = fields.filter(({ id }) => !before.some((field) => field.id === id));
    // Of alternatives that allow no other fields, each one that may be meant gets it.
    expect([...new Set(added.map(({ name }) => name))], String(seed)).toEqual(['extra']);
    // Since added holds the fields whose ids are new, this sum is right only if no earlier field
    // went away.
    expect(fields.length, String(seed)).toBe(before.length + added.length);

    const edit = (field: Field): Field => ({
      ...field,
      ...(field.name && !field.isPatternField && pick([true, false]) && { name: `${field.name} of ours` }),
      ...(field.type === 'string' && { maxLength: 99, description: 'ours' }),
    });
    const edited = updateReferenceNames(mapFields(model, edit));
    // The same text is read a second time, now into the edited model. It must bring back no old
    // name and take away no length or description that was set since.
    expect(await readBack(text, edited), String(seed)).toEqual(edited);
  }
});
