import { endOfMatch, endOfQuoted } from '../../lexemes.ts';

// Texts that only PostgreSQL writes in this way. Each function returns the offset behind the last character.

/** A string continues behind a line break if another one follows: `'a'`, new line, `'b'` is one text. */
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
