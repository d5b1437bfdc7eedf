/** The server wasn't reached, or refused the login. */
export const createConnectionFailure = (message: string, cause?: unknown): Error =>
  Object.assign(new Error(message, { cause }), { code: 'noConnection' });

/** An error of several attempts, one for each address of a host, has no words of its own. */
export const getMessage = (error: unknown): string =>
  error instanceof AggregateError && !error.message
    ? getMessage(error.errors[0])
    : String((error as Error)?.message ?? error)
        // Node.js advises an option that is in force already.
        .replace(/; if the root CA is installed locally.*/, '')
        // Between addresses and lines of its code, OpenSSL says what it is: "tlsv13 alert certificate required".
        .replace(/(?:\b[\dA-F]{8,16}:)?error:[\dA-F]+:(\w+) routines:\w*:([^:]+).*/s, '$1: $2');

/** In milliseconds: a person soon hears of a wrong address, however long a query may take. */
export const getConnectTime = (queryRequestTimeout: number): number => Math.min(queryRequestTimeout, 10_000);

export const describeDuplicates = (count: number): string =>
  `Sample documents left out because another has the same key: ${count}. A faker function gives each its own.`;
