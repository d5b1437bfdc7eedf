import { Vocabulary } from 'antlr4ng';

interface Language {
  /** The names of the tokens in the grammar, by their types. */
  readonly symbolicNames: readonly (string | null)[];
  /** The tokens of signs. */
  readonly symbols: ReadonlyMap<string, number>;
  /** The word that a token is named after. Nothing for tokens that match many texts. */
  readonly getWord: (symbolicName: string) => string | undefined;
}

/** The language's words in lower case, and the names of tokens in error messages, as they are written in a script. */
export const createVocabulary = ({ symbolicNames, symbols, getWord }: Language) => {
  const typesOfSymbols = new Set(symbols.values());
  const keywords: ReadonlyMap<string, number> = new Map(
    symbolicNames.flatMap((name, type): [string, number][] => {
      const word = name && !typesOfSymbols.has(type) ? getWord(name) : undefined;
      return word ? [[word.toLowerCase(), type]] : [];
    }),
  );
  const written: (string | null)[] = symbolicNames.map(() => null);
  for (const [text, type] of [...symbols, ...keywords]) written[type] ??= `'${text.toUpperCase()}'`;

  return { keywords, vocabulary: new Vocabulary(written, [...symbolicNames]) };
};
