/*
 * Assembles the client for Bitbucket Cloud from groups of operations. They share one `api`, and
 * with it the login and the target repository. Where groups have an operation of the same name,
 * the one spread later wins.
 */
import { createLinkReader } from '../linkedFiles.ts';
import type { CreateClient } from '../providerClient.ts';
import { createCloudApi } from './api.ts';
import type { CloudUser } from './routes.ts';
import { createPullRequests } from './pullRequests.ts';
import { createRepositories, findLinkedFile } from './repositories.ts';
import { createReviews } from './reviews.ts';

export const createClient: CreateClient = (context) => {
  const { connectionData } = context;
  const api = createCloudApi(context);
  // Kept in a variable, since the link reader below also needs its `getRepositoryFile`.
  const repositories = createRepositories(api);
  return {
    ...createPullRequests(api, connectionData),
    ...createReviews(api),
    ...repositories,
    getRepositoryFileFromUrl: createLinkReader(
      context,
      (url) => findLinkedFile(url, connectionData),
      repositories.getRepositoryFile,
    ),
    getUser: async () => {
      const user: CloudUser = (await api.ask('GET /user')).body;
      return { username: user.username ?? user.nickname ?? '', userId: user.uuid, displayName: user.display_name };
    },
  };
};
