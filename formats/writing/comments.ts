/** Puts the prefix before every line, whatever ends it: a line break in a name must not end the comment. */
export const commentLines = (text: string, prefix = '// '): string =>
  text && prefix + text.replace(/(\r\n|[\n\r\u0085\u2028\u2029])(?!$)/g, (lineEnd) => lineEnd + prefix);

/** Whether a part of an SQL script only has comments that take whole lines. */
export const isComment = (sql: string): boolean => sql.split('\n').every((line) => /^(?:--|$)/.test(line));

/** A comment within a line. Nothing in the text can end it, or begin another one. */
export const commentInline = (text: string): string =>
  `/* ${text.replace(/\*(?=\/)/g, '* ').replace(/\/(?=\*)/g, '/ ')} */`;
