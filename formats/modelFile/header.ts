/** The version of the files that this application writes. A file with another one keeps it. */
export const persistenceSchemaVersion = 1;

/** Facts about the file, and about the state of older windows, which aren't part of the model. */
export const keysBesideModel = [
  'applicationInformation',
  'idToNameHashTable',
  'modelChanged',
  'modelAutoSaved',
  'directory',
  'modelSourceMeta',
] as const;
