/** A place in a file. Lines and columns count from 1. */
export interface Place {
  readonly line?: number;
  readonly column?: number;
  /** Only set if it is another file than the one that is being read. */
  readonly file?: string;
}

export interface ReadFailure extends Error {
  readonly title?: string;
  readonly place?: Place;
  /** What a web server has answered. */
  readonly status?: number | undefined;
}

/**
 * Creates the failure of a reader whose file can't be used. The message is a sentence for the person; the runner adds
 * file and place.
 */
export const createReadFailure = (
  message: string,
  details: Pick<ReadFailure, 'title' | 'place' | 'status'> = {},
): ReadFailure => Object.assign(new Error(message), { code: readFailureCode, ...details });

export const isReadFailure = (error: unknown): error is ReadFailure =>
  error instanceof Error && 'code' in error && error.code === readFailureCode;

const readFailureCode = 'UNREADABLE';

/** Walks through the text up to the offset, so it is meant for a failure, not for many warnings. */
export const getPlaceAt = (text: string, offset: number): Place => {
  let line = 1;
  let lineStart = 0;
  for (let end = text.indexOf('\n'); end !== -1 && end < offset; end = text.indexOf('\n', end + 1)) {
    line++;
    lineStart = end + 1;
  }
  return { line, column: offset - lineStart + 1 };
};
