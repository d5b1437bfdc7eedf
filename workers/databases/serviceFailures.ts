/** The failure for a server that wasn't reached, or refused the login. */
export const createConnectionFailure = (message: string, cause?: unknown): Error =>
  Object.assign(new Error(message, { cause }), { code: 'noConnection' });

/** The error of several attempts, one for each address of a host, has no message of its own. */
export const getMessage = (error: unknown): string =>
  error instanceof AggregateError && !error.message
    ? getMessage(error.errors[0])
    : String((error as Error)?.message ?? error)
        // Node.js recommends an option that is set already.
        .replace(/; if the root CA is installed locally.*/, '')
        // Between addresses and line numbers, the message of OpenSSL contains the actual fault: "tlsv13 alert
        // certificate required".
        .replace(/(?:\b[\dA-F]{8,16}:)?error:[\dA-F]+:(\w+) routines:\w*:([^:]+).*/s, '$1: $2');

/** In milliseconds. A person should soon learn of a wrong address, however long a query may take. */
export const getConnectTime = (queryRequestTimeout: number): number => Math.min(queryRequestTimeout, 10_000);

export const describeDuplicates = (count: number): string =>
  `Sample documents left out because another has the same key: ${count}. A faker function gives each its own.`;
