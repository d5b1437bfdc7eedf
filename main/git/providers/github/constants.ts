/** What no test can prove, in one place. */
export const accept = 'application/vnd.github+json';
export const acceptRawFile = 'application/vnd.github.raw+json';
export const apiVersion = '2022-11-28';
/** Where links to bare files of github.com lead. */
export const rawFiles = 'https://raw.githubusercontent.com';

/** Beside the first page of a story that has more, this many of its newest entries are shown. */
export const mostRecentEvents = 10;

/** A folder's listing ends here, and so does what a search finds. */
export const mostEntries = 1000;
