/*
 * Prepares the three connections to Azure DevOps, one for each host, and settles which repository
 * the requests are about. The login, the header against sign-in pages and the accepted version are
 * the same for all, except that askGraph asks for a preview version. toPath translates a general
 * place into the organization, project and repository of a path.
 */
import type { RepositoryPlace } from '../../../../common/git/providerOperations.ts';
import type { ConnectionData } from '../../../../common/git/providers.ts';
import { createApi, toBasicLogin, type Api } from '../api.ts';
import type { ClientContext } from '../providerClient.ts';
import { accept, acceptPreview, hosts, noSignInPage } from './constants.ts';
import type { AzureRoutes, GraphRoutes, ProfileRoutes } from './routes.ts';

export interface AzureApi {
  readonly ask: Api<AzureRoutes>;
  readonly askGraph: Api<GraphRoutes>;
  readonly askProfile: Api<ProfileRoutes>;
  /** The repository that contains the pull requests. */
  readonly target: AzurePlace;
  /** The id of the fork, if the pull requests come from one. */
  readonly forkId: string | undefined;
  toPath(place: RepositoryPlace): AzurePlace;
}

export interface AzurePlace {
  readonly organization: string;
  readonly project: string;
  readonly repository: string;
}

export const createAzureApi = ({ connectionData, ...context }: ClientContext): AzureApi => {
  const { currentRepo, targetRepoData, organizationName: own = '' } = connectionData;
  const headers = { ...getLogin(connectionData), ...noSignInPage, 'cache-control': 'no-cache', accept };
  // What is called the owner elsewhere is the project here. A place without an organization gets
  // the one of the connection.
  const toPath = ({ repoOwner, repoName, organizationName = own }: RepositoryPlace) => ({
    organization: organizationName,
    project: repoOwner,
    repository: repoName,
  });
  // The target repository is preferred over the current one, so requests from a fork go to where
  // its pull requests are.
  const { owner = '', name = '', organizationName } = targetRepoData ?? currentRepo ?? {};
  return {
    ask: createApi({ ...context, headers, address: hosts.service }),
    askGraph: createApi({ ...context, headers: { ...headers, accept: acceptPreview }, address: hosts.graph }),
    askProfile: createApi({ ...context, headers, address: hosts.profile }),
    target: toPath({ repoOwner: owner, repoName: name, organizationName }),
    forkId: targetRepoData?.repoId,
    toPath,
  };
};

/**
 * A token that isn't from OAuth is sent as the password of a Basic login with an empty name.
 */
const getLogin = ({ connectWith, accessToken = '' }: ConnectionData) => ({
  authorization: connectWith === 'oAuth' ? `Bearer ${accessToken}` : toBasicLogin('', accessToken),
});
