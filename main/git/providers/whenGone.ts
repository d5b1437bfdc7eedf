import { isResponseError } from '../../http/responses.ts';

/** For `catch`, where what was asked for may have been deleted, or be hidden from this person. */
export const whenGone =
  <Instead>(instead: Instead) =>
  (error: unknown): Instead => {
    if (!isResponseError(error) || error.status !== 404) throw error;
    return instead;
  };
