import type { ClauseWordContext, IdentifierContext } from '../../../build/parsers/select/SQLSelectParser.js';

/** A name as it is stored: without its quotes, and with doubled ones inside single again. */
export const nameOf = (identifier: IdentifierContext | ClauseWordContext): string => {
  const text = identifier.getText();
  const close = closingQuotes.get(text[0] ?? '');
  return close && text.endsWith(close) ? text.slice(1, -1).replaceAll(close + close, close) : text;
};

const closingQuotes = new Map(Object.entries({ '"': '"', "'": "'", '`': '`', '[': ']', '{': '}' }));
