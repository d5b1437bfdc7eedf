import type { CreateClient } from '../providerClient.ts';
import { createGitlabApi } from './api.ts';
import { fineGrained, scope } from './constants.ts';
import { createMergeRequests } from './mergeRequests.ts';
import { createRepositories } from './repositories.ts';
import { createReviews } from './reviews.ts';

/** GitLab in the cloud, and on a server of one's own. */
export const createClient: CreateClient = (context) => {
  const api = createGitlabApi(context);
  const { connectionData } = context;

  /**
   * Reads the scopes and the expiry date of a token. Servers before 15.5 don't support this, and tokens of a sign-in
   * neither.
   */
  const readToken = async () => {
    if (connectionData.connectWith !== 'token') return {};
    const token = await api.ask('GET /personal_access_tokens/self').catch(() => undefined);
    if (!token) return {};
    const { scopes } = token.body;
    return {
      // Missing permissions of a fine-grained token only show when they are needed.
      isScopeValid: scopes?.includes(fineGrained) ? undefined : scopes?.includes(scope),
      tokenExpirationDate: token.body.expires_at ?? undefined,
    };
  };
  return {
    ...createMergeRequests(api, connectionData),
    ...createReviews(api),
    ...createRepositories(api),
    getUser: async () => {
      const { id, username, name } = (await api.ask('GET /user')).body;
      return { username, userId: String(id), displayName: name, ...(await readToken()) };
    },
    getServerVersion: async () => (await api.ask('GET /version')).body.version,
  };
};
