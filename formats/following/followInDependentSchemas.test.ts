/*
 * Checks that rules about dependent fields keep their meaning when the fields they name are
 * renamed. Some cases judge sample documents by the written schema before and after a rename,
 * others look at the text of the rule itself, and the last two tests cover merges and definitions
 * of a model. The renames go through one helper, which gives followNames the earlier model too,
 * because old and new names are matched by the ids of fields in both.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { compareWithBase } from '../../compare/merging/compareWithBase.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import { jsonTarget as target } from '../../config/builtInTargets.ts';
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { Field } from '../../model/field.ts';
import { emptyLayout } from '../../model/layout.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty } from '../../model/objects.ts';
import { entity, field, modelOf } from '../../testing/documentModels.ts';
import { modelOfSchema } from '../../testing/exampleSchemas.ts';
import { findViolations } from '../../workers/sampleWorker/findViolations.ts';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { convertEntityToJsonSchema } from '../jsonSchema/writeSchema.ts';
import { followNames } from './followNames.ts';

type Names = Readonly<Record<string, string>>;

/** Names fields anew by their ids or, in a model that was read, by their names. */
const rename = (before: Model, names: Names): Model => {
  // The id is looked up before the name. So { box: 'mass' } changes the field with the id box,
  // even though it is called weight, while { weight: 'mass' } also reaches fields that merely have
  // that name.
  const change = (each: Field): Field => ({ ...each, name: names[each.id] ?? names[each.name ?? ''] ?? each.name! });
  return followNames({ target, model: mapFields(before, change), before });
};

/**
 * A parcel with a weight must have a unit as well.
 */
const needsUnit = { weight: { required: ['unit'] } };
const text = { type: 'string' };
const parcel = { type: 'object', properties: { weight: text, unit: text } };

/**
 * The documents keep their order whatever the names are, so that verdicts can be compared by
 * position. No set of names contains ghost, which therefore stays: { weight: 'mass' } turns the
 * last document into { mass: 'x', ghost: 'x' }.
 */
const listParcels = (names: Names) =>
  [[], ['weight'], ['unit'], ['weight', 'unit'], ['ghost'], ['weight', 'ghost']].map((fields) =>
    Object.fromEntries(fields.map((name) => [names[name] ?? name, 'x'])),
  );

/**
 * The third set swaps two names, which replacing one after the other would get wrong. The last one
 * matters only to the case that has the fields first and sent.
 */
const renames: readonly Names[] = [
  { weight: 'mass' },
  { unit: 'measure' },
  { weight: 'unit', unit: 'weight' },
  { first: 'one', sent: 'all' },
];

// The function at the end of a case puts a parcel where its rule looks for one. It needs the new
// names only where the parcel lies below renamed fields, as with sent and first.
test.each<[string, JsonSchemaDraft, JsonSchema, (parcel: object, names: Names) => object]>([
  ['of an object', 'draft-07', { ...parcel, dependencies: needsUnit }, (each) => each],
  ['of a later draft', '2020-12', { ...parcel, dependentSchemas: needsUnit }, (each) => each],
  [
    'with a name that no field has',
    '2020-12',
    { ...parcel, dependentRequired: { weight: ['ghost', 'unit'] } },
    (each) => each,
  ],
  [
    'in an alternative',
    'draft-07',
    { ...parcel, allOf: [{ type: 'object', dependencies: needsUnit }] },
    (each) => each,
  ],
  [
    'about the fields of an alternative',
    'draft-07',
    {
      type: 'object',
      anyOf: [parcel],
      dependencies: { weight: { anyOf: [{ required: ['unit'] }, { required: ['ghost'] }] } },
    },
    (each) => each,
  ],
  [
    'of a definition, and about one',
    'draft-07',
    {
      type: 'object',
      properties: {
        sent: { type: 'array', items: { $ref: '#/definitions/parcel' } },
        first: { $ref: '#/definitions/parcel' },
      },
      dependencies: {
        first: { properties: { sent: { items: { required: ['unit'] } }, first: { required: ['weight'] } } },
      },
      definitions: { parcel: { ...parcel, dependencies: needsUnit } },
    },
    (each, { sent = 'sent', first = 'first' }) => ({ [sent]: [each], [first]: each }),
  ],
])('a rule %s holds for the same documents after its fields have got other names', (_, draft, rule, place) => {
  const { model } = modelOfSchema(rule, { draft });
  // Gives true for each document without violations. Both the schema and the documents have the
  // names of the given model.
  const judge = (each: Model, names: Names = {}) => {
    const schema = convertEntityToJsonSchema({ target, model: each, collection: each.collections![0]! });
    return listParcels(names).map((data) => findViolations({ schema, data: place(data, names) }).length === 0);
  };

  const accepted = judge(model);
  // Both verdicts must occur. Otherwise a rule that got lost, and so accepts everything, could
  // pass the comparison below.
  expect(new Set(accepted).size).toBe(2);
  for (const names of renames) expect(judge(rename(model, names), names), JSON.stringify(names)).toEqual(accepted);
});

const dependentSchemas = JSON.stringify(needsUnit);
const fields = ['weight', 'unit'].map((id) => field(id, 'string'));
/**
 * The boxes have a field called weight too, under the id box. It lies outside the parcels, so
 * renaming it must not touch their rule.
 */
const modelWith = (others: object, ...properties: readonly Field[]): Model =>
  modelOf(
    [
      entity('parcels', [...fields, ...properties], others),
      entity('boxes', [field('box', 'string', { name: 'weight' })]),
    ],
    { appTarget: 'JSON' },
  );
/**
 * The rule is on the parcels, which modelWith puts first.
 */
const readRule = ({ collections }: Model) => getProperty(collections?.[0], 'dependentSchemas');

// Without a fourth value, the text must stay exactly as it was. With one, the parsed rule is
// compared. In the last case weight becomes mass, which the rule already mentions, so { required:
// ['unit'] } and false are joined by allOf under that one key.
test.each<[string, object, Names, unknown?]>([
  [
    'what is said of a field whose namesakes elsewhere are renamed',
    { dependentSchemas },
    { box: 'mass', inside: 'mass' },
  ],
  ['what is said of a field whose namesake in an alternative is renamed', { dependentSchemas }, { own: 'mass' }],
  ['text that is no JSON', { dependentSchemas: '{"weight": ' }, { weight: 'mass' }],
  ['a name that no field has', { dependentSchemas: '{"ghost":{"required":["gone"]}}' }, { weight: 'mass' }],
  [
    'what was already said of the new name',
    { dependentSchemas: '{"weight":{"required":["unit"]},"mass":false}' },
    { weight: 'mass' },
    { mass: { allOf: [{ required: ['unit'] }, false] } },
  ],
])('%s stays when a field gets another name', (_, others, names, expected) => {
  // A namesake inside an object of its own, whose fields don't stand beside those of the parcel.
  const size = field('size', 'object', { properties: [field('inside', 'string', { name: 'weight' })] });
  // This namesake does stand in the same document as the parcel's own weight, but one level
  // further in. The rule means the outermost field of that name, so renaming this one changes
  // nothing.
  const alternative = field('one', 'subschema', {
    subschema: true,
    properties: [field('own', 'string', { name: 'weight' })],
  });
  const choice = field('choice', 'choice', { choice: 'anyOf', properties: [alternative] });
  const model = modelWith(others, size, choice);
  const rule = readRule(rename(model, names));
  if (expected) expect(JSON.parse(String(rule))).toEqual(expected);
  else expect(rule).toBe(readRule(model));
});

test('a rule has the names of both sides of a merge, whoever has written it', () => {
  const base = modelWith({ dependentSchemas });
  const document = (model: Model) => ({ model, layout: emptyLayout });
  const merge = (left: Model, right: Model) => {
    const request = { target, left: document(left), right: document(right) };
    const { comparison, decisions } = atOnce(compareWithBase(request, document(base)));
    // A renamed field and a rewritten rule must get along without a conflict.
    expect(comparison.differences.filter(({ isConflict }) => isConflict)).toEqual([]);
    return JSON.parse(String(readRule(atOnce(mergeModels(comparison, decisions)).model)));
  };

  const renamed = rename(base, { weight: 'mass' });
  // This side still says weight while the other has renamed it. The merged rule needs the new name
  // from there and minProperties from here.
  const written = modelWith({ dependentSchemas: '{"weight":{"required":["unit"],"minProperties":3}}' });
  const cases = [
    [rename(base, { unit: 'measure' }), { mass: { required: ['measure'] } }],
    [written, { mass: { required: ['unit'], minProperties: 3 } }],
  ] as const;
  // Each pair is merged both ways round, since the result must not depend on which side is the
  // left one.
  for (const [other, expected] of cases)
    expect([merge(renamed, other), merge(other, renamed)]).toEqual([expected, expected]);
});

test('a definition of the model follows its fields, whether anything uses it or not', () => {
  const definition = field('parcel', 'object', { properties: fields, dependentSchemas });
  // There are no entities at all, so the rule can only be reached through the definitions of the
  // model.
  const before = modelOf([], { appTarget: 'JSON', definitions: { id: 'definitions', properties: [definition] } });
  const [renamed] = rename(before, { weight: 'mass' }).definitions?.properties ?? [];
  expect(JSON.parse(String(renamed?.dependentSchemas))).toEqual({ mass: { required: ['unit'] } });
});
