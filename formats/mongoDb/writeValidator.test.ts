import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { changeFieldType } from '../../modelling/convert/fieldType.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { mergeOrder } from '../../testing/mergeFile.ts';
import { getSchema, writeJsonSchemaValidator } from './writeValidator.ts';

const read = (model: Model, properties: object): Promise<Model> =>
  mergeOrder(target, model, { $schema: 'http://json-schema.org/draft-07/schema#', type: 'object', properties });

const listTypes = (model: Model) => {
  const { $jsonSchema } = writeJsonSchemaValidator(getSchema(target, model, model.collections![0]!), false);
  const { properties } = $jsonSchema as { readonly properties: ReadonlyMap<string, { readonly bsonType?: unknown }> };
  return Object.fromEntries([...properties].map(([name, { bsonType }]) => [name, bsonType]));
};

test('a validator demands no type that nobody has told', async () => {
  const text = { type: 'string' };
  const first = await read(getEmptyModel(target), { any: {}, filled: { not: { type: 'null' } }, text, later: {} });
  expect(listTypes(first)).toEqual({ any: undefined, filled: undefined, text: 'string', later: undefined });

  const second = await read(first, { any: {}, filled: { not: { type: 'null' } }, text: {}, later: text });
  expect(listTypes(second)).toEqual({ any: undefined, filled: undefined, text: 'string', later: 'string' });

  const [entity] = second.collections!;
  const [any, ...others] = entity!.properties!;
  const told = ['numeric', 'string'].reduce((field, type) => changeFieldType({ target, field, type }), any!);
  const edited = { ...second, collections: [{ ...entity!, properties: [told, ...others] }] };
  expect(listTypes(edited)).toMatchObject({ any: 'string' });
});
