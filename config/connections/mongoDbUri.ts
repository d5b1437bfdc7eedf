/*
 * Turns a MongoDB connection string into the values of the connection form. One pattern splits the
 * text, the query becomes a map of options, and `readHost`, `readLogin` and `readTls` each derive
 * their part of the result from these pieces. The keys of the options are in lower case, so each
 * lookup has to be as well.
 */
import { withoutEscapes } from '../../common/withoutEscapes.ts';
import {
  mongoDbAuthTypes as auth,
  mongoDbConnectionTypes as kinds,
  type MongoDbConnection,
} from './builtInConnections.ts';
import type { HostAndPort } from './connection.ts';

/** The inputs for a connection string of MongoDB. Nothing for any other text. */
export const parseMongoDbUri = (uri: string): MongoDbConnection | undefined => {
  const found = /^mongodb(\+srv)?:\/\/(?:([^:@]*)(?::(.*))?@)?([^/?@]+)(?:\/([^?]*))?(?:\?(.*))?$/i.exec(uri.trim());
  if (!found) return undefined;

  const [, srv, user = '', password = '', servers = '', path = '', query = ''] = found;
  // Only the first `=` separates name and value, so a value may contain more of them. When a name
  // is repeated, the last one wins.
  const options = new Map(
    query
      .split('&')
      .map((pair) => [pair.replace(/=.*/, '').toLowerCase(), withoutEscapes(pair.replace(/^[^=]*=?/, ''))]),
  );
  const hosts = servers.split(',').map(readHost);
  const database = withoutEscapes(path);
  const replicaSet = options.get('replicaset') ?? '';

  // A replica set makes even one host count as several, because the form only has an input for it
  // there. With SRV the connection stays single, where the form has its `srv` check box.
  return {
    ...(hosts.length > 1 || (replicaSet && !srv)
      ? { connectionType: kinds.multiple, hosts }
      : { connectionType: kinds.single, ...hosts[0] }),
    srv: Boolean(srv),
    replicaSet,
    mongodb_database: database,
    directConnection: options.get('directconnection') === 'true',
    loadBalanced: options.get('loadbalanced') === 'true',
    ...(options.has('readpreference') && { readPreference: options.get('readpreference') }),
    ...readLogin({
      user: withoutEscapes(user),
      password: withoutEscapes(password),
      // The DNS records of a hosted cluster name another database for its users, which is then the default.
      authSource: srv ? '' : database,
      options,
    }),
    ...readTls(options, Boolean(srv)),
  };
};

type Options = ReadonlyMap<string, string>;

const readHost = (server: string): HostAndPort => {
  // Without a port at the end nothing matches and the whole text is the host: `db1` gives port
  // 27017, `[::1]:27018` gives `[::1]` and 27018.
  const [, host = server, port = '27017'] = /^(\[.*\]|[^:]*):(\d+)$/.exec(server) ?? [];
  return { host, port };
};

interface Login {
  readonly user: string;
  readonly password: string;
  /** The database with the users, if the options don't name one. */
  readonly authSource: string;
  readonly options: Options;
}

const readLogin = ({ user, password, authSource, options }: Login): MongoDbConnection => {
  const mechanism = options.get('authmechanism')?.toUpperCase();
  if (mechanism === 'GSSAPI') return { authType: auth.kerberos, kerberos_principal: user };
  if (mechanism === 'PLAIN') return { authType: auth.ldap, ldap_username: user, ldap_password: password };
  if (mechanism === 'MONGODB-X509') {
    return {
      authType: auth.x509,
      x509_username: user,
      x509_tlsCertificateKeyFile: options.get('tlscertificatekeyfile'),
    };
  }
  if (mechanism === 'MONGODB-AWS') {
    return {
      authType: auth.aws,
      mongodb_aws_access_key_id: user,
      mongodb_aws_secret_access_key: password,
      mongodb_aws_session_token: /AWS_SESSION_TOKEN:([^,]*)/.exec(options.get('authmechanismproperties') ?? '')?.[1],
    };
  }
  // This has to follow the mechanisms above, as X.509 and AWS logins may come without a user name.
  if (!user) return { authType: auth.none };

  return {
    authType: auth.userPassword,
    mongodb_username: user,
    mongodb_password: password,
    mongodb_auth_source: options.get('authsource') ?? authSource,
    authMechanism: mechanism === 'SCRAM-SHA-1' || mechanism === 'SCRAM-SHA-256' ? mechanism : 'DEFAULT',
  };
};

const readTls = (options: Options, isSrv: boolean): MongoDbConnection => {
  const certAuthority = options.get('tlscafile');
  const clientCert = options.get('tlscertificatekeyfile');
  const wanted = options.get('tls') ?? options.get('ssl') ?? String(Boolean(isSrv || certAuthority || clientCert));
  if (wanted !== 'true') return { sslType: 'Off' };
  if (['tlsinsecure', 'tlsallowinvalidcertificates'].some((name) => options.get(name) === 'true'))
    return { sslType: 'Unvalidated' };
  if (!clientCert) return certAuthority ? { sslType: 'Server validation', certAuthority } : { sslType: 'SYSTEMCA' };

  const clientKeyPassword = options.get('tlscertificatekeyfilepassword');
  // The option names one file for both certificate and key, so it fills both inputs.
  return { sslType: 'IFAVAILABLE', certAuthority, clientCert, clientPrivateKey: clientCert, clientKeyPassword };
};
