import type { ConnectionInfo } from './connection.ts';

/** The only supported kind of dictionary. */
export const dictionaryType = 'Collibra Data Dictionary';

export const dictionaryLogins = { password: 'Basic authentication', oAuth: 'oAuth' } as const;

export const identityProviders = { general: 'general', entraId: 'Microsoft Entra ID', okta: 'okta' } as const;

export interface DictionaryConnection extends ConnectionInfo {
  /** The address of the instance. */
  readonly path?: string;
  readonly authenticationType?: string;
  readonly username?: string;
  readonly dictionaryPassword?: string;
  readonly identityProvider?: string;
  readonly clientId?: string;
  /** For Microsoft Entra ID. */
  readonly tenantId?: string;
  /** The host of an organisation at Okta. */
  readonly domain?: string;
  /** Whether the organisation has its own authorization server at Okta, `authorizationServerId`. */
  readonly authorizationServer?: boolean;
  readonly authorizationServerId?: string;
  /** The address of another provider's description of itself. */
  readonly metadataURL?: string;
  readonly scope?: string;
}

/**
 * Whether a connection can be used for a target. A dictionary contains models of all targets, while other connections
 * belong to one.
 */
export const isConnectionOfTarget = (connection: ConnectionInfo, target: string): boolean =>
  connection.target === target || isDictionaryConnection(connection);

export const isDictionaryConnection = ({ connectionSourceType }: ConnectionInfo): boolean =>
  connectionSourceType === 'dataDictionary';
