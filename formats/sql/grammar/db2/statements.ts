/*
 * Extends the generated parser so that a StatementReader controls how each statement is read. The
 * sets below tell it which tokens end or begin a statement.
 */
import { Token, type Vocabulary } from 'antlr4ng';
import { Db2Parser as P, type Unit_statementContext } from '../../../../build/parsers/db2/Db2Parser.js';
import { type StatementHandlers, StatementReader } from '../statementReader.ts';
import type { ScriptTokens } from '../tokens.ts';
import { names, vocabulary } from './vocabulary.ts';

export class Db2StatementParser extends P {
  readonly #reader: StatementReader<Unit_statementContext>;

  constructor(tokens: ScriptTokens, handlers: StatementHandlers<Unit_statementContext>) {
    super(tokens);
    // The reader needs the parser itself, so it can only be made after super.
    this.#reader = new StatementReader({ parser: this, tokens, ends, beginnings, names, brackets, ...handlers });
  }

  override get vocabulary(): Vocabulary {
    return vocabulary;
  }

  /**
   * The arrow function keeps super usable, so the reader decides when the generated rule runs.
   */
  override unit_statement(): Unit_statementContext {
    return this.#reader.read(() => super.unit_statement());
  }
}

/**
 * Other terminators, such as @, already arrive as SEMICOLON from the tokenizer.
 */
const ends = new Set<number>([P.SEMICOLON, P.LONE_SOLIDUS, Token.EOF]);
const beginnings = new Set<number>([P.CREATE, P.ALTER, P.COMMENT]);
const brackets = { open: P.LEFT_PAREN, close: P.RIGHT_PAREN };
