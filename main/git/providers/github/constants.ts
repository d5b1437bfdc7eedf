/** Facts about the service that tests can't verify, in one place. */
export const accept = 'application/vnd.github+json';
export const acceptRawFile = 'application/vnd.github.raw+json';
/** The address of a company's own GitHub Enterprise in the cloud: "shop.ghe.com". */
export const companyHost = /\.ghe\.com$/i;
/** The paths on an Enterprise Server. */
export const serverPaths = { rest: '/api/v3', graphql: '/api' };
export const apiVersion = '2022-11-28';
/** The address of plain files on github.com. */
export const rawFiles = 'https://raw.githubusercontent.com';

/** The length of pages. */
export const perPage = 100;
/** The largest number of entries that GitHub lists for a folder. */
export const mostEntries = 1000;
/** The largest number of commits that GitHub lists for a pull request. */
export const mostListedCommits = 250;
