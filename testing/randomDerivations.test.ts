/*
 * Checks that a model made from a JSON schema refuses nothing that the schema accepts. Random
 * schemas become models of three targets, either read directly or converted from a JSON model by
 * way of a polyglot one. Each model is written as a schema again, and both schemas judge the same
 * list of values. The check goes one way: the written schema may accept more than the first.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../common/breathe.ts';
import {
  couchbaseTarget,
  dynamoDbTarget,
  jsonTarget,
  mongoDbTarget,
  polyglotTarget,
} from '../config/builtInTargets.ts';
import type { TargetConfigs } from '../config/target.ts';
import { readJson } from '../formats/documents/readFile.ts';
import type { JsonSchema } from '../formats/jsonSchema/jsonSchema.ts';
import { convertEntityToJsonSchema } from '../formats/jsonSchema/writeSchema.ts';
import type { Model } from '../model/model.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { convertModelToTarget } from '../modelling/polyglot/converting/convertModel.ts';
import { createValidator } from '../workers/sampleWorker/findViolations.ts';
import { createPicker, listSeeds } from './edits/chance.ts';
import { readText } from './readText.ts';

type Pick = ReturnType<typeof createPicker>;

const text = { type: 'string' };
/**
 * There is no `type` here, so by the rules of JSON Schema a value that isn't an object fits as
 * well.
 */
const need = (name: string, schema: JsonSchema): JsonSchema => ({ properties: { [name]: schema }, required: [name] });

const createObject = (pick: Pick, depth: number): JsonSchema => {
  // Each name is kept two times out of three. If none is left, there is nothing to require, and
  // `required` is left out below.
  const names = ['a', 'b', 'c'].filter(() => pick([true, true, false]));
  // `create` and `createObject` call each other with one level less each time, until `create`
  // gives a plain type at depth 0.
  const properties = Object.fromEntries(names.map((name) => [name, create(pick, depth - 1)]));
  return { type: 'object', properties, ...(names.length > 0 && pick([true, false]) && { required: [pick(names)] }) };
};

/** A schema with choices and conditions in all places that models have for them. */
const create = (pick: Pick, depth: number): JsonSchema => {
  if (depth === 0) return pick([text, { type: 'integer' }, { type: 'boolean' }]);
  const below = (): JsonSchema => create(pick, depth - 1);
  const object = (): JsonSchema => createObject(pick, depth);
  // Picks a function and calls just that one. Were the schemas built in the list, every branch
  // would be created down to the last level for each choice.
  return pick([
    object,
    () => ({ type: 'array', items: below() }),
    () => ({ anyOf: [below(), below()] }),
    () => ({ oneOf: [text, object()] }),
    () => ({ type: ['string', 'object'], properties: { a: text } }),
    () => ({ ...object(), [pick(['oneOf', 'anyOf'])]: [need('x', text), need('y', below())] }),
    () => ({ ...object(), if: need('a', text), else: need('z', text) }),
    // oxlint-disable-next-line unicorn/no-thenable -- a keyword of JSON Schema
    () => ({ ...object(), if: need('a', text), then: need('y', below()), else: need('y', text) }),
    () => ({ type: 'object', allOf: [object(), object()] }),
  ])();
};

const simple = ['x', 1, true, [], {}, ['x'], [{}]];
/**
 * The names are those that the schemas use. Pairs such as x with a meet a choice that needs x
 * while varying another field, and z with c does so for the `else` branch. Seven simple values
 * give 63 objects.
 */
const objects = simple.flatMap((each) => [
  ...['a', 'b', 'c', 'x', 'y'].map((name) => ({ [name]: each })),
  { x: 'x', a: each },
  { y: 'x', b: each },
  { z: 'x', c: each },
  { a: each, b: each, c: each },
]);
/**
 * The objects also stand below a and in lists, to reach schemas that are nested one level deeper:
 * 7 + 3 × 63 = 196 values.
 */
const values = [...simple, ...objects, ...objects.map((a) => ({ a })), ...objects.map((each) => [each])];

const readModel = async (schema: JsonSchema, target: TargetConfigs): Promise<Model> => {
  const empty = { ...getEmptyModel(target), ...(target === jsonTarget && { dbVersion: 'draft-07' }) };
  const { parts } = await readText(readJson, { text: JSON.stringify(schema), target, model: empty });
  return { ...empty, collections: parts.collections };
};

const deriveModel = async (schema: JsonSchema, to: TargetConfigs): Promise<Model> => {
  const model = await readModel(schema, jsonTarget);
  // Converts in two steps, and the second starts from the polyglot model, so losses in either step
  // show up in the result.
  const polyglot = atOnce(convertModelToTarget({ from: jsonTarget, to: polyglotTarget, model }));
  return atOnce(convertModelToTarget({ from: polyglotTarget, to, model: polyglot }));
};

test.each(
  [mongoDbTarget, couchbaseTarget, dynamoDbTarget].flatMap((to) => [
    { to, road: 'derived from', create: deriveModel },
    { to, road: 'read from', create: readModel },
  ]),
)('what fits a schema fits the $to.target.link model that is $road it', async ({ to, create: createModel }) => {
  for (const seed of listSeeds(50)) {
    // The random schema may be of any type, while the outermost level here is an object. So it
    // goes into a property, and the values are wrapped in the same way below.
    const schema = { type: 'object', properties: { v: create(createPicker(seed), 3) } };
    const model = await createModel(schema, to);
    const [collection = { id: '' }] = model.collections ?? [];
    const written = convertEntityToJsonSchema({
      target: to,
      model,
      collection,
      schemaType: 'standard',
      schemaDraftVersion: 'draft-07',
      removeIds: true,
    });

    // Each schema gets a validator of its own, so nothing that one compilation registers can meet
    // the other.
    const [isValid, fits] = [schema, written].map((each) => createValidator('draft-07').compile(each));
    // Values that the first schema refuses say nothing about the model and are passed over.
    const refused = values.filter((v) => isValid?.({ v }) && !fits?.({ v }));
    expect(refused, `${seed}: ${JSON.stringify(schema)}`).toEqual([]);
  }
});
