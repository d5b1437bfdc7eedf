/** An error as data, so that it can cross to another process and be written to a log. */
export interface PlainError {
  readonly message: string;
  readonly stack?: string;
  readonly code?: string | number;
  readonly [added: string]: unknown;
}

/**
 * Keeps all that the thrower put on the error. Deeper down, only members with the same names survive:
 * what an error drags along (a request, a connection with its password) stays behind.
 */
export const toPlainError = (thrown: unknown): PlainError => {
  if (!(thrown instanceof Error)) {
    return isRecord(thrown) ? { message: '', ...thrown } : { message: String(thrown) };
  }
  const own = Object.getOwnPropertyNames(thrown);
  try {
    return { message: thrown.message, ...JSON.parse(JSON.stringify(thrown, own)) };
  } catch {
    // A member that refers to itself: what tells the person and the developer most still gets across.
    const { message, stack, code } = thrown as Error & { code?: string | number };
    return { message, ...(stack && { stack }), ...(code !== undefined && { code }) };
  }
};

/** The error to throw on this side: it says and holds what the other side threw. */
export const errorFromPlain = ({ message, ...rest }: PlainError): Error => Object.assign(new Error(message), rest);

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;
