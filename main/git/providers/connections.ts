import type { ConnectionData, GitProviderConnection } from '../../../common/git/providers.ts';
import { isRecord } from '../../../model/objects.ts';
import type { Settings } from '../../settings/settings.ts';

export type Tokens = Pick<GitProviderConnection, 'accessToken' | 'refreshToken' | 'accessTokenExpiration'>;

/** The person's accounts at hosting providers, which all windows and instances of the application share. */
export interface ProviderConnections {
  getAll(): readonly GitProviderConnection[];
  save(connection: GitProviderConnection): Promise<void>;
  remove(id: string): Promise<void>;
  /** Marks a connection as refused if it is the stored one. A form may test another token for the same connection. */
  markAsRefused(tried: GitProviderConnection, isRefused: boolean): Promise<void>;
  /** Returns the connection with a valid access token. If there is none, the provider will refuse the next request. */
  freshen(given: ConnectionData): Promise<ConnectionData>;
}

interface ConnectionSources {
  readonly settings: Pick<Settings, 'getSecret' | 'changeSecret'>;
  readonly renewTokens: (connection: GitProviderConnection) => Promise<Tokens>;
}

const key = 'gitProviderConnections';

export const createConnections = ({ settings, renewTokens }: ConnectionSources): ProviderConnections => {
  const getAll = () => toList(settings.getSecret(key));
  const find = (id: string) => getAll().find((connection) => connection.id === id);
  const change = (toConnections: (before: readonly GitProviderConnection[]) => readonly GitProviderConnection[]) =>
    settings.changeSecret(key, (before) => toConnections(toList(before)));
  const update = (id: string, changes: Partial<GitProviderConnection>) =>
    change((all) => all.map((connection) => (connection.id === id ? { ...connection, ...changes } : connection)));

  // A refresh token can be used only once, so all that need it meanwhile wait for the same answer.
  const renewals = new Map<string, Promise<GitProviderConnection>>();
  const renew = async (connection: GitProviderConnection) => {
    try {
      const tokens = await renewTokens(connection);
      await update(connection.id, tokens);
      return { ...connection, ...tokens };
    } catch {
      // Another instance may have renewed the token in the meantime.
      return find(connection.id) ?? connection;
    }
  };

  return {
    getAll,
    save: (connection) =>
      change((all) =>
        all.some(({ id }) => id === connection.id)
          ? all.map((former) => (former.id === connection.id ? connection : former))
          : [...all, connection],
      ),
    remove: (id) => change((all) => all.filter((connection) => connection.id !== id)),
    markAsRefused: async (tried, isRefused) => {
      const kept = find(tried.id);
      const isSame = kept?.accessToken === tried.accessToken && kept?.password === tried.password;
      if (kept && isSame && (kept.error ?? false) !== isRefused) await update(kept.id, { error: isRefused });
    },
    freshen: async (given) => {
      const stored = find(given.id);
      if (given.connectWith !== 'oAuth' || !stored?.refreshToken) return given;
      if (!hasExpired(stored)) return { ...given, ...stored };
      const renewal = renewals.get(stored.id) ?? renew(stored).finally(() => renewals.delete(stored.id));
      renewals.set(stored.id, renewal);
      return { ...given, ...(await renewal) };
    },
  };
};

const toList = (value: unknown): readonly GitProviderConnection[] =>
  Array.isArray(value) ? (value as readonly GitProviderConnection[]).filter(isRecord) : [];

const hasExpired = ({ accessTokenExpiration: end }: GitProviderConnection): boolean =>
  end !== undefined && end < Math.round(Date.now() / 1000);
