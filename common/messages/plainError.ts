import { isSecretName } from '../log/hidePassword.ts';
import { isRecordOrList } from '../records.ts';

/** An error as data, so that it can cross to another process and be written to a log. */
export interface PlainError {
  readonly message: string;
  readonly stack?: string;
  readonly code?: string | number;
  readonly [added: string]: unknown;
}

/**
 * Keeps all that the thrower put on the error, but for secrets. Deeper down, only messages and members with the same
 * names survive: what an error drags along (a request, a connection with its password) stays behind.
 */
export const toPlainError = (thrown: unknown): PlainError => {
  // Plugins' code hands `true` to a callback to say that something went wrong, and no more.
  if (!isRecordOrList(thrown))
    return { message: typeof thrown === 'string' ? thrown : `Unknown error (${String(thrown)})` };

  const { message, stack, code, cause } = thrown as Partial<PlainError>;
  const text = isStackOverflow(thrown) ? endless : typeof message === 'string' ? withReason(message, cause) : '';
  const names = Object.getOwnPropertyNames(thrown).filter((name) => !isSecretName(name));
  try {
    return { ...JSON.parse(JSON.stringify(thrown, [...names, 'message'])), message: text };
  } catch {
    // An error that refers to itself: its message, name and code still get across.
    const isPlainCode = typeof code === 'string' || typeof code === 'number';
    return { message: text, ...(typeof stack === 'string' && { stack }), ...(isPlainCode && { code }) };
  }
};

/** Node.js says no more than "fetch failed", and keeps to itself that the server refuses, or has no such name. */
const withReason = (message: string, cause: unknown): string => {
  if (message !== 'fetch failed' || !isRecordOrList(cause)) return message;
  return `${message}: ${cause['message'] || cause['code']}`;
};

/**
 * Whether the code ran out of stack: the answer of a plugin, or a file from outside, may contain itself or be nested
 * too deeply.
 */
export const isStackOverflow = (error: unknown): boolean =>
  error instanceof RangeError && error.message.includes('call stack');

const endless = 'The data contains itself somewhere, or is nested too deeply.';

/** The error to throw on this side: it says and holds what the other side threw. */
export const errorFromPlain = ({ message, ...rest }: PlainError): Error => Object.assign(new Error(message), rest);
