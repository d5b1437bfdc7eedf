import { type AST, RegExpParser } from '@eslint-community/regexpp';
import { assertNever } from '../../common/assertNever.ts';
import { boundedMatch, needsUnicode } from '../../common/boundedMatch.ts';
import { memoize } from '../../common/memoize.ts';
import { createRandom, getRandomString } from './random.ts';
import type { Spent } from './sampling.ts';
import type { Lengths } from './strings.ts';

interface PatternRequest extends Lengths {
  readonly pattern: string;
  readonly seed: string;
  readonly spent: Spent;
  /** A text that is used if it matches. */
  readonly wanted?: string | undefined;
}

/**
 * A text that matches the pattern and has the right length, if a few attempts find one. Nothing for an invalid pattern.
 */
export const generateByPattern = (request: PatternRequest): string | undefined => {
  const { pattern, seed, spent, wanted, minLength = 0, maxLength } = request;
  const tree = parse(pattern);
  if (!tree) return undefined;
  if (wanted && isMatch(pattern, wanted, spent)) return wanted;

  const random = createRandom(seed);
  // The generator ignores lookaheads, lookbehinds and word boundaries.
  const needsCheck = /\(\?<?[=!]|\\[bB]/.test(pattern);
  const longest = maxLength ?? Math.max(200, minLength * 2);
  let repetitions = Math.min(maxLength === undefined ? 30 : Math.max(maxLength - 1, 0), 1000);
  let extra = 0;
  let text: string | undefined;

  for (let attempt = 0; attempt < 30 && spent.steps < mostStepsOfDocument; attempt += 1) {
    // Words of letters and digits are easiest to read, but some patterns need more.
    const making = { random, repetitions, extra, isPlain: attempt < 15, captures: new Map(), steps: 0 };
    const made = tryToMake(tree, making, spent);
    text = made ?? text;
    const length = made?.length ?? Infinity;
    const missing = length < minLength ? minLength - length : Math.min(longest - length, 0);
    if (made !== undefined && missing === 0 && (!needsCheck || isMatch(pattern, made, spent))) return made;
    if (missing === 0) continue;
    // With fewer random repetitions, the next attempt is more likely to have the right length.
    repetitions = Math.floor(repetitions / 2);
    extra = Math.max(extra + missing, 0);
  }
  return text === undefined ? undefined : pad(text, request);
};

/** Fills up a text whose pattern only describes its start or end. */
const pad = (text: string, { pattern, seed, spent, minLength = 0 }: PatternRequest): string => {
  const more = getRandomString(seed, Math.min(minLength - text.length, 1000));

  return [text + more, more + text].find((longer) => more && isMatch(pattern, longer, spent)) ?? text;
};

const mostSteps = 20_000;
const mostStepsOfDocument = 2_000_000;

const isMatch = (pattern: string, text: string, spent: Spent): boolean => {
  const found = boundedMatch(pattern, text);
  spent.steps += found === undefined ? mostSteps * 5 : text.length;

  return found ?? true;
};

const trees = new Map<string, AST.Pattern | undefined>();

const parse = (pattern: string): AST.Pattern | undefined => {
  if (!trees.has(pattern)) {
    try {
      const parser = new RegExpParser({ ecmaVersion: 2023 });
      trees.set(pattern, parser.parsePattern(pattern, 0, pattern.length, { unicode: needsUnicode(pattern) }));
    } catch {
      trees.set(pattern, undefined);
    }
  }
  return trees.get(pattern);
};

interface Making {
  readonly random: () => number;
  /** The highest number of additional repetitions if there is no limit. */
  readonly repetitions: number;
  /** The number of characters that repetitions still have to add, if possible, since the text would be too short. */
  extra: number;
  readonly isPlain: boolean;
  readonly captures: Map<AST.CapturingGroup, string>;
  steps: number;
}

const tryToMake = (tree: AST.Pattern, making: Making, spent: Spent): string | undefined => {
  try {
    return makeOneOf(tree, making);
  } catch (error) {
    // The limit of steps or the stack is exhausted.
    if (error instanceof RangeError) return undefined;
    throw error;
  } finally {
    spent.steps += Math.min(making.steps, mostSteps);
  }
};

const makeOneOf = ({ alternatives }: { readonly alternatives: readonly AST.Alternative[] }, making: Making): string =>
  (pickOne(alternatives, making)?.elements ?? []).map((element) => make(element, making)).join('');

const make = (element: AST.Element, making: Making): string => {
  const { captures, isPlain } = making;
  if ((making.steps += 1) > mostSteps) throw new RangeError('The text grows too long');

  switch (element.type) {
    case 'Assertion':
      return '';
    case 'Character':
      return String.fromCodePoint(element.value);
    case 'Group':
      return makeOneOf(element, making);
    case 'CapturingGroup':
      return captures.set(element, makeOneOf(element, making)).get(element) ?? '';
    case 'Backreference': {
      const text = [element.resolved].flat().reduce((all, group) => all + (captures.get(group) ?? ''), '');
      making.steps += text.length;
      return text;
    }
    case 'Quantifier':
      return repeat(element, making);
    case 'CharacterClass':
    case 'CharacterSet':
    case 'ExpressionCharacterClass': {
      const { plain, all } = listLetters(element);
      return pickOne(isPlain && plain.length > 0 ? plain : all, making) ?? '';
    }
    default:
      return assertNever(element);
  }
};

const repeat = ({ element, min, max }: AST.Quantifier, making: Making): string => {
  const range = Math.min(max - min, max === Infinity ? making.repetitions : mostRange);
  const count = min + Math.floor(making.random() * (range + 1));
  let text = '';
  for (let done = 0; done < count || (done < max && making.extra > 0); done += 1) {
    const piece = make(element, making);
    if (done >= count) making.extra -= piece.length || 1;
    text += piece;
  }

  return text;
};

/** `{1,65535}` only means that a text may be long. */
const mostRange = 100;

const pickOne = <Item>(items: readonly Item[], { random }: Making): Item | undefined =>
  items[Math.floor(random() * items.length)];

/** Some characters of a set: those in ASCII, and the first of each of its ranges. */
const listLetters = memoize((set: AST.CharacterClass | AST.CharacterSet | AST.ExpressionCharacterClass) => {
  const named = (set.type === 'CharacterClass' ? set.elements : []).flatMap((part) => {
    if (part.type === 'Character') return listRange(part.value, part.value);
    return part.type === 'CharacterClassRange' ? listRange(part.min.value, part.max.value) : [];
  });
  const expression = new RegExp(set.raw, needsUnicode(getPattern(set)) ? 'u' : '');
  const near = [...new Set([...printable, ...named])].filter((letter) => expression.test(letter));
  const all = near.length > 0 ? near : foreign.filter((letter) => expression.test(letter));

  return { all, plain: all.filter((letter) => /[\p{L}\d]/u.test(letter)) };
});

const getPattern = (node: AST.Node): string => (node.parent ? getPattern(node.parent) : node.raw);

const listRange = (first: number, last: number): readonly string[] =>
  Array.from({ length: Math.min(last - first + 1, 95) }, (_, place) => String.fromCodePoint(first + place));

const printable = listRange(0x20, 0x7e);

/** For scripts and categories without characters in ASCII. */
const foreign = Array.from('éÉαΩжЖաაאبकก中あア한\u0301€½«»😀');
