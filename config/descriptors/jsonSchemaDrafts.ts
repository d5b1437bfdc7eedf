export type JsonSchemaDraft = 'draft-04' | 'draft-06' | 'draft-07' | '2019-09' | '2020-12';

/** From the oldest to the newest. Models of the JSON target store the one they use as their `dbVersion`. */
export const jsonSchemaDrafts: readonly JsonSchemaDraft[] = ['draft-04', 'draft-06', 'draft-07', '2019-09', '2020-12'];

/** All drafts from the given one on. */
export const draftsSince = (first: JsonSchemaDraft): readonly JsonSchemaDraft[] =>
  jsonSchemaDrafts.slice(jsonSchemaDrafts.indexOf(first));

/**
 * The draft whose keywords a model's items have. A target may fix it; a JSON model chooses it. Databases that know JSON
 * Schema at all know the oldest of these, so that one holds for all others.
 */
export const getJsonSchemaDraft = ({ target, model }: DraftSource): JsonSchemaDraft =>
  [target?.featuresConfigJSON['jsonSchemaSpec'], model?.dbVersion].find(isJsonSchemaDraft) ?? 'draft-04';

/** A JSON model is of one draft, as others are of one version of their database. */
export const hasOwnDraft = ({ dbVersion }: { readonly dbVersion?: unknown }): boolean => isJsonSchemaDraft(dbVersion);

export interface DraftSource {
  readonly target?: { readonly featuresConfigJSON: Readonly<Record<string, unknown>> };
  readonly model?: { readonly dbVersion?: unknown };
}

const isJsonSchemaDraft = (value: unknown): value is JsonSchemaDraft =>
  (jsonSchemaDrafts as readonly unknown[]).includes(value);
