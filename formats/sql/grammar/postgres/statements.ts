import { Token, type Vocabulary } from 'antlr4ng';
import { PostgresParser as P, type StmtContext } from '../../../../build/parsers/postgresql/PostgresParser.js';
import { type StatementHandlers, StatementReader } from '../statementReader.ts';
import type { ScriptTokens } from '../tokens.ts';
import { vocabulary } from './vocabulary.ts';

export class PostgresStatementParser extends P {
  readonly #reader: StatementReader<StmtContext>;

  constructor(tokens: ScriptTokens, handlers: StatementHandlers<StmtContext>) {
    super(tokens);
    this.#reader = new StatementReader({ parser: this, tokens, ends, beginnings, queries, brackets, ...handlers });
  }

  override get vocabulary(): Vocabulary {
    return vocabulary;
  }

  /** Also called for the statements in a routine's body, which belong to the statement around them. */
  override stmt(): StmtContext {
    const isWhole = this.context?.ruleIndex === P.RULE_stmtmulti;
    return isWhole ? this.#reader.read(() => super.stmt()) : super.stmt();
  }
}

const ends = new Set<number>([P.SEMI, P.MetaCommand, Token.EOF]);
const beginnings = new Set<number>([P.CREATE, P.ALTER, P.COMMENT]);
const queries = new Set<number>([P.SELECT, P.WITH]);
const brackets = { open: P.OPEN_PAREN, close: P.CLOSE_PAREN };
