/**
 * Data as text for a log: a text as it is, all else as JSON. Whatever can't be written so says why, and fails nobody.
 * With an indentation it is for reading: a stack then stands on lines of its own.
 */
export const stringifyObject = (value: unknown, indentation = 0): string => {
  if (typeof value === 'string') return value;
  if (value === undefined) return '';
  try {
    const text = JSON.stringify(withHiddenMembers(value), undefined, indentation);
    return indentation > 0 ? text.replace(/\\(.)/g, (escape, letter) => (letter === 'n' ? '\n' : escape)) : text;
  } catch (error) {
    return `Input data (${value}) expect object and can not be stringified!\n Stringify error: ${error}`;
  }
};

/** JSON leaves out what isn't enumerable: an error's message and stack, and a list's length. */
const withHiddenMembers = (value: unknown): unknown => {
  if (typeof value !== 'object' || value === null) return value;
  const copy = copyOwnMembers(value);
  return typeof copy['error'] === 'object' && copy['error'] ? { ...copy, error: copyOwnMembers(copy['error']) } : copy;
};

const copyOwnMembers = (value: object): Record<string, unknown> =>
  Object.fromEntries(Object.getOwnPropertyNames(value).map((name) => [name, (value as Record<string, unknown>)[name]]));
