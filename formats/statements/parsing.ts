import { BaseErrorListener, type Lexer, type Parser, type ParserRuleContext, type Token } from 'antlr4ng';
import { quoteSql } from '../../common/log/secretsInSql.ts';

type ReportError = (message: string) => void;

/** Sends the syntax errors of a lexer or parser to `report`, and nowhere else: "line 2:7 …". */
export const reportErrorsOf = (recognizer: Lexer | Parser, report: ReportError): void => {
  recognizer.removeErrorListeners();
  recognizer.addErrorListener(new SyntaxErrorListener(report));
};

class SyntaxErrorListener extends BaseErrorListener {
  readonly #report: ReportError;

  constructor(report: ReportError) {
    super();
    this.#report = report;
  }

  // The runtime fixes these arguments.
  override syntaxError(_source: unknown, _token: unknown, line: number, column: number, message: string): void {
    // Where an expression may begin, the runtime lists two hundred words.
    this.#report(`line ${line}:${column} ${quoteSql(message.replace(/ expecting \{.{80,}\}$/s, ''))}`);
  }
}

/** The text of a node as it was written, blanks included. */
export const sourceOf = ({ start, stop }: ParserRuleContext): string =>
  // Offsets of tokens count code points, so only their own stream can resolve them.
  (start && stop && start.inputStream?.getTextFromRange(start.start, stop.stop)) ?? '';

export const placeOf = ({ line, column }: Token): string => `line ${line}:${column}`;
