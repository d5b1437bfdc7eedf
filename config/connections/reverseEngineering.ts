import { isRecord, listRows, ownValue } from '../../model/objects.ts';
import { checkDependency } from '../descriptors/checkDependency.ts';
import type { DependencyCondition } from '../descriptors/dependencyCondition.ts';
import type { TargetConfigs } from '../target.ts';
import { type CloudType, isCloudConnection, registryTypes, storageTypes } from './cloudConnections.ts';
import type { ConnectionInfo, ConnectionInput, ConnectionTemplate } from './connection.ts';
import { isDictionaryConnection } from './dataDictionary.ts';
import { createCloudTemplate } from './forms/cloud.ts';
import { couchbaseConnectionTemplate } from './forms/couchbase.ts';
import { dataDictionaryTemplate } from './forms/dataDictionary.ts';
import { dynamoDbConnectionTemplate } from './forms/dynamoDb.ts';
import { mongoDbConnectionTemplate } from './forms/mongoDb.ts';

/** An entry of a plugin's `reverse_engineering/config.json`, which contains one or a list. */
export interface ReConfig {
  /** When left out, "database". */
  readonly reType?: 'database' | 'file' | 'cloudStorage' | 'schemaRegistry' | (string & {});
  /** For "schemaRegistry": the keywords of the target's registries. When left out, all. */
  readonly registries?: readonly string[];
  /** The name of its files in the menu and the file dialog: "Names" gives "Names File...". */
  readonly name?: string;
  readonly extensions?: readonly string[];
  /** The folder inside `reverse_engineering` with its `api.js`. */
  readonly rePluginPath?: string;
  readonly scenario?: Scenario;
  /** Scenarios for certain connections. The first one whose condition holds replaces `scenario`. */
  readonly scenarios?: readonly { readonly scenario: Scenario; readonly dependency: DependencyCondition }[];
  readonly errors?: { readonly WRONG_CONNECTION?: string; readonly NO_DATABASES?: string };
  /** Check boxes in the selection of entities. */
  readonly options?: readonly Pick<ConnectionInput, 'inputKeyword' | 'inputLabel' | 'inputTooltip'>[];
  /** Additional keys of a connection that are secret, which can't be told from their name or input. */
  readonly hiddenKeys?: readonly string[];
  readonly excludeDocKind?: unknown;
  /** The connections with a login in the browser. When left out, those with the `authType` "externalbrowser". */
  readonly externalBrowser?: DependencyCondition;
  readonly externalBrowserPort?: number;
  /** False if the plugin describes its entities itself, so that documents aren't needed. */
  readonly probabilisticSchema?: boolean;
  /** Whether entities have versions to choose from. */
  readonly hasVersions?: boolean;
  readonly helpUrl?: string;
}

/** The scenarios for the start of a session. */
export const knownScenarios = [
  /** All entities are listed at once. */
  'connectToDB',
  'getDbEntityNames',
  /** The person chooses a database, and then kinds of documents. */
  'getDatabases',
  'getDocumentKinds',
  /** Containers are listed first, and their entities on request. */
  'getSpecificContainersTables',
  /** Nothing is listed. */
  'directSubmit',
  /** Like "connectToDB", for logins that only work once and would be used up by a test. */
  'noTest',
] as const;

export type Scenario = (typeof knownScenarios)[number];

export const listReConfigs = (target: TargetConfigs, reType: string): readonly ReConfig[] => {
  const configs: readonly ReConfig[] = listRows(target.reverseEngineeringConfig?.['config']);
  return target.isReverseEngineeringEnabled ? configs.filter((config) => (config.reType ?? 'database') === reType) : [];
};

export const getDatabaseConfig = (target: TargetConfigs): ReConfig => listReConfigs(target, 'database')[0] ?? {};

export const getReScenario = (target: TargetConfigs, connection: ConnectionInfo): Scenario => {
  const { scenario = 'connectToDB', scenarios = [] } = getDatabaseConfig(target);
  return (
    scenarios.find(({ dependency }) => checkDependency({ condition: dependency, item: connection }))?.scenario ??
    scenario
  );
};

const builtInTemplates: Readonly<Record<string, ConnectionTemplate>> = {
  MONGODB: mongoDbConnectionTemplate,
  DYNAMODB: dynamoDbConnectionTemplate,
  COUCHBASE: couchbaseConnectionTemplate,
};

/**
 * The form with which a connection was created. When that isn't known, the one for the target's database, which may
 * have no tabs.
 */
export const getConnectionTemplate = (target: TargetConfigs, connection: ConnectionInfo = {}): ConnectionTemplate => {
  if (isCloudConnection(connection)) return createCloudTemplate(listCloudTypes(target));
  if (isDictionaryConnection(connection)) return dataDictionaryTemplate;

  const given = target.connectionConfig ?? target.reverseEngineeringConfig?.['connectionSettingsModalConfig'];
  const tabs = listRows(given).filter(({ structure }) => Array.isArray(structure) && structure.every(isRecord));
  return ownValue(builtInTemplates, target.target.link) ?? (tabs as unknown as ConnectionTemplate);
};

export const canReadInstance = (target: TargetConfigs): boolean =>
  target.isReverseEngineeringEnabled !== false &&
  getConnectionTemplate(target).length > 0 &&
  (!target.reverseEngineeringConfig?.['config'] || listReConfigs(target, 'database').length > 0);

/** The storages and registries of a target. */
export const listCloudTypes = (target: TargetConfigs): readonly CloudType[] => {
  if (target.target.link === 'JSON') return [...storageTypes, ...Object.values(registryTypes)];

  const keywords = listReConfigs(target, 'schemaRegistry').flatMap(
    ({ registries }) => registries ?? Object.keys(registryTypes),
  );
  return [
    ...(listReConfigs(target, 'cloudStorage').length > 0 ? storageTypes : []),
    ...Object.entries(registryTypes).flatMap(([keyword, type]) => (keywords.includes(keyword) ? type : [])),
  ];
};

export const readsFromCloud = (target: TargetConfigs): boolean => listCloudTypes(target).length > 0;
