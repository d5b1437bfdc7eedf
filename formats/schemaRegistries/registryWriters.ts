/*
 * Turns an entity into the text of a POST request whose path is built from names in the model and
 * whose body carries the entity's JSON Schema. Both writers get the schema from `getSchema` and
 * pass path and body to `writeRequest`, which escapes each step. They differ in the path and in
 * the fields around the schema.
 */
import { jsonSchemaDrafts } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { Entity } from '../../model/entity.ts';
import { indexById } from '../../model/indexById.ts';
import { textOf } from '../../model/objects.ts';
import { convertEntityToJsonSchema } from '../jsonSchema/writeSchema.ts';
import { printJson } from '../writing/jsonTexts.ts';
import type { ScriptJob, ScriptWriter } from '../writing/writer.ts';

// Writes the request that registers the JSON Schema of each entity.

export const confluentWriter: ScriptWriter = {
  entity: (job, entity) =>
    writeRequest(['subjects', entity.collectionName, 'versions'], {
      schema: getSchema(job, entity),
      schemaType: 'JSON',
    }),
};

export const pulsarWriter: ScriptWriter = {
  entity: (job, entity) => {
    const persistence = entity.isNonPersistentTopic ? 'non-persistent' : 'persistent';
    // A container that isn't found gives an empty step, and `parseScript` refuses a path with one.
    const namespace = indexById(job.model.buckets).get(entity.bucketId ?? '')?.name ?? '';
    const path = [persistence, namespace, textOf(entity.pulsarTopicName) ?? '', 'schema'];

    return writeRequest(path, { type: 'JSON', data: getSchema(job, entity), properties: {} });
  },
};

/** A name with a slash or a line break in it stays one step of the path. */
const writeRequest = (path: readonly string[], body: object): string =>
  `POST /${path.map((step) => encodeURIComponent(step.toWellFormed())).join('/')}\n${printJson(body, { isMinified: false, hasLiterals: false })}`;

/**
 * Gives an object, or a text if the schema is minified; the request around it is printed
 * unminified either way. A `dbVersion` that is not exactly one of the known drafts leads to
 * `draft-04`.
 */
const getSchema = ({ target, model, options }: ScriptJob, collection: Entity): unknown => {
  const schema = convertEntityToJsonSchema({
    target,
    model,
    collection,
    schemaType: 'standard',
    definitionsRender: 'resolved',
    schemaDraftVersion: jsonSchemaDrafts.find((draft) => draft === model.dbVersion) ?? 'draft-04',
    removeIds: true,
  });
  const isMinified = options.additionalOptions?.['minify'] === true;

  return isMinified ? printJson(schema, { isMinified, hasLiterals: false }) : schema;
};
