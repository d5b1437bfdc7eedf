/*
 * Random schemas are imported and written again, and both versions judge the same fixed values.
 * Comparing what they refuse, not their text, lets the import choose other words for the same
 * rule. If the import gives warnings, the seed is passed over, as it is when the validator throws
 * while it judges the original schema.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../config/builtInTargets.ts';
import { readJson } from '../formats/documents/readFile.ts';
import type { JsonSchema } from '../formats/jsonSchema/jsonSchema.ts';
import { draftWords } from '../formats/jsonSchema/keywords.ts';
import { convertEntityToJsonSchema } from '../formats/jsonSchema/writeSchema.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { createValidator } from '../workers/sampleWorker/findViolations.ts';
import { createPicker, listSeeds } from './edits/chance.ts';
import { readText } from './readText.ts';

type Pick = ReturnType<typeof createPicker>;
type Below = () => JsonSchema;

/**
 * The two references have to stay last: the test cuts them off with `slice(0, -2)` for `b`, which
 * the second one points to and which could otherwise refer to itself.
 */
const plain: readonly JsonSchema[] = [
  {},
  { type: 'string' },
  { type: 'string', minLength: 2 },
  { enum: ['x', 1, null] },
  { type: ['integer', 'null'] },
  { type: 'number', exclusiveMinimum: 1 },
  { type: 'boolean', const: true },
  { $ref: '#/$defs/named' },
  { $ref: '#/$defs/named/properties/b' },
];

/** Each adds keywords to a schema. Several of them hold together. */
const keywords: readonly ((below: Below) => JsonSchema)[] = [
  () => ({ type: 'object' }),
  () => ({ type: ['object', 'array'] }),
  () => ({ required: ['a'] }),
  () => ({ additionalProperties: false }),
  () => ({ type: 'object', propertyNames: { pattern: 'a' } }),
  () => ({ type: 'object', dependentRequired: { a: ['b'] } }),
  (below) => ({ type: 'array', items: below() }),
  (below) => ({ type: 'array', items: [below(), below()], additionalItems: false }),
  (below) => ({ type: 'array', contains: below() }),
  (below) => ({ properties: { a: below(), b: below() } }),
  (below) => ({ properties: { a: below() }, required: ['a', 'b'] }),
  (below) => ({ type: 'object', patternProperties: { '^b': below() } }),
  (below) => ({ type: 'object', additionalProperties: below() }),
  (below) => ({ oneOf: [below(), below()] }),
  (below) => ({ anyOf: [below(), below()] }),
  (below) => ({ allOf: [below(), below()] }),
  (below) => ({ not: below() }),
  (below) => ({ if: below(), else: below() }),
];

const create = (pick: Pick, depth: number): JsonSchema => {
  if (depth === 0 || pick([true, false, false])) return pick(plain);
  const below = () => create(pick, depth - 1);
  // The second draw wins where both set the same keyword: `type: 'object'` and then `type:
  // 'array'` leaves array. If there is no second one, `Object.assign` skips the `false`.
  return Object.assign({}, pick(keywords)(below), pick([true, false]) && pick(keywords)(below));
};

const simple = ['x', 'xyz', 1, 2.5, true, null, [], {}];
/**
 * Eight simple values, and seven lists or objects around each of them, make 64.
 */
const values = [
  ...simple,
  ...simple.flatMap((a) => [[a], [a, 'x'], { a }, { b: a }, { a, b: 1 }, { a: { a } }, { c: a }]),
];

/** Nothing where the validator itself fails, as it does for some schemas that refer to themselves. */
const judge = (schema: JsonSchema) => {
  // Compiling stands outside the `try`, so a schema that can't be compiled fails the test; only an
  // error while validating gives undefined.
  const validate = createValidator('2019-09').compile(schema);
  try {
    return values.filter((v) => !validate({ v }));
  } catch {
    return undefined;
  }
};

test('a schema that is written again refuses the same values, or its import names the difference', async () => {
  const model = { ...getEmptyModel(jsonTarget), dbVersion: '2019-09' };
  for (const seed of listSeeds(150)) {
    const pick = createPicker(seed);
    const schema = {
      $schema: draftWords['2019-09'].uri,
      type: 'object',
      properties: { v: create(pick, 3) },
      $defs: { named: { properties: { a: create(pick, 1), b: pick(plain.slice(0, -2)) } } },
    };
    const { parts, warnings } = await readText(readJson, { text: JSON.stringify(schema), target: jsonTarget, model });
    const written = convertEntityToJsonSchema({
      target: jsonTarget,
      model,
      collection: parts.collections![0]!,
      definitionsRender: pick(['referenced', 'resolved'] as const),
      schemaType: 'standard',
      removeIds: true,
    });
    // An empty list is truthy, so a schema that refuses none of the values is compared too; only
    // `false` and undefined skip the seed.
    const refused = warnings?.length === 0 && judge(schema);
    if (refused) expect(judge(written), `${seed}: ${JSON.stringify(schema)}`).toEqual(refused);
  }
});
