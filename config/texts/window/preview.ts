/** The JSON and YAML preview of an entity. */
export const previewTexts = {
  PREVIEW___DATA_FORM: 'Form of the sample',
  PREVIEW___DISCARD: 'Discard edit',
  PREVIEW___EDITS_APPLY: 'Edits change the model',
  PREVIEW___JSON: 'JSON',
  PREVIEW___JSON_DATA_SYNTAX_ERROR: 'JSON Data Syntax Error',
  PREVIEW___LANGUAGE: 'Language',
  PREVIEW___MATCHES: 'Matches the schema',
  PREVIEW___NEW_SAMPLE: 'New sample',
  PREVIEW___NOT_CHECKED: 'The document can’t be checked',
  PREVIEW___NOT_SAVED: 'Saved without the edited schema: the model can’t take it yet.',
  PREVIEW___PLACE: 'Line ${line}',
  PREVIEW___READ_ONLY: 'Read-only',
  PREVIEW___READ_ONLY_STANDARD: 'Read-only: choose “Full” or “Extended” to edit',
  PREVIEW___TRIAL: 'A trial, not kept',
  PREVIEW___TRIAL_TOOLTIP:
    'A document that you write here is only checked against the schema. Scripts have sample data of their own.',
  PREVIEW___WARNING: 'Warning',
  PREVIEW___YAML: 'YAML',
  PREVIEW___YAML_DATA_SYNTAX_ERROR: 'YAML Data Syntax Error',
  PREVIEW___YAML_SCHEMA_ERROR: 'YAML Schema Error',
} as const;
