/*
 * Builds the choices for three settings as pairs of a value and the text that a person reads for
 * it. The wording that is passed in decides the texts at each call, while the values and their
 * order stay fixed.
 */
import { getTargetText, type Wording } from '../../../config/texts/getText.ts';
import type { QuotingType } from '../../../formats/jsonSchema/texts.ts';
import type { DefinitionsRender, SchemaType } from '../../../formats/jsonSchema/writing.ts';

/** The kinds of schema with their names, wherever a person chooses one. */
export const listSchemaTypes = (target: Wording): readonly (readonly [SchemaType, string])[] => [
  ['standard', getTargetText(target, 'CENTRAL_PANE___STANDARD_JSON_SCHEMA')],
  ['full', getTargetText(target, 'CENTRAL_PANE___FULL_JSON_SCHEMA')],
  ['extended', getTargetText(target, 'CENTRAL_PANE___EXTENDED_JSON_SCHEMA')],
];

/**
 * The return type checks that each value is a `DefinitionsRender`, but not that all of them are
 * listed: a new one has to be added here by hand.
 */
export const listDefinitionsRenders = (target: Wording): readonly (readonly [DefinitionsRender, string])[] => [
  ['referenced', getTargetText(target, 'MODAL_WINDOW___REFERENCED_DEFINITIONS')],
  ['resolved', getTargetText(target, 'MODAL_WINDOW___RESOLVED_DEFINITIONS')],
  ['internal', getTargetText(target, 'MODAL_WINDOW___INTERNAL_DEFINITIONS')],
];

export const listQuotingTypes = (target: Wording): readonly (readonly [QuotingType, string])[] => [
  ['unquoted', getTargetText(target, 'MODAL_WINDOW___FE_YAML_QUOTING_TYPE_UNQUOTED')],
  ['double', getTargetText(target, 'MODAL_WINDOW___FE_YAML_QUOTING_TYPE_DOUBLE')],
  ['single', getTargetText(target, 'MODAL_WINDOW___FE_YAML_QUOTING_TYPE_SINGLE')],
];
