/*
 * Logs in to the dictionary in one of two ways, with the same kind of result for both. With a user
 * name and a password, the dictionary opens a session, whose cookies and token become fixed
 * headers. With OAuth, an identity provider issues a token, which is kept here and renewed when
 * `getAuthorization` is called after its expiry. The headers are empty then, and there is no
 * session to end.
 */
import {
  type DictionaryConnection,
  dictionaryLogins,
  identityProviders,
} from '../../config/connections/dataDictionary.ts';
import type { ServiceContext } from '../../formats/databases/service.ts';
import { listOrEmpty, recordOrEmpty, textOf } from '../../model/objects.ts';
import { createRegistryRequests, getStatus, toBaseAddress } from '../clouds/registryRequests.ts';
import type { SendRequest } from '../databases/serverRequests.ts';
import { createConnectionFailure, getMessage } from '../databases/serviceFailures.ts';
import { buildUrl } from './buildUrl.ts';
import { csrfHeader, resources } from './resources.ts';

interface Login {
  /** The headers for every request. */
  readonly headers: Readonly<Record<string, string>>;
  /**
   * Missing after a login with a password. Its answer holds only until the token expires, so it is
   * meant to be asked for again rather than kept.
   */
  readonly getAuthorization?: () => Promise<string>;
  readonly close: () => Promise<void>;
}

/**
 * Any other type of authentication, even an undefined one, leads to the login with a password.
 */
export const signIn = (context: ServiceContext, send: SendRequest): Promise<Login> =>
  (context.connection as DictionaryConnection).authenticationType === dictionaryLogins.oAuth
    ? signInAtProvider(context, send)
    : authenticateViaBasicCredentials(context, send);

const authenticateViaBasicCredentials = async (
  { connection, log }: ServiceContext,
  send: SendRequest,
): Promise<Login> => {
  const { path, username, dictionaryPassword: password = '' } = connection as DictionaryConnection;
  const request = createRegistryRequests({ path, send });
  const { json, headers } = await request(resources.login, {
    method: 'POST',
    body: JSON.stringify({ username, password }),
  }).catch((error: unknown) => {
    // An error without a status becomes `NaN` or another number that isn't in the list, so a
    // broken connection isn't blamed on the password.
    const isRefused = [401, 403].includes(Number(getStatus(error)));
    throw createConnectionFailure(
      isRefused ? `The dictionary refuses the user name or the password: ${getMessage(error)}` : getMessage(error),
      error,
    );
  });
  // The header may be missing, one text or a list; `flat` makes a list of each. Only the part
  // before the first semicolon is sent back: "a=1; Path=/" and "b=2; Secure" become "a=1; b=2".
  const cookies = [headers['set-cookie'] ?? []].flat().map((each) => each.split(';')[0]);
  const cookie = cookies.length > 0 ? { cookie: cookies.join('; ') } : undefined;
  const readToken = (answer: unknown) => textOf(recordOrEmpty(answer)['csrfToken']);
  // Not every server returns it with the first response.
  const askSession = () => request(resources.session, { headers: cookie }).then((answer) => readToken(answer.json));
  // The session can only be asked for with its cookie. A failure counts as no token here, so that
  // the check below reports it.
  const csrfToken = readToken(json) ?? (cookie && (await askSession().catch(() => undefined)));
  if (!csrfToken) {
    log('error', 'Authentication response', json);
    throw createConnectionFailure(
      `${toBaseAddress(path ?? '')}/${resources.login} has let nobody in. Check the address.`,
    );
  }
  const own = { [csrfHeader]: csrfToken, ...cookie };
  return {
    headers: own,
    // A failed logout is ignored, so it can't spoil work that is already done.
    close: async () => void (await request(resources.session, { method: 'DELETE', headers: own }).catch(() => {})),
  };
};

/** A token counts as expired two minutes early. */
const margin = 120_000;

interface Token {
  readonly accessToken: string;
  readonly refreshToken: string | undefined;
  /**
   * In milliseconds, like `Date.now()`, with the margin already taken off.
   */
  readonly accessTokenExpiration: number;
}

/**
 * Reads the provider's addresses from its metadata, lets the person sign in, and trades the grant
 * for a token. This happens before it returns, so a refused login fails at once and not at the
 * first request.
 */
const signInAtProvider = async (context: ServiceContext, send: SendRequest): Promise<Login> => {
  const connection = context.connection as DictionaryConnection;
  const { clientId: client_id = '' } = connection;
  const metadata = recordOrEmpty((await ask(send, getMetadataUrl(connection))).json);
  const [authorizing, granting] = ['authorization_endpoint', 'token_endpoint'].map((key) => textOf(metadata[key]));
  if (!authorizing || !granting)
    throw createConnectionFailure('The identity provider doesn’t say where to sign in. Check its settings.');

  const scope = getScope(listOrEmpty(metadata['scopes_supported']).map(String), connection);
  // Serves both the first login and renewals. The grant comes last, so its fields win over `scope`
  // and `client_id`.
  const requestToken = async (grant: Readonly<Record<string, string>>): Promise<Token> => {
    const { json } = await ask(send, granting, {
      method: 'POST',
      headers: { accept: 'application/json', 'content-type': 'application/x-www-form-urlencoded' },
      body: String(new URLSearchParams({ scope, client_id, ...grant })),
    }).catch((error: unknown) => {
      context.log('error', 'JWT Authentication: Failed retrieving access token', error);
      throw createConnectionFailure(getMessage(error), error);
    });
    const answer = recordOrEmpty(json);
    const accessToken = textOf(answer['access_token']);
    if (!accessToken) throw createConnectionFailure('The identity provider has given no token.');
    // Without a lifetime, an hour is assumed: 3600 × 1000 − 120,000 gives 3,480,000 ms, so the
    // token is renewed after 58 minutes.
    const seconds = Number(answer['expires_in'] ?? 3600);
    return {
      accessToken,
      refreshToken: textOf(answer['refresh_token']),
      accessTokenExpiration: Date.now() + seconds * 1000 - margin,
    };
  };
  const authorize = async (): Promise<Token> => {
    const address = buildUrl(authorizing, { client_id, scope });
    const grant = await context.signIn.authorize(address).catch((error: unknown) => {
      context.log('error', 'JWT Authentication: Failed retrieving authorization code', error);
      throw error;
    });
    return requestToken(grant);
  };

  // Shared by all later calls of `getAuthorization`, which replace it when it has expired.
  let token = await authorize();
  return {
    headers: {},
    getAuthorization: async () => {
      if (Date.now() >= token.accessTokenExpiration) {
        const { refreshToken: refresh_token } = token;
        // The refresh token may have expired as well: then the person signs in again.
        const renewed =
          refresh_token && (await requestToken({ grant_type: 'refresh_token', refresh_token }).catch(() => undefined));
        // Some providers issue a new refresh token each time, others only the first.
        token = renewed ? { ...renewed, refreshToken: renewed.refreshToken ?? refresh_token } : await authorize();
      }
      return `Bearer ${token.accessToken}`;
    },
    close: async () => {},
  };
};

/**
 * Splits an address into its origin and the rest, as the requests are made relative to a base:
 * "/a/b?c=1" is sent as "a/b?c=1".
 */
const ask = (send: SendRequest, address: string, request = {}) => {
  const { origin, pathname, search } = new URL(address);
  return createRegistryRequests({ path: origin, send })(pathname.slice(1) + search, request);
};

/** The address of the provider's description of itself. */
const getMetadataUrl = (connection: DictionaryConnection): string => {
  const { identityProvider, tenantId = '', domain = '', authorizationServer, authorizationServerId } = connection;
  const document = '.well-known/openid-configuration';
  if (identityProvider === identityProviders.okta) {
    // A server's id counts only if `authorizationServer` is set too; otherwise Okta's "default" is
    // used.
    const server = authorizationServer && authorizationServerId ? authorizationServerId : 'default';
    return `${toBaseAddress(domain)}/oauth2/${encodeURIComponent(server)}/${document}`;
  }
  if (identityProvider === identityProviders.entraId) {
    // Azure's own tools also use this variable for other clouds than the public one.
    const host = process.env['AZURE_AUTHORITY_HOST'] ?? 'https://login.microsoftonline.com';
    return `${host.replace(/\/$/, '')}/${encodeURIComponent(tenantId)}/v2.0/${document}`;
  }
  // For some providers, the query selects the kind of login.
  const [query = ''] = /\?[^#]*/.exec(connection.metadataURL ?? '') ?? [];
  return toBaseAddress(connection.metadataURL ?? '') + query.trim();
};

/**
 * Asks only for those sign-in scopes that the provider lists. "offline_access" is the one that
 * brings a refresh token; without that, an expired token means signing in again. For Entra ID, a
 * client "abc" and both scopes give "abc/.default openid offline_access". Providers other than
 * Entra ID and Okta get the configured scope as it stands.
 */
const getScope = (supported: readonly string[], connection: DictionaryConnection): string => {
  const { identityProvider, clientId, scope = '' } = connection;
  const ofSignIn = supported.filter((each) => each === 'openid' || each === 'offline_access').join(' ');
  if (identityProvider === identityProviders.entraId) return `${clientId}/.default ${ofSignIn}`.trim();
  return identityProvider === identityProviders.okta ? ofSignIn : scope;
};
