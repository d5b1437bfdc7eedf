import { BailErrorStrategy, ParseCancellationException, PredictionMode, type Vocabulary } from 'antlr4ng';
import { PostgresParser, type StmtContext } from '../../../build/parsers/postgresql/PostgresParser.js';
import { moveStatement, type ScriptTokens, type Statement } from '../tokens.ts';
import { vocabulary } from './vocabulary.ts';

interface KnownStatement {
  readonly statement: Statement;
  readonly tree: StmtContext;
}

/**
 * Parses statement by statement, and hands over each tree as soon as it stands.
 *
 * - The prediction that is always right is twenty times slower than the quick one (SLL), which misjudges a few valid
 *   statements. So the quick one goes first, and only what it refuses is parsed again.
 * - Whether a statement is valid, and what its tree looks like, depends on the kinds of its tokens alone. Dumps repeat
 *   a few shapes thousands of times: comments, foreign keys, INSERTs. Each shape is parsed once.
 */
export class PostgresStatementParser extends PostgresParser {
  readonly #tokens: ScriptTokens;
  readonly #onStatement: (statement: StmtContext) => void;
  readonly #known = new Map<string, KnownStatement>();
  readonly #carefulErrorHandler = this.errorHandler;
  readonly #quickErrorHandler = new BailErrorStrategy();

  constructor(tokens: ScriptTokens, onStatement: (statement: StmtContext) => void) {
    super(tokens);
    this.#tokens = tokens;
    this.#onStatement = onStatement;
  }

  override get vocabulary(): Vocabulary {
    return vocabulary;
  }

  /** Also called for the statements in a routine's body, which belong to the statement around them. */
  override stmt(): StmtContext {
    if (this.context?.ruleIndex !== PostgresParser.RULE_stmtmulti) return super.stmt();

    const shape = this.#shapeOfStatement();
    const known = this.#known.get(shape);
    if (known) {
      moveStatement(known.statement, this.#tokens.index);
      this.#tokens.seek(this.#tokens.index + shape.length);
      this.#onStatement(known.tree);
      return known.tree;
    }

    const start = this.#tokens.index;
    const statement = this.#tokens.beginStatement();
    this.buildParseTrees = [PostgresParser.CREATE, PostgresParser.ALTER].includes(this.#tokens.LA(1));
    const tree = this.#parseQuickly() ?? this.#parseCarefully(start);
    const longestToKeep = this.buildParseTrees ? longestKeptTree : longestShape;
    this.buildParseTrees = false;
    // A body with statements of its own goes on behind its first semicolon.
    if (this.#tokens.index === start + shape.length && shape.length <= longestToKeep) {
      this.#known.set(shape, { statement, tree });
    }
    this.#onStatement(tree);
    return tree;
  }

  /** The kinds of the tokens up to the next one that can end a statement, one character each. */
  #shapeOfStatement(): string {
    const types: number[] = [];
    for (let index = this.#tokens.index; !this.#endsStatement(this.#tokens.typeAt(index)); index += 1) {
      if (types.length > longestShape) break;
      types.push(this.#tokens.typeAt(index));
    }
    return String.fromCharCode(...types);
  }

  #endsStatement(type: number): boolean {
    return type === PostgresParser.SEMI || type === PostgresParser.MetaCommand || type === PostgresParser.EOF;
  }

  #parseQuickly(): StmtContext | undefined {
    const script = this.context;
    this.errorHandler = this.#quickErrorHandler;
    this.interpreter.predictionMode = PredictionMode.SLL;
    try {
      const tree = super.stmt();
      const next = this.#tokens.LA(1);
      if (next !== PostgresParser.EOF && this.#endsStatement(next)) return tree;
    } catch (error) {
      if (!(error instanceof ParseCancellationException)) throw error;
    } finally {
      // The script's node keeps no statement: a dump's trees together would fill the memory.
      this.context = script;
      script?.children.splice(0);
      this.errorHandler = this.#carefulErrorHandler;
    }
    return undefined;
  }

  #parseCarefully(start: number): StmtContext {
    this.#tokens.seek(start);
    this.interpreter.predictionMode = PredictionMode.LL;
    return super.stmt();
  }
}

/** In tokens. Longer statements are hardly ever repeated, and long trees are dear to keep. */
const longestShape = 1000;
const longestKeptTree = 80;
