/**
 * In files, the id of an object is `GUID`, and the id that a person gives to a schema is `id`. In memory these are `id`
 * and `schemaId`. Keys are renamed at every depth.
 */
const namesInFile: ReadonlyMap<string, string> = new Map([
  ['id', 'GUID'],
  ['schemaId', 'id'],
]);

export const nameInFile = (key: string): string => namesInFile.get(key) ?? key;

/** The document with its keys as in files. */
export const writeIdKeys = (value: unknown): unknown => {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map(writeIdKeys);

  const copy: Record<string, unknown> = {};
  for (const key of Object.keys(value)) {
    const member = writeIdKeys((value as Record<string, unknown>)[key]);
    // Assigning this key would change the prototype of the record, and lose the value.
    if (key === '__proto__') Object.defineProperty(copy, key, { value: member, ...ordinary });
    else copy[nameInFile(key)] = member;
  }
  return copy;
};

const ordinary = { enumerable: true, configurable: true, writable: true };

/**
 * The text of a file with its keys as in memory. Renaming before parsing saves a second copy of a large model. Only
 * keys match: quotes inside of keys and values are escaped.
 */
export const readIdKeys = (text: string): string =>
  text.replace(/(?<!\\)"id"(?=\s*:)/g, '"schemaId"').replace(/(?<!\\)"GUID"(?=\s*:)/g, '"id"');
