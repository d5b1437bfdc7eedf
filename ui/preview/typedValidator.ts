import type { JsonSchema } from '../../formats/jsonSchema/jsonSchema.ts';
import { convertEntityToJsonSchema } from '../../formats/jsonSchema/writeSchema.ts';
import { importParts } from '../../formats/importing/importParts.ts';
import { isValidatorFile, readValidator } from '../../formats/mongoDb/readValidator.ts';
import { createTextFile } from '../../formats/reading/sourceFile.ts';
import type { Field } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getName, getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getShownItem, type Preview } from './preview.ts';

/** Only an extended schema can name all types of a server. */
export const asPreviewOfValidator = (preview: Preview): Preview => ({
  ...preview,
  mode: 'json',
  schemaType: 'extended',
  definitionsRender: 'referenced',
});

/**
 * The schema that a validator of MongoDB stands for, as it comes from a server or from a program. It is read and merged
 * as from a file: what it can't speak of, such as keys, indexes, comments and references to definitions, stays as it is.
 */
export const readTypedValidator = async (typed: unknown, preview: Preview): Promise<JsonSchema | undefined> => {
  if (!isValidatorFile(typed)) return undefined;

  const { target, model } = preview;
  const own = getShownItem(preview);
  const request = { target, model, earlier: [], options: {}, report: () => {}, ask: () => Promise.resolve(false) };
  const [read] = readValidator({ ...request, file: createTextFile('', '') }, typed).parts.collections ?? [];
  if (!read) return undefined;

  const names = { ...pick(own, ['code']), collectionName: getName(own) };
  const alone: Model = {
    ...pick(model, ['dbVendor', 'dbVersion', 'definitions']),
    id: model.id,
    appTarget: model.appTarget,
    modelName: model.modelName,
    collections: [{ ...omit(own, ['bucketId']), ...names, id: own.id }],
  };
  const collections = [{ ...pick(read, collectionKeywords), ...names, id: read.id }];
  const file = { path: '', sourceKind: 'jsonSchema', containerName: undefined, parts: { collections } } as const;
  const merged = await importParts({ target, model: alone, files: [file], choose: () => Promise.resolve('merge') });
  const [collection = own] = merged.model.collections ?? [];
  // No edit of one collection's schema changes a definition that others use.
  const countFields = (reference: Field, { definitions }: Model): number =>
    indexFields(indexById(definitions?.properties).get(reference.refIdPath?.at(-1) ?? '') ?? { id: '' }).size;
  const isTooNarrow = (field: Field): boolean => countFields(field, merged.model) > countFields(field, model);
  const properties = mergeTyped(collection.properties, read.properties, isTooNarrow);
  return convertEntityToJsonSchema({ ...asPreviewOfValidator(preview), collection: { ...collection, properties } });
};

/** The keywords that a schema sets for the collection itself. */
const collectionKeywords =
  'type description minProperties maxProperties additionalProperties dependentSchemas properties'.split(' ');

/** A person who replaces a schema wants no field or rule that the new one lacks, unless the field is a key. */
const mergeTyped = (
  fields: readonly Field[] = [],
  typed: readonly Field[] = [],
  isTooNarrow: (reference: Field) => boolean,
): readonly Field[] => {
  if (typed.length === 0) return fields;

  return fields.flatMap((field, place) => {
    const name = getNameInDatabase(field);
    const same = name ? typed.find((each) => getNameInDatabase(each) === name) : typed[place];
    if (!same) return name && !field.primaryKey ? [] : field;
    if (isTooNarrow(field)) return { ...same, ...pick(field, ['id', 'name', 'code', 'comments']) };
    const silent = rules.filter((keyword) => !(keyword in same));
    const properties = field.properties && mergeTyped(field.properties, same.properties, isTooNarrow);
    return { ...omit(field, silent), ...(properties && { properties }) };
  });
};

/** The rules of a field. Those that the typed schema doesn't have are removed. */
const rules = `minimum exclusiveMinimum maximum exclusiveMaximum multipleOf minLength maxLength pattern enum minItems
  maxItems uniqueItems minProperties maxProperties`.split(/\s+/);
