/*
 * Translates a stored connection into what the MongoDB driver takes: servers, an address and
 * client options. A host may be a whole pasted address, so parseHost takes it apart for the server
 * list, the SRV check and the own database, while withPastedLogin takes the login from it.
 * getClientOptions puts the parts together, and the order counts: the login comes after the TLS
 * options, so an X.509 login turns TLS on even if no SSL type is set.
 */
import { isIPv6 } from 'node:net';
import type { MongoClientOptions, ReadPreferenceMode } from 'mongodb';
import {
  mongoDbAuthTypes,
  type MongoDbConnection,
  mongoDbConnectionTypes,
} from '../../../config/connections/builtInConnections.ts';
import { parseMongoDbUri } from '../../../config/connections/mongoDbUri.ts';
import { escapeV6IpForURL } from '../escapeV6IpForURL.ts';
import { readAuthority, readCertificate } from '../readCertificate.ts';

export interface Server {
  readonly host: string;
  readonly port: number;
}

/** People paste more than a name as host: "mongodb://db.example:27018/shop". */
const parseHost = (typed = '') => {
  const [, scheme = '', address = '', database = ''] =
    /^(mongodb(?:\+srv)?:\/\/)?(?:.*@)?([^/?]*)\/?([^?]*)/.exec(typed.trim()) ?? [];
  // A bare IPv6 address stays whole, since its last group would pass for a port. Otherwise
  // brackets and port are split off: "[::1]:27018" gives "::1" and "27018".
  const [, host = address, port] = isIPv6(address) ? [] : (/^\[?(.*?)\]?(?::(\d+))?$/.exec(address) ?? []);

  return { host, port, database: decodeURIComponent(database), isSrv: scheme.includes('srv') };
};

/**
 * Both cases give objects with host and port. With the type for several servers the list may be
 * empty, which connect refuses.
 */
const listTyped = (connection: MongoDbConnection) =>
  connection.connectionType === mongoDbConnectionTypes.multiple ? (connection.hosts ?? []) : [connection];

export const listServers = (connection: MongoDbConnection): readonly Server[] =>
  listTyped(connection).map((typed) => {
    // A port within the pasted host counts more than the separate one, which is only the default
    // here.
    const { host, port = typed.port } = parseHost(typed.host);
    // An empty port, 0 or a text that is no number becomes 27017.
    return { host: host || 'localhost', port: Number(port) || 27_017 };
  });

/** The connection with the login that a pasted host contains, unless the form has one. */
const withPastedLogin = (connection: MongoDbConnection): MongoDbConnection => {
  const { authType = mongoDbAuthTypes.none, mongodb_username, mongodb_auth_source } = connection;
  // A login type without a user name counts as no login, so the pasted one may fill the gap.
  const hasNone =
    authType === mongoDbAuthTypes.none || (authType === mongoDbAuthTypes.userPassword && !mongodb_username);
  // Of several hosts, the first with an @ provides the login for all.
  const pasted = hasNone
    ? listTyped(connection)
        .find(({ host }) => host?.includes('@'))
        ?.host?.trim()
    : undefined;
  const login = pasted && parseMongoDbUri(/^mongodb(\+srv)?:\/\//i.test(pasted) ? pasted : `mongodb://${pasted}`);
  if (!login || login.authType === mongoDbAuthTypes.none) return connection;

  // Only settings of the login are taken over. The lookahead keeps mongodb_database out, so the
  // pasted database can't replace the one in the connection.
  const isOfLogin = ([key]: [string, unknown]) => /^(auth|mongodb_(?!database)|ldap_|x509_)/.test(key);
  const own = Object.fromEntries(Object.entries(login).filter(isOfLogin));
  // Later entries win: the pasted login replaces that of the connection, but an auth source that
  // was set there is put back.
  return { ...connection, ...own, ...(mongodb_auth_source && { mongodb_auth_source }) };
};

export const isSrv = ({ srv, host }: MongoDbConnection): boolean => srv === true || parseHost(host).isSrv;

/** The address never contains a login, so messages may quote it. */
export const getUrl = (servers: readonly Server[], { srv = false } = {}): string =>
  srv
    ? `mongodb+srv://${servers[0]?.host}/`
    : `mongodb://${servers.map(({ host, port }) => `${escapeV6IpForURL(host)}:${port}`).join(',')}/`;

/** The database that a person has limited the connection to. */
export const getOwnDatabase = ({ host, mongodb_database }: MongoDbConnection): string =>
  parseHost(host).database || (mongodb_database ?? '').trim();

/**
 * directConnection is passed on only for a single server without SRV, because the driver refuses
 * to combine it with several hosts or an SRV address.
 */
export const getClientOptions = async (connection: MongoDbConnection): Promise<MongoClientOptions> => {
  const { replicaSet, readPreference, directConnection, loadBalanced } = connection;

  return {
    readPreference: (readPreference || 'primaryPreferred') as ReadPreferenceMode,
    ...(replicaSet && { replicaSet }),
    ...(directConnection && listServers(connection).length === 1 && !isSrv(connection) && { directConnection }),
    ...(loadBalanced && { loadBalanced }),
    ...(await getTlsOptions(connection)),
    ...(await getLogin(withPastedLogin(connection))),
  };
};

const getLogin = async (connection: MongoDbConnection): Promise<MongoClientOptions> => {
  const { authType, authMechanism, x509_username, x509_tlsCertificateKeyFile } = connection;
  // LDAP, X.509 and AWS users are known outside the server's own databases, which MongoDB
  // addresses as $external.
  const external = { authSource: '$external' };
  switch (authType) {
    case mongoDbAuthTypes.userPassword:
      return {
        auth: { username: connection.mongodb_username ?? '', password: connection.mongodb_password ?? '' },
        authSource: connection.mongodb_auth_source || 'admin',
        ...(authMechanism && { authMechanism }),
      };
    case mongoDbAuthTypes.ldap:
      return {
        ...external,
        authMechanism: 'PLAIN',
        auth: { username: connection.ldap_username ?? '', password: connection.ldap_password ?? '' },
      };
    case mongoDbAuthTypes.x509:
      return {
        ...external,
        authMechanism: 'MONGODB-X509',
        tls: true,
        ...(x509_username && { auth: { username: x509_username, password: undefined } }),
        ...(x509_tlsCertificateKeyFile && { tlsCertificateKeyFile: x509_tlsCertificateKeyFile }),
        ...(connection.clientKeyPassword && { passphrase: connection.clientKeyPassword }),
      };
    case mongoDbAuthTypes.aws: {
      // The credentials are fetched before a client exists, so missing ones fail here with their
      // own message. The provider then hands out the same ones each time.
      const credentials = await getAwsCredentials(connection);
      return {
        ...external,
        authMechanism: 'MONGODB-AWS',
        authMechanismProperties: { AWS_CREDENTIAL_PROVIDER: async () => credentials },
      };
    }
    default:
      return {};
  }
};

const getAwsCredentials = async (connection: MongoDbConnection) => {
  const {
    mongodb_aws_access_key_id: accessKeyId = '',
    mongodb_aws_secret_access_key: secretAccessKey = '',
    mongodb_aws_session_token: sessionToken,
  } = connection;
  // One of the two keys is enough to use the entered values. Without both, the AWS library is
  // loaded and reads the local profile files.
  if (accessKeyId || secretAccessKey) return { accessKeyId, secretAccessKey, ...(sessionToken && { sessionToken }) };

  const { fromIni } = await import('@aws-sdk/credential-providers');
  return fromIni()().catch((cause: unknown) => {
    throw new Error('Missing MongoDB AWS credentials', { cause });
  });
};

const getTlsOptions = async (connection: MongoDbConnection): Promise<MongoClientOptions> => {
  const { sslType, certAuthority, clientCert, clientPrivateKey, clientKeyPassword } = connection;
  // Node replaces its default authorities by a given ca, so the option is left out entirely if
  // there is none.
  const getAuthority = async () => (certAuthority ? { ca: [await readAuthority(certAuthority)] } : {});
  switch (sslType) {
    case 'Unvalidated':
      return { tls: true, tlsAllowInvalidCertificates: true, tlsAllowInvalidHostnames: true };
    case 'SYSTEMCA':
      return { tls: true };
    case 'Server validation':
      return { tls: true, ...(await getAuthority()) };
    case 'IFAVAILABLE':
    case 'Server and client validation':
      return {
        tls: true,
        ...(await getAuthority()),
        // A single file often contains both the certificate and its key.
        ...(clientCert && {
          cert: await readCertificate(clientCert),
          key: await readCertificate(clientPrivateKey || clientCert),
        }),
        ...(clientKeyPassword && { passphrase: clientKeyPassword }),
      };
    default:
      return {};
  }
};
