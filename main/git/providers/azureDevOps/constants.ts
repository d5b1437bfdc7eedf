/** What no test can prove, in one place. The sign-in is a line in `signIn.ts`. */
export const hosts = {
  service: 'https://dev.azure.com',
  graph: 'https://vssps.dev.azure.com',
  profile: 'https://app.vssps.visualstudio.com',
};

/** Some routes are still a preview to their makers. */
export const accept = 'application/json;api-version=7.1';
export const acceptPreview = 'application/json;api-version=7.1-preview.1';

/** Without it, a refused request is answered with the page of a sign-in, as if it had succeeded. */
export const noSignInPage = { 'x-tfs-fedauthredirect': 'Suppress' };

/** "Please sign in at least once in a web browser": the account isn't known to the organization. */
export const unknownInOrganization = /TF401444/;

/** The user that the service names where the token isn't taken, and where there is no such organization. */
export const nobody = 'aaaaaaaa-aaaa-aaaa-aaaa-aaaaaaaaaaaa';
export const nobodyAnywhere = '00000000-0000-0000-0000-000000000000';

/** Stands for the commit that a new branch doesn't have. */
export const noCommit = '0'.repeat(40);

/** The rights at repositories, and that to push. */
export const repositoryRights = '2e9eb7ed-3c0a-47d4-87c1-0ffdb275fd87';
export const contribute = 4;

/** The policy of a branch that says how it takes pull requests. */
export const mergePolicy = 'fa4e907d-c16b-4a4c-9dfa-4916e5d171ab';

/** The service counts no further than its pages reach. */
export const countedAtMost = 26;

/** What a thread calls the vote, and the new state, that it tells of. */
export const threadProperties = { vote: 'CodeReviewVoteResult', status: 'CodeReviewStatus' };
