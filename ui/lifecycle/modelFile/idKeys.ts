/**
 * Files name an object's identity `GUID`, and the id that a person gives to a schema `id`. In memory the identity is
 * `id`, and the schema's `schemaId`. The names alone decide, at every depth.
 */
const names = {
  write: new Map([['id', 'GUID'], ['schemaId', 'id']]),
  read: new Map([['GUID', 'id'], ['id', 'schemaId']]),
};

/** The same document with its keys as files have them, or as the window has them. */
export const rewriteIdKeys = (document: unknown, direction: 'write' | 'read'): unknown =>
  rewrite(document, names[direction]);

export const nameInFile = (key: string): string => names.write.get(key) ?? key;

const rewrite = (value: unknown, nameOf: ReadonlyMap<string, string>): unknown => {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((element) => rewrite(element, nameOf));

  const copy: Record<string, unknown> = {};
  for (const key of Object.keys(value)) {
    const member = rewrite((value as Record<string, unknown>)[key], nameOf);
    // A plain assignment of this one would change what the record is, and lose the value.
    if (key === '__proto__') Object.defineProperty(copy, key, { value: member, ...ordinary });
    else copy[nameOf.get(key) ?? key] = member;
  }
  return copy;
};

const ordinary = { enumerable: true, configurable: true, writable: true };
