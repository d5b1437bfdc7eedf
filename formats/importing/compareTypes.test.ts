import { expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { mergeOrder } from '../../testing/mergeFile.ts';

const whole = { type: 'numeric', mode: 'integer32' };
const oneOf = (...values: readonly string[]) => ({ type: 'string', enum: values });
test.each([
  ['a whole number', 'model', mongoDbTarget, whole, { type: 'integer' }],
  ['the same values', 'model', mongoDbTarget, oneOf('new', 'paid'), oneOf('new', 'paid')],
  [
    'a length',
    'model',
    polyglotTarget,
    { type: 'string', childType: 'varchar', length: 3 },
    { type: 'string', maxLength: 3 },
  ],
  ['another value', 'internal', mongoDbTarget, oneOf('new', 'paid'), oneOf('new', 'paid', 'sent')],
  ['a limit', 'internal', mongoDbTarget, whole, { type: 'integer', minimum: 1 }],
  [
    'another length',
    'internal',
    jsonTarget,
    { type: 'string', maxLength: 3, properties: [] },
    { type: 'string', maxLength: 4 },
  ],
])(
  'a schema that stands alone and says %s refers to a definition of kind "%s"',
  async (_, refType, target, own, said) => {
    const { id, definitions, ...empty } = getEmptyModel(target);
    const path = [id, definitions!.id, 'kind'];
    const kind = { id: 'kind', name: 'kind', ...own };
    const field = { id: 'n', name: 'n', type: 'reference', refType: 'model' as const, ref: 'kind', refIdPath: path };
    const order = { id: 'order', type: 'object', collectionName: 'order', properties: [field] };
    const model = { ...empty, id, definitions: { ...definitions!, properties: [kind] }, collections: [order] };
    const schema = { type: 'object', properties: { n: { $ref: '#/definitions/kind' } }, definitions: { kind: said } };

    const merged = await mergeOrder(target, model, { $schema: 'http://json-schema.org/draft-07/schema#', ...schema });
    expect(merged.collections).toMatchObject([{ properties: [{ name: 'n', refType }] }]);
    expect(merged.definitions?.properties).toMatchObject([kind]);
  },
);
