/** As JavaScript writes a regular expression: a slash inside of it would end it. */
export const toRegexLiteral = (pattern: string, options = ''): string =>
  `/${pattern.replace(/\\.|\//gs, (found) => (found === '/' ? String.raw`\/` : found))}/${options}`;
