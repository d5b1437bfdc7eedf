import { BaseErrorListener, ParserRuleContext, type ATNSimulator, type Recognizer, type Token } from 'antlr4ng';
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
    const message = antlrMessage.replace(/ expecting \{[^]{80,}$/, '');
    throw new DdlParsingError({ line, column, notParsedText, antlrMessage: message });
  }

  /** From the start of what surrounds the error, four rules up, to the token that doesn't fit. */
  #getNotParsedText(context: ParserRuleContext | null, offendingToken: Token | null): string {
    if (!offendingToken || offendingToken.stop <= 0) return '';
    let anchor = context?.parent ?? null;
    for (let steps = 0; steps < 3 && anchor?.parent; steps += 1) anchor = anchor.parent;

    const text = this.#script.slice(anchor?.start?.start ?? 0, offendingToken.stop + 1).replaceAll(/[\n\t]/g, ' ');
    return text.trim().slice(-MAX_SCRIPT_SUBSTRING_LENGTH);
  }
}

const MAX_SCRIPT_SUBSTRING_LENGTH = 200;
