/*
 * A source is imported, a few random edits are made to the model, and the same source is imported
 * again in other words. The result must keep those edits, without fields that are doubled or gone.
 * `readOrder` and `readModule` take the same arguments, so one test serves JSON content and
 * Mongoose files alike. What to expect is measured by counting each field name in three models:
 * the edited one, the merged one, and one that read the new content without the edits.
 */
import { expect, test } from 'vitest';
import { isEqual } from '../common/records.ts';
import { jsonTarget, mongoDbTarget } from '../config/builtInTargets.ts';
import type { TargetConfigs } from '../config/target.ts';
import { readMongoose } from '../formats/mongoose/readMongoose.ts';
import { type JsonSchema, listNamedSchemas, listSchemas } from '../formats/jsonSchema/jsonSchema.ts';
import type { Field } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { recordOrEmpty } from '../model/objects.ts';
import { listFields } from '../model/treeWalks.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { getItemByPath, isReference } from '../modelling/navigation.ts';
import { replaceByAttributes } from '../ui/editing/fields/addReferences.ts';
import { changeFieldBusinessName } from '../ui/editing/fields/fieldNames.ts';
import { cutPasteDroppedFields } from '../ui/editing/fields/moveFields.ts';
import { removeFields } from '../ui/editing/fields/removeFields.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore } from '../ui/store/store.ts';
import { createChance, createPicker, listSeeds } from './edits/chance.ts';
import { targetsOfRandomModels as targets } from './edits/createRandomModel.ts';
import { importFile, readOrder } from './mergeFile.ts';
import { readText } from './readText.ts';

type Pick = ReturnType<typeof createPicker>;
type Schemas = Readonly<Record<string, JsonSchema>>;

const text = { type: 'string' };
const documentOf = (properties: Schemas): JsonSchema => ({ type: 'object', properties });
const refer = (name: string): JsonSchema => ({ $ref: `#/definitions/${name}` });
const getPart = (schema: JsonSchema, keyword: string): Schemas => recordOrEmpty(schema[keyword]) as Schemas;

/** Each name stands for one field, and begins with the one that it is in. */
const paths =
  'id price price.amount price.currency home home.street home.zip home.geo geo.lat geo.lon work lines lines.sku'
    .concat(' lines.count pay pay.card pay.holder pay.iban pay.bank')
    .split(' ');
/**
 * `home.geo` gives `geo`, and `geo.lat` gives `lat`. Fields are counted by this last part alone,
 * so no two paths may end in the same name.
 */
const names = paths.map((path) => path.replace(/.*\./, ''));

const createSchema = (pick: Pick): JsonSchema => ({
  $schema: 'http://json-schema.org/draft-07/schema#',
  ...documentOf({
    id: text,
    price: pick([text, documentOf({ amount: { type: 'integer' }, currency: text })]),
    home: refer('address'),
    work: pick([text, refer('address')]),
    lines: { type: 'array', items: documentOf({ sku: text, count: { type: 'integer' } }) },
    pay: { oneOf: [documentOf({ card: text, holder: text }), documentOf({ iban: text, bank: text })] },
  }),
  definitions: { address: documentOf({ street: text, zip: text, geo: documentOf({ lat: text, lon: text }) }) },
});

/** The same content in other words. A choice or a list within another one is something else. */
const rewrite = (pick: Pick, whole: JsonSchema, part: JsonSchema): JsonSchema => {
  const { type, properties, oneOf, $ref } = part;
  // A list only learns to be null, in one of two spellings, because a list around it would be
  // other content.
  if (type === 'array') return pick([{ ...part, type: ['array', 'null'] }, { anyOf: [part, { type: 'null' }] }]);
  // A variant that doesn't fit the part returns it as it is, so a rewording may leave the schema
  // unchanged. The added `extra` isn't among `paths` and so isn't counted.
  return pick([
    { type: 'array', items: part },
    oneOf ? { anyOf: oneOf } : { anyOf: [part, { type: 'null' }] },
    type ? { ...part, type: [type, 'null'] } : part,
    $ref ? getPart(whole, 'definitions')['address']! : part,
    properties ? { ...part, properties: { ...getPart(part, 'properties'), extra: text } } : part,
  ]);
};

const rewriteSome = (pick: Pick, whole: JsonSchema): JsonSchema => {
  const rewriteIn = (holder: JsonSchema): JsonSchema => {
    const properties = getPart(holder, 'properties');
    const name = pick(Object.keys(properties));
    return { ...holder, properties: { ...properties, [name]: rewrite(pick, whole, properties[name]!) } };
  };
  const address = getPart(whole, 'definitions')['address']!;
  // The list holds functions, so only the chosen rewording runs and draws from the picker.
  return pick([() => rewriteIn(whole), () => ({ ...whole, definitions: { address: rewriteIn(address) } })])();
};

/** Two documents, with each type and alternative in one of them. */
const createDocuments = (whole: JsonSchema): readonly unknown[] => {
  const create = (part: JsonSchema, index: number): unknown => {
    if (part['$ref']) return create(getPart(whole, 'definitions')['address']!, index);
    const alternatives = [part['oneOf'], part['anyOf']].flatMap(listSchemas);
    // For two alternatives, document 0 takes the first and document 1 the second. Types go the
    // same way: with string and null, one document has 'x' and the other null.
    if (alternatives.length > 0) return create(alternatives[index % alternatives.length]!, index);
    const types = [part['type']].flat();
    const type = String(types[index % types.length]);
    // Items are numbered anew, so a list shows both alternatives of its items in each document.
    if (type === 'array') return [0, 1].map((each) => create(listSchemas(part['items'])[0]!, each));
    const fields = listNamedSchemas(part['properties']).map(([name, each]) => [name, create(each, index)]);
    return type === 'object' ? Object.fromEntries(fields) : ({ string: 'x', integer: 1 }[type] ?? null);
  };
  return [0, 1].map((index) => create(whole, index));
};

/** The schema as a Mongoose file says it, which has no words for alternatives. */
const printModule = (schema: JsonSchema): string => {
  const print = (part: JsonSchema): string => {
    if (part['$ref']) return 'address';
    // Without alternatives `only` is the part itself, and printing goes on below. With them the
    // first alone is printed: `pay` becomes `card` and `holder`, and the null of a nullable part
    // drops out.
    const [only = part] = [part['oneOf'], part['anyOf']].flatMap(listSchemas);
    if (only !== part) return print(only);
    if (part['items']) return `[${listSchemas(part['items']).map(print).join()}]`;
    const fields = listNamedSchemas(part['properties']).map(([name, each]) => `${name}: ${print(each)}`);
    return fields.length > 0 ? `{ ${fields.join()} }` : part['type'] === 'integer' ? 'Number' : 'String';
  };
  // `address` has to be declared first, as the order's schema uses the variable. `_id: false`
  // rules out the field that Mongoose otherwise adds to a schema.
  return `const { Schema, model } = require('mongoose');
    const address = new Schema(${print(getPart(schema, 'definitions')['address']!)}, { _id: false });
    model('order', new Schema(${print(schema)}, { _id: false }));`;
};

const readModule = async (target: TargetConfigs, model: Model, schema: JsonSchema) => {
  const path = 'order.js';
  const result = await readText(readMongoose, { text: printModule(schema), target, model, path });
  return importFile(target, model, { path, format: 'mongoose', result });
};

/** The model after a person has renamed, deleted and moved some fields. */
const edit = (target: TargetConfigs, pick: Pick, mainModel: Model): Model => {
  const preloadedState = { targets, mainModel, layout: emptyLayout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
  for (const _ of pick([[1], [1, 2], [1, 2, 3]])) {
    const { fields, holders, model } = createChance(target, getState().mainModel, pick);
    const itemOf = (path: IdPath): Field => getItemByPath(model, path) as Field;
    const { path } = pick(fields.filter((each) => names.includes(itemOf(each.path).name ?? '')));
    const places = [...holders, ...fields].filter(({ path: place }) => {
      const { type, choice, properties } = itemOf(place);
      const isDocument = type !== 'definitions' && !choice && !isReference(itemOf(place)) && properties?.length;
      // A place whose path begins with the field's own path is that field or lies in it, and
      // nothing can move into itself.
      return isDocument && !path.every((id, index) => place[index] === id);
    });
    const move = () => cutPasteDroppedFields({ paths: [path], targetPath: pick(places).path, losses: 'known' });
    const rename = () => changeFieldBusinessName({ path, value: `${itemOf(path).name} of ours` });
    const remove = () => removeFields({ paths: [path] });
    const putInPlace = () => replaceByAttributes({ path });
    // The actions are functions, so only the picked one runs. For a field that isn't a reference,
    // moving stands twice in the list. A reference is never removed here, but may give way to the
    // fields it refers to.
    dispatch(pick(isReference(itemOf(path)) ? [rename, move, putInPlace] : [rename, move, move, remove])());
  }
  return getState().mainModel;
};

const listAll = ({ collections = [], definitions }: Model): readonly Field[] =>
  [...collections.flatMap((entity) => [entity, entity.definitions!]), definitions!].flatMap(listFields);

test.each([
  ['schema', jsonTarget, readOrder],
  ['Mongoose file', mongoDbTarget, readModule],
])(
  'what people have renamed, moved and deleted is there once, or named, when their %s says the same in other words',
  async (_, target, read) => {
    for (const seed of listSeeds(80)) {
      const pick = createPicker(seed);
      const first = createSchema(pick);
      const empty = { ...getEmptyModel(target), dbVersion: 'draft-07' };
      const { model: imported } = await read(target, empty, first);
      const known = edit(target, pick, imported);
      const next = rewriteSome(pick, first);
      // Only the JSON reader also gets plain documents, in place of the schema. The cast covers
      // that list of two documents.
      const content = (read === readOrder ? pick([next, next, createDocuments(next)]) : next) as JsonSchema;
      const { model, returnedNames } = await read(target, known, content);

      // Fields of the first import count under their first name, found by id, even after a rename.
      // Others count under the name they have, less ' of ours'.
      const original = new Map(listAll(imported).map(({ id, name }) => [id, name]));
      // Documents can't say what a schema does about definitions or alternatives, so they are read
      // into the first import and not into an empty model.
      const { model: unedited } = await read(target, content === next ? empty : imported, content);
      const counts = paths.map((path) => {
        const count = (each: Model): number =>
          listAll(each).filter(
            ({ id, name }) => (original.get(id) ?? name?.replace(' of ours', '')) === path.split('.').at(-1),
          ).length;
        return { path, before: count(known), after: count(model), anew: count(unedited) };
      });
      // A returned name matches if it shares a part with the path: one with `home` in it accounts
      // for `home.street` too.
      const isNamed = (path: string): boolean =>
        returnedNames.some((each) => path.split('.').some((name) => each.split('.').includes(name)));
      // The id is part of the entry, so a renamed field that comes back under another id counts as
      // lost.
      const listOurs = (each: Model) =>
        listAll(each).flatMap(({ id, name }) => (name?.includes('ours') ? `${id} ${name}` : []));
      const ours = listOurs(model);
      // Say `price` stands once in the edited model and once in the unedited reading: two are
      // doubled, none is missing. If a person deleted it, it may be there again, but then a
      // returned name has to mention it. Reading the same content a second time must change
      // nothing.
      expect(
        {
          doubled: counts.filter(({ before, after, anew }) => after > Math.max(before, anew)),
          missing: counts.filter(({ before, after, anew }) => after < Math.min(before, anew)),
          unnamed: counts.filter(({ path, before, after }) => before === 0 && after > 0 && !isNamed(path)),
          lost: listOurs(known).filter((each) => !ours.includes(each)),
          isSameAgain: isEqual((await read(target, model, content)).model, model),
        },
        `${seed}: ${JSON.stringify(content)}`,
      ).toEqual({ doubled: [], missing: [], unnamed: [], lost: [], isSameAgain: true });
    }
  },
);
