import { quoteSql } from '../../common/log/secretsInSql.ts';
import type { DdlParsingErrorDetails } from './parsedDdl.ts';
import { getPlaceAt } from '../reading/readFailure.ts';

/**
 * The first statement of a script that can't be read. The details are properties of the error itself, so that they are
 * sent to the window with it.
 */
export class DdlParsingError extends Error implements DdlParsingErrorDetails {
  readonly line: number;
  readonly column: number;
  readonly notParsedText: string;
  readonly antlrMessage: string;

  constructor({ line, column, notParsedText, antlrMessage }: DdlParsingErrorDetails) {
    super(`Line ${line}, column ${column + 1}: ${antlrMessage}`);
    this.name = 'DdlParsingError';
    this.line = line;
    this.column = column;
    this.notParsedText = notParsedText;
    this.antlrMessage = antlrMessage;
  }
}

export const createScanningError = (script: string, at: number, antlrMessage: string): DdlParsingError => {
  const { line = 1, column = 1 } = getPlaceAt(script, at);
  const notParsedText = quoteSql(script, at, at + 60).split('\n')[0] ?? '';
  return new DdlParsingError({ line, column: column - 1, notParsedText, antlrMessage });
};
