import { Token, type Vocabulary } from 'antlr4ng';
import {
  Db2Parser as P,
  type Set_current_schemaContext,
  type Unit_statementContext,
} from '../../../../build/parsers/db2/Db2Parser.js';
import { removeQuotes } from '../names.ts';
import { type StatementHandlers, StatementReader } from '../statementReader.ts';
import { getTokenTexts, type ScriptTokens } from '../tokens.ts';
import { vocabulary } from './vocabulary.ts';

interface Db2Handlers extends StatementHandlers<Unit_statementContext> {
  readonly onCurrentSchema: (name: string) => void;
}

export class Db2StatementParser extends P {
  readonly #reader: StatementReader<Unit_statementContext>;
  readonly #onCurrentSchema: Db2Handlers['onCurrentSchema'];

  constructor(tokens: ScriptTokens, { onCurrentSchema, ...handlers }: Db2Handlers) {
    super(tokens);
    this.#onCurrentSchema = onCurrentSchema;
    this.#reader = new StatementReader({ parser: this, tokens, ends, beginnings, brackets, ...handlers });
  }

  override get vocabulary(): Vocabulary {
    return vocabulary;
  }

  override unit_statement(): Unit_statementContext {
    return this.#reader.read(() => super.unit_statement());
  }

  override set_current_schema(): Set_current_schemaContext {
    const node = super.set_current_schema();
    this.#onCurrentSchema(removeQuotes(getTokenTexts(node).at(-1) ?? ''));
    return node;
  }
}

const ends = new Set<number>([P.SEMICOLON, P.LONE_SOLIDUS, Token.EOF]);
const beginnings = new Set<number>([P.CREATE, P.ALTER, P.COMMENT]);
const brackets = { open: P.LEFT_PAREN, close: P.RIGHT_PAREN };
