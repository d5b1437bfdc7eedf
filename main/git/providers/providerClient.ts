import type { CommonOperations, SpecialOperations } from '../../../common/git/providerOperations.ts';
import type { ConnectionData } from '../../../common/git/providers.ts';
import type { HttpClient } from '../../http/httpClient.ts';

/**
 * One provider's way to do what all of them can, for one connection and repository. It keeps nothing between calls, and
 * throws what its requests throw: `explainFailure.ts` finds the words, once for all.
 */
export interface ProviderClient extends Answering<CommonOperations>, Partial<Answering<SpecialOperations>> {
  getUser(): Promise<ProviderUser>;
  /** Where the server tells it. */
  getServerVersion?(): Promise<string | undefined>;
  /** From a public repository, with a connection that has no credentials. */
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
  /** Of a personal access token, where the provider tells: whether it may do what is asked of it. */
  readonly isScopeValid?: boolean;
  /** An ISO date. */
  readonly tokenExpirationDate?: string;
}

export interface ClientContext {
  readonly http: HttpClient;
  readonly connectionData: ConnectionData;
  /** In PEM form, where the connection names one. */
  readonly certificateAuthority?: string;
}

export type CreateClient = (context: ClientContext) => ProviderClient;

/** Beside the first page of a pull request's story that has more, this many of its newest entries are shown. */
export const mostRecentEvents = 10;
