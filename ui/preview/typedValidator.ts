import type { JsonSchema } from '../../formats/jsonSchema/jsonSchema.ts';
import { convertEntityToJsonSchema } from '../../formats/jsonSchema/writeSchema.ts';
import { isValidatorFile, readValidator } from '../../formats/mongoDb/readValidator.ts';
import { createTextFile } from '../../formats/reading/sourceFile.ts';
import { pick } from '../../model/objects.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getShownItem, type Preview } from './preview.ts';

/** Only an extended schema can name all types of a server. */
export const asPreviewOfValidator = (preview: Preview): Preview => ({
  ...preview,
  mode: 'json',
  schemaType: 'extended',
  definitionsRender: 'referenced',
});

/**
 * The schema that a validator of MongoDB stands for, as it comes from a server or from a program. It is read as from a
 * file. What it can't speak of, such as the collection's name, key and indexes, stays as it is.
 */
export const readTypedValidator = (typed: unknown, preview: Preview): JsonSchema | undefined => {
  if (!isValidatorFile(typed)) return undefined;

  const { target, model } = preview;
  const own = getShownItem(preview);
  const request = { target, model, earlier: [], options: {}, report: () => {}, ask: () => Promise.resolve(false) };
  const [read] = readValidator({ ...request, file: createTextFile('', '') }, typed).parts.collections ?? [];
  const names = new Set(read?.properties?.map(getNameInDatabase));
  const keys = own.properties?.filter((field) => field['primaryKey'] && !names.has(getNameInDatabase(field))) ?? [];
  const collection = {
    ...own,
    ...pick(read ?? {}, ['description', 'minProperties', 'maxProperties', 'additionalProperties', 'dependentSchemas']),
    properties: [...keys, ...(read?.properties ?? [])],
  };
  return convertEntityToJsonSchema({ ...asPreviewOfValidator(preview), collection, removeIds: true });
};
