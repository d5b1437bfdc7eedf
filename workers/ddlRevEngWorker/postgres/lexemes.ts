/** Where the pieces of PostgreSQL's text end: the offset after the last character, or 0 when none begins here. */

export const endOfMatch = (pattern: RegExp, script: string, at: number): number => {
  pattern.lastIndex = at;
  return pattern.test(script) ? pattern.lastIndex : 0;
};

/** A string goes on behind a line break, when another one follows: `'a'`, new line, `'b'` is one text. */
export const endOfString = (
  script: string,
  at: number,
  { backslashEscapes = false }: { readonly backslashEscapes?: boolean } = {},
): number => {
  let end = endOfQuoted(script, at, { backslashEscapes });
  let next = end && endOfMatch(continuation, script, end);
  while (next) {
    const endOfNext = endOfQuoted(script, next, { backslashEscapes });
    if (!endOfNext) break;
    end = endOfNext;
    next = endOfMatch(continuation, script, end);
  }
  return end;
};

/** Text between the quote at this offset and the next like one. Two of them inside stand for one. */
export const endOfQuoted = (
  script: string,
  at: number,
  { backslashEscapes = false }: { readonly backslashEscapes?: boolean } = {},
): number => {
  const quote = script.charAt(at);
  let from = at + 1;
  for (;;) {
    const end = script.indexOf(quote, from);
    if (end < 0) return 0;
    if (backslashEscapes && isEscaped(script, end, from)) from = end + 1;
    else if (script.charAt(end + 1) === quote) from = end + 2;
    else return end + 1;
  }
};

const isEscaped = (script: string, at: number, from: number): boolean => {
  let backslashes = 0;
  while (at - backslashes > from && script.charAt(at - backslashes - 1) === '\\') backslashes += 1;
  return backslashes % 2 === 1;
};

/** Comments in stars and slashes nest. One that never ends is none: the parser then reports it. */
export const endOfComment = (script: string, at: number): number => {
  if (script.startsWith('--', at)) {
    const end = script.indexOf('\n', at);
    return end < 0 ? script.length : end;
  }
  if (!script.startsWith('/*', at)) return 0;
  let depth = 0;
  commentMark.lastIndex = at;
  for (let mark = commentMark.exec(script); mark; mark = commentMark.exec(script)) {
    depth += mark[0] === '/*' ? 1 : -1;
    if (depth === 0) return commentMark.lastIndex;
  }
  return 0;
};

/** An operator stops before a comment, and ends in + or - only when it also holds a character that no number has. */
export const endOfOperator = (script: string, at: number): number => {
  const run = script.slice(at, endOfMatch(operatorCharacters, script, at));
  const comment = run.search(/--|\/\*/);
  const operator = comment > 0 ? run.slice(0, comment) : run;
  const ended = /[~!@#%^&|`?]/.test(operator) ? operator : operator.replace(/(?<=.)[+-]+$/, '');
  return at + ended.length;
};

export const isOperatorCharacter = (code: number): boolean => operatorCodes.has(code);

const operatorCodes = new Set(Array.from('+-*/<>=~!@#%^&|`?', (character) => character.charCodeAt(0)));
const operatorCharacters = /[-+*/<>=~!@#%^&|`?]+/y;
const continuation = /[ \t\f\r]*\n\s*(?=')/y;
const commentMark = /\/\*|\*\//g;
