import { isRecord } from '../../model/objects.ts';

/** The kind of a JSON document: a model, a JSON Schema, or any other data. */
export type ModelFileKind = 'quorvelanSchema' | 'jsonSchema' | 'jsonDoc';

export const detectTypeOfJsonData = (document: unknown): ModelFileKind => {
  const has = (key: string): boolean => isRecord(document) && Object.hasOwn(document, key);
  // Older files have the name under another key.
  const isNamed = has('modelName') || has('databaseName');
  if (isNamed && has('dbVendor') && has('persistenceSchemaVersion')) return 'quorvelanSchema';

  return has('$schema') ? 'jsonSchema' : 'jsonDoc';
};

/** Whether a text is that of a model, without parsing it, for searches through many files. */
export const isModelText = (text: string): boolean =>
  /"GUID": "[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}"/i.test(text) &&
  text.includes('"idToNameHashTable": {') &&
  text.includes('"persistenceSchemaVersion"');

/** The name of a model, from the first lines of a file that this application wrote. */
export const findModelName = (beginning: string): string | undefined => {
  const [, quoted] = /^(?: {4})?"modelName": (".*"),$/m.exec(beginning) ?? [];
  return quoted && (JSON.parse(quoted) as string);
};
