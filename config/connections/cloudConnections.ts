import type { ConnectionInfo } from './connection.ts';

/** The values of `connectionType`, by the words of commands. */
export const cloudTypes = {
  s3: 'AWS S3',
  azure: 'Azure Blob Storage',
  adls: 'Azure Data Lake Storage',
  google: 'Google Cloud Storage',
  confluent: 'Confluent Schema Registry',
  azschr: 'Azure Schema Registry',
  pulsarschr: 'Pulsar Schema Registry',
} as const;

export type CloudType = (typeof cloudTypes)[keyof typeof cloudTypes];

export const storageTypes = [cloudTypes.s3, cloudTypes.azure, cloudTypes.adls, cloudTypes.google] as const;

/** The types of registries, by the keyword of their scripts. */
export const registryTypes = {
  confluentSchemaRegistry: cloudTypes.confluent,
  azureSchemaRegistry: cloudTypes.azschr,
  pulsarSchemaRegistry: cloudTypes.pulsarschr,
} as const;

export type RegistryKeyword = keyof typeof registryTypes;

export const findRegistry = ({ connectionType }: ConnectionInfo): RegistryKeyword | undefined =>
  (Object.keys(registryTypes) as RegistryKeyword[]).find((keyword) => registryTypes[keyword] === connectionType);

/** Whether the connection is to a storage or a registry. */
export const isCloudConnection = ({ connectionSourceType }: ConnectionInfo): boolean =>
  connectionSourceType === 'cloud';

export const azureAuthMethods = {
  key: 'Access key',
  signature: 'Shared access signature',
  containerToken: 'Container SAS token',
  none: 'None',
} as const;

export const signInMethods = { secret: 'Client secret', browser: 'External browser' } as const;

export const cloudSslTypes = {
  usual: 'Off',
  server: 'Server validation',
  both: 'Server and client validation',
  keystores: 'Java keystores',
} as const;

export interface CloudConnection extends ConnectionInfo {
  /** "bucket/folder", or an address. */
  readonly path?: string;
  /** For a registry, the name of the login: an API key, a user, an application. */
  readonly accessKeyId?: string;
  /** For a registry, the secret of the login: a secret, a password, a token. */
  readonly secretAccessKey?: string;
  readonly sessionToken?: string;
  readonly region?: string;
  readonly profile?: string;
  readonly storageAccount?: string;
  readonly authMethod?: string;
  readonly storageAccessKey?: string;
  readonly sharedAccessSignature?: string;
  readonly containerSharedAccessToken?: string;
  /** The path of the key file of a Google service account. */
  readonly privateKey?: string;
  readonly tenant?: string;
  readonly signInMethod?: string;
  readonly sslType?: string;
  readonly certAuthorityPath?: string;
  readonly clientCert?: string;
  readonly clientPrivateKey?: string;
  readonly clientKeyPassword?: string;
  readonly trustStorePath?: string;
  readonly trustStorePassword?: string;
  readonly keyStorePath?: string;
  readonly keyStorePassword?: string;
}
