/*
 * Connects to Couchbase through its optional client, and narrows that to listing buckets, querying
 * and closing. The typed host becomes two addresses, one for the REST interface and one for the
 * client's key-value protocol; only the second is used for connecting. Failures are reworded on
 * the way: those of connecting and listing name the address and the time, those of queries carry
 * the server's message and number, by which callers tell them apart with `hasCode`.
 */
import type { CouchbaseConnection } from '../../../config/connections/builtInConnections.ts';
import type { ServiceContext } from '../../../formats/databases/service.ts';
import type { Values } from '../../../formats/drafts/draft.ts';
import { escapeV6IpForURL } from '../escapeV6IpForURL.ts';
import { importCouchbase } from '../../plugins/modulesForPlugins.ts';
import { createConnectionFailure, getConnectTime, getMessage } from '../serviceFailures.ts';

/** The part of the vendor's client that is used. */
export interface Cluster {
  listBuckets(): Promise<readonly BucketSettings[]>;
  /** An error of the server has the server's number as its `code`. */
  query(statement: string, parameters?: readonly unknown[]): Promise<readonly Values[]>;
  close(): Promise<void>;
}

export interface BucketSettings extends Values {
  readonly name: string;
}

/** The client is large and native, so the application also works without it, and compiles without its types. */
interface Client {
  connect(
    address: string,
    options: object,
  ): Promise<{
    buckets(): { getAllBuckets(options: object): Promise<readonly BucketSettings[]> };
    query(statement: string, options: object): Promise<{ readonly rows: readonly Values[] }>;
    close(): Promise<void>;
  }>;
}

export const connectCluster = async ({ connection, settings }: ServiceContext): Promise<Cluster> => {
  const { couchbase_username: username = '', couchbase_password: password = '' } = connection as CouchbaseConnection;
  const client = (await importCouchbase().catch((cause: Error) => {
    const missing =
      'The client for Couchbase isn’t installed. Run "npm install couchbase" in the application’s folder.';
    // A complaint about OpenSSL means that the client is there but can't load, so it passes
    // unchanged. Any other failure is reported as a missing client, with its cause attached.
    throw /OpenSSL/.test(cause.message) ? cause : new Error(missing, { cause });
  })) as Client;

  // In milliseconds, as the division by 1000 in the message below shows. Queries have the longer
  // limit of the settings for themselves.
  const connectTime = getConnectTime(settings.queryRequestTimeout);
  const timeouts = { bootstrapTimeout: connectTime, connectTimeout: connectTime, resolveTimeout: connectTime };
  const address = getAddresses(connection).keyValue;
  // The client's bare "unambiguous timeout" would tell a person neither which server was silent
  // nor for how long.
  const refuse = (error: unknown): never => {
    throw createConnectionFailure(
      getMessage(error).replace(
        /^(un)?ambiguous timeout$/,
        `${address} gave no answer for ${connectTime / 1000} seconds.`,
      ),
    );
  };
  const cluster = await client.connect(address, { username, password, timeouts }).catch(refuse);

  return {
    listBuckets: () => cluster.buckets().getAllBuckets({ timeout: connectTime }).catch(refuse),
    query: (statement, parameters = []) =>
      cluster
        .query(statement, { parameters, timeout: settings.queryRequestTimeout })
        .then(({ rows }) => rows, failWithServersWords),
    close: () => cluster.close(),
  };
};

/** People paste more than a name as host: the console's address, or the one for clients. */
export const getAddresses = ({ host: typed = '', port, kv_port }: CouchbaseConnection) => {
  // Takes the scheme, host and port, and drops any path. An IPv6 address keeps its brackets, since
  // its colons would otherwise be taken for the start of a port.
  const [, scheme = '', host = '', ownPort] =
    /^(?:(\w+):\/\/)?(\[.*\]|[^:/?]*)(?::(\d+))?/.exec(escapeV6IpForURL(typed.trim())) ?? [];
  // A port within the typed address belongs to the protocol of its scheme, and goes before the
  // separate fields. `db1:9000` has no scheme, so 9000 is the REST port, and key-value stays at
  // `kv_port` or 11210.
  const [restPort, keyValuePort] = scheme.startsWith('couchbase')
    ? [port, ownPort ?? kv_port]
    : [ownPort ?? port, kv_port];

  // Either encrypted scheme makes both addresses encrypted, with other default ports. An empty or
  // zero port also falls back to the default.
  return scheme === 'couchbases' || scheme === 'https'
    ? { rest: `https://${host}:${restPort || 18_091}`, keyValue: `couchbases://${host}:${keyValuePort || 11_207}` }
    : { rest: `http://${host}:${restPort || 8091}`, keyValue: `couchbase://${host}:${keyValuePort || 11_210}` };
};

const failWithServersWords = (error: Error & { readonly cause?: Values }): never => {
  const { first_error_code: code, first_error_message: message } = error.cause ?? {};
  // With a number from the server, it did answer, so a "timeout" in the text is then no lost
  // connection.
  const isLost = !code && /timeout|canceled/.test(error.message);
  if (isLost) throw createConnectionFailure(`The server has stopped answering: ${error.message}.`);
  // `code` is undefined if the server gave none, and then matches no list of `queryCodes`.
  throw Object.assign(new Error(String(message || error.message)), { code });
};

export const queryCodes = { noPrimaryIndex: [4000, 12_016], indexExists: [4300], writeFailed: [12_009] };

/**
 * The comparison is strict: a code that arrives as the text "4300" doesn't match the number.
 */
export const hasCode = (error: unknown, codes: readonly unknown[]): boolean =>
  error instanceof Error && 'code' in error && codes.includes(error.code);
