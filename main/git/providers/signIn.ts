import { createGitError } from '../../../common/git/errorCodes.ts';
import { gitProviderIds, type GitProviderConnection, type GitProviderId } from '../../../common/git/providers.ts';
import { isCancellation } from '../../../common/cancellation.ts';
import { ownValue, recordOrEmpty, textOf, textOrEmpty } from '../../../model/objects.ts';
import type { HttpClient } from '../../http/httpClient.ts';
import { isResponseError } from '../../http/responses.ts';
import type { Settings } from '../../settings/settings.ts';
import { authorize } from '../../signIn/oAuth.ts';
import { listenForRedirect, type RedirectListener } from '../../signIn/redirectListener.ts';
import type { Tokens } from './connections.ts';
import { findProviderMessage } from './explainFailure.ts';
import { logFailure } from './logFailure.ts';

/** The service for a provider's own sign-in, by OAuth 2 with PKCE. */
interface SignInService {
  /** The address without "/authorize" and "/token". */
  readonly address: string;
  readonly scope: string;
  /** The host that is registered at the provider, where any port is allowed. */
  readonly host: 'localhost' | '127.0.0.1';
  /** Additional headers for requests of tokens. */
  readonly headers?: Readonly<Record<string, string>>;
  /** The refresh tokens of the service soon end themselves: the person then signs in once more. */
  readonly endsSoon?: boolean;
}

const services: Readonly<Partial<Record<GitProviderId, SignInService>>> = {
  gitlab: { address: 'https://gitlab.com/oauth', scope: 'api', host: '127.0.0.1' },
  azureDevOps: {
    address: 'https://login.microsoftonline.com/common/oauth2/v2.0',
    // The scope for all that the person may do in Azure DevOps.
    scope: '499b84ac-1321-427f-aa17-267ca6975798/user_impersonation offline_access',
    host: 'localhost',
    headers: { origin: 'http://localhost' },
    endsSoon: true,
  },
};

export interface SignIn {
  /** The providers at which this application is registered. */
  getProviders(): readonly GitProviderId[];
  /** Opens the provider's page in the person's browser, and waits for the answer. */
  start(connection: GitProviderConnection): Promise<Tokens>;
  cancel(): void;
  renewTokens(connection: GitProviderConnection): Promise<Tokens>;
}

interface SignInSources {
  readonly settings: Pick<Settings, 'get'>;
  readonly loadHttp: () => Promise<Pick<HttpClient, 'post'>>;
  readonly listen?: () => Promise<RedirectListener>;
}

export const createSignIn = ({ settings, loadHttp, listen = listenForRedirect }: SignInSources): SignIn => {
  let listener: RedirectListener | undefined;

  const findClientId = (provider: GitProviderId) =>
    process.env[`QUORVELAN_CLIENT_ID_${provider.toUpperCase()}`] ||
    textOf(ownValue(recordOrEmpty(settings.get('gitProviderClientIds')), provider));
  const findService = ({ provider }: GitProviderConnection) => {
    const service = services[provider];
    const clientId = findClientId(provider);
    if (!service || !clientId) {
      throw createGitError('oAuthConnectionError', 'This application isn’t registered at the provider. Use a token.');
    }
    return { ...service, clientId };
  };
  /** Requests tokens. All values are sent in the body, since addresses are often logged. */
  const askForTokens = async (connection: GitProviderConnection, grant: Readonly<Record<string, string>>) => {
    const { address, scope, clientId, headers } = findService(connection);
    const http = await loadHttp();
    const words = new URLSearchParams({ client_id: clientId, scope, ...grant });
    const options = {
      headers: { accept: 'application/json', ...headers },
      redirect: 'manual',
      timeout: 30_000,
    } as const;
    try {
      return toTokens((await http.post<TokenAnswer>(`${address}/token`, words, options)).body);
    } catch (error) {
      const operation = 'refresh_token' in grant ? 'refreshAccessToken' : 'connectOAuthProvider';
      const secrets = [grant['code'], grant['code_verifier']].filter((secret) => secret !== undefined);
      logFailure(error, { connectionData: connection, operation, secrets });
      throw error;
    }
  };

  const start = async (connection: GitProviderConnection) => {
    const { address, scope, host, clientId } = findService(connection);
    listener?.close();
    const own = (listener = await listen());
    const limit = setTimeout(() => own.close(), longestWait);
    try {
      const words = new URLSearchParams({ client_id: clientId, scope });
      const grant = await authorize(own, {
        url: `${address}/authorize?${words}`,
        host,
        autoClose: true,
      });
      return await askForTokens(connection, grant);
    } catch (error) {
      throw explainSignInFailure(error);
    } finally {
      clearTimeout(limit);
      own.close();
    }
  };

  return {
    getProviders: () => gitProviderIds.filter((provider) => services[provider] && findClientId(provider)),
    start,
    cancel: () => listener?.close(),
    renewTokens: async (connection) => {
      const grant = { grant_type: 'refresh_token', refresh_token: connection.refreshToken ?? '' };
      try {
        return await askForTokens(connection, grant);
      } catch (error) {
        // A person who has left the last page of a sign-in isn't asked again and again.
        const isWanted = services[connection.provider]?.endsSoon && !connection.error;
        if (isWanted && hasEnded(error)) return start(connection);
        throw error;
      }
    },
  };
};

const hasEnded = (error: unknown): boolean =>
  isResponseError(error) &&
  /^(invalid_grant|interaction_required)$/.test(textOrEmpty(recordOrEmpty(error.body)['error']));

/** In milliseconds. After that, the person has left the provider's page for good. */
const longestWait = 10 * 60_000;

interface TokenAnswer {
  readonly access_token: string;
  readonly refresh_token?: string;
  /** The duration in seconds. */
  readonly expires_in: number;
  readonly created_at?: number;
}

/** Seconds before the expiry at which a token is renewed, so that it doesn't expire during a request. */
const margin = 120;

const toTokens = ({ access_token, refresh_token, expires_in, created_at }: TokenAnswer): Tokens => ({
  accessToken: access_token,
  ...(refresh_token && { refreshToken: refresh_token }),
  accessTokenExpiration: (created_at ?? Math.floor(Date.now() / 1000)) + expires_in - margin,
});

const explainSignInFailure = (error: unknown): Error => {
  const { message } = error as Error;
  if (isCancellation(error) || message.includes('access_denied'))
    return createGitError('oAuthRequestCanceled', message);
  // Codes are only valid for some minutes, and can be used once.
  if (hasEnded(error)) return createGitError('oAuthConnectionError', 'This sign-in has expired. Connect once more.');
  const said = isResponseError(error) ? findProviderMessage(error.body) : '';
  return createGitError('oAuthConnectionError', said || message);
};
