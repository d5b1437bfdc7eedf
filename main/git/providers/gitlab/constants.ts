/** What no test can prove, in one place. */
export const apiPath = '/api/v4';

/** What a token has to be good for. */
export const scope = 'api';

/** The lowest role that may push. */
export const developer = 30;

/** GitLab searches people from the third letter on. */
export const shortestSearch = 3;

/** Files can't be asked for without a branch: this is the default one. */
export const defaultBranch = 'HEAD';
