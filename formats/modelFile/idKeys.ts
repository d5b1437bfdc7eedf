/**
 * Files name an object's identity `GUID`, and the id that a person gives to a schema `id`. In memory the identity is
 * `id`, and the schema's `schemaId`. The names alone decide, at every depth.
 */
const namesInFile: ReadonlyMap<string, string> = new Map([
  ['id', 'GUID'],
  ['schemaId', 'id'],
]);

export const nameInFile = (key: string): string => namesInFile.get(key) ?? key;

/** The same document with its keys as files have them. */
export const writeIdKeys = (value: unknown): unknown => {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map(writeIdKeys);

  const copy: Record<string, unknown> = {};
  for (const key of Object.keys(value)) {
    const member = writeIdKeys((value as Record<string, unknown>)[key]);
    // A plain assignment of this one would change what the record is, and lose the value.
    if (key === '__proto__') Object.defineProperty(copy, key, { value: member, ...ordinary });
    else copy[nameInFile(key)] = member;
  }
  return copy;
};

const ordinary = { enumerable: true, configurable: true, writable: true };

/**
 * The text of a file with its keys as the window has them. Doing so before it is parsed spares a second copy of a large
 * model. Only keys are found: quotes inside of keys and values are escaped.
 */
export const readIdKeys = (text: string): string =>
  text.replace(/(?<!\\)"id"(?=\s*:)/g, '"schemaId"').replace(/(?<!\\)"GUID"(?=\s*:)/g, '"id"');
