/*
 * Maps each kind of lineage source to the two texts and the format with which it is recorded.
 * `createModelSource` in `sources.ts` looks up the entry, turns `name` and `type` into text, and
 * lets `format` choose the property that takes the path. The functions in `traceEdits.ts` pick a
 * kind per edit and then look for an existing source by its stored type text, so the entries also
 * decide which edits share a source.
 */
import type { lineageSourceFormats } from '../../config/levels/shared/modelSources.ts';
import type { TextKey } from '../../config/texts/getText.ts';

/**
 * The table is checked against this with `satisfies`, so a wrong text key or format fails to
 * compile, while the keys of the table stay literal.
 */
interface SourceKindEntry {
  /**
   * Stored as text in `sourceName`. It is not compared when a source is looked up, so a source
   * that is found again keeps the name it has.
   */
  readonly name: TextKey;
  /**
   * Stored as text and compared when a source is looked up. A second field rename finds the first
   * one's source through it; if the text differs from the stored one, a new source is added.
   * `externalModel` and `externalSchema` share a type, so with equal paths they also share a
   * source.
   */
  readonly type: TextKey;
  /**
   * With `instance`, the path is stored as the connection name. With `file` or `model`, it is
   * stored as the file path, where a missing path becomes the text for the current model.
   */
  readonly format: keyof typeof lineageSourceFormats;
}

/** The default names of a model's sources. */
export const sourceKinds = {
  ddl: { name: 'LINEAGE___RE_DDL_FILE', type: 'LINEAGE___SOURCE_TYPE_OPTION_DDL', format: 'file' },
  jsonDocument: {
    name: 'LINEAGE___RE_JSON_DOCUMENT',
    type: 'LINEAGE___SOURCE_TYPE_OPTION_JSON_DOCUMENT',
    format: 'file',
  },
  jsonSchema: { name: 'LINEAGE___RE_JSON_SCHEMA', type: 'LINEAGE___SOURCE_TYPE_OPTION_JSON_SCHEMA', format: 'file' },
  yamlDocument: { name: 'LINEAGE___RE_YAML_FILE', type: 'LINEAGE___SOURCE_TYPE_OPTION_YAML_FILE', format: 'file' },
  yamlSchema: { name: 'LINEAGE___RE_YAML_SCHEMA', type: 'LINEAGE___SOURCE_TYPE_OPTION_YAML_SCHEMA', format: 'file' },
  xsd: { name: 'LINEAGE___RE_XSD_FILE', type: 'LINEAGE___SOURCE_TYPE_OPTION_XSD', format: 'file' },
  mermaid: { name: 'LINEAGE___RE_MERMAID_FILE', type: 'LINEAGE___SOURCE_TYPE_OPTION_MERMAID', format: 'file' },
  powerDesigner: {
    name: 'LINEAGE___RE_POWER_DESIGNER_FILE',
    type: 'LINEAGE___SOURCE_TYPE_OPTION_POWER_DESIGNER',
    format: 'file',
  },
  excel: { name: 'LINEAGE___RE_EXCEL_FILE', type: 'LINEAGE___SOURCE_TYPE_OPTION_EXCEL', format: 'file' },
  relmig: { name: 'LINEAGE___RE_RELMIG', type: 'LINEAGE___SOURCE_TYPE_OPTION_RELMIG', format: 'file' },
  instance: { name: 'LINEAGE___RE_INSTANCE', type: 'LINEAGE___SOURCE_FORMAT_OPTION_INSTANCE', format: 'instance' },
  confluentSchemaRegistry: {
    name: 'LINEAGE___RE_CONFLUENT',
    type: 'LINEAGE___SOURCE_TYPE_OPTION_CONFLUENT',
    format: 'instance',
  },
  azureSchemaRegistry: {
    name: 'LINEAGE___RE_AZURE_SCHEMA',
    type: 'LINEAGE___SOURCE_TYPE_OPTION_AZURE_SCHEMA',
    format: 'instance',
  },
  pulsarSchemaRegistry: {
    name: 'LINEAGE___RE_PULSAR',
    type: 'LINEAGE___SOURCE_TYPE_OPTION_PULSAR',
    format: 'instance',
  },
  targetFile: { name: 'LINEAGE___RE_TARGET', type: 'LINEAGE___SOURCE_TYPE_OPTION_TARGET_FILE', format: 'file' },
  externalModel: {
    name: 'LINEAGE___REFERENCE_TO_MODEL_FILE',
    type: 'LINEAGE___SOURCE_TYPE_OPTION_EXTERNAL_REFERENCE',
    format: 'file',
  },
  externalSchema: {
    name: 'LINEAGE___REFERENCE_TO_TARGET_FILE',
    type: 'LINEAGE___SOURCE_TYPE_OPTION_EXTERNAL_REFERENCE',
    format: 'file',
  },
  polyglot: { name: 'LINEAGE___DERIVED__FROM_VODARAVO', type: 'LINEAGE___SOURCE_TYPE_OPTION_VODARAVO', format: 'file' },
  api: { name: 'LINEAGE___API_GENERATION', type: 'LINEAGE___SOURCE_TYPE_OPTION_API_GENERATION', format: 'file' },
  other: { name: 'LINEAGE___NEW_SOURCE', type: 'LINEAGE___SOURCE_TYPE_OPTION_OTHER', format: 'file' },
  merged: { name: 'LINEAGE___MERGED', type: 'LINEAGE___SOURCE_TYPE_OPTION_OTHER', format: 'model' },
  copy: {
    name: 'LINEAGE___COPIED_FROM_MODEL',
    type: 'LINEAGE___SOURCE_TYPE_OPTION_TARGET_COPY_PASTE',
    format: 'model',
  },
  definition: {
    name: 'LINEAGE___CONVERTED_TO_DEFINITION',
    type: 'CONTEXT_MENU___CONVERT_TO_DEFINITION',
    format: 'model',
  },
  attributes: {
    name: 'LINEAGE___REPLACED_BY_ATTRIBUTES',
    type: 'CONTEXT_MENU___REPLACE_BY_ATTRIBUTES',
    format: 'model',
  },
  denormalization: {
    name: 'LINEAGE___DENORMALIZATION',
    type: 'LINEAGE___SOURCE_TYPE_OPTION_TARGET_DENORMALIZATION',
    format: 'model',
  },
  renamedField: { name: 'LINEAGE___RENAMED_FIELD', type: 'LINEAGE___SOURCE_TYPE_OPTION_RENAME_FIELD', format: 'model' },
  renamedEntity: {
    name: 'LINEAGE___RENAMED_COLLECTION',
    type: 'LINEAGE___SOURCE_TYPE_OPTION_RENAME_COLLECTION',
    format: 'model',
  },
  renamedView: { name: 'LINEAGE___RENAMED_VIEW', type: 'LINEAGE___SOURCE_TYPE_OPTION_RENAME_VIEW', format: 'model' },
  renamedContainer: {
    name: 'LINEAGE___RENAMED_BUCKET',
    type: 'LINEAGE___SOURCE_TYPE_OPTION_RENAME_BUCKET',
    format: 'model',
  },
  renamedRelationship: {
    name: 'LINEAGE___RENAMED_RELATIONSHIP',
    type: 'LINEAGE___SOURCE_TYPE_OPTION_RENAME_RELATIONSHIP',
    format: 'model',
  },
} as const satisfies Record<string, SourceKindEntry>;

/**
 * Derived from the table, so a new entry is accepted by `createModelSource` at once, and removing
 * one breaks the code that names it, such as `renameKinds`. Annotating the table as a `Record`
 * would widen this to `string`.
 */
export type SourceKind = keyof typeof sourceKinds;
