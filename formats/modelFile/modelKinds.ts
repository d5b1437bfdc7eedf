import { isRecord } from '../../model/objects.ts';

/** What a JSON document is to this application: a model, a JSON Schema, or any other data. */
export type ModelFileKind = 'quorvelanSchema' | 'jsonSchema' | 'jsonDoc';

export const detectTypeOfJsonData = (document: unknown): ModelFileKind => {
  const has = (key: string): boolean => isRecord(document) && Object.hasOwn(document, key);
  // The name stands under another key in older files.
  const isNamed = has('modelName') || has('databaseName');
  if (isNamed && has('dbVendor') && has('persistenceSchemaVersion')) return 'quorvelanSchema';

  return has('$schema') ? 'jsonSchema' : 'jsonDoc';
};

/** Tells a model's text from any other without parsing it: for whoever has to look through many files. */
export const isModelText = (text: string): boolean =>
  /"GUID": "[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}"/i.test(text) &&
  text.includes('"idToNameHashTable": {') &&
  text.includes('"persistenceSchemaVersion"');

/** From the first lines of a file that this application wrote. */
export const findModelName = (beginning: string): string | undefined => {
  const [, quoted] = /^(?: {4})?"modelName": (".*"),$/m.exec(beginning) ?? [];
  return quoted && (JSON.parse(quoted) as string);
};
