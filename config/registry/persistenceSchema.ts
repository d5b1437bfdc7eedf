import type { ItemCategory } from '../../model/itemKinds.ts';
import type { InputKind, PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../levels/itemProperties.ts';
import { getFieldLevel } from '../levels/levelConfigs.ts';
import { memoize } from '../../common/memoize.ts';
import { uniqueByContent } from '../../common/records.ts';
import type { TargetConfigs } from '../target.ts';

type JsonSchema = Readonly<Record<string, unknown>>;
type Properties = readonly PropertyDescriptor[];

/**
 * The shape of a stored model of the target in memory, as a JSON Schema. Undeclared properties are allowed: they may
 * belong to another program, or to a plugin that has changed since.
 */
export const getPersistenceSchema = memoize((target: TargetConfigs): JsonSchema => {
  const propertiesOf = (category: ItemCategory, type?: string): Properties =>
    getConfigStructureByItemAndCategory({ target, item: { ...(type && { type }) }, category });
  const fieldTypes = Object.keys(getFieldLevel(target).structure);
  const item = (category: ItemCategory): JsonSchema => ({
    type: 'object',
    required: ['id'],
    properties: { ...schemasOf(propertiesOf(category)), ...content },
  });

  return {
    $schema: 'http://json-schema.org/draft-07/schema#',
    type: 'object',
    required: ['appTarget', 'modelName'],
    properties: {
      ...schemasOf(propertiesOf('model')),
      appTarget: { const: target.target.link },
      buckets: listOf(item('bucket')),
      collections: listOf(item('collection')),
      views: listOf(item('view')),
      relationships: listOf(item('relationship')),
      graphConnections: listOf(item('graphConnection')),
      diagramViews: listOf(item('diagramView')),
      decorativeSymbols: listOf(item('decorativeSymbol')),
      definitions: block,
      externalDefinitions: block,
      // These definitions include entities, whose keys are lists where a field has a mark.
      vodaravoDefinitions: blockOf(listOf({ type: 'object', properties: content })),
    },
    definitions: {
      field: {
        type: 'object',
        properties: {
          ...schemasOf(fieldTypes.flatMap((type) => propertiesOf('field', type))),
          ...content,
          multipleTypes: { $ref: '#/definitions/fields' },
        },
      },
      fields: listOf({ $ref: '#/definitions/field' }),
      block: blockOf({ $ref: '#/definitions/fields' }),
    },
  };
});

const listOf = (items: JsonSchema): JsonSchema => ({ type: ['array', 'null'], items });
const blockOf = (properties: JsonSchema): JsonSchema => ({ type: ['object', 'null'], properties: { properties } });
const block: JsonSchema = { $ref: '#/definitions/block' };
const content = { id: { type: 'string' }, properties: { $ref: '#/definitions/fields' }, definitions: block };

/** Several descriptors may have the same keyword, each for items of another kind. One of them has to match. */
const schemasOf = (descriptors: Properties): Readonly<Record<string, JsonSchema>> => {
  // Properties in a record inside of the item aren't checked.
  const own = descriptors.filter(({ fieldKeyword, parentObject }) => fieldKeyword && !parentObject);

  return Object.fromEntries(
    [...Map.groupBy(own, ({ fieldKeyword = '' }) => fieldKeyword)].map(([keyword, variants]) => {
      const schemas = uniqueByContent(variants.map(schemaOf));
      return [keyword, schemas.length === 1 ? (schemas[0] ?? {}) : { anyOf: schemas }];
    }),
  );
};

/** A property that was cleared may remain as an empty text. */
const orEmpty = (type: string, rest: JsonSchema = {}): JsonSchema => ({
  type: [type, 'string', 'null'],
  maxLength: 0,
  ...rest,
});

/** A number with digits that JavaScript would round is stored as text. */
const numberSchema: JsonSchema = { type: ['number', 'string', 'null'], pattern: '^(?:-?\\d{16,}(?:\\.\\d+)?)?$' };

const schemaOf = (descriptor: PropertyDescriptor): JsonSchema => {
  const { fieldKeyword, fieldType, multi, structure = [] } = descriptor;
  if (fieldKeyword === 'customProperties') return orEmpty('object');
  if (structure.length > 0) {
    const properties = schemasOf(structure);
    return storedTypes[fieldType] === 'array'
      ? orEmpty('array', { items: { type: 'object', properties } })
      : orEmpty('object', { properties });
  }

  const type = multi ? 'array' : storedTypes[fieldType];
  if (type === 'number') return numberSchema;
  return type === 'text' ? { type: ['string', 'number', 'boolean', 'null'] } : type ? orEmpty(type) : {};
};

/** For all other kinds, the type depends on the field, or on their editor. */
const storedTypes: Partial<Record<InputKind, string>> = {
  text: 'text',
  select: 'text',
  addableSelect: 'text',
  coupled: 'text',
  relationName: 'text',
  editableLink: 'text',
  selecthashed: 'text',
  numeric: 'number',
  checkbox: 'boolean',
  block: 'object',
  shardingBlock: 'object',
  group: 'array',
  tagInput: 'array',
  bucketTagInput: 'array',
  multiselect: 'array',
  multipleCheckboxSelect: 'array',
  multipleText: 'array',
  fieldList: 'array',
  groupSourceInput: 'array',
};
