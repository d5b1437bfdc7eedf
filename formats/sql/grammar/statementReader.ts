import {
  BailErrorStrategy,
  DefaultErrorStrategy,
  ParseCancellationException,
  ParserRuleContext,
  PredictionMode,
  RecognitionException,
  Token,
  type Parser,
} from 'antlr4ng';
import { type Attempt, type Names, parseWithNames } from '../../statements/wordsAsNames.ts';
import { createScanningError, DdlParsingError } from '../ddlParsingError.ts';
import { ExprErrorListener } from './parsingError.ts';
import { findNameOfTable } from './passedOver.ts';
import { QuickPrediction } from './prediction.ts';
import { moveStatement, type ScriptTokens, type Statement } from './tokens.ts';

export interface StatementHandlers<Tree> {
  readonly onStatement: (tree: Tree) => void;
  /** Whether statements that can't be read may be skipped. They have to be reported, which isn't always possible. */
  readonly canSkip: boolean;
  /** Called for each statement that can't be read and is skipped. It may be a text that isn't SQL at all. */
  readonly onUnread: (firstFailure: DdlParsingError, offset: number, isSql: boolean) => void;
  /** Reads a statement without the clauses that can't be read, where that is possible. */
  readonly readWithoutClauses: (statement: string, offset: number) => boolean;
  /** Reads a statement that goes on in a line which looks like the beginning of another one. */
  readonly readWithNextLine: (statement: string, nextLine: string, offset: number) => boolean;
  /** Whether the script can do without a table that can't be read. */
  readonly leaveOutTable: (failure: DdlParsingError, statement: string) => boolean;
}

interface StatementReaderOptions<Tree> extends StatementHandlers<Tree> {
  readonly parser: Parser;
  readonly tokens: ScriptTokens;
  /** The types of the tokens that end a statement outside of blocks. */
  readonly ends: ReadonlySet<number>;
  /** The types of the tokens that begin statements which are worth reading. */
  readonly beginnings: ReadonlySet<number>;
  /** The same for tokens that can also stand inside of a statement. */
  readonly queries?: ReadonlySet<number>;
  readonly names: Names;
  readonly brackets: { readonly open: number; readonly close: number };
}

/** Whether a skipped statement still has to be reported, or goes on in the one after it. */
type PassedOver = 'unread' | 'reported' | 'goes on';

interface KnownStatement<Tree> {
  readonly statement: Statement;
  readonly tree: Tree;
  readonly length: number;
}

/**
 * Parses a script statement by statement, and hands over each tree as soon as it is complete.
 * - The prediction that is always right is many times slower than the quick one (SLL), which misjudges a few valid
 * statements. So the quick one goes first, and only what it refuses is parsed again.
 * - Whether a statement is valid, and what its tree looks like, depends on the kinds of its tokens alone. Scripts
 * repeat a few shapes thousands of times: comments, foreign keys, INSERTs. Each shape is parsed once.
 */
export class StatementReader<Tree extends ParserRuleContext> {
  readonly #options: StatementReaderOptions<Tree>;
  readonly #known = new Map<string, KnownStatement<Tree>>();
  /**
   * The shapes that were seen once. Trees take much memory, so after the first ones, only those of repeated shapes are
   * kept.
   */
  readonly #met = new Set<string>();
  /** The shapes of statements that can't be read. */
  readonly #unreadable = new Set<string>();
  #firstFailure: DdlParsingError | undefined;
  readonly #carefulErrorHandler;
  readonly #quickErrorHandler = new QuickErrorStrategy();

  constructor(options: StatementReaderOptions<Tree>) {
    const { parser, tokens } = options;
    refuseEndlessBrackets(options);
    const { atn, interpreter } = parser;
    parser.interpreter = new QuickPrediction(parser, atn, interpreter.decisionToDFA, interpreter.sharedContextCache);
    parser.removeErrorListeners();
    parser.addErrorListener(new ExprErrorListener(tokens));
    this.#options = options;
    this.#carefulErrorHandler = new ScriptErrorStrategy(() => this.#passOverUnknown());
    parser.errorHandler = this.#carefulErrorHandler;
  }

  /** Reads the next statement, with the parser's own rule for it. */
  read(parse: () => Tree): Tree {
    const { parser, tokens, beginnings, queries, onStatement } = this.#options;
    const start = tokens.index;
    const shape = this.#shapeOfStatement();
    const known = this.#known.get(shape);
    if (known) {
      moveStatement(known.statement, start);
      tokens.seek(start + known.length);
      onStatement(known.tree);
      return known.tree;
    }

    if (this.#unreadable.has(shape) && this.#canPassOver(start)) return this.#passOver(start, 'unread');

    const statement = tokens.beginStatement();
    parser.buildParseTrees = beginnings.has(tokens.LA(1)) || Boolean(queries?.has(tokens.LA(1)));
    const tree = this.#parse(parse, start);
    parser.buildParseTrees = false;
    if (typeof tree === 'string') {
      if (tree === 'unread' && this.#endOfStatement(start) - start === shape.length - 1) this.#unreadable.add(shape);
      return this.#passOver(start, tree);
    }
    const length = tokens.index - start;
    // Tokens between the statements must not move when this tree is reused for a later statement.
    tokens.beginStatement();
    // The shape ends with the first token that can end a statement. Blocks continue behind it.
    const isWhole = shape.length <= longestShape && (length === shape.length || length === shape.length - 1);
    const isWorthKeeping = this.#known.size < treesKeptAtOnce || this.#met.has(shape);
    if (isWhole && isWorthKeeping) this.#known.set(shape, { statement, tree, length });
    if (isWhole) this.#met.add(shape);
    onStatement(tree);
    return tree;
  }

  /** The kinds of the tokens up to the next one that can end a statement, one character each. */
  #shapeOfStatement(): string {
    const { tokens, ends } = this.#options;
    const types: number[] = [];
    for (let index = tokens.index; types.length <= longestShape; index += 1) {
      const type = tokens.typeAt(index);
      types.push(type);
      if (ends.has(type)) break;
    }
    return String.fromCharCode(...types);
  }

  /** No tree if the statement is skipped. */
  #parse(parse: () => Tree, start: number): Tree | PassedOver {
    const { parser, tokens, ends, names } = this.#options;
    const script = parser.context;
    try {
      const { tree, stuckAt } = parseWithNames({
        parse: (mode) => this.#tryToParse(parse, start, mode),
        typeAt: (token) => tokens.typeAt(token),
        changeType: (token, type) => tokens.changeType(token, type),
        ends,
        names,
      });
      if (tree) return tree;
      if (this.#isReadWithNextLine(start, stuckAt)) return 'goes on';
      return this.#isReadWithoutClauses(start) ? 'reported' : (this.#parseCarefully(parse, start) ?? 'unread');
    } catch (error) {
      // The parser is recursive, and deep parentheses exhaust the stack.
      const failure =
        error instanceof RangeError
          ? createScanningError(tokens.script, tokens.startAt(start), 'this statement is nested too deeply')
          : error;
      const isExpected = failure instanceof DdlParsingError || failure instanceof ParseCancellationException;
      const canPassOver = isExpected && this.#canPassOver(start);
      const isLeftOut = !canPassOver && failure instanceof DdlParsingError && this.#leavesOutTable(failure, start);
      if (!canPassOver && !isLeftOut) throw failure;
      if (canPassOver && failure instanceof DdlParsingError) this.#firstFailure ??= failure;
      parser.context = script;
      script?.children.splice(0);
      parser.errorHandler.reset(parser);
      return isLeftOut ? 'reported' : 'unread';
    }
  }

  /** Goes to the next statement that begins with a word of the grammar. */
  #passOverUnknown(): void {
    const { parser, tokens, ends, onUnread } = this.#options;
    const state = parser.atn.states[parser.state];
    const beginnings = state && parser.atn.nextTokens(state);
    while (tokens.LA(1) !== Token.EOF && !beginnings?.contains(tokens.LA(1))) {
      const start = tokens.index;
      const word = tokens.get(start).text?.slice(0, 40);
      const describe = () =>
        createScanningError(tokens.script, tokens.startAt(start), `no statement begins with '${word}'`);
      if (!this.#canPassOver(start)) throw describe();
      this.#firstFailure ??= describe();
      onUnread(this.#firstFailure, tokens.startAt(start), false);
      tokens.seek(Math.max(this.#endOfStatement(start), start + 1));
      if (ends.has(tokens.LA(1)) && tokens.LA(1) !== Token.EOF) tokens.consume();
      tokens.beginStatement();
    }
  }

  #passOver(start: number, reason: PassedOver): Tree {
    const { parser, tokens, onUnread } = this.#options;
    const end = this.#endOfStatement(start);
    tokens.seek(reason === 'goes on' ? this.#endOfStatement(end + 1) : end);
    tokens.beginStatement();
    if (this.#firstFailure && reason === 'unread') onUnread(this.#firstFailure, tokens.startAt(start), true);
    return new ParserRuleContext(parser.context) as Tree;
  }

  #canPassOver(start: number): boolean {
    return this.#options.canSkip && findNameOfTable(this.#textOfStatement(start)) === undefined;
  }

  /**
   * A line may begin like a statement and belong to the one before it: `ALTER PUBLICATION p`, then `DROP TABLE t`. The
   * grammar tells, if all that it lacks is what comes behind that end, which isn't written.
   */
  #isReadWithNextLine(start: number, stuckAt: number): boolean {
    const { tokens, readWithNextLine } = this.#options;
    const end = this.#endOfStatement(start);
    if (stuckAt !== end || tokens.startAt(end) <= tokens.stopAt(end) || end + 1 >= tokens.size) return false;
    return readWithNextLine(this.#textOfStatement(start), this.#textOfStatement(end + 1), tokens.startAt(start));
  }

  #isReadWithoutClauses(start: number): boolean {
    const { tokens, readWithoutClauses } = this.#options;
    return readWithoutClauses(this.#textOfStatement(start), tokens.startAt(start));
  }

  #leavesOutTable(failure: DdlParsingError, start: number): boolean {
    return this.#options.leaveOutTable(failure, this.#textOfStatement(start));
  }

  #textOfStatement(start: number): string {
    const { tokens } = this.#options;
    return tokens.script.slice(tokens.startAt(start), tokens.startAt(this.#endOfStatement(start)));
  }

  /** The semicolon isn't included: the rule of the script reads it. */
  #endOfStatement(start: number): number {
    const { tokens, ends } = this.#options;
    const end = tokens.endOfStatement(start);
    return ends.has(tokens.typeAt(end - 1)) ? end - 1 : end;
  }

  #tryToParse(parse: () => Tree, start: number, mode: number): Attempt<Tree> {
    const { parser, tokens, beginnings } = this.#options;
    const script = parser.context;
    tokens.seek(start);
    parser.errorHandler = this.#quickErrorHandler;
    parser.interpreter.predictionMode = mode;
    try {
      const tree = parse();
      if (this.#isEnded(start)) return { tree, stuckAt: tokens.index };
      // Another statement may follow without a semicolon before it.
      return { stuckAt: beginnings.has(tokens.LA(1)) ? tokens.size : tokens.index };
    } catch (error) {
      if (!(error instanceof ParseCancellationException)) throw error;
      const { cause } = error;
      return { stuckAt: (cause instanceof RecognitionException && cause.offendingToken?.tokenIndex) || start };
    } finally {
      // The script's node doesn't keep its statements: all trees of a dump together would fill the memory.
      parser.context = script;
      script?.children.splice(0);
      parser.errorHandler = this.#carefulErrorHandler;
    }
  }

  #parseCarefully(parse: () => Tree, start: number): Tree | undefined {
    const { parser, tokens, beginnings } = this.#options;
    tokens.seek(start);
    parser.interpreter.predictionMode = PredictionMode.LL;
    // Describing a failure takes a walk through the script, and only the first one is reported.
    const isReported = !this.#firstFailure || !this.#canPassOver(start);
    if (!isReported) parser.errorHandler = this.#quickErrorHandler;
    try {
      const tree = parse();
      const next = parser.getCurrentToken();
      if (this.#isEnded(start) || beginnings.has(next.type)) return tree;
      if (isReported) parser.notifyErrorListeners(`extraneous input '${next.text}'`, next, null);
      return undefined;
    } finally {
      parser.errorHandler = this.#carefulErrorHandler;
    }
  }

  #isEnded(start: number): boolean {
    const { tokens, ends } = this.#options;
    const endsItself = tokens.index > start && ends.has(tokens.LA(-1));
    return endsItself || ends.has(tokens.LA(1)) || tokens.index === tokens.endOfStatement(start);
  }
}

/** At each bracket the parser looks ahead for its end, so thousands of nested ones take quadratic time. */
const refuseEndlessBrackets = <Tree>({ tokens, ends, brackets }: StatementReaderOptions<Tree>): void => {
  const refuse = (index: number, reason: string): never => {
    throw createScanningError(tokens.script, tokens.startAt(index), reason);
  };
  let depth = 0;
  let outermost = 0;
  let first = 0;
  let isTooDeep = false;
  for (let index = 0; index <= tokens.size; index += 1) {
    const type = tokens.typeAt(index);
    if (type === brackets.open) {
      if (depth === 0) outermost = index;
      depth += 1;
      isTooDeep ||= depth > deepestBrackets;
    } else if (type === brackets.close && depth > 0) depth -= 1;
    else if (ends.has(type)) {
      if (depth > mostOpenBrackets) refuse(outermost, 'this bracket is never closed');
      if (isTooDeep) refuse(first, 'this statement is nested too deeply');
      [depth, first] = [0, index + 1];
    }
  }
};

/**
 * A few open brackets are left to the parser: Oracle's exports leave one open, and a rule may have semicolons in
 * brackets.
 */
const mostOpenBrackets = 50;
/** Old dumps put a pair around each condition of a chain. */
const deepestBrackets = 2000;

/** Between statements, passes over those that begin with an unknown word. */
class ScriptErrorStrategy extends DefaultErrorStrategy {
  readonly #passOverUnknown: () => void;

  constructor(passOverUnknown: () => void) {
    super();
    this.#passOverUnknown = passOverUnknown;
  }

  override sync(parser: Parser): void {
    if (parser.context && !parser.context.parent) this.#passOverUnknown();
    super.sync(parser);
  }
}

/** Stops at the first error without a report, since the quick prediction may be wrong. */
class QuickErrorStrategy extends BailErrorStrategy {
  override reportError(): void {}
}

/** In tokens. Of longer statements only the beginning would be compared, so they are never reused. */
const longestShape = 1000;

/** Enough for the scripts of most databases, and little memory compared to the parser itself. */
const treesKeptAtOnce = 200;
