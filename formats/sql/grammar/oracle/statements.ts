/*
 * Extends the generated parser with its own handling of statements. Every `unit_statement` goes
 * through a `StatementReader`, which gets the handlers and the tokens at which statements end or
 * begin. Three rules whose parts nobody reads are parsed without building nodes for these parts.
 */
import { Token, type ParserRuleContext, type Vocabulary } from 'antlr4ng';
import {
  OracleParser as P,
  type Rest_of_statementContext,
  type Seq_of_statementsContext,
  type Storage_clauseContext,
  type Unit_statementContext,
} from '../../../../build/parsers/oracle/OracleParser.js';
import { type StatementHandlers, StatementReader } from '../statementReader.ts';
import type { ScriptTokens } from '../tokens.ts';
import { names, vocabulary } from './vocabulary.ts';

export class OracleStatementParser extends P {
  readonly #reader: StatementReader<Unit_statementContext>;

  constructor(tokens: ScriptTokens, handlers: StatementHandlers<Unit_statementContext>) {
    super(tokens);
    this.#reader = new StatementReader({ parser: this, tokens, ends, beginnings, names, brackets, ...handlers });
  }

  override get vocabulary(): Vocabulary {
    return vocabulary;
  }

  override unit_statement(): Unit_statementContext {
    return this.#reader.read(() => super.unit_statement());
  }

  override storage_clause(): Storage_clauseContext {
    return this.#readAsText(() => super.storage_clause());
  }

  override rest_of_statement(): Rest_of_statementContext {
    return this.#readAsText(() => super.rest_of_statement());
  }

  override seq_of_statements(): Seq_of_statementsContext {
    return this.#readAsText(() => super.seq_of_statements());
  }

  /** Parses long statements of which only the text is needed: they get a single node, with none for their parts. */
  #readAsText<Node extends ParserRuleContext>(parse: () => Node): Node {
    // The context must be taken before parsing, while it is still that of the parent.
    const { buildParseTrees, context } = this;
    this.buildParseTrees = false;
    try {
      const node = parse();
      // With tree building off, ANTLR doesn't attach the node to its parent, so this is done by
      // hand.
      if (buildParseTrees) context?.addChild(node);
      return node;
    } finally {
      // Restores the earlier value instead of `true`, as these rules can be nested, and does so
      // also when parsing throws.
      this.buildParseTrees = buildParseTrees;
    }
  }
}

/**
 * The end of the script counts too, for a last statement without a semicolon.
 */
const ends = new Set<number>([P.SEMICOLON, P.LONE_SOLIDUS, Token.EOF]);
const beginnings = new Set<number>([P.CREATE, P.ALTER, P.COMMENT]);
const brackets = { open: P.LEFT_PAREN, close: P.RIGHT_PAREN };
