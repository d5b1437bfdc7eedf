/** What no test can prove, in one place. */
export const apiHost = (host: string): string => `api.${host}`;
export const apiPath = '/2.0';

/** Of whatever is listed. Pull requests have shorter pages. */
export const perPage = 100;
export const perActivityPage = 50;
/** A folder's listing ends here. */
export const mostEntries = 1000;

/** How values are compared in a query. */
export const operators = { equals: '=', contains: '~' } as const;

/** A new commit is only told by the address that it has. */
export const findCommitInAddress = (address: string | null): string | undefined =>
  /\/commits?\/([\da-f]+)/i.exec(address ?? '')?.[1];

/** Of a merge that hasn't ended yet. */
export const findMergeTask = (address: string | null): string | undefined =>
  /\/task-status\/([^/?]+)/.exec(address ?? '')?.[1];
