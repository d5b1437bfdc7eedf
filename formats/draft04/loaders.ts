/*
 * Builds the functions that fetch the document of a reference, from a remote address or from a
 * file. The transport is passed in, so what is decided here is how to treat a status, a redirect,
 * unreadable text and a failure. Both loaders end in the same JSON parser and report failures as
 * values made by `toFailure`.
 */
import { splitAddress } from './addresses.ts';
import type { ValidationError } from './evaluation.ts';

/** Fetches the document of a reference. It never throws: a failure is an error like any other. */
export type Loader = (reference: string) => Promise<{ readonly schema: unknown } | { readonly error: ValidationError }>;

export interface RemoteAnswer {
  readonly status: number;
  readonly location?: string | undefined;
  /**
   * Called apart from its answer, so it must not rely on `this`.
   */
  readonly readText: () => Promise<string>;
}

const mostRequests = 5;

/** `get` makes one request, and follows no redirect. */
export const createRemoteLoader =
  (get: (address: string) => Promise<RemoteAnswer>): Loader =>
  async (reference) => {
    let address = splitAddress(reference).baseUri;
    // The header has no end condition: a round either returns or goes on with the address of a
    // redirect.
    for (let count = 1; ; count++) {
      const failed = `could not GET URL: ${address}`;
      let answer: RemoteAnswer;
      try {
        answer = await get(address);
      } catch (error) {
        return toFailure(address, `Could not GET URL: ${address}`, error);
      }

      const { status, location = '', readText } = answer;
      if (status < 200 || status >= 400) return toFailure(address, `${failed} (error ${status})`);
      if (status < 300)
        return readText().then(parse(address, 'URL'), (error: unknown) => toFailure(address, failed, error));
      // A fifth answer that is still a redirect ends the search, so at most four redirects are
      // followed.
      if (count === mostRequests) return toFailure(address, `${failed} (too many redirects)`);
      // A location may be relative: `b` found at `/x/a` leads to `/x/b`.
      address = URL.canParse(location, address) ? new URL(location, address).href : location;
    }
  };

export const createFileLoader =
  (readText: (path: string) => Promise<string>): Loader =>
  (reference) =>
    readText(splitAddress(reference).baseUri).then(parse(reference, 'File'), (error: unknown) =>
      toFailure(reference, `schema loader could not load schema for: ${reference}`, error),
    );

const parse = (reference: string, origin: 'URL' | 'File') => (text: string) => {
  try {
    return { schema: JSON.parse(text) as unknown };
  } catch (error) {
    return toFailure(reference, `could not parse data from ${origin} as JSON: ${reference}`, error);
  }
};

const toFailure = (reference: string, desc: string, subError?: unknown): { readonly error: ValidationError } => ({
  error: {
    kind: 'SchemaLoaderError',
    resolutionScope: null,
    instanceContext: null,
    constraintName: '$ref',
    constraintValue: reference,
    testedValue: null,
    desc,
    subError,
  },
});
