/*
 * Declares the form for a MongoDB connection in four tabs: hosts, login, TLS and SSH tunnel. Each
 * tab is a flat list in which `when` puts a shared condition on a group of inputs, so one select
 * or check box switches the whole group. The keywords and option values are also what
 * `parseMongoDbUri` fills in from a connection string, so a change to either has to be made in
 * both places.
 */
import { allOf, equals, isOff, isOneOf, noneOf } from '../../descriptors/conditions.ts';
import type { DependencyCondition } from '../../descriptors/dependencyCondition.ts';
import { getText } from '../../texts/getText.ts';
import { mongoDbAuthTypes as auth, mongoDbConnectionTypes as kinds } from '../builtInConnections.ts';
import type { ConnectionInput, ConnectionTemplate } from '../connection.ts';
import {
  certificate,
  checkbox,
  file,
  filled,
  nameInput,
  optionsOf,
  password,
  portNumber,
  select,
  text,
} from './inputs.ts';

/**
 * Puts one condition on several inputs. An input with a condition of its own keeps it, and both
 * must then hold: the port ends up needing a single host and `srv` off. Calls can be nested, as
 * for the private key of the SSH tunnel, because the inner call has already set a `dependency`
 * that the outer one combines with its own. The inputs are copied, so those passed in stay
 * unchanged.
 */
const when = (dependency: DependencyCondition, ...inputs: readonly ConnectionInput[]): readonly ConnectionInput[] =>
  inputs.map((input) => ({
    ...input,
    dependency: input.dependency ? allOf(dependency, input.dependency) : dependency,
  }));

/**
 * Used directly for the list of hosts and negated for the single address, so the two groups are
 * never shown together.
 */
const hasSeveralHosts = equals('connectionType', kinds.multiple);

/**
 * An SRV record supplies the hosts and ports itself, which is why ticking `srv` hides the port and
 * `directConnection`. Both are in the group for a single host, and so is `srv`, so choosing
 * several hosts hides all three whatever the check box holds. The replica set can only be entered
 * along with several hosts. The input for the connection string has no keyword, unlike the others
 * here.
 */
const connectionInputs: readonly ConnectionInput[] = [
  nameInput,
  {
    inputType: 'connectionString',
    inputLabel: getText('DATABASE_CONNECTIONS___IMPORT_URI_BUTTON'),
    inputPlaceholder: 'mongodb://',
    description: getText('DATABASE_CONNECTIONS___URI_DESCRIPTION'),
  },
  select('connectionType', 'Connection type', {
    options: optionsOf(kinds.single, kinds.multiple),
    defaultValue: kinds.single,
    inputTooltip: getText('DATABASE_CONNECTIONS___CONNECTION_TYPE_DESCRIPTION'),
  }),
  ...when(
    noneOf(hasSeveralHosts),
    text('host', 'Address', {
      defaultValue: 'localhost',
      validation: filled,
      description: getText('DATABASE_CONNECTIONS___HOST_DESCRIPTION'),
    }),
    text('port', 'Port', {
      defaultValue: '27017',
      validation: portNumber,
      inputTooltip: getText('DATABASE_CONNECTIONS___PORT_DESCRIPTION'),
      dependency: isOff('srv'),
    }),
    checkbox('srv', 'SRV record', { inputTooltip: getText('DATABASE_CONNECTIONS___SRV_DESCRIPTION') }),
    checkbox('directConnection', 'This host only', {
      inputTooltip: getText('DATABASE_CONNECTIONS___DIRECT_CONNECTION_DESCRIPTION'),
      dependency: isOff('srv'),
    }),
    checkbox('loadBalanced', 'Load balanced', {
      inputTooltip: getText('DATABASE_CONNECTIONS___LOAD_BALANCED_DESCRIPTION'),
    }),
  ),
  ...when(
    hasSeveralHosts,
    {
      inputType: 'hosts',
      inputKeyword: 'hosts',
      inputLabel: 'Hosts',
      description: getText('DATABASE_CONNECTIONS___HOSTS_DESCRIPTION'),
    },
    text('replicaSet', 'Replica set', {
      inputTooltip: getText('DATABASE_CONNECTIONS___REPLICA_DESCRIPTION'),
    }),
  ),
  select('readPreference', 'Read preference', {
    options: optionsOf('primary', 'primaryPreferred', 'secondary', 'secondaryPreferred', 'nearest'),
    defaultValue: 'primaryPreferred',
    inputTooltip: getText('DATABASE_CONNECTIONS___PREFERENCE_DESCRIPTION'),
  }),
  text('mongodb_database', 'Database', {
    description: getText('DATABASE_CONNECTIONS___DATABASE_DESCRIPTION'),
  }),
];

/**
 * Kerberos and field-level encryption are no longer supported, and are only shown for connections that already use
 * them.
 */
const authenticationInputs: readonly ConnectionInput[] = [
  select('authType', 'Authentication', {
    options: Object.values(auth).map((value) => ({ value, label: value, disabled: value === auth.kerberos })),
    defaultValue: auth.none,
  }),
  ...when(
    equals('authType', auth.userPassword),
    text('mongodb_username', 'User name', { validation: filled }),
    password('mongodb_password', 'Password'),
    text('mongodb_auth_source', getText('MODAL_WINDOW___AUTHDB'), { inputPlaceholder: 'admin' }),
    select('authMechanism', 'Mechanism', {
      options: [{ value: 'DEFAULT', label: 'As the server offers' }, ...optionsOf('SCRAM-SHA-1', 'SCRAM-SHA-256')],
      defaultValue: 'DEFAULT',
    }),
  ),
  ...when(
    equals('authType', auth.kerberos),
    text('kerberos_principal', 'Principal'),
    password('kerberos_password', 'Password'),
    text('kerberos_service_name', 'Service name'),
    text('kerberosServiceRealm', 'Service realm'),
    checkbox('kerberosCanonicalizeHostname', 'Canonicalize host name'),
  ),
  ...when(
    equals('authType', auth.ldap),
    text('ldap_username', 'User name', { validation: filled }),
    password('ldap_password', 'Password'),
  ),
  ...when(
    equals('authType', auth.x509),
    text('x509_username', 'User name'),
    certificate('x509_tlsCertificateKeyFile', 'Certificate and key'),
  ),
  ...when(
    equals('authType', auth.aws),
    text('mongodb_aws_access_key_id', 'Access key ID', {
      description: 'Without keys, those of the default profile in your AWS configuration are used',
    }),
    password('mongodb_aws_secret_access_key', 'Secret access key'),
    password('mongodb_aws_session_token', 'Session token'),
  ),
  checkbox('useFle', getText('DATABASE_CONNECTIONS___ENABLE_FIELD_LEVEL_ENCRYPTION'), {
    dependency: equals('useFle', true),
  }),
];

/**
 * The values of `sslType` that ask for a client certificate. The certificate authority is shown
 * for these and for "Server validation", so a value added here reveals both groups.
 */
const withClientCertificate = ['IFAVAILABLE', 'Server and client validation'];

/**
 * For the options made with `optionsOf`, the label is also the stored value. Rewording "Server
 * validation" would therefore break the conditions below and the values that `readTls` returns; an
 * option with a separate `value` can be relabelled freely. "Off", "Unvalidated" and "SYSTEMCA"
 * match neither condition and show no inputs for files.
 */
const tlsInputs: readonly ConnectionInput[] = [
  select('sslType', 'SSL/TLS', {
    options: [
      ...optionsOf('Off', 'Unvalidated'),
      { value: 'SYSTEMCA', label: 'Certificate authorities of the system' },
      ...optionsOf('Server validation', 'Server and client validation'),
      { value: 'IFAVAILABLE', label: 'With those of the files that are given' },
    ],
    defaultValue: 'Off',
  }),
  certificate('certAuthority', 'Certificate authority', {
    dependency: isOneOf('sslType', ['Server validation', ...withClientCertificate]),
  }),
  ...when(
    isOneOf('sslType', withClientCertificate),
    certificate('clientCert', 'Client certificate'),
    certificate('clientPrivateKey', 'Client private key'),
    password('clientKeyPassword', 'Client key password'),
  ),
];

/**
 * Everything after the check box depends on it. The private key and its passphrase need two
 * conditions, the tunnel and "IDENTITY_FILE", and the password needs the tunnel and
 * "USER_PASSWORD", so only one kind of login is shown at a time. The keyword `useSshTunel` must be
 * spelled the same in the check box and in the condition.
 */
const sshInputs: readonly ConnectionInput[] = [
  checkbox('useSshTunel', 'Use an SSH tunnel'),
  ...when(
    equals('useSshTunel', true),
    text('sshAddress', 'SSH address', { validation: filled }),
    text('sshPort', 'SSH port', { defaultValue: '22', validation: portNumber }),
    text('sshUserName', 'SSH user name', { validation: filled }),
    select('sshAuthMethod', 'SSH authentication', {
      options: [
        { value: 'IDENTITY_FILE', label: 'Private key' },
        { value: 'USER_PASSWORD', label: 'Password' },
      ],
      defaultValue: 'IDENTITY_FILE',
    }),
    ...when(
      equals('sshAuthMethod', 'IDENTITY_FILE'),
      file('privateKey', 'Private key', { validation: filled }),
      password('sshPrivateKeyPassphrase', 'Passphrase'),
    ),
    password('sshPassword', 'SSH password', { dependency: equals('sshAuthMethod', 'USER_PASSWORD') }),
  ),
];

/**
 * The tabs don't depend on each other: the choices in one leave the inputs of the others as they
 * are.
 */
export const mongoDbConnectionTemplate: ConnectionTemplate = [
  { tab: 'Connection', structure: connectionInputs },
  { tab: 'Authentication', structure: authenticationInputs },
  { tab: 'SSL/TLS', structure: tlsInputs },
  { tab: 'SSH tunnel', structure: sshInputs },
];
