import { createScanningError } from './ddlParsingError.ts';

// Functions that find the end of a piece of text: the offset behind its last character, or 0 if none begins here.

export const endOfMatch = (pattern: RegExp, script: string, at: number): number => {
  pattern.lastIndex = at;
  return pattern.test(script) ? pattern.lastIndex : 0;
};

/** A text up to the next quote of the same kind. Two of them inside stand for one. */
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

/** A comment in stars and slashes, which may be nested. One that never ends fails the script. */
export const endOfComment = (script: string, at: number): number => {
  if (script.startsWith('--', at)) {
    const end = script.indexOf('\n', at);
    return end < 0 ? script.length : end;
  }
  if (!script.startsWith('/*', at)) return 0;
  const end = findEndOfComment(script, at, true);
  if (!end) throw createScanningError(script, at, 'this comment never ends');
  return end;
};

/** Where the comment in stars and slashes ends that begins here. 0 if it never does. */
export const findEndOfComment = (script: string, at: number, isNested = false): number => {
  if (!isNested) {
    const end = script.indexOf('*/', at + 2);
    return end < 0 ? 0 : end + 2;
  }
  let depth = 0;
  commentMark.lastIndex = at;
  for (let mark = commentMark.exec(script); mark; mark = commentMark.exec(script)) {
    depth += mark[0] === '/*' ? 1 : -1;
    if (depth === 0) return commentMark.lastIndex;
  }
  return 0;
};

/** The same for comments that don't nest. */
export const endOfFlatComment = (script: string, at: number): number => {
  if (!script.startsWith('/*', at)) return endOfComment(script, at);
  const end = findEndOfComment(script, at);
  if (!end) throw createScanningError(script, at, 'this comment never ends');
  return end;
};

const commentMark = /\/\*|\*\//g;

export const isFirstOnLine = (script: string, at: number): boolean => {
  let before = at - 1;
  while (before >= 0 && ' \t\r'.includes(script.charAt(before))) before -= 1;
  return before < 0 || script.charAt(before) === '\n';
};

/** A name in the databases that have a grammar, for patterns that look for one before anything is parsed. */
export const nameInSource = String.raw`(?:"[^"]*"|[\w$#@\u0080-\uffff]+)`;

/** A name in the quotes of any dialect, or up to what can't belong to one: it may have a template in it. */
const anyName = String.raw`(?:"[^"]*"|\x60[^\x60]*\x60|\[[^\]]*\]|&\w+\.(?=\.)|\{\{[^{}\n]+\}\}|\$\(\w+\)|[^\s(;,.])`;
/** The same with its schema, for dialects that are still to be recognized. */
export const anyPath = String.raw`${anyName}+(?:\.{1,2}${anyName}+)*`;

/**
 * Whether the text has a placeholder that a tool replaces: `${schema}`, `$(schema)`, `{{ schema }}` or `{$schema}`, maybe
 * within a name, or `{schema}.` and `&schema..` before one.
 */
export const hasTemplate = (text: string): boolean => /\{[{$]|\$[{(]|\{\w+\}\.|&\w+\.\./.test(text);

export const findTemplates = (script: string): ((at: number) => number) =>
  hasTemplate(script) ? (at) => endOfMatch(nameFromTemplate, script, at) : () => 0;

/** Quotes placeholders for a parser that doesn't know such tools. */
export const quoteTemplates = (query: string): string =>
  query.replaceAll(quotedOrTemplate, (part, template?: string) => (template ? `"${template}"` : part));

const nameFromTemplate =
  /\{\w+\}(?=\.)|&{1,2}\w+\.(?=\.)|(?:\w*(?:\$\{[\w:.-]+\}|\$\(\w+\)|\{\$\w+\}|\{\{[^{}\n]+\}\}))+[\w$#]*/y;
const quotedOrTemplate = new RegExp(
  String.raw`'[^']*'|"[^"]*"|\x60[^\x60]*\x60|\[[^\][]*\]|(?<!\w)(${nameFromTemplate.source})`,
  'g',
);

/**
 * Whether a new statement begins in this line, even if the one before has no end. GRANT and AUDIT may list words that
 * look like one (`CREATE ON SCHEMA s TO r`), and columns may be called like a kind of object: `ALTER type SET NOT NULL`.
 */
export const beginsStatement = (script: string, at: number): boolean =>
  isFirstOnLine(script, at) && endOfMatch(statementHead, script, at) > 0;

const kinds =
  'table|view|sequence|schema|database|type|domain|function|procedure|trigger|synonym|role|user|extension|policy|rule|' +
  'aggregate|operator|package';
/** What Oracle's own scripts have before the kind: `CREATE OR REPLACE FORCE EDITIONABLE VIEW`. */
const modifiers = String.raw`(?:(?:or\s{1,99}(?:replace|alter)|no|(?:no)?force|(?:non)?editionable|editioning)\s{1,99}){0,5}`;
const statementHead = new RegExp(
  `(?:${[
    // An external schema of Redshift may create its database.
    String.raw`create\s{1,99}(?!on\s|external\s{1,99}database\s)${modifiers}(?:[a-z]{1,20}\s{1,99}){0,3}?(?:${kinds}|index)\s{1,99}(?!(?:to|on|by)\s)`,
    String.raw`alter\s{1,99}(?:(?:materialized|foreign|external)\s{1,99})?(?:${kinds})\s{1,99}(?!(?:set|drop|type|add)\s)`,
    // In an ALTER TABLE, MySQL hides indexes.
    String.raw`alter\s{1,99}index\s{1,99}(?!\S{1,99}\s{1,99}(?:in)?visible)`,
    String.raw`drop\s{1,99}(?:table|view|schema|database)\s{1,99}(?!(?:cascade|restrict)\b)`,
    String.raw`comment\s{1,99}on\s{1,99}[a-z]+\s{1,99}`,
    String.raw`grant\s{1,99}(?!option\b)`,
  ].join('|')})[\\w"\`[]`,
  'iy',
);

/** A character that begins no token doesn't fail a script by itself: the parser checks the rest. */
export const skipCharacter = (script: string, at: number): number => {
  console.error(`token recognition error at: '${script.charAt(at)}', offset ${at}`);
  return at + 1;
};

/**
 * Creates a function that gives the line of an offset. Offsets must come in rising order, so that one walk through the
 * script is enough.
 */
export const createLineCounter = (script: string): ((offset: number) => number) => {
  let line = 1;
  let lineEnd = script.indexOf('\n');
  return (offset) => {
    for (; lineEnd >= 0 && lineEnd < offset; lineEnd = script.indexOf('\n', lineEnd + 1)) line += 1;
    return line;
  };
};
