import { Token, type Vocabulary } from 'antlr4ng';
import {
  type PlsqlconsolecommandContext,
  PostgresParser as P,
  type StmtContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import { type StatementHandlers, StatementReader } from '../statementReader.ts';
import type { ScriptTokens } from '../tokens.ts';
import { vocabulary } from './vocabulary.ts';

interface Handlers extends StatementHandlers<StmtContext> {
  /** Called with each command of psql. */
  readonly onClientCommand: (command: string) => void;
}

export class PostgresStatementParser extends P {
  readonly #reader: StatementReader<StmtContext>;
  readonly #onClientCommand: Handlers['onClientCommand'];

  constructor(tokens: ScriptTokens, { onClientCommand, ...handlers }: Handlers) {
    super(tokens);
    this.#onClientCommand = onClientCommand;
    this.#reader = new StatementReader({
      parser: this,
      tokens,
      ends,
      beginnings,
      queries,
      names,
      brackets,
      ...handlers,
    });
  }

  override get vocabulary(): Vocabulary {
    return vocabulary;
  }

  /** Also called for the statements in a routine's body, which belong to the statement around them. */
  override stmt(): StmtContext {
    const isWhole = this.context?.ruleIndex === P.RULE_stmtmulti;
    return isWhole ? this.#reader.read(() => super.stmt()) : super.stmt();
  }

  override plsqlconsolecommand(): PlsqlconsolecommandContext {
    this.#onClientCommand(this.getCurrentToken().text ?? '');
    return super.plsqlconsolecommand();
  }
}

const ends = new Set<number>([P.SEMI, P.MetaCommand, Token.EOF]);
const beginnings = new Set<number>([P.CREATE, P.ALTER, P.COMMENT]);
const queries = new Set<number>([P.SELECT, P.WITH]);
const brackets = { open: P.OPEN_PAREN, close: P.CLOSE_PAREN };
/** The grammar has the server's own list of words that are no names. */
const names = { type: P.Identifier, words: new Set<number>() };
