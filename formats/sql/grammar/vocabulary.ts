import { Vocabulary } from 'antlr4ng';

interface Language {
  /** The names of the tokens in the grammar, by their types. */
  readonly symbolicNames: readonly (string | null)[];
  /** The tokens that a run of punctuation makes. */
  readonly symbols: ReadonlyMap<string, number>;
  /** The word that a token is named after. Nothing for those that stand for text of many forms. */
  readonly getWord: (symbolicName: string) => string | undefined;
}

/** The language's words in lower case, and what error messages call the tokens: as they are written in a script. */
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
