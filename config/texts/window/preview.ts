/** The JSON and YAML preview of an entity. */
export const previewTexts = {
  PREVIEW___COMMENTS:
    'Comments are not kept, since a schema is written anew from the model. Write them as "$comment" or "description".',
  PREVIEW___DATA_FORM: 'Form of the sample',
  PREVIEW___DISCARD: 'Discard edit',
  PREVIEW___EDITS_APPLY: 'Edits change the model',
  PREVIEW___JSON: 'JSON',
  PREVIEW___JSON_DATA_SYNTAX_ERROR: 'JSON Data Syntax Error',
  PREVIEW___LANGUAGE: 'Language',
  PREVIEW___MATCHES: 'Matches the schema',
  PREVIEW___NEW_SAMPLE: 'New sample',
  PREVIEW___NO_SCHEMA:
    'This is not a schema, since it has none of the keywords of one, such as "type" or "properties". The model stays as it is. To get the fields of a document, import it as a file: press here.',
  PREVIEW___NOT_CHECKED: 'The document can’t be checked',
  PREVIEW___NOT_SAVED: 'Saved without the edited schema: the model can’t take it yet.',
  PREVIEW___PLACE: 'Line ${line}',
  PREVIEW___READ_ONLY: 'Read-only',
  PREVIEW___READ_ONLY_STANDARD: 'Read-only: choose “Full” or “Extended” to edit',
  PREVIEW___REMOVED: 'The edited text has removed these: ${names}',
  PREVIEW___TRIAL: 'A trial, not kept',
  PREVIEW___TRIAL_TOOLTIP:
    'A document that you write here is only checked against the schema. Scripts have sample data of their own.',
  PREVIEW___WARNING: 'Warning',
  PREVIEW___YAML: 'YAML',
  PREVIEW___YAML_DATA_SYNTAX_ERROR: 'YAML Data Syntax Error',
  PREVIEW___YAML_SCHEMA_ERROR: 'YAML Schema Error',
} as const;
