import type { CommonOperations, SpecialOperations } from '../../../common/git/providerOperations.ts';
import type { ConnectionData } from '../../../common/git/providers.ts';
import type { HttpClient } from '../../http/httpClient.ts';

/**
 * The operations of one provider for a connection and a repository. A client stores nothing between calls, and throws
 * the errors of its requests, which `explainFailure.ts` translates for all providers.
 */
export interface ProviderClient extends Answering<CommonOperations>, Partial<Answering<SpecialOperations>> {
  getUser(): Promise<ProviderUser>;
  /** Returns the server's version, if the provider reports it. */
  getServerVersion?(): Promise<string | undefined>;
  /** Reads a file from a public repository, without credentials. */
  getPublicRepositoryFile?: Answering<CommonOperations>['getRepositoryFile'];
}

type Answering<Operations> = {
  readonly [Name in keyof Operations]: Operations[Name] extends (request: infer Request) => infer Answer
    ? (request: Request) => Promise<Answer>
    : never;
};

export interface ProviderUser {
  readonly username: string;
  readonly userId?: string;
  readonly displayName?: string;
  /** For a personal access token, whether it has the required scope, if the provider reports it. */
  readonly isScopeValid?: boolean;
  /** The expiry date in ISO format. */
  readonly tokenExpirationDate?: string;
}

export interface ClientContext {
  readonly http: HttpClient;
  readonly connectionData: ConnectionData;
  /** The certificate authority in PEM format, if the connection has its own. */
  readonly certificateAuthority?: string;
  /** Milliseconds for requests that don't name their own. */
  readonly timeout?: number;
}

export type CreateClient = (context: ClientContext) => ProviderClient;

/** If a pull request has more than one page of events, this number of its newest ones is shown below the first page. */
export const mostRecentEvents = 10;
