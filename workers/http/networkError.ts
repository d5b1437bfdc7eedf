/*
 * Turns whatever a request threw into an error that names the host and keeps a code for callers to
 * check.
 */
import { createCancellation } from '../../common/cancellation.ts';

/** The actual error ("ENOTFOUND") is the cause of "fetch failed". */
export const toNetworkError = (error: unknown, address: string): Error => {
  if (!(error instanceof Error)) return new Error(String(error));
  if (error.name === 'AbortError') return createCancellation();
  const { host } = new URL(address);
  if (error.name === 'TimeoutError') {
    return Object.assign(new Error(`${host} takes too long to answer.`), { code: 'ETIMEDOUT' });
  }
  // An error that isn't a TypeError with a cause is passed on unchanged.
  if (!(error instanceof TypeError) || !(error.cause instanceof Error)) return error;

  // Causes can be nested, so the deepest one supplies message and code. If its message is empty,
  // as in an AggregateError, the code stands in.
  const { message, code } = getInnermost(error) as Error & { readonly code?: string };
  const failure = error.message === 'terminated' ? `The connection to ${host} broke off` : `${host} can’t be reached`;
  return Object.assign(
    new Error([failure, message || code].filter(Boolean).join(': '), { cause: error }),
    code && { code },
  );
};

const getInnermost = (error: Error): Error => (error.cause instanceof Error ? getInnermost(error.cause) : error);
