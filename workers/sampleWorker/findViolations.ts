import { createRequire } from 'node:module';
import { Ajv, type Options } from 'ajv';
import draft04 from 'ajv-draft-04';
import formats from 'ajv-formats';
import { Ajv2019 } from 'ajv/dist/2019.js';
import { Ajv2020 } from 'ajv/dist/2020.js';
import { needsUnicode } from '../../common/boundedMatch.ts';
import type { Violation } from '../../common/channels/samples.ts';
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { getDraftOfSchema, type JsonSchema } from '../../formats/jsonSchema/jsonSchema.ts';
import { draftWords } from '../../formats/jsonSchema/keywords.ts';
import { runWithin } from './runWithin.ts';

/** The places where a document violates a schema of any draft. Throws if the schema isn't valid in its draft. */
export const findViolations = ({ schema, data }: { readonly schema: object; readonly data: unknown }): Violation[] => {
  const draft = getDraftOfSchema(schema as JsonSchema);
  if (!draft) throw new Error('The schema names no known draft in "$schema".');

  const validate = createValidator(draft).compile({ ...schema, $schema: draftWords[draft].uri });
  const errors = runWithin(timeLimit, () => (validate(data) ? [] : (validate.errors ?? [])));
  if (!errors) throw new Error('A pattern or a definition of the model took too long, and was stopped.');

  return errors.slice(0, mostViolations).map(({ keyword, instancePath, message = '', params }) => {
    const name: unknown = params['additionalProperty'] ?? params['unevaluatedProperty'];
    return { keyword, path: instancePath, message: name === undefined ? message : `${message}: ${String(name)}` };
  });
};

const timeLimit = 2000;
const mostViolations = 1000;

/** Each schema needs a new validator, since a validator remembers the ids of all schemas. */
export const createValidator = (draft: JsonSchemaDraft) => formats.default(validators[draft]() as Ajv);

const readPattern = (pattern: string): RegExp => new RegExp(pattern, needsUnicode(pattern) ? 'u' : '');

/** Patterns are interpreted as in the properties pane, and 0.3 is a multiple of 0.1. */
const options: Options = {
  strict: false,
  allErrors: true,
  logger: false,
  code: { regExp: Object.assign(readPattern, { code: 'readPattern' }) },
  multipleOfPrecision: 9,
};

const validators = {
  'draft-04': () => new draft04.default(options),
  'draft-06': () =>
    new Ajv(options).addMetaSchema(createRequire(import.meta.url)('ajv/dist/refs/json-schema-draft-06.json')),
  'draft-07': () => new Ajv(options),
  '2019-09': () => new Ajv2019(options),
  '2020-12': () => new Ajv2020(options),
} satisfies Record<JsonSchemaDraft, unknown>;
