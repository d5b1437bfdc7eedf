import { isResponseError } from '../../http/responses.ts';

/** Creates a handler for `catch` that replaces data which was deleted, or is hidden from this person. */
export const whenGone =
  <Instead>(instead: Instead) =>
  (error: unknown): Instead => {
    if (!isResponseError(error) || error.status !== 404) throw error;
    return instead;
  };
