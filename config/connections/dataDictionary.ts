import type { ConnectionInfo } from './connection.ts';

/** The one kind of dictionary that there is. */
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
  /** Of Microsoft Entra ID. */
  readonly tenantId?: string;
  /** The host of an organisation at Okta. */
  readonly domain?: string;
  /** Whether it has one of its own at Okta, which `authorizationServerId` names. */
  readonly authorizationServer?: boolean;
  readonly authorizationServerId?: string;
  /** Where another provider describes itself. */
  readonly metadataURL?: string;
  readonly scope?: string;
}

/** A dictionary holds models of all targets. Whatever else is connected belongs to one. */
export const isConnectionOfTarget = (connection: ConnectionInfo, target: string): boolean =>
  connection.target === target || isDictionaryConnection(connection);

export const isDictionaryConnection = ({ connectionSourceType }: ConnectionInfo): boolean =>
  connectionSourceType === 'dataDictionary';
