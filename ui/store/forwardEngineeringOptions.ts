import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { QuotingType } from '../../formats/jsonSchema/texts.ts';
import type { DefinitionsRender, SchemaType } from '../../formats/jsonSchema/writeSchema.ts';
import { defineOptions } from './options.ts';

/** How a person likes scripts, schemas and samples, wherever they are made. */
export interface ForwardEngineeringOptions {
  readonly fakerLocalization: string;
  readonly jsonDataType: 'json' | 'bson';
  readonly schemaType: SchemaType;
  readonly definitionRender: DefinitionsRender;
  /** Absent: the model's own. */
  readonly schemaDraftVersion?: JsonSchemaDraft;
  readonly quotingType: QuotingType;
  readonly useStructuredPath: boolean;
  readonly skipUndefinedLevel: boolean;
  /** In workbooks, references show what their definitions hold. */
  readonly resolvedDefinitions: boolean;
  /** In workbooks, technical names stand behind those of the fields around them. */
  readonly fullPathTechnicalNames: boolean;
  /** In milliseconds. */
  readonly applyToInstanceQueryRequestTimeout: number;
}

export const forwardEngineeringOptions = defineOptions<ForwardEngineeringOptions>('forwardEngineering', {
  fakerLocalization: 'en',
  jsonDataType: 'json',
  schemaType: 'standard',
  definitionRender: 'referenced',
  quotingType: 'unquoted',
  useStructuredPath: false,
  skipUndefinedLevel: false,
  resolvedDefinitions: false,
  fullPathTechnicalNames: false,
  applyToInstanceQueryRequestTimeout: 120_000,
});
