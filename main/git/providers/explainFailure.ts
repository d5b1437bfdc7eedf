import { createGitError, type GitErrorCode } from '../../../common/git/errorCodes.ts';
import { cloudDomains } from '../../../common/git/providerAddress.ts';
import type { RepositoryPlace } from '../../../common/git/providerOperations.ts';
import type { ConnectionData } from '../../../common/git/providers.ts';
import { findText, getTargetText, getText } from '../../../config/texts/getText.ts';
import { titleOfProvider, wordingOfProvider } from '../../../config/texts/providerWording.ts';
import { isResponseError, type HttpResponseError } from '../../http/responses.ts';
import { createTakenError } from './checkFileIsUnchanged.ts';
import { createPageError, isWebPage } from './webPage.ts';

export interface ProviderCall {
  readonly connectionData: ConnectionData;
  /** The name of the operation. */
  readonly operation: string;
  /** The repository of the request, if it names one. */
  readonly place?: Partial<RepositoryPlace>;
}

/**
 * Translates a provider's refusal or a broken connection into an error with a code, and with a message that says what
 * to do. Errors that a client has already explained, and unknown ones, are returned unchanged.
 */
export const explainFailure = (error: unknown, call: ProviderCall): unknown => {
  if (isResponseError(error)) return explainResponse(error, call);
  const code = error instanceof Error && 'code' in error ? String(error.code) : '';
  if (code === 'ERR_SSL_WRONG_VERSION_NUMBER') {
    const provider = titleOfProvider(call.connectionData.provider);
    return createGitError(
      'providerHostIssue',
      `${provider} doesn’t answer by https at this address. If it has none, begin the address with “http://”.`,
    );
  }
  if (['ENOTFOUND', 'EAI_AGAIN', 'ERR_INVALID_URL'].includes(code)) {
    const { provider, domain: url } = call.connectionData;
    // An address that has worked before, or is the same for everybody, isn't mistyped.
    const isTyped = code === 'ERR_INVALID_URL' || (isConnecting(call) && cloudDomains[provider] === undefined);
    return isTyped
      ? createGitError('providerHostIssue', getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECTION_ERROR_HOST'))
      : createGitError('remoteUnreachable', getText('GIT_ERROR_REMOTE_UNREACHABLE', { url }));
  }
  return certificateFault.test(code) ? createCertificateError(call) : error;
};

const isConnecting = ({ operation }: ProviderCall): boolean => operation === 'connectGitProvider';

const rightsText = (call: ProviderCall) =>
  isConnecting(call) ? 'DATA_SOURCE_MANAGER__ERROR_BAD_CREDENTIALS' : 'DATA_SOURCE_MANAGER__ERROR_WRONG_PERMISSIONS';

/**
 * The codes of TLS libraries for faulty certificates: "DEPTH_ZERO_SELF_SIGNED_CERT", "UNABLE_TO_VERIFY_LEAF_SIGNATURE".
 */
const certificateFault = /CERT|LEAF_SIGNATURE/;

export const createCertificateError = ({ connectionData }: Pick<ProviderCall, 'connectionData'>): Error => {
  const hasOwnAuthority = connectionData.useCustomCa && connectionData.sslCustomCaPath?.trim();
  return createGitError(
    'sslCertificateValidationFailed',
    getText(
      hasOwnAuthority
        ? 'GIT_PROVIDER_ERROR_MODAL_CONNECTION_ERROR_CA_FILE'
        : 'GIT_PROVIDER_ERROR_MODAL_CONNECTION_ERROR_PROVIDE_CA_FILE',
    ),
  );
};

const explainResponse = (error: HttpResponseError, call: ProviderCall): Error => {
  const { connectionData, operation } = call;
  const { status } = error;
  const wording = wordingOfProvider(connectionData.provider);
  const provider = titleOfProvider(connectionData.provider);
  const said = findProviderMessage(error.body);
  const speaker = getText('SAVE_TO_REMOTE_REPOSITORY__UNHANDLED_PROVIDER_ERROR', { providerName: provider });
  const quote = said && `${speaker} ${toSentences(said)}`;
  const fail = (code: GitErrorCode, message: string, added: object = {}) =>
    createGitError(code, message, { status, ...added });

  if (isRateLimited(error)) {
    const retryAfter = getRetryAfter(error);
    const values = { provider, retryAfter };
    return fail('providerRateLimitError', getTargetText(wording, 'GIT_PROVIDER_RATE_LIMIT_ERROR_MESSAGE', values), {
      retryAfter,
    });
  }
  if (status < 500 && isSentOnToHttps(error, connectionData)) {
    return fail(
      'providerHostIssue',
      `${provider} sends this address on to https, where the login doesn’t follow. Begin the address with “https://”.`,
    );
  }
  switch (lacksRight.test(JSON.stringify(error.body)) ? 403 : status) {
    case 401:
      return expiredToken.test(JSON.stringify(error.body))
        ? fail('providerTokenExpired', `${provider} says that the token has expired. Connect with a new one.`)
        : createCredentialsError(connectionData, { status });
    case 403:
      if (isWebPage(error.body)) return createPageError(error.url);
      if (disabledPasswords.test(said)) {
        const key = 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECTION_ERROR_DISABLED_BASIC_AUTH';
        return fail('basicAuthIsDisabled', getText(key));
      }
      // Only the provider knows whether the permission is missing for the token, its owner or the whole organization.
      return fail('providerPermissionsError', `${getTargetText(wording, rightsText(call))} ${quote}`.trim());
    case 404: {
      const { domain } = connectionData;
      if (isConnecting(call)) {
        const path =
          'Check the host domain name. If the server lies below a path of its host, that belongs to it, too.';
        return fail('providerHostIssue', `${provider} doesn’t answer at ${domain}. ${path}`);
      }
      const repository = findRepository(call);
      if (repository.length === 0) break;
      const repositoryUrl = [domain, ...repository].join('/');
      return fail('providerHostIssue', getTargetText(wording, 'GIT_ERROR_REPOSITORY_NOT_FOUND', { repositoryUrl }));
    }
    case 410:
      return fail(
        'gitProviderDoesNotSupport',
        `${provider} no longer offers this. A newer version of this application may know what took its place. ${quote}`.trim(),
      );
    case 409:
      if (operation !== 'mergePR')
        return fail('requestConflictError', said || getTargetText(wording, 'GIT_ERROR_REQUEST_CONFLICT'));
      break;
    default:
  }
  if (operation === 'createCommitInRemoteRepository' && takenName.test(said)) return createTakenError();
  const kind = [status, error.statusText].join(' ').trim();
  const silence =
    status < 500
      ? `${provider} has refused this (${kind}).`
      : `${provider} can’t answer now (${kind}). Try again later.`;
  // Each provider uses another status when it refuses a merge.
  if (operation === 'mergePR' && status < 500) return fail('providerMergePRIssue', said || silence);
  return Object.assign(new Error(quote || silence), { status });
};

/** Some providers write empty lines between sentences, and leave out the last full stop. */
const toSentences = (said: string): string => said.trim().replace(/\.*\s*\n\s*\n\s*/g, '. ');

/** Whether the request was redirected to https. The login isn't sent there, so the server refuses it. */
const isSentOnToHttps = ({ url }: HttpResponseError, { domain }: ConnectionData): boolean =>
  /^http:/i.test(domain) && url.startsWith('https:') && new URL(url).hostname === new URL(domain).hostname;

export const createCredentialsError = (connectionData: ConnectionData, added: object = {}): Error => {
  const { provider, connectWith } = connectionData;
  const values = { provider: titleOfProvider(provider) };
  const message =
    connectWith === 'usernamePassword'
      ? getTargetText(wordingOfProvider(provider), 'GIT_PROVIDER_CONNECTIONS_MODAL_CONNECTION_ERROR_USERNAME_PASSWORD')
      : findText(wordingOfProvider(provider), 'GIT_ERROR_PROVIDER_BAD_CREDENTIALS', values);
  return findExpiry(connectionData) ?? createGitError('providerBadCredentials', message ?? '', added);
};

/** Bitbucket Server uses the same status for an invalid token and for a missing permission, which has this name. */
const lacksRight = /\bAuthorisationException\b/;

/**
 * "The Personal Access Token used has expired", "Token is expired." Bitbucket Cloud's message must not match, since it
 * is the same for every refusal: "Token is invalid, expired, or not supported for this endpoint".
 */
const expiredToken = /\btoken\b[^.",]{0,20}\bexpired\b/i;

/** GitHub reports an existing file by the missing hash of the version to replace: "sha" wasn't supplied. */
const takenName = /already exists|"sha" wasn't supplied/i;

/** "Basic Authentication has been disabled on this instance." */
const disabledPasswords = /\bbasic auth\w* .*disabled/i;

/** If the token has an expiry date that has passed, this is the reason for the refusal, and not a typing error. */
const findExpiry = ({ tokenExpirationDate }: ConnectionData): Error | undefined =>
  tokenExpirationDate && Date.parse(tokenExpirationDate) < Date.now()
    ? createExpiryError(tokenExpirationDate)
    : undefined;

export const createExpiryError = (expirationDate: string): Error => {
  const tokenExpirationDate = new Date(expirationDate).toLocaleDateString();
  const message = getText('GIT_PROVIDER_ERROR_MODAL_OPEN_CONNECTION_ERROR_TOKEN_EXPIRED', {
    tokenExpirationDate,
  });
  return createGitError('providerTokenExpired', message, { expirationDate });
};

/** The owner and the name of the repository. Undefined where something else was asked for. */
const findRepository = ({ connectionData: { targetRepoData, currentRepo }, place }: ProviderCall) => {
  const { owner, name } = targetRepoData ?? currentRepo ?? {};
  return [place?.repoOwner ?? owner, place?.repoName ?? name].filter(Boolean);
};

/** GitHub doesn't always use the headers for too many requests. */
const isRateLimited = ({ status, headers, body }: HttpResponseError): boolean =>
  status === 429 ||
  ((status === 401 || status === 403) &&
    (headers['x-ratelimit-remaining'] === '0' ||
      'retry-after' in headers ||
      /\brate limit/i.test(findProviderMessage(body))));

/** Returns the seconds to wait. Servers either send a duration, or the time when requests are allowed again. */
const getRetryAfter = ({ headers }: HttpResponseError): number => {
  const span = Number(headers['retry-after']);
  if (span > 0) return Math.ceil(span);
  const end = Number(headers['x-ratelimit-reset'] ?? headers['ratelimit-reset']);
  return end > 0 ? Math.max(1, Math.ceil(end - Date.now() / 1000)) : defaultWait;
};

const defaultWait = 60;

/**
 * Returns the messages of a provider's refusal: `{ message, errors: [{ message }] }`, `{ error: { message, detail } }`,
 * `{ error_description }`, or lists of them by field. Bitbucket Server adds `vetoes` of checks that prevent a merge.
 */
export const findProviderMessage = (body: unknown): string => [...new Set(findSentences(body))].join('\n');

const findSentences = (value: unknown): readonly string[] => {
  if (typeof value === 'string') return isWebPage(value) ? [] : [value];
  if (Array.isArray(value)) return value.flatMap(findSentences);
  if (typeof value !== 'object' || value === null) return [];
  const {
    message,
    detail,
    error,
    errors,
    vetoes,
    error_description: description,
  } = value as Readonly<Record<string, unknown>>;
  const known = [message, detail, description ?? error, errors, vetoes].filter((part) => part !== undefined);
  return (known.length > 0 ? known : Object.values(value)).flatMap(findSentences);
};
