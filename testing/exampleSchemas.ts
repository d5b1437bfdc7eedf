/*
 * Turns a JSON schema into a small model for tests, and offers one schema rich enough to exercise
 * that conversion. A call starts from an empty model of the target, hands it to the converter with
 * the schema, and ends with a model whose only collection is the result. Each call builds a new
 * model object. The example schema is one object shared by all who import it, so a test that needs
 * a variant should spread it into a new one.
 */
import { jsonTarget } from '../config/builtInTargets.ts';
import type { JsonSchemaDraft } from '../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../config/target.ts';
import type { JsonSchema } from '../formats/jsonSchema/jsonSchema.ts';
import { convertJsonSchemaToEntity } from '../formats/jsonSchema/readSchema.ts';
import type { Model } from '../model/model.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';

/** Creates a model with one entity that the schema describes, as members of a request. */
export const modelOfSchema = (
  schema: JsonSchema,
  {
    target = jsonTarget,
    draft = '2020-12',
  }: { readonly target?: TargetConfigs; readonly draft?: JsonSchemaDraft } = {},
) => {
  // The draft is stored only for the built-in JSON target, and that is compared by identity, so a
  // changed copy of it counts as another target. For others the spread of `false` adds nothing,
  // and `draft` has no effect. This has to come before the conversion, which receives the model.
  const empty: Model = { ...getEmptyModel(target), ...(target === jsonTarget && { dbVersion: draft }) };
  const collection = convertJsonSchemaToEntity({ target, model: empty, schema });

  // The returned collection is the same object as the one in the model, so a test can inspect it
  // without searching.
  return { target, model: { ...empty, collections: [collection] }, collection };
};

/** Uses every construct that a model has. */
export const orderSchema: JsonSchema = {
  $schema: 'https://json-schema.org/draft/2020-12/schema',
  $id: 'https://shop.example/order',
  title: 'Order',
  type: 'object',
  required: ['id', 'lines'],
  dependentRequired: { total: ['currency'] },
  properties: {
    id: { title: 'Order number', type: 'string', pattern: '^[A-Z]{2}-\\d{4,6}$', $comment: 'Printed on the invoice' },
    placed: { type: 'string', format: 'date-time', readOnly: true },
    total: { type: 'number', exclusiveMinimum: 0, maximum: 1000, multipleOf: 0.5 },
    currency: { type: 'string', enum: ['EUR', 'USD'] },
    version: { type: 'integer', const: 2 },
    note: { type: ['string', 'null'], minLength: 30, maxLength: 40 },
    gift: { type: ['object', 'null'], properties: { message: { type: 'string' } } },
    position: { type: 'array', prefixItems: [{ type: 'number' }, { type: 'number' }], items: false },
    lines: { type: 'array', minItems: 2, uniqueItems: true, items: { $ref: '#/$defs/order%20line' } },
    category: { $ref: '#/$defs/category' },
    quantity: { $ref: '#/$defs/order%20line/properties/quantity' },
    labels: { type: 'object', patternProperties: { '^x-[a-z]+$': { type: 'boolean' } }, additionalProperties: false },
    payment: {
      type: 'object',
      additionalProperties: false,
      oneOf: [
        { title: 'Card', type: 'object', properties: { card: { type: 'string' } }, required: ['card'] },
        { type: 'object', properties: { iban: { type: 'string' } }, required: ['iban'] },
      ],
    },
  },
  if: { properties: { currency: { type: 'string', const: 'USD' } } },
  // oxlint-disable-next-line unicorn/no-thenable -- a keyword of JSON Schema
  then: { properties: { state: { type: 'string', maxLength: 2 } }, required: ['state'] },
  $defs: {
    'order line': {
      type: 'object',
      properties: { article: { type: 'string' }, quantity: { type: 'integer', minimum: 1, maximum: 5, multipleOf: 4 } },
      required: ['article'],
    },
    category: {
      type: 'object',
      properties: { name: { type: 'string' }, parent: { $ref: '#/$defs/category' } },
      required: ['name'],
    },
  },
};
