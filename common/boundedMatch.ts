import { RegExpParser, visitRegExpAST, type AST } from '@eslint-community/regexpp';
import { memoizeFew } from './memoize.ts';

/**
 * Whether a regular expression from outside finds something in a text. The engine's own search can't be stopped, and
 * `^(a+)+$` keeps it busy for years. This one gives up after some milliseconds and answers nothing, as it does for an
 * expression that can't be read.
 */
export const boundedMatch = (source: string, text: string, flags = ''): boolean | undefined => {
  const expression = compile(source, flags);
  if (!expression) return undefined;
  if (text.length <= expression.safeLength) return askEngine(() => expression.native.test(text));

  return searchBounded(expression, text, (search) => findFrom(expression, search, 0) !== undefined);
};

interface Found {
  readonly start: number;
  readonly end: number;
  /** What stands in each pair of parentheses. */
  readonly groups: readonly (string | undefined)[];
}

/** Every match in the text, one after the other. None where the search takes too long. */
export const boundedMatches = (source: string, text: string, flags = ''): readonly Found[] => {
  const expression = compile(source, flags);
  if (!expression) return [];
  if (text.length <= expression.safeLength) {
    const { source: read, flags: own } = expression.native;
    const found = askEngine(() => [...text.matchAll(new RegExp(read, `${own}g`))]);
    return (found ?? []).map((each) => ({
      start: each.index,
      end: each.index + each[0].length,
      groups: each.slice(1),
    }));
  }

  const search = (searching: Search): readonly Found[] => {
    const all: Found[] = [];
    let found = findFrom(expression, searching, 0);
    while (found) {
      all.push(found);
      found = findFrom(expression, searching, Math.max(found.end, found.start + 1));
    }
    return all;
  };
  return searchBounded(expression, text, search) ?? [];
};

/** The engine reads an expression in full only when it is first used, and then throws at one that is too long for it. */
const askEngine = <Answer>(ask: () => Answer): Answer | undefined => {
  try {
    return ask();
  } catch {
    return undefined;
  }
};

const findFrom = ({ match, groups }: Expression, search: Search, from: number): Found | undefined => {
  search.captures.clear();
  for (let start = from; start <= search.text.length; start++) {
    let end = start;
    const isFound = match(search, start, (at) => {
      end = at;
      return true;
    });
    if (isFound) return { start, end, groups: groups.map((group) => search.captures.get(group)) };
  }
  return undefined;
};

const searchBounded = <Result>(
  expression: Expression,
  text: string,
  run: (search: Search) => Result,
): Result | undefined => {
  // An expression that has run out of steps several times gets far fewer: it may be asked about 100,000 more names.
  const stepsLeft = expression.failures < mostFailures ? mostSteps : mostSteps / 50;
  try {
    return run({ text, stepsLeft, captures: new Map() });
  } catch (error) {
    // Out of steps, or out of stack.
    if (!(error instanceof RangeError)) throw error;
    expression.failures += 1;
    return undefined;
  }
};

/** A pattern comes without flags. Nobody who writes `\p{L}` means the letters "p{L}". */
export const needsUnicode = (source: string): boolean => /\\[pP]\{(?:[A-Z]|\w+=)/.test(source);

const mostSteps = 100_000;
const mostFailures = 20;

interface Expression {
  readonly native: RegExp;
  /** In texts up to this length, the engine's own search is fast enough: it has few ways to try. */
  readonly safeLength: number;
  readonly match: Matcher;
  readonly groups: readonly AST.CapturingGroup[];
  failures: number;
}

interface Search {
  readonly text: string;
  readonly captures: Map<AST.CapturingGroup, string | undefined>;
  stepsLeft: number;
}

/** Tries one way after the other to match at a place, until what must follow agrees with where one of them ends. */
type Matcher = (search: Search, at: number, follows: (end: number) => boolean) => boolean;

/** By flags, then by source: one text of both would be made and read anew for every name of a model. */
const getCompiled = memoizeFew((_flags: string) => new Map<string, Expression | undefined>());

const compile = (source: string, flags: string): Expression | undefined => {
  const compiled = getCompiled(flags);
  if (!compiled.has(source)) {
    const unicode = flags.includes('u') || needsUnicode(source) ? 'u' : '';
    compiled.set(source, readExpression(source, flags.replace(/[^ims]/g, '') + unicode));
  }
  return compiled.get(source);
};

const readExpression = (source: string, flags: string): Expression | undefined => {
  try {
    const parser = new RegExpParser({ ecmaVersion: 2023 });
    const tree = parser.parsePattern(source, 0, source.length, { unicode: flags.includes('u') });
    const isAnchored = !flags.includes('m') && tree.alternatives.every(({ elements }) => elements[0]?.raw === '^');
    const isSafe = (length: number) => source.length * countWays(tree, length) * (isAnchored ? 1 : length) <= 2e6;
    // Without alternatives there is only one way to try.
    const safeLength =
      countWays(tree, 1e6) <= 100 ? Infinity : ([65_536, 4096, 512, 128, 64, 32, 16].find(isSafe) ?? -1);

    const groups: AST.CapturingGroup[] = [];
    visitRegExpAST(tree, { onCapturingGroupEnter: (group) => void groups.push(group) });

    return { native: new RegExp(source, flags), safeLength, match: anyOf(tree, flags), groups, failures: 0 };
  } catch {
    return undefined;
  }
};

/** No search tries more ways than these at one place of a text of this length. */
const countWays = (node: AST.Pattern | AST.Element, length: number): number => {
  if ('alternatives' in node) {
    return node.alternatives
      .map(({ elements }) => elements.reduce((ways, element) => ways * countWays(element, length), 1))
      .reduce((sum, ways) => sum + ways);
  }
  if (node.type !== 'Quantifier') return node.type === 'Backreference' ? length : 1;

  const rounds = Math.min(node.max, node.min + length);
  return (rounds + 1) * countWays(node.element, length) ** rounds;
};

const step = (search: Search): true => {
  if (--search.stepsLeft < 0) throw new RangeError('The search takes too long');
  return true;
};

const anyOf = ({ alternatives }: { readonly alternatives: readonly AST.Alternative[] }, flags: string): Matcher => {
  const ways = alternatives.map(({ elements }) =>
    elements.map((element) => toMatcher(element, flags)).reduceRight(followedBy, nothing),
  );
  return (search, at, follows) => ways.some((way) => step(search) && way(search, at, follows));
};

const nothing: Matcher = (_search, at, follows) => follows(at);

const followedBy =
  (rest: Matcher, first: Matcher): Matcher =>
  (search, at, follows) =>
    first(search, at, (end) => rest(search, end, follows));

const toMatcher = (element: AST.Element, flags: string): Matcher => {
  switch (element.type) {
    case 'Group':
      return anyOf(element, flags);
    case 'CapturingGroup':
      return capture(element, anyOf(element, flags));
    case 'Quantifier':
      return repeat(element, toMatcher(element.element, flags));
    case 'Backreference':
      return repeatCapture(element, flags);
    case 'Assertion':
      return 'alternatives' in element ? lookAround(element, anyOf(element, flags)) : matchOne(element.raw, flags);
    case 'Character':
      return matchOne(
        element.value > 0xffff ? element.raw : `\\u${element.value.toString(16).padStart(4, '0')}`,
        flags,
      );
    default:
      return matchOne(element.raw, flags);
  }
};

/** A single character or boundary can only match in one way, so the engine's own search does it. */
const matchOne = (source: string, flags: string): Matcher => {
  const expression = new RegExp(source, `${flags}y`);
  return (search, at, follows) => {
    expression.lastIndex = at;
    return step(search) && expression.test(search.text) && follows(expression.lastIndex);
  };
};

const repeat =
  ({ min, max, greedy }: AST.Quantifier, body: Matcher): Matcher =>
  (search, start, follows) => {
    const from = (at: number, count: number): boolean => {
      const again = () => count < max && body(search, at, (end) => (end !== at || count < min) && from(end, count + 1));
      if (count < min) return again();
      return greedy ? again() || follows(at) : follows(at) || again();
    };
    return from(start, 0);
  };

const capture =
  (group: AST.CapturingGroup, body: Matcher): Matcher =>
  (search, at, follows) =>
    body(search, at, (end) => {
      const before = search.captures.get(group);
      search.captures.set(group, search.text.slice(at, end));
      if (follows(end)) return true;
      search.captures.set(group, before);
      return false;
    });

const repeatCapture =
  ({ resolved }: AST.Backreference, flags: string): Matcher =>
  (search, at, follows) => {
    const fold = (text: string) => (flags.includes('i') ? text.toLowerCase() : text);
    const captured = [resolved]
      .flat()
      .map((group) => search.captures.get(group) ?? '')
      .join('');
    const end = at + captured.length;
    return step(search) && fold(search.text.slice(at, end)) === fold(captured) && follows(end);
  };

const lookAround =
  ({ kind, negate }: AST.LookaroundAssertion, body: Matcher): Matcher =>
  (search, at, follows) => {
    let isThere = kind === 'lookahead' && body(search, at, () => true);
    for (let start = at; kind === 'lookbehind' && start >= 0 && !isThere; start--) {
      isThere = body(search, start, (end) => end === at);
    }
    return isThere !== negate && follows(at);
  };
