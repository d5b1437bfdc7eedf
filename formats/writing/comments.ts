/** Every line behind the prefix, whatever ends it: a name with a line break in it must not get out of the comment. */
export const commentLines = (text: string, prefix = '// '): string =>
  text && prefix + text.replace(/(\r\n|[\n\r\u0085\u2028\u2029])(?!$)/g, (lineEnd) => lineEnd + prefix);

/** A comment inside of a line, which nothing in the text can end, nor open a second one in. */
export const commentInline = (text: string): string =>
  `/* ${text.replace(/\*(?=\/)/g, '* ').replace(/\/(?=\*)/g, '/ ')} */`;
