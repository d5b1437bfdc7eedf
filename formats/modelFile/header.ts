/** The form of the files that this application writes. A file that states another one keeps it. */
export const persistenceSchemaVersion = 1;

/** What a file says about itself, and what older windows noted on an open model. None of it belongs to the model. */
export const keysBesideModel = [
  'applicationInformation',
  'idToNameHashTable',
  'modelChanged',
  'modelAutoSaved',
  'directory',
  'modelSourceMeta',
] as const;
