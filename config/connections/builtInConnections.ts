import type { ConnectionInfo } from './connection.ts';

/** Values that the forms of the built-in targets store, and their services read. */
export const mongoDbConnectionTypes = {
  single: 'Direct connection',
  multiple: 'Replica set or Sharded cluster',
} as const;

export const mongoDbAuthTypes = {
  none: 'None',
  userPassword: 'Username / Password',
  kerberos: 'Kerberos',
  ldap: 'LDAP',
  x509: 'X.509',
  aws: 'MongoDB AWS',
} as const;

interface SshSettings {
  /** Stored connections have this spelling, with one "n". */
  readonly useSshTunel?: boolean;
  readonly sshAddress?: string;
  readonly sshPort?: string | number;
  readonly sshUserName?: string;
  readonly sshAuthMethod?: 'IDENTITY_FILE' | 'USER_PASSWORD';
  /** The path of the identity file. */
  readonly privateKey?: string;
  readonly sshPrivateKeyPassphrase?: string;
  /** Older connections have this in `clientKeyPassword`. */
  readonly sshPassword?: string;
}

export interface MongoDbConnection extends ConnectionInfo, SshSettings {
  /** Whether the servers are found by the DNS records of the host. */
  readonly srv?: boolean;
  readonly mongodb_database?: string;
  readonly replicaSet?: string;
  readonly readPreference?: string;
  readonly directConnection?: boolean;
  readonly loadBalanced?: boolean;
  readonly authType?: (typeof mongoDbAuthTypes)[keyof typeof mongoDbAuthTypes];
  readonly authMechanism?: 'DEFAULT' | 'SCRAM-SHA-1' | 'SCRAM-SHA-256';
  readonly mongodb_username?: string;
  readonly mongodb_password?: string;
  readonly mongodb_auth_source?: string;
  readonly ldap_username?: string;
  readonly ldap_password?: string;
  readonly x509_username?: string;
  readonly x509_tlsCertificateKeyFile?: string;
  readonly mongodb_aws_access_key_id?: string;
  readonly mongodb_aws_secret_access_key?: string;
  readonly mongodb_aws_session_token?: string;
  readonly sslType?:
    | 'Off'
    | 'Unvalidated'
    | 'SYSTEMCA'
    | 'Server validation'
    | 'IFAVAILABLE'
    | 'Server and client validation';
  readonly certAuthority?: string;
  readonly clientCert?: string;
  readonly clientPrivateKey?: string;
  readonly clientKeyPassword?: string;
  readonly useFle?: boolean;
}

export interface DynamoDbConnection extends ConnectionInfo {
  /** Whether `host` and `port` have the address of a local server. */
  readonly useLocalDynamodb?: boolean;
  readonly region?: string;
  /** Without keys, those of the profile or the environment are used. */
  readonly accessKeyId?: string;
  readonly secretAccessKey?: string;
  readonly sessionToken?: string;
  readonly profile?: string;
  /** The path of a certificate authority, for a company's gateway. */
  readonly certAuthority?: string;
}

export interface CouchbaseConnection extends ConnectionInfo {
  readonly kv_port?: string | number;
  readonly couchbase_bucket?: string;
  readonly couchbase_username?: string;
  readonly couchbase_password?: string;
}
