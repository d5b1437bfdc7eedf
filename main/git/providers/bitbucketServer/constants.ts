/** What no test can prove, in one place. */
export const apiPath = '/rest';

/** Says who is signed in. It stands outside of the API, which has no such route. */
export const whoAmI = 'GET /plugins/servlet/applinks/whoami';

/** Else the server takes a form for one that a stranger's page has sent. */
export const noForgery = { 'x-atlassian-token': 'no-check' };

/** How it says so all the same. */
export const forgeryRefusal = /XSRF/i;

/** How it says that nobody has chosen a default branch. */
export const noDefaultBranch = /no default branch/i;

/** It counts no further than its pages reach. */
export const countedAtMost = 26;

export const perPage = 100;

/** Of branches, and of a folder's entries. */
export const perLongPage = 1000;
