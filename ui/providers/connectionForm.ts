import type { GitErrorCode } from '../../common/git/errorCodes.ts';
import { cloudDomains, findCloudProvider, isForSamePlace, parseDomain } from '../../common/git/providerAddress.ts';
import type { GitProviderConnection, GitProviderId } from '../../common/git/providers.ts';
import { isEqual } from '../../common/records.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import { wordingOfProvider } from '../../config/texts/providerWording.ts';
import { getNewGuid } from '../../model/ids.ts';
import { omit } from '../../model/objects.ts';
import { formatDate } from '../look/formatMoment.ts';
import type { ProviderAccount } from './accounts.ts';
import { providerForms, type LoginForm } from './providerForms.ts';

/** A connection that nobody has logged in with yet. Everybody reaches a provider in the cloud at the same host. */
export const createConnection = (
  provider: GitProviderId,
  domain: string = cloudDomains[provider] ?? '',
): GitProviderConnection => ({
  id: getNewGuid(),
  provider,
  domain,
  connectWith: providerForms[provider][0].connectWith,
});

/**
 * A changed login isn't the one that was refused any more, and a new token has another end. Where the provider no
 * longer has the way in which the person logged in, another one is used from now on.
 */
export const changeConnection = (
  connection: GitProviderConnection,
  changes: Partial<GitProviderConnection>,
): GitProviderConnection => ({
  ...('accessToken' in changes || 'connectWith' in changes ? omit(connection, ['tokenExpirationDate']) : connection),
  error: false,
  connectWith: getLoginForm(connection).connectWith,
  ...changes,
});

/** Whose server it most likely is, by its host or its address. The person can say otherwise. */
export const guessProvider = (server: string): GitProviderId | undefined => {
  const host = findHost(server) ?? server;
  return findCloudProvider({ protocol: 'https', host }) ?? usualNames.find(([name]) => name.test(host))?.[1];
};

const usualNames: readonly (readonly [RegExp, GitProviderId])[] = [
  [/github|\.ghe\.com$/i, 'githubServer'],
  [/gitlab/i, 'gitlabServer'],
  [/bitbucket|stash/i, 'bitbucketServer'],
];

export const getLoginForm = ({
  provider,
  connectWith,
}: Pick<GitProviderConnection, 'provider' | 'connectWith'>): LoginForm =>
  providerForms[provider].find((form) => form.connectWith === connectWith) ?? providerForms[provider][0];

/** The server as people call it, without its scheme, and the organization there that the connection is for. */
export const describeServer = ({
  domain,
  organizationName,
}: Pick<GitProviderConnection, 'domain' | 'organizationName'>): string =>
  [domain.replace(/^https?:\/\//i, ''), organizationName].filter(Boolean).join('/');

/** Why it can't be tried yet, in words: first who logs in, and then what else the server wants to know. */
export const findConnectObstacle = (
  connection: GitProviderConnection,
  accounts: readonly ProviderAccount[],
): string | undefined => {
  const { id, domain, useCustomCa, sslCustomCaPath } = connection;
  if (isBlank(domain)) return getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_DISABLED_EMPTY_HOST');
  const missing = getLoginForm(connection).inputs.filter(({ name }) => isBlank(connection[name]));
  const login = missing.find(({ name }) => name !== 'email' && name !== 'organizationName');
  if (login) return getText(login.whenEmpty);
  if (useCustomCa && isBlank(sslCustomCaPath)) {
    return getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_DISABLED_CA_FILE');
  }
  if (missing[0]) return getText(missing[0].whenEmpty);
  if (findHost(domain) === undefined) return getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECTION_ERROR_HOST');
  return accounts.some((account) => account.id !== id && isForSamePlace(account, connection))
    ? getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECT_DISABLED_PROVIDER_ALREADY_EXISTS')
    : undefined;
};

const isBlank = (text = ''): boolean => text.trim() === '';

const findHost = (domain: string): string | undefined => {
  try {
    return parseDomain(domain.trim()).host;
  } catch {
    return undefined;
  }
};

export interface ConnectionFailure {
  readonly code?: GitErrorCode | undefined;
  readonly message: string;
}

/** Most failures come with a sentence for the person; in front of the form, one is about what stands there. */
export const describeConnectionFailure = (
  error: unknown,
  { connectWith, provider }: Pick<GitProviderConnection, 'connectWith' | 'provider'>,
): ConnectionFailure => {
  const { code, message } = error as ConnectionFailure;
  if (code !== 'providerBadCredentials') return { code, message };
  const key =
    connectWith === 'usernamePassword'
      ? 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECTION_ERROR_USERNAME_PASSWORD'
      : 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECTION_ERROR_CREDENTIALS';
  return { code, message: getTargetText(wordingOfProvider(provider), key) };
};

export interface ConnectionStatus extends ConnectionFailure {
  readonly type: 'error' | 'warning';
}

interface FormView {
  readonly connection: GitProviderConnection;
  /** The saved connection, if there is one. */
  readonly stored?: GitProviderConnection | undefined;
  readonly failure?: ConnectionFailure | undefined;
}

/** What is wrong with the connection, or soon will be. */
export const describeConnection = ({ connection, stored, failure }: FormView): ConnectionStatus | undefined => {
  if (failure) return { type: 'error', ...failure };
  const { tokenExpirationDate: end, error } = connection;
  const values = end && { tokenExpirationDate: formatDate(Date.parse(end)) };
  if (values && Date.parse(end) < Date.now()) {
    const message = getText('GIT_PROVIDER_ERROR_MODAL_OPEN_CONNECTION_ERROR_TOKEN_EXPIRED', values);
    return { type: 'error', code: 'providerTokenExpired', message };
  }
  if (error) return { type: 'error', ...describeConnectionFailure(refusal, connection) };
  if (!values || !isTokenCloseToExpire(connection) || !isEqual(connection, stored)) return undefined;
  const message = getText('GIT_PROVIDER_ERROR_MODAL_OPEN_CONNECTION_ERROR_TOKEN_ALMOST_EXPIRED', values);
  return { type: 'warning', code: 'providerTokenAlmostExpired', message };
};

/** The provider has refused the connection at some time. */
const refusal: ConnectionFailure = { code: 'providerBadCredentials', message: '' };

/** Time enough to ask somebody for a new one. */
const warningPeriod = 7 * 86_400_000;

export const isTokenCloseToExpire = ({
  tokenExpirationDate: end,
}: Pick<GitProviderConnection, 'tokenExpirationDate'>): boolean =>
  end !== undefined && Date.parse(end) - Date.now() < warningPeriod;

export interface TokenLink {
  readonly kind: 'generate' | 'refresh';
  /** Nothing while something is missing, which `tooltip` names. */
  readonly address?: string | undefined;
  readonly tooltip?: string | undefined;
}

/** Where the person gets the token that the form asks for, unless there is a good one. */
export const findTokenLink = (
  connection: GitProviderConnection,
  status: ConnectionStatus | undefined,
): TokenLink | undefined => {
  const { links } = getLoginForm(connection);
  if (!links) return undefined;
  const isEnding = status?.code === 'providerTokenExpired' || status?.code === 'providerTokenAlmostExpired';
  const isWanted = isEnding || isBlank(connection.accessToken) || connection.error || status?.type === 'error';
  if (!isWanted) return undefined;

  const kind = isEnding ? 'refresh' : 'generate';
  const address = resolveTokenLink(links[kind], connection);
  const { whenIncomplete } = links;
  return { kind, address, tooltip: !address && whenIncomplete ? getText(whenIncomplete) : undefined };
};

/** A place on the person's server lies below that server's own path. Nothing that can't be opened comes back. */
export const resolveTokenLink = (
  link: string,
  { domain, organizationName = '' }: Pick<GitProviderConnection, 'domain' | 'organizationName'>,
): string | undefined => {
  if (link.includes('${organizationName}') && isBlank(organizationName)) return undefined;
  const place = link.replace('${organizationName}', encodeURIComponent(organizationName.trim()));
  if (/^https?:/.test(place)) return place;
  if (isBlank(domain) || findHost(domain) === undefined) return undefined;
  const { origin, basePath } = parseDomain(domain.trim());
  return `${origin}${basePath}/${place}`;
};
