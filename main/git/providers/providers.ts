/*
 * Puts one interface before the clients of the hosting providers, and picks the client by the
 * connection's `provider` at each call. Ordinary operations and `getUser` first pass the
 * connection through `connections.freshen`, then go to `run`, which loads the client's module,
 * creates a client for this one call, and logs and translates failures. `run` also keeps the
 * connection's refused mark in step with the outcome. `connect` and `readPublicFile` go to `run`
 * without `freshen`.
 */
import { readFile } from 'node:fs/promises';
import { createGitError, isLoginRefused } from '../../../common/git/errorCodes.ts';
import type { FilePlace, ProviderOperations } from '../../../common/git/providerOperations.ts';
import type { ConnectionData, GitProviderConnection, GitProviderId } from '../../../common/git/providers.ts';
import { getText } from '../../../config/texts/getText.ts';
import { titleOfProvider } from '../../../config/texts/providerWording.ts';
import { omit } from '../../../model/objects.ts';
import type { HandlerContext } from '../../mainProcess.ts';
import { writeLog } from '../../log/writeLog.ts';
import type { Settings } from '../../settings/settings.ts';
import { createConnections, type ProviderConnections } from './connections.ts';
import { createCertificateError, createExpiryError, explainFailure, type ProviderCall } from './explainFailure.ts';
import { logFailure } from './logFailure.ts';
import type { CreateClient, ProviderClient, ProviderUser } from './providerClient.ts';
import { createSignIn, type SignIn } from './signIn.ts';

/**
 * A module stays loaded after its first import, so calling this for each request costs little.
 */
const github = () => import('./github/github.ts');
const gitlab = () => import('./gitlab/gitlab.ts');
const azureDevOps = () => import('./azureDevOps/azureDevOps.ts');
const bitbucketCloud = () => import('./bitbucketCloud/bitbucketCloud.ts');
const bitbucketServer = () => import('./bitbucketServer/bitbucketServer.ts');

/**
 * The clients by provider. Some serve both a provider's cloud and its servers. Each is loaded when it is first used.
 */
const clients: Readonly<Record<GitProviderId, () => Promise<{ readonly createClient: CreateClient }>>> = {
  github,
  githubServer: github,
  gitlab,
  gitlabServer: gitlab,
  bitbucketCloud,
  bitbucketServer,
  azureDevOps,
};

/** All hosting providers as one: callers needn't know which of them it is. */
export interface Providers {
  readonly connections: ProviderConnections;
  /**
   * Starting a sign-in is left out here, since it is reached through `connect`.
   */
  readonly signIn: Pick<SignIn, 'getProviders' | 'cancel'>;
  /**
   * Rejects with `gitProviderDoesNotSupport` if the provider's client lacks the operation.
   */
  ask<Name extends keyof ProviderOperations>(
    operation: Name,
    request: Parameters<ProviderOperations[Name]>[0] & { readonly connectionData: ConnectionData },
  ): Promise<ReturnType<ProviderOperations[Name]>>;
  /**
   * Resolves to the connection with its tokens and user data added and an old `error` removed. The
   * caller gets the result and has to keep it.
   */
  connect(connection: GitProviderConnection): Promise<GitProviderConnection>;
  getUser(connection: GitProviderConnection): Promise<ProviderUser>;
  readPublicFile(
    request: FilePlace & { readonly providerDetails: Pick<GitProviderConnection, 'provider' | 'domain'> },
  ): ReturnType<ProviderClient['getRepositoryFile']>;
}

interface ProviderSources extends Pick<HandlerContext, 'loadHttp'> {
  readonly settings: Pick<Settings, 'get' | 'getSecret' | 'changeSecret'>;
  readonly signIn?: SignIn;
}

export const createProviders = ({
  settings,
  loadHttp,
  signIn = createSignIn({ settings, loadHttp }),
}: ProviderSources): Providers => {
  const connections = createConnections({ settings, renewTokens: signIn.renewTokens });

  // Uses the connection as given, so a caller whose tokens may have expired must freshen it first.
  const run = async <Answer>(call: ProviderCall, act: (client: ProviderClient) => Promise<Answer>): Promise<Answer> => {
    const { connectionData } = call;
    try {
      // Loading happens inside the `try`, so a module that fails to load is logged and explained
      // like a failed request.
      const [{ createClient }, http] = await Promise.all([clients[connectionData.provider](), loadHttp()]);
      const certificateAuthority = await readAuthority(connectionData);
      const timeout = greetings.has(call.operation) ? greetingTimeout : undefined;
      const client = createClient({ connectionData, http, certificateAuthority, timeout });
      // The `await` keeps a rejection inside this `try`; returning the promise directly would
      // bypass the `catch`.
      const answer = await act(client);
      // The connection works again. A server may refuse a valid login while it starts or is being repaired.
      if (connectionData.error) await connections.markAsRefused(connectionData, false);
      return answer;
    } catch (error) {
      // The original error is logged before the translation replaces it. The login check then
      // needs the translated one.
      logFailure(error, call);
      const explained = explainFailure(error, call);
      if (isLoginRefused(explained)) await connections.markAsRefused(connectionData, true);
      throw explained;
    }
  };

  return {
    connections,
    signIn,
    // `freshen` runs before `run`, so its failures reach the caller without being logged or
    // translated here. The client's method gets the request without the connection, which it
    // already has from its creation.
    ask: async (operation, { connectionData: given, ...request }) => {
      const connectionData = await connections.freshen(given);
      return run({ connectionData, operation, place: request }, (client) => {
        // The method is called detached from its client, so clients must not rely on `this`.
        const act = client[operation] as ((words: object) => Promise<never>) | undefined;
        if (!act) throw createUnsupportedError(connectionData);
        return act(request);
      });
    },
    getUser: async (given) => run({ connectionData: await connections.freshen(given), operation: 'getUser' }, getUser),
    connect: async (given) => {
      // The sign-in comes first because the client needs its tokens. Its errors don't pass through
      // `run`.
      const tokens = given.connectWith === 'oAuth' ? await signIn.start(given) : {};
      // New tokens are spread last and replace the given ones; if the answer has no refresh token,
      // the given one stays. Without `error`, success doesn't call `markAsRefused`.
      const connection = { ...omit(given, ['error']), ...tokens };
      return run({ connectionData: connection, operation: 'connectGitProvider' }, async (client) => {
        const { isScopeValid, ...user } = await getUser(client);
        // Only an explicit `false` is refused: `undefined` means that the provider doesn't report
        // scopes.
        if (isScopeValid === false) throw createScopeError();
        if (hasPassed(user.tokenExpirationDate)) throw createExpiryError(user.tokenExpirationDate);
        await logVersion(client, connection);
        // People who sign in with a password may do so under another name than the account's.
        const { username = user.username } = given.connectWith === 'usernamePassword' ? given : user;
        // `username` comes last, so a typed name wins over the account's. For example, a typed
        // "ann@host" stays although the provider answers "ann".
        return { ...connection, ...user, username };
      });
    },
    readPublicFile: ({ providerDetails, ...file }) => {
      const nobody: ConnectionData = { ...providerDetails, id: '', connectWith: 'token' };
      return run({ connectionData: nobody, operation: 'getPublicRepositoryFile', place: file }, (client) => {
        // Thrown inside `run`, so a missing method is logged and translated like other failures.
        if (!client.getPublicRepositoryFile) throw createUnsupportedError(nobody);
        return client.getPublicRepositoryFile(file);
      });
    },
  };
};

/** These only ask who the person is. A host that is silent then is out of reach. */
const greetings: ReadonlySet<string> = new Set(['getUser', 'connectGitProvider']);
/** Milliseconds. */
const greetingTimeout = 10_000;

/**
 * Read anew for each call, so a replaced certificate counts from the next request on. If the file
 * can't be read, the call fails instead of going on without the certificate.
 */
const readAuthority = async (connectionData: ConnectionData): Promise<string | undefined> => {
  const { useCustomCa, sslCustomCaPath } = connectionData;
  if (!useCustomCa || !sslCustomCaPath) return undefined;
  return readFile(sslCustomCaPath, 'utf8').catch(() => {
    throw createCertificateError({ connectionData });
  });
};

/** Reads the user. Some web pages ask for a login with a successful status, so an answer without a name is an error. */
const getUser = async (client: ProviderClient): Promise<ProviderUser> => {
  const user = await client.getUser();
  if (user.username) return user;
  const message = getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECTION_ERROR_HOST');
  throw createGitError('providerHostIssue', message);
};

/**
 * A missing date counts as not passed, and so does an unreadable one, because comparing `NaN`
 * gives false.
 */
const hasPassed = (date: string | undefined): date is string => date !== undefined && Date.parse(date) < Date.now();

/**
 * The version is only for the log: if the client can't report it or the request is rejected,
 * connecting goes on.
 */
const logVersion = async (client: ProviderClient, { provider }: GitProviderConnection): Promise<void> => {
  const version = await client.getServerVersion?.().catch(() => undefined);
  if (version) writeLog({ kind: 'info', data: `Connected to ${provider}, server version: ${version}` });
};

const createScopeError = (): Error =>
  createGitError('providerTokenScopesIssue', getText('GIT_PROVIDER_CONNECTIONS_MODAL_CONNECTION_ERROR_SCOPES'));

const createUnsupportedError = ({ provider }: Pick<ConnectionData, 'provider'>): Error =>
  createGitError('gitProviderDoesNotSupport', `${titleOfProvider(provider)} doesn’t offer this.`);
