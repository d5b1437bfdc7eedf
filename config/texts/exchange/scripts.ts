import { excelGuideline } from './excelGuideline.ts';

/** Options of scripts, and errors of the command line. */
export const scriptsTexts = {
  COLLIBRA_SELECTED_RESOURCES_FE_LOG_TITLE: 'Selected domain and communities for FE',

  FE_SCRIPT_GENERATION_OPTIONS_INVALID_COMBINATION_WARNING: 'The combination of certain script options may lead to an inexecutable script. Please exercise caution when selecting options.',
  FE_SCRIPT_GENERATION_OPTIONS_NOT_SUPPORTED: 'This target has no script generation options.',

  FE_SCRIPT_GENERATION_OPTIONS___CHECK_CONSTRAINTS: 'Check constraints',
  FE_SCRIPT_GENERATION_OPTIONS___COLUMN_COMMENTS: 'Column comments',
  FE_SCRIPT_GENERATION_OPTIONS___COLUMN_DEFAULT_VALUES: 'Column default values',
  FE_SCRIPT_GENERATION_OPTIONS___COLUMN_NOT_NULL: 'Column not null',
  FE_SCRIPT_GENERATION_OPTIONS___FOREIGN_KEYS: 'Foreign Keys',
  FE_SCRIPT_GENERATION_OPTIONS___IGNORE: 'Ignore',
  FE_SCRIPT_GENERATION_OPTIONS___INLINE: 'In CREATE statement',
  FE_SCRIPT_GENERATION_OPTIONS___NOT_SUPPORTED: 'Not supported',
  FE_SCRIPT_GENERATION_OPTIONS___OPEN_MODAL: 'Change script generation options',
  FE_SCRIPT_GENERATION_OPTIONS___PRIMARY_KEYS: 'Primary Keys',
  FE_SCRIPT_GENERATION_OPTIONS___SCHEMA_COMMENTS: 'Schema comments',
  FE_SCRIPT_GENERATION_OPTIONS___SEPARATE: 'In separate statement',
  FE_SCRIPT_GENERATION_OPTIONS___SKIP_COMMENT_IGNORE: 'Ignore',
  FE_SCRIPT_GENERATION_OPTIONS___SKIP_COMMENT_INCLUDE: 'Include in script If supported by the database',
  FE_SCRIPT_GENERATION_OPTIONS___SKIP_COMMENT_LABEL: 'Comments',
  FE_SCRIPT_GENERATION_OPTIONS___TABLE_COMMENTS: 'Table comments',
  FE_SCRIPT_GENERATION_OPTIONS___UNIQUE_KEYS: 'Unique Keys',
  FE_SCRIPT_GENERATION_OPTIONS___VALUE_NOT_SUPPORTED: 'N/A',
  FE_SCRIPT_GENERATION_OPTIONS___VALUE_NOT_SUPPORTED_TOOLTIP: 'Not applicable as it is not supported by the database.',
  FE_SCRIPT_GENERATION_OPTIONS___VIEW_COMMENTS: 'View comments',

  TERMINAL__ERROR_MODEL_CHANGED_OUTSIDE: 'Another program has changed the model while this command ran. Nothing was saved.',
  TERMINAL__ERROR_MODEL_OF_OTHER_TARGET: 'The model is for ${found}, not for ${wanted}. Name its own target, or another file.',
  TERMINAL__ERROR_SOME_REFERENCES_NAMES_ARE_NOT_FOUND: 'Names "${notFoundNames}" in the --references argument are not found in the model. Found reference names in the model: "${existingNames}"',
  TERMINAL__NEED_CHOOSE_TYPE_OF_OPERATION: 'You need choose type of operation',

  PROGRESS_BAR___APPLY_TO_INSTANCE_PROCESS: '${target} Applying Script Process',
  PROGRESS_BAR___MESSAGE: 'Message',

  FE_CLI___ERROR_EMPTY_MODEL: 'There are not any collections in model.',
  FE_CLI___ERROR_NO_COLLECTIONS: 'Collections specified in selectedObjects parameter are not found.',
  FE_CLI___ERROR_NO_SCRIPT_GENERATION: 'Plugin ${target} is not supported Forward-Engineering.',
  FE_CLI___ERROR_NO_SCRIPT_GENERATION_CONTAINER: 'Container level script generation for this plugin is not supported.',
  FE_CLI___ERROR_NO_SCRIPT_GENERATION_ENTITY: 'Entity level script generation for this plugin is not supported.',
  FE_CLI___ERROR_NO_SCRIPT_GENERATION_MODEL: 'Model level script generation for this plugin is not supported.',
  FE_CLI___WARNING_NOT_FOUND: 'Not in the model: ${names}',
  FE_CLI___ERROR_NO_SCRIPT_GENERATION_UPDATE: 'Update script generation for this plugin is not supported.',

  FE_API_SCHEMA_CLI___INVALID_API_VERSION_ERROR_MESSAGE: 'API target version is invalid. Available target versions: ${targetVersions}',
  FE_API_SCHEMA_CLI___TEMPLATE_AND_API_VERSION_ERROR_MESSAGE: 'Template and API target version can not be used together. Choose only one option',

  SCRIPTS___CHOOSE_FOLDER: 'Choose folder…',
  SCRIPTS___CHOOSE_FILE: 'Save as…',
  SCRIPTS___COPIED: 'The script is on the clipboard',
  SCRIPTS___FAKER_PROBLEMS: 'The files are saved, but some faker functions gave no value. Their fields have the usual sample.',
  SCRIPTS___FILES: 'Files',
  SCRIPTS___FILE_LEVEL: 'One file by',
  SCRIPTS___GENERATING: 'Generating: ${name}',
  SCRIPTS___KIND: 'Kind of script',
  SCRIPTS___LEVEL: 'Script of',
  SCRIPTS___MENU_ENTRY: '${name}...',
  SCRIPTS___NOTHING_ACTIVE: 'There is nothing to write: all that is selected is deactivated.',
  SCRIPTS___NO_PROBLEMS: 'No problems found',
  SCRIPTS___SAVED_MANY: '${count} files saved in ${path}',
  SCRIPTS___SAVED_ONE: 'Saved: ${path}',
  SCRIPTS___SCHEMA_DRAFT: 'Specification',
  SCRIPTS___SCHEMA_TYPE: 'Compliance',
  SCRIPTS___STATEMENTS: 'Script',
  SCRIPTS___TRY_AGAIN: 'Try again',
  SCRIPTS___VALIDATING: 'Validating…',

  FE__BUCKETS_COMP_MODE: '${bucket} CompMode',
  FE__COLLECTIONS_COMP_MODE: '${entity} Alter Script',
  FE__UNDEFINED_BUCKET: 'Undefined ${bucket}',

  VODARAVO_DERIVE_IS_DISABLED_CLI_ERROR: 'Deriving from Vodaravo models is disabled for ${targetName} target',
  VODARAVO_ERROR_WHILE_CLEARING_DEPENDENCIES_ON_UPDATE: 'Error while clearing dependencies on Vodaravo update',

  EXCEL_EXPORT___COMPOSITE_KEY_CELL_TOOLTIP: 'Changes will be ignored during import. Please update this value directly in the application at Table level or under the Table sheet where composite constraints are managed.',
  EXCEL_EXPORT___GUIDELINE: excelGuideline,
  EXCEL_EXPORT___PRIMARY_KEY_CELL_TOOLTIP: 'Only single primary key will be processed during import. If more than one attribute in the same entity is marked as primary key or the entity has a composite key, changes will be ignored.',

  FE_LEVEL_SELECTOR_CONTAINER: 'Container',
  FE_LEVEL_SELECTOR_ENTITY: 'Entity',
  FE_LEVEL_SELECTOR_MODEL: 'Model',
  FE_LEVEL_SELECTOR_TITLE: 'Create one file by',

  ARCHIMATE__GRAPH_VIEW_NAME_SUFFIX: ' (graph)',
} as const;
