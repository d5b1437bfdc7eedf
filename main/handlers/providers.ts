/*
 * Connects the windows with the git providers. Operations on a provider share one generic handler,
 * built from a table of names, and all go through providers.ask. Connections, sign-in and public
 * files have handlers of their own, working on the same providers object.
 */
import type { ProviderChannels, ProviderOperations } from '../../common/git/providerOperations.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { omit } from '../../model/objects.ts';
import { createProviders } from '../git/providers/providers.ts';
import type { HandlerContext } from '../mainProcess.ts';

export const createHandlers = (
  context: Pick<HandlerContext, 'settings' | 'loadHttp'>,
): Handlers<keyof ProviderChannels> => {
  const providers = createProviders(context);
  const { connections } = providers;

  // Each name becomes a channel with a prefix: getProjects is answered at providers:getProjects
  // and calls ask with “getProjects” and the unchanged request.
  const operations = Object.keys(operationNames).map((name) => [
    `providers:${name}`,
    (request: never) => providers.ask(name as keyof ProviderOperations, request),
  ]);
  // Building the object from entries loses the exact types, hence the cast. Checking a connection
  // means asking for its user: a failure becomes an answer with isSuccessful false instead of an
  // error, and a success carries the user's data without isScopeValid.
  return {
    ...(Object.fromEntries(operations) as Handlers<`providers:${keyof ProviderOperations}`>),
    'providers:getConnections': connections.getAll,
    'providers:saveConnection': ({ connection }) => connections.save(connection),
    'providers:removeConnection': ({ id }) => connections.remove(id),
    'providers:connectGitProvider': ({ connection }) => providers.connect(connection),
    'providers:getSignInProviders': providers.signIn.getProviders,
    'providers:cancelSignIn': providers.signIn.cancel,
    'providers:checkProviderConnection': ({ connection }) =>
      providers.getUser(connection).then(
        (user) => ({ isSuccessful: true, ...omit(user, ['isScopeValid']) }),
        () => ({ isSuccessful: false }),
      ),
    'providers:getPublicRepositoryFile': providers.readPublicFile,
  };
};

/**
 * Types don't exist at run time, so the names are needed as values. The Record type demands every
 * operation, and a missing or misspelled name doesn't compile. The value true has no meaning of
 * its own.
 */
const operationNames: Readonly<Record<keyof ProviderOperations, true>> = {
  openPullRequest: true,
  getSimplePullRequests: true,
  getPullRequests: true,
  getOpenPullRequestCounts: true,
  getPullRequestByNumber: true,
  updatePR: true,
  closePR: true,
  mergePR: true,
  getDefaultMergeMethod: true,
  checkRepositoryPermissions: true,
  getReviewEvents: true,
  createPRReview: true,
  createPRComment: true,
  updatePRComment: true,
  deletePRComment: true,
  getAssignableUsers: true,
  addReviewers: true,
  removeReviewers: true,
  getRepositories: true,
  getRepositoryBranches: true,
  getRepositoryDirectoryEntries: true,
  checkRepositoryFileExists: true,
  getRepositoryFile: true,
  getRepositoryLocationHeadReference: true,
  createCommitInRemoteRepository: true,
  createBranchInRemoteRepository: true,
  getRepoMetadata: true,
  getRepoForks: true,
  getRepoPRDefaultData: true,
  updatePRReview: true,
  addAssignees: true,
  removeAssignees: true,
  getMergeBase: true,
  getDefaultReviewers: true,
  getPRReviewTypeOptions: true,
  getOrganizations: true,
  getProjects: true,
  getRepositoryFileFromUrl: true,
};
