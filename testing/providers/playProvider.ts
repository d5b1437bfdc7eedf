/*
 * Plays scripted exchanges on a local server and runs one provider operation against it. The
 * providers are opened once for the module, and each call points their HTTP client at its own
 * server before it asks.
 */
import type { ProviderOperations } from '../../common/git/providerOperations.ts';
import type { ConnectionData } from '../../common/git/providers.ts';
import { playExchanges, type Exchange, type ExchangeServer } from '../servers/exchanges.ts';
import type { ProviderStage } from './behaviours.ts';
import { openProviders } from './openProviders.ts';

const { ask, http } = openProviders();

interface Scene<Name> {
  readonly stage: Pick<ProviderStage, 'connection' | 'pathBefore' | 'hosts'>;
  readonly exchanges: readonly Exchange[];
  readonly operation: Name;
  readonly request: object;
}

/** Runs an operation with a provider that only knows these exchanges. Returns its result or error, and the requests. */
export const playProvider = async <Name extends keyof ProviderOperations>({
  stage,
  exchanges,
  operation,
  request,
}: Scene<Name>): Promise<
  Pick<ExchangeServer, 'asked' | 'expected' | 'credentials'> & { readonly outcome: unknown }
> => {
  await using server = await playExchanges(exchanges, stage.pathBefore);
  const address = `http://${server.host}:${server.port}`;
  // Set on each call, even if the stage has no hosts: the client is shared, and an empty map
  // replaces the routes of the previous call.
  http.redirects.set({ routesMap: Object.fromEntries((stage.hosts ?? []).map((host) => [`${host}/*`, address])) });
  const connectionData: ConnectionData = {
    id: 'own',
    domain: `${address}/base`,
    connectWith: 'token',
    currentRepo: { owner: 'shop', name: 'models' },
    ...stage.connection,
  };
  // A rejection becomes the outcome, so the caller can still compare the requests that led to it.
  const outcome = await ask(operation, { ...request, connectionData } as never).catch((error: unknown) => error);
  return { outcome, asked: server.asked, expected: server.expected, credentials: server.credentials };
};
