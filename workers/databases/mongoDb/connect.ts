/*
 * Opens a MongoDB client, directly or through an SSH tunnel, and turns the driver's errors into
 * messages for a person. connect builds the options once, and both ways end in openClient, which
 * hands out a client only after a ping was answered and closes it otherwise. Behind SSH, each
 * server that is tried gets its own tunnel and client. explainLoss serves the time after that,
 * when a working connection breaks.
 */
import { isIP } from 'node:net';
import { checkServerIdentity } from 'node:tls';
import {
  MongoClient,
  type MongoClientOptions,
  MongoNetworkError,
  MongoNetworkTimeoutError,
  MongoServerSelectionError,
} from 'mongodb';
import { isCancellation } from '../../../common/cancellation.ts';
import { mongoDbAuthTypes, type MongoDbConnection } from '../../../config/connections/builtInConnections.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { ServiceContext } from '../../../formats/databases/service.ts';
import { omit } from '../../../model/objects.ts';
import { trustSystemCertificates } from '../../http/systemCertificates.ts';
import { createConnectionFailure, getConnectTime, getMessage } from '../serviceFailures.ts';
import type { TunnelSettings } from '../ssh/sshTunnel.ts';
import { getClientOptions, getUrl, isSrv, listServers, type Server } from './clientSettings.ts';

/**
 * Whoever receives this has to end it through its own close, since closing only the client would
 * leave a tunnel open.
 */
export interface Connected {
  readonly client: MongoClient;
  /** Also closes the tunnel. */
  close(): Promise<void>;
}

/** Creates a client that is connected and logged in. */
export const connect = async ({ connection: given, settings, log }: ServiceContext): Promise<Connected> => {
  const connection = given as MongoDbConnection;
  // Thrown outside the try block, so the error keeps its customMsgCode and doesn't become a
  // connection failure.
  if (connection.useFle || connection.authType === mongoDbAuthTypes.kerberos) {
    const customMsgCode = 'MODAL_WINDOW___ERROR_MONGODB_RE_UNSUPPORTED_CONNECTION_TYPE';
    throw Object.assign(new Error(getText(customMsgCode)), { customMsgCode });
  }

  try {
    const connectTime = getConnectTime(settings.queryRequestTimeout);
    const options: MongoClientOptions = {
      ...(await getClientOptions(connection)),
      connectTimeoutMS: connectTime,
      serverSelectionTimeoutMS: connectTime,
      socketTimeoutMS: settings.queryRequestTimeout,
      // A second attempt would double the time until the person learns that a server doesn't answer.
      retryReads: false,
      // Some cloud services are compatible with MongoDB, but refuse writes that could be repeated.
      retryWrites: false,
    };
    const servers = listServers(connection);
    if (servers.length === 0) throw new Error('The connection names no server.');
    // An SRV address turns TLS on by itself, so it counts here even if the options don't mention
    // TLS.
    if (options.tls || isSrv(connection)) trustSystemCertificates();
    // The options also hold auth with the password, so only these four are picked for the log.
    const { authMechanism, authSource, tls, readPreference } = options;
    log('info', 'Reverse-Engineering connection params', { servers, authMechanism, authSource, tls, readPreference });

    // Without await, a rejection would leave the function without passing the catch block below.
    return connection.useSshTunel
      ? await connectThroughSsh(connection, servers, options)
      : await openClient(getUrl(servers, { srv: isSrv(connection) }), options);
  } catch (error) {
    // A cancellation goes on unchanged, so it isn't logged or shown as a failed connection.
    if (isCancellation(error)) throw error;
    log('error', 'MongoDB client connection error', getMessage(error));
    if (getMessage(error).includes('reports maximum wire version')) {
      throw Object.assign(new Error('MongoDB server version: below 4.4 is not supported'), {
        code: 'unsupportedVersion',
      });
    }
    // Only the driver's bare "connection 1 to db:27017 closed" is replaced by this sentence. Other
    // messages stay as they are.
    const hungUp = 'The server closed the connection without a word. It may want other SSL settings.';
    throw createConnectionFailure(getMessage(error).replace(/^connection \S+ to \S+ closed$/, hungUp), error);
  }
};

const openClient = async (url: string, options: MongoClientOptions): Promise<Connected> => {
  const client = new MongoClient(url, options);
  try {
    // Whichever settles first decides. A refusal that comes after the client has connected changes
    // nothing, because the race is over.
    await Promise.race([client.connect(), whenRefused(client)]);
    await client.db('admin').command({ ping: 1 });
    return { client, close: () => client.close() };
  } catch (error) {
    // Otherwise the driver would go on watching the servers in the background.
    await client.close();
    throw error;
  }
};

/** Fails as soon as all addresses have refused. The driver itself would continue until its time limit. */
const whenRefused = (client: MongoClient): Promise<never> =>
  new Promise((_resolve, reject) => {
    // The driver repeats its heartbeats, so addresses are collected in a set: with two hosts, two
    // refusals by the same one aren't enough.
    const refusing = new Set<string>();
    client.on('serverHeartbeatFailed', ({ connectionId, failure: { cause } }) => {
      if ((cause as NodeJS.ErrnoException | undefined)?.code !== 'ECONNREFUSED') return;
      refusing.add(connectionId);
      if (refusing.size >= client.options.hosts.length) reject(cause as Error);
    });
  });

/**
 * Connects to the servers one by one through the tunnel, until one accepts writes. The members of a replica set refer
 * to each other by addresses that are only valid behind the SSH server, and a driver that uses those would leave the
 * tunnel.
 */
const connectThroughSsh = async (
  connection: MongoDbConnection,
  servers: readonly Server[],
  options: MongoClientOptions,
): Promise<Connected> => {
  if (isSrv(connection)) throw new Error('A tunnel needs the servers by name. List them in place of their DNS record.');

  // A server that answers but takes no writes is kept in reserve, since it can still be read.
  let secondary: Connected | undefined;
  let failure: unknown;
  for (const server of servers) {
    try {
      const connected = await openTunnelled(getTunnelSettings(connection, server), options);
      const { ismaster } = await connected.client.db('admin').command({ isMaster: 1 });
      // If the first server is a secondary and the second accepts writes, the first is closed here
      // and the second returned. If the second can't be reached, the loop ends with the first.
      await secondary?.close();
      if (ismaster) return connected;
      secondary = connected;
    } catch (error) {
      failure = error;
    }
  }
  if (secondary) return secondary;
  // connect has made sure that there is at least one server, so without a secondary a failure is
  // set here.
  throw failure;
};

const openTunnelled = async (settings: TunnelSettings, options: MongoClientOptions): Promise<Connected> => {
  const { openTunnel } = await import('../ssh/sshTunnel.ts');
  const tunnel = await openTunnel(settings);
  // TLS allows only names as servername, so an IP address goes without one.
  const { host } = settings;
  // The certificate has the name of the server, not that of the tunnel's end.
  const naming: MongoClientOptions = {
    ...(!isIP(host) && { servername: host }),
    ...(!options.tlsAllowInvalidHostnames && {
      checkServerIdentity: (_end, shown) => checkServerIdentity(host, shown),
    }),
  };
  try {
    // With the name of the replica set, the driver would look for its members, so that is removed
    // and the connection stays with the tunnel's end. A direct connection can't be combined with
    // loadBalanced, so it is switched off for that.
    const direct = { ...omit(options, ['replicaSet']), directConnection: !options.loadBalanced, ...naming };
    const { client } = await openClient(getUrl([tunnel.options]), direct);
    // The tunnel closes after the client, and also if closing the client fails.
    return { client, close: () => client.close().finally(tunnel.close) };
  } catch (error) {
    // Asked before the tunnel is closed. What went wrong in the tunnel itself takes the place of
    // the driver's error.
    const failure = tunnel.getFailure();
    await tunnel.close();
    throw failure ? new Error(failure) : error;
  }
};

const getTunnelSettings = (connection: MongoDbConnection, server: Server): TunnelSettings => ({
  ...server,
  sshTunnelHostname: connection.sshAddress ?? '',
  sshTunnelPort: connection.sshPort,
  sshTunnelUsername: connection.sshUserName ?? '',
  sshAuthMethod: connection.sshAuthMethod || 'IDENTITY_FILE',
  sshTunnelIdentityFile: connection.privateKey?.trim(),
  sshTunnelPassphrase: connection.sshPrivateKeyPassphrase,
  sshTunnelPassword: connection.sshPassword || connection.clientKeyPassword,
});

/** The driver's own message only has numbers of its connections. */
export const explainLoss = ({ settings }: ServiceContext, error: unknown): unknown => {
  // This has to come first, because the timeout error is a subclass of MongoNetworkError and would
  // get the other message.
  if (error instanceof MongoNetworkTimeoutError) {
    return createConnectionFailure(
      `The server gave no answer for ${settings.queryRequestTimeout / 1000} seconds.`,
      error,
    );
  }
  // Any other error is returned unchanged, so callers can pass everything they catch.
  const isLost = error instanceof MongoNetworkError || error instanceof MongoServerSelectionError;
  return isLost ? createConnectionFailure(`The connection to the server broke off: ${error.message}`, error) : error;
};
