/*
 * Builds the two schema writers from one factory, which turns a job into a request, converts it to
 * a schema and leaves only the printing, and a fixed draft for entities, to each writer.
 */
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { toYaml } from '../jsonSchema/texts.ts';
import { convertEntityToJsonSchema, getJsonSchemaOfDefinitions } from '../jsonSchema/writeSchema.ts';
import { printJson } from '../writing/jsonTexts.ts';
import type { ScriptJob, ScriptWriter, Written } from '../writing/writer.ts';

const createSchemaWriter = (
  print: (job: ScriptJob, schema: JsonSchema) => Written,
  entityDraft?: JsonSchemaDraft,
): ScriptWriter => ({
  entity: (job, collection) => {
    // The fixed draft comes last, so it replaces the one from the options.
    const request = { ...getRequest(job), collection, ...(entityDraft && { schemaDraftVersion: entityDraft }) };
    return print(job, convertEntityToJsonSchema(request));
  },
  definitions: (job) => print(job, getJsonSchemaOfDefinitions(getRequest(job))),
});

const getRequest = ({ target, model, options, warn, seenFromFile }: ScriptJob) => {
  const { jsonSchemaType: schemaType = 'standard', definitionsRender, schemaDraftVersion } = options;

  // Ids stay only in the extended type. A job that names no type counts as standard, so its ids
  // are removed.
  const removeIds = schemaType !== 'extended';
  return { target, model, schemaType, definitionsRender, schemaDraftVersion, removeIds, warn, seenFromFile };
};

export const jsonSchemaWriter = createSchemaWriter(({ options }, schema) =>
  printJson(schema, {
    isMinified: options.additionalOptions?.['minify'] === true,
    hasLiterals: options.jsonSchemaType === 'extended',
  }),
);

/**
 * With 'draft-04' given here, an entity's schema ignores a chosen draft such as 2020-12.
 */
export const yamlSchemaWriter = createSchemaWriter(
  ({ options }, schema) => toYaml(schema, options.quotingType),
  'draft-04',
);
