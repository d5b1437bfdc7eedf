/** Facts about the service that tests can't verify, in one place. Those about the sign-in are in `signIn.ts`. */
export const hosts = {
  service: 'https://dev.azure.com',
  graph: 'https://vssps.dev.azure.com',
  profile: 'https://app.vssps.visualstudio.com',
};

/** This version is required, since the provider still calls some routes a preview. */
export const accept = 'application/json;api-version=7.1';
export const acceptPreview = 'application/json;api-version=7.1-preview.1';

/** Without it, a refused request is answered with the page of a sign-in, as if it had succeeded. */
export const noSignInPage = { 'x-tfs-fedauthredirect': 'Suppress' };

/** "Please sign in at least once in a web browser": the account isn't known to the organization. */
export const unknownInOrganization = /TF401444/;

/** The user that the service names where the token isn't taken, and where there is no such organization. */
export const nobody = 'aaaaaaaa-aaaa-aaaa-aaaa-aaaaaaaaaaaa';
export const nobodyAnywhere = '00000000-0000-0000-0000-000000000000';

/** The hash that represents the missing commit of a new branch. */
export const noCommit = '0'.repeat(40);

/** The id of the permissions for repositories, and the one for pushing. */
export const repositoryRights = '2e9eb7ed-3c0a-47d4-87c1-0ffdb275fd87';
export const contribute = 4;

/** The id of the branch policy that restricts how pull requests are merged. */
export const mergePolicy = 'fa4e907d-c16b-4a4c-9dfa-4916e5d171ab';

/** The service counts no further than its pages reach. */
export const countedAtMost = 26;

/** The properties of threads that report a vote or a new state. */
export const threadProperties = { vote: 'CodeReviewVoteResult', status: 'CodeReviewStatus' };
