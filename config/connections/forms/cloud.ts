import { allOf, equals, isOneOf } from '../../descriptors/conditions.ts';
import type { DependencyCondition } from '../../descriptors/dependencyCondition.ts';
import { getText, type TextKey, findText } from '../../texts/getText.ts';
import { azureAuthMethods, type CloudType, cloudSslTypes, cloudTypes, signInMethods } from '../cloudConnections.ts';
import type { ConnectionInput, ConnectionTemplate } from '../connection.ts';
import { certificate, file, filled, nameInput, optionsOf, password, select, text } from './inputs.ts';

/** A form for all storages and registries of a target. The chosen type decides which inputs are shown. */
export const createCloudTemplate = (types: readonly CloudType[], preferred?: CloudType): ConnectionTemplate => {
  const list = (tab: keyof CloudForm) =>
    types.flatMap((type) => forms[type][tab].map((input) => onlyFor(equals('connectionType', type), input)));
  const typeInput = select('connectionType', 'Connection type', {
    options: optionsOf(...types),
    defaultValue: types.find((type) => type === preferred) ?? types[0],
    description: getText('DATABASE_CONNECTIONS___COMMON_CONNECTION_TYPE_DESCRIPTION'),
  });

  return [
    { tab: 'Connection', structure: [nameInput, typeInput, ...list('connection')] },
    { tab: 'Authentication', structure: list('authentication') },
    { tab: 'SSL', structure: sslInputs },
  ];
};

const onlyFor = (condition: DependencyCondition, input: ConnectionInput): ConnectionInput => ({
  ...input,
  dependency: input.dependency ? allOf(condition, input.dependency) : condition,
});

type CloudForm = Readonly<Record<'connection' | 'authentication', readonly ConnectionInput[]>>;

const path = (label: string, inputPlaceholder: string, help: TextKey, description?: string): ConnectionInput =>
  text('path', label, { inputPlaceholder, description, validation: filled, helpUrl: findText(undefined, help) });

const wholeAddress = 'For another server than the usual one, the whole address';

const createAzureForm = (container: string, help: TextKey): CloudForm => {
  const secret = (key: string, method: string) =>
    password(key, method, { validation: filled, dependency: equals('authMethod', method) });
  return {
    connection: [
      text('storageAccount', 'Storage account', { validation: { regex: '^[a-z0-9]+$' } }),
      path(container, `${container.toLowerCase()}/folder`, help, wholeAddress),
    ],
    authentication: [
      select('authMethod', 'Method', {
        options: optionsOf(...Object.values(azureAuthMethods)),
        defaultValue: azureAuthMethods.key,
      }),
      secret('storageAccessKey', azureAuthMethods.key),
      secret('sharedAccessSignature', azureAuthMethods.signature),
      secret('containerSharedAccessToken', azureAuthMethods.containerToken),
    ],
  };
};

const isHosted = equals('confluentSource', 'Confluent-cloud');
const isOwn = equals('confluentSource', 'Confluent-prem');

const forms: Readonly<Record<CloudType, CloudForm>> = {
  [cloudTypes.s3]: {
    connection: [
      path('Bucket', 'bucket/folder', 'HELP__RE_CONNECTION_CLOUD_AWS_S3', wholeAddress),
      text('region', 'Region', { inputPlaceholder: 'Found by itself', validation: { regex: '^[a-z0-9-]*$' } }),
    ],
    authentication: [
      text('accessKeyId', 'Access key ID'),
      password('secretAccessKey', 'Secret access key'),
      password('sessionToken', 'Session token', { description: 'For temporary credentials' }),
      text('profile', 'Profile', { inputPlaceholder: 'default', description: 'Of your AWS tools, in place of keys' }),
    ],
  },
  [cloudTypes.azure]: createAzureForm('Container', 'HELP__RE_CONNECTION_CLOUD_AZURE_BLOB_STORAGE'),
  [cloudTypes.adls]: createAzureForm('File system', 'HELP__RE_CONNECTION_CLOUD_AZURE_DATA_LAKE_STORAGE'),
  [cloudTypes.google]: {
    connection: [path('Bucket', 'bucket/folder', 'HELP__RE_CONNECTION_CLOUD_GOOGLE_CLOUD_STORAGE', wholeAddress)],
    authentication: [
      file('privateKey', 'Key file', {
        extensions: ['json'],
        description: 'Of a service account. Without it, the default credentials of this computer are used',
      }),
    ],
  },
  [cloudTypes.confluent]: {
    connection: [
      select('confluentSource', 'Source', {
        options: [
          { value: 'Confluent-cloud', label: 'Confluent Cloud' },
          { value: 'Confluent-prem', label: 'Self-hosted' },
        ],
        defaultValue: 'Confluent-cloud',
      }),
      path('Address', 'https://registry.example.com', 'HELP__RE_CONNECTION_CLOUD_CONFLUENT'),
    ],
    authentication: [
      text('accessKeyId', 'API key', { dependency: isHosted, description: 'Of the registry, not of a cluster' }),
      password('secretAccessKey', 'API secret', { dependency: isHosted }),
      text('accessKeyId', 'User name', { dependency: isOwn }),
      password('secretAccessKey', 'Password', { dependency: isOwn, description: 'Without a user name, a token' }),
    ],
  },
  [cloudTypes.azschr]: {
    connection: [path('Namespace', 'name.servicebus.windows.net', 'HELP__RE_CONNECTION_CLOUD_AZURE_SCHEMA_REGISTRY')],
    authentication: [
      select('signInMethod', 'Method', {
        options: optionsOf(...Object.values(signInMethods)),
        defaultValue: signInMethods.secret,
      }),
      text('tenant', 'Tenant ID', { validation: filled }),
      text('accessKeyId', 'Client ID', { validation: filled }),
      password('secretAccessKey', 'Client secret', {
        validation: filled,
        dependency: equals('signInMethod', signInMethods.secret),
      }),
      {
        inputType: 'label',
        inputLabel: 'The application must be registered with the redirect address http://localhost',
        dependency: equals('signInMethod', signInMethods.browser),
      },
    ],
  },
  [cloudTypes.pulsarschr]: {
    connection: [
      path('Admin address', 'https://pulsar.example.com:8443', 'HELP__RE_CONNECTION_CLOUD_PULSAR_SCHEMA_REGISTRY'),
      text('tenant', 'Tenant', { inputPlaceholder: 'public' }),
    ],
    authentication: [password('secretAccessKey', 'Token')],
  },
};

const hasAuthority = isOneOf('sslType', [cloudSslTypes.server, cloudSslTypes.both]);
const hasClient = equals('sslType', cloudSslTypes.both);
const hasStores = equals('sslType', cloudSslTypes.keystores);

const sslInputs: readonly ConnectionInput[] = [
  select('sslType', 'Own certificates', {
    options: optionsOf(...Object.values(cloudSslTypes)),
    defaultValue: cloudSslTypes.usual,
    description: 'Without them, https is checked against the authorities that this computer trusts',
    helpUrl: getText('HELP__RE_CONNECTION_CLOUD_SSL'),
  }),
  certificate('certAuthorityPath', 'Certificate authority', { dependency: hasAuthority }),
  certificate('clientCert', 'Client certificate', { dependency: hasClient, validation: filled }),
  certificate('clientPrivateKey', 'Client key', { dependency: hasClient }),
  password('clientKeyPassword', 'Key password', { dependency: hasClient }),
  file('trustStorePath', 'Trust store', {
    dependency: hasStores,
    helpUrl: getText('HELP__RE_CONNECTION_CLOUD_SSL_JKS'),
  }),
  password('trustStorePassword', 'Trust store password', { dependency: hasStores }),
  file('keyStorePath', 'Key store', { dependency: hasStores }),
  password('keyStorePassword', 'Key store password', { dependency: hasStores }),
];
