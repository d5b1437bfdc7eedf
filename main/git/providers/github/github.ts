/*
 * Assembles the provider client for GitHub around one API object. The groups for pull requests,
 * reviews, searches and repositories share that object, and their methods are spread into a single
 * result. The reader for linked files, the public file reader, the user and the server version are
 * added here.
 */
import { createLinkReader } from '../linkedFiles.ts';
import type { CreateClient } from '../providerClient.ts';
import { createGithubApi, findLinkedFile } from './api.ts';
import { createPullRequests } from './pullRequests.ts';
import { createRepositories } from './repositories.ts';
import { createReviews } from './reviews.ts';
import { createSearches } from './searches.ts';

/** GitHub, and GitHub Enterprise in the cloud and on servers. */
export const createClient: CreateClient = (context) => {
  const api = createGithubApi(context);
  const repositories = createRepositories(api);
  return {
    ...createPullRequests(api),
    ...createReviews(api),
    ...createSearches(api),
    ...repositories,
    getRepositoryFileFromUrl: createLinkReader(
      context,
      (url) => findLinkedFile(url, context.connectionData),
      repositories.getRepositoryFile,
    ),
    getPublicRepositoryFile: repositories.getRepositoryFile,
    getUser: async () => {
      const { body, headers } = await api.rest('GET /user');
      // Fine-grained tokens have no scopes. Missing permissions only show when they are needed.
      const scopes = headers.get('x-oauth-scopes');
      // A missing header leaves isScopeValid out instead of making it false. "repo, gist" passes,
      // but "public_repo" fails, because an underscore makes no word boundary.
      return {
        username: body.login,
        displayName: body.name ?? '',
        ...(scopes !== null && { isScopeValid: /\brepo\b/.test(scopes) }),
        tokenExpirationDate: toDate(headers.get('github-authentication-token-expiration')),
      };
    },
    getServerVersion: async () => {
      const { body } = await api.rest('GET /meta');
      return (body as { readonly installed_version?: string }).installed_version;
    },
  };
};

/** "2026-05-01 14:03:00 UTC", or with "+0200". */
const toDate = (text: string | null): string | undefined => {
  // An absent header parses to NaN and gives undefined. "2026-05-01 14:03:00 +0200" becomes
  // "2026-05-01T12:03:00.000Z".
  const time = Date.parse(text ?? '');
  return Number.isNaN(time) ? undefined : new Date(time).toISOString();
};
