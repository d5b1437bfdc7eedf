import { LiteralSyntaxError, parseLiteralJson, type ValueDecorator, type ValueKind } from './literalJson.ts';
import { markLongNumbers } from './longNumbers.ts';

export interface SyntaxErrorLog {
  readonly log: (error: LiteralSyntaxError) => void;
}

/**
 * The value of JSON text in which literals of the MongoDB shell may stand; they become marker strings, and so do
 * numbers with more digits than JavaScript can hold.
 * Text with a syntax error gives an empty text, and the logger hears of it.
 */
export const bsonParse = (
  text: string,
  decorators: ValueDecorator | readonly ValueDecorator[] = [],
  logger?: SyntaxErrorLog,
): unknown => {
  const list = typeof decorators === 'function' ? [decorators] : decorators;
  const decorate: ValueDecorator = (kind, value) => list.reduce((result, decorator) => decorator(kind, result), value);

  try {
    // Most texts are plain JSON, which means the same here, and the built-in parser is far faster.
    return JSON.parse(
      markLongNumbers(text),
      list.length > 0 ? (_key, value) => decorate(kindOf(value), value) : undefined,
    );
  } catch {
    return parseLiterals({ text, decorate, logger });
  }
};

interface Parsing {
  readonly text: string;
  readonly decorate: ValueDecorator;
  readonly logger: SyntaxErrorLog | undefined;
}

const parseLiterals = ({ text, decorate, logger }: Parsing): unknown => {
  try {
    return parseLiteralJson(text, decorate);
  } catch (error) {
    if (!(error instanceof LiteralSyntaxError)) throw error;
    logger?.log(error);
    return '';
  }
};

const kindOf = (value: unknown): ValueKind => {
  if (value === null) return 'null';
  return Array.isArray(value) ? 'array' : (typeof value as ValueKind);
};
