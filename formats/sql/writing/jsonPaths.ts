/** Writes how a database reads a text from a document. */
export type JsonReader = (document: string, keys: readonly string[]) => string;

/** Replaces `(a -> 'b') ->> 'c'` and `json_unquote(json_extract(a, '$.b.c'))`, which both read `c` in `b`. */
export const readJsonBy = (reader: JsonReader, sql: string): string => {
  if (!/->>|json_unquote/i.test(sql)) return sql;

  let marked = sql;
  for (let depth = 0; depth < 9; depth += 1) {
    marked = marked.replace(inBrackets, '$1¦$2').replace(onTheWay, '$1¦$2');
  }
  const read = (_: string, path: string, last: string): string => {
    const [document = '', ...keys] = path.split('¦');
    return reader(document, [...keys, ...last.split('.')]);
  };
  return marked
    .replace(end, read)
    .replace(extraction, read)
    .replaceAll(/¦(\w+)/g, " -> '$1'");
};

const name = '(?:[\\w$]+|"[^"]+"|`[^`]+`)';
/** A column, and the keys that were found behind it so far. */
const path = String.raw`(?<![\w$."\x60¦])(${name}(?:\.${name})*(?:¦\w+)*)`;
const key = String.raw`'(\w+)'(?:::text)?`;
const inBrackets = new RegExp(String.raw`\(${path}\s*->\s*${key}\s*\)`, 'g');
const onTheWay = new RegExp(String.raw`${path}\s*->\s*${key}(?=\s*->)`, 'g');
const end = new RegExp(String.raw`${path}\s*->>\s*'(?:\$\.)?(\w+(?:\.\w+)*)'(?:::text)?`, 'g');
const extraction = new RegExp(
  String.raw`(?<![\w.])json_unquote\(json_extract\(${path},\s*'\$\.(\w+(?:\.\w+)*)'\)\)`,
  'gi',
);
