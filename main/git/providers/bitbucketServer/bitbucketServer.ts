/*
 * Builds the client for one connection by merging the operations for pull requests, reviews and
 * repositories, which share one API object, into a single object. It adds what belongs to none of
 * the three: reading a file from a link, the current user and the version of the server. The user
 * is found in two steps: a page outside of the API gives the name, and the slug made from it leads
 * to the display name.
 */
import { parseDomain } from '../../../../common/git/providerAddress.ts';
import { createApi } from '../api.ts';
import { createCredentialsError } from '../explainFailure.ts';
import { createLinkReader } from '../linkedFiles.ts';
import type { CreateClient } from '../providerClient.ts';
import { createServerApi, getHeaders, toSlug } from './api.ts';
import { whoAmI } from './constants.ts';
import { findLinkedFile } from './links.ts';
import { createPullRequests } from './pullRequests.ts';
import { createRepositories } from './repositories.ts';
import { createReviews } from './reviews.ts';

/** Bitbucket Server and Bitbucket Data Center. */
export const createClient: CreateClient = (context) => {
  const { connectionData } = context;
  const api = createServerApi(context);
  const repositories = createRepositories(api);

  /** The name is read from another page, since the API can't return it. */
  const findUsername = async () => {
    const { origin, basePath } = parseDomain(connectionData.domain);
    const server = createApi<{ readonly [whoAmI]: { readonly answer: string } }>({
      ...context,
      address: origin + basePath,
      headers: getHeaders(connectionData),
    });
    const name = await server.getText(whoAmI);
    // Without a valid login, the server answers as well, with an empty name.
    if (!name) throw createCredentialsError(connectionData);
    // An answer that starts with "<" is a page of markup and not a name, so it counts as an empty
    // name.
    return /^\s*</.test(name) ? '' : name;
  };

  return {
    ...createPullRequests(api, connectionData),
    ...createReviews(api, connectionData),
    ...repositories,
    getRepositoryFileFromUrl: createLinkReader(
      context,
      (url) => findLinkedFile(url, connectionData),
      repositories.getRepositoryFile,
    ),
    getUser: async () => {
      const username = await findUsername();
      const details = { path: { userSlug: toSlug(username) } };
      // The display name is optional. If this request fails, the user is still returned, with
      // displayName undefined.
      const known = await api.ask('GET /api/latest/users/{userSlug}', details).catch(() => undefined);
      return { username, displayName: known?.body.displayName };
    },
    getServerVersion: async () => (await api.ask('GET /api/latest/application-properties')).body.version,
  };
};
