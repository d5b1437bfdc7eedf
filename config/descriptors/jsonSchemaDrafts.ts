export type JsonSchemaDraft = 'draft-04' | 'draft-06' | 'draft-07' | '2019-09' | '2020-12';

/** From the oldest to the newest. Models of the JSON target store their draft as `dbVersion`. */
export const jsonSchemaDrafts: readonly JsonSchemaDraft[] = ['draft-04', 'draft-06', 'draft-07', '2019-09', '2020-12'];

/** All drafts from the given one on. */
export const draftsSince = (first: JsonSchemaDraft): readonly JsonSchemaDraft[] =>
  jsonSchemaDrafts.slice(jsonSchemaDrafts.indexOf(first));

/**
 * The draft of JSON Schema that a model uses. A target may determine it, and in a JSON model it can be chosen.
 * Databases that support JSON Schema support the oldest of these drafts, so that is the default.
 */
export const getJsonSchemaDraft = ({ target, model }: DraftSource): JsonSchemaDraft =>
  [target?.featuresConfigJSON['jsonSchemaSpec'], model?.dbVersion].find(isJsonSchemaDraft) ?? 'draft-04';

/** In a JSON model, the version is a draft instead of that of a database. */
export const hasOwnDraft = ({ dbVersion }: { readonly dbVersion?: unknown }): boolean => isJsonSchemaDraft(dbVersion);

export interface DraftSource {
  readonly target?: { readonly featuresConfigJSON: Readonly<Record<string, unknown>> };
  readonly model?: { readonly dbVersion?: unknown };
}

const isJsonSchemaDraft = (value: unknown): value is JsonSchemaDraft =>
  (jsonSchemaDrafts as readonly unknown[]).includes(value);
