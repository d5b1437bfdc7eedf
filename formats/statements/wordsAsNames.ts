import { PredictionMode } from 'antlr4ng';

/** A tree, or the token at which parsing got stuck. */
export interface Attempt<Tree> {
  readonly tree?: Tree;
  readonly stuckAt: number;
}

export interface Names {
  /** The types of words that servers take for names, too. */
  readonly words: ReadonlySet<number>;
  /** The type of a name. */
  readonly type: number;
}

interface Parsing<Tree> {
  /** Parses all from the start. */
  readonly parse: (mode: number) => Attempt<Tree>;
  readonly typeAt: (token: number) => number;
  readonly changeType: (token: number, type: number) => void;
  /** The types of the tokens that end a statement. */
  readonly ends: ReadonlySet<number>;
  readonly names: Names;
}

/**
 * People call tables and columns "order" or "end". A word of the language is a name where the grammar has no use for it:
 * where parsing gets stuck at one, and gets further without its meaning.
 */
export const parseWithNames = <Tree>({ parse, typeAt, changeType, ends, names }: Parsing<Tree>): Attempt<Tree> => {
  const findWords = ({ stuckAt: at }: Attempt<Tree>): readonly number[] =>
    // A dot before a name may have ended another one, and the word before may have begun an expression.
    ends.has(typeAt(at)) ? [] : [at, at + 1, at - 1].filter((token) => token > 0 && names.words.has(typeAt(token)));
  const quick = parse(PredictionMode.SLL);
  if (quick.tree || findWords(quick).length === 0) return quick;

  // The quick prediction may be stuck at a word that has its meaning there.
  let last = parse(PredictionMode.LL);
  for (let words = findWords(last); !last.tree && words.length > 0;) {
    const [at = 0, ...others] = words;
    const keyWord = typeAt(at);
    changeType(at, names.type);
    const again = parse(PredictionMode.SLL);
    const next = again.tree ? again : parse(PredictionMode.LL);
    if (next.tree || next.stuckAt > Math.max(at, last.stuckAt)) {
      last = next;
      words = findWords(last);
    } else {
      changeType(at, keyWord);
      words = others;
    }
  }
  return last;
};
