/*
 * Merges JSON schemas into models and checks which types the model keeps. The first test merges a
 * schema written by hand, whose one definition agrees or disagrees with that of the model. The
 * second writes a schema from a model, reads it back and compares the descriptions of the types
 * before and after. Both go through `mergeOrder`.
 */
import { expect, test } from 'vitest';
import { dynamoDbTarget, jsonTarget, mongoDbTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import { isTechnicalType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isJsonType } from '../../modelling/fieldTypes/jsonTypes.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { getField } from '../../modelling/items/newFields.ts';
import { getModes } from '../../modelling/typeMapping/findType.ts';
import { entity, modelOf } from '../../testing/documentModels.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { mergeOrder } from '../../testing/mergeFile.ts';
import { convertEntityToJsonSchema } from '../jsonSchema/writeSchema.ts';
import { describeType } from './statements.ts';

/**
 * The size is known only to the model. A schema says `integer` for it, which must not count as a
 * difference.
 */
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
    // The field refers to the model's definition from the start, so "model" in the table means
    // that the link is kept, and "internal" that it is given up.
    const field = { id: 'n', name: 'n', type: 'reference', refType: 'model' as const, ref: 'kind', refIdPath: path };
    const order = { id: 'order', type: 'object', collectionName: 'order', properties: [field] };
    const model = { ...empty, id, definitions: { ...definitions!, properties: [kind] }, collections: [order] };
    const schema = { type: 'object', properties: { n: { $ref: '#/definitions/kind' } }, definitions: { kind: said } };

    const merged = await mergeOrder(target, model, { $schema: 'http://json-schema.org/draft-07/schema#', ...schema });
    expect(merged.collections).toMatchObject([{ properties: [{ name: 'n', refType }] }]);
    // In both cases the model's definition stays as it was: a `minimum` of 1 from the file, for
    // example, must not get into it.
    expect(merged.definitions?.properties).toMatchObject([kind]);
  },
);

test.each([dynamoDbTarget, exampleTarget, mongoDbTarget, polyglotTarget])(
  'the model’s own schema changes none of its types, though it has few words for them, and an extended one tells them (%#)',
  async (target) => {
    // That a value may be null takes no type away.
    const types = Object.keys(target.fieldConfiguration.options).filter(
      (type) => type !== 'null' && !isTechnicalType(type) && !isJsonType(target, type),
    );
    // The empty string stands for the type without a mode, so a type with two modes gives three
    // fields.
    const fields = types.flatMap((type) =>
      ['', ...getModes(target, type)].map((mode) => {
        const id = `a ${type} ${mode}`.trim();
        return { ...getField({ target, type, id }), name: id, ...(mode && { mode }) };
      }),
    );
    const { definitions } = getEmptyModel(target);
    const create = (properties: typeof fields) =>
      modelOf([entity('order', properties)], { appTarget: target.target.link, definitions: definitions! });
    const readInto = async (properties: typeof fields, schemaType: 'standard' | 'extended') => {
      // The schema is written from `fields` in each case, while `properties` are what the model
      // has before the merge.
      const model = create(fields);
      const [collection] = model.collections!;
      const schema = convertEntityToJsonSchema({ target, model, collection: collection!, schemaType });
      const { collections } = await mergeOrder(target, create(properties), schema);
      return collections![0]!.properties!.map((field) => describeType(target, field));
    };
    const expected = fields.map((field) => describeType(target, field));
    expect(await readInto(fields, 'standard')).toEqual(expected);
    const [first] = fields;
    // All fields get the type of the first but keep their names, so the expected types can come
    // only from the schema.
    const others = fields.map(({ id, name }) => ({ ...first!, id, name }));
    expect(await readInto(others, 'extended')).toEqual(expected);
  },
);
