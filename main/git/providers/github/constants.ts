/** What no test can prove, in one place. */
export const accept = 'application/vnd.github+json';
export const acceptRawFile = 'application/vnd.github.raw+json';
/** Enterprise in the cloud, at a host of the company's own: "shop.ghe.com". */
export const companyHost = /\.ghe\.com$/i;
/** Below the address of an Enterprise Server. */
export const serverPaths = { rest: '/api/v3', graphql: '/api' };
export const apiVersion = '2022-11-28';
/** Where links to bare files of github.com lead. */
export const rawFiles = 'https://raw.githubusercontent.com';

/** Of whatever is listed. */
export const perPage = 100;
/** A folder's listing ends here. */
export const mostEntries = 1000;
/** The commits of a pull request end here. */
export const mostListedCommits = 250;
