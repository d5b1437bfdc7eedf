/** Facts about the service that tests can't verify, in one place. */
export const apiHost = (host: string): string => `api.${host}`;
export const apiPath = '/2.0';

/** The length of pages. Those of pull requests are shorter. */
export const perPage = 100;
export const perActivityPage = 50;
/** The largest number of entries that are read from a folder. */
export const mostEntries = 1000;

/** The operators for values in a query. */
export const operators = { equals: '=', contains: '~' } as const;

/** Finds the hash of a new commit, which the service only returns as a part of its address. */
export const findCommitInAddress = (address: string | null): string | undefined =>
  /\/commits?\/([\da-f]+)/i.exec(address ?? '')?.[1];

/** Finds the id of a merge that is still running. */
export const findMergeTask = (address: string | null): string | undefined =>
  /\/task-status\/([^/?]+)/.exec(address ?? '')?.[1];
