import { BaseErrorListener, ParserRuleContext, type ATNSimulator, type Recognizer, type Token } from 'antlr4ng';
import { quoteSql } from '../../../common/log/secretsInSql.ts';
import { DdlParsingError } from '../ddlParsingError.ts';

/** Ends the parse at the first error: the rest of a broken script can't be trusted. */
export class ExprErrorListener extends BaseErrorListener {
  readonly #script: string;

  constructor({ script }: { readonly script: string }) {
    super();
    this.#script = script;
  }

  override syntaxError<Symbol extends Token, Simulator extends ATNSimulator>(
    recognizer: Recognizer<Simulator>,
    offendingToken: Symbol | null,
    line: number,
    column: number,
    antlrMessage: string,
  ): never {
    const context = (recognizer as { readonly context?: ParserRuleContext | null }).context;
    const notParsedText = this.#getNotParsedText(context ?? null, offendingToken);
    // Where a name may stand, the message lists hundreds of possible words.
    const message = this.#withoutSecrets(antlrMessage.replace(/ expecting \{[^]{80,}$/, ''), offendingToken);
    throw new DdlParsingError({ line, column, notParsedText, antlrMessage: message });
  }

  /** The message quotes the token, maybe with what stands before it. */
  #withoutSecrets(message: string, token: Token | null): string {
    if (!token || token.stop < token.start) return message;
    const [start, end] = [token.start, token.stop + 1];
    const shown = quoteSql(this.#script, start, end);
    return quoteSql(message).replaceAll(`'${this.#script.slice(start, end)}'`, () => `'${shown}'`);
  }

  /** From the start of what surrounds the error, four rules up, to the token that doesn't fit. */
  #getNotParsedText(context: ParserRuleContext | null, offendingToken: Token | null): string {
    if (!offendingToken || offendingToken.stop <= 0) return '';
    let anchor = context?.parent ?? null;
    for (let steps = 0; steps < 3 && anchor?.parent; steps += 1) anchor = anchor.parent;

    const end = offendingToken.stop + 1;
    const text = quoteSql(this.#script, Math.max(anchor?.start?.start ?? 0, end - 1000), end);
    const line = text.replaceAll(/[\n\t]/g, ' ').trim();
    return line.slice(-MAX_SCRIPT_SUBSTRING_LENGTH);
  }
}

const MAX_SCRIPT_SUBSTRING_LENGTH = 200;
