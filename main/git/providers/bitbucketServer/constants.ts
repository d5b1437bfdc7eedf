/** Facts about the service that tests can't verify, in one place. */
export const apiPath = '/rest';

/** The route that returns the name of the current user. It is outside of the API, which has none for this. */
export const whoAmI = 'GET /plugins/servlet/applinks/whoami';

/** Without it, the server suspects that a stranger's page has sent the form. */
export const noForgery = { 'x-atlassian-token': 'no-check' };

/** The server's message when it refuses a form for that reason all the same. */
export const forgeryRefusal = /XSRF/i;

/** The server's message when nobody has chosen a default branch. */
export const noDefaultBranch = /no default branch/i;

/** The server counts no further than its pages reach. */
export const countedAtMost = 26;

export const perPage = 100;

/** The length of pages with branches, or with entries of a folder. */
export const perLongPage = 1000;
