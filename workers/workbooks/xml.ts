const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';

export const xmlFile = (content: string): string => declaration + content;

const marks: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** Characters that XML can't contain, and texts that look like an escaped one. */
const unwritable =
  // oxlint-disable-next-line no-control-regex -- these are the ones that are meant
  /[\0-\x08\x0b-\x1f\ufffe\uffff]|[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]|_(?=x[\da-fA-F]{4}_)/g;

/** Workbooks have their own escape for such characters: "_x000D_". */
export const escapeText = (text: string): string =>
  text
    .replace(unwritable, (letter) => `_x${letter.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}_`)
    .replace(/[&<>"]/g, (letter) => marks[letter] ?? letter);

export const unescapeText = (text: string): string =>
  text.includes('_x')
    ? text.replace(/_x([\da-fA-F]{4})_/g, (_all, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
    : text;
