/*
 * Builds the client for Azure DevOps: createAzureApi makes the connections, and three modules add
 * the operations on pull requests, reviews and repositories. What remains here is finding out who
 * the user is. For OAuth, getUser tries the profile first; without one, it asks the organization
 * for its member. Failures are sorted, so that an unknown organization can be told from a login
 * that isn't accepted.
 */
import { createGitError } from '../../../../common/git/errorCodes.ts';
import { getText } from '../../../../config/texts/getText.ts';
import { isResponseError } from '../../../http/responses.ts';
import { createCredentialsError, findProviderMessage } from '../explainFailure.ts';
import type { CreateClient, ProviderUser } from '../providerClient.ts';
import { createAzureApi } from './api.ts';
import { nobody, nobodyAnywhere, unknownInOrganization } from './constants.ts';
import { createPullRequests } from './pullRequests.ts';
import { createRepositories } from './repositories.ts';
import { createReviews } from './reviews.ts';

export const createClient: CreateClient = (context) => {
  const { connectionData } = context;
  const api = createAzureApi(context);

  // Undefined without an id, so that getUser goes on with findMember. An empty email address
  // counts as missing too.
  const findProfile = async (): Promise<ProviderUser | undefined> => {
    const { id, displayName = '', emailAddress } = (await api.askProfile('GET /_apis/profile/profiles/me')).body;
    return id ? { username: emailAddress || displayName, userId: id, displayName } : undefined;
  };
  const findMember = async (): Promise<ProviderUser> => {
    // This accept header replaces the one of askGraph, so no version is named in it.
    const { body } = await api.askGraph('GET /{organization}/_apis/ConnectionData', {
      path: { organization: connectionData.organizationName ?? '' },
      headers: { accept: 'application/json' },
    });
    // An answer without a user leaves the name empty, which is reported as bad credentials below.
    const { id, providerDisplayName: displayName = '', properties } = body.authenticatedUser ?? {};
    const username = properties?.Account?.$value || displayName;
    // Has to come before the next check: this user may have no name, and would then be reported as
    // bad credentials.
    if (id === nobodyAnywhere) throw createOrganizationError();
    if (id === nobody || !username) throw createCredentialsError(connectionData);
    return { username, userId: id, displayName };
  };

  return {
    ...createPullRequests(api, connectionData),
    ...createReviews(api, connectionData),
    ...createRepositories(api, connectionData),
    getUser: async () => {
      try {
        // A token belongs to one organization, and doesn't allow to read a profile.
        const profile = connectionData.connectWith === 'oAuth' ? await findProfile() : undefined;
        // Awaited inside the try, or a failure of findMember would bypass the catch.
        return profile ?? (await findMember());
      } catch (error) {
        // Status 404 or the code TF401444 means that the organization is the problem. Other
        // failures are passed on unchanged.
        const isUnknown =
          isResponseError(error) &&
          (error.status === 404 || unknownInOrganization.test(findProviderMessage(error.body)));
        throw isUnknown ? createOrganizationError() : error;
      }
    },
  };
};

const createOrganizationError = (): Error =>
  createGitError(
    'undefinedProviderOrganization',
    getText('GIT_PROVIDER_ERROR_MODAL_CONNECTION_ERROR_ORGANIZATION_NOT_FOUND'),
  );
