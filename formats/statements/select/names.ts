import type { ParserRuleContext } from 'antlr4ng';
import type { QualifiedIdentifierContext } from '../../../build/parsers/select/SQLSelectParser.js';

/** After an error, even the first part may be missing. */
export const namesOf = (name: QualifiedIdentifierContext): string[] =>
  [name.identifier() ?? [], name.nameBehindDot()].flat().map(nameOf);

/** The stored name: without quotes, and with doubled quotes inside made single. */
export const nameOf = (identifier: ParserRuleContext): string => withoutQuotes(identifier.getText());

export const withoutQuotes = (text: string): string => {
  const close = closingQuotes.get(text[0] ?? '');
  return close && text.endsWith(close) ? text.slice(1, -1).replaceAll(close + close, close) : text;
};

const closingQuotes = new Map(Object.entries({ '"': '"', "'": "'", '`': '`', '[': ']', '{': '}' }));
