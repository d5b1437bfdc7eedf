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

/** An entry of a plugin's `reverse_engineering/config.json`, which holds one or a list. */
export interface ReConfig {
  /** "database" where nothing is said. */
  readonly reType?: 'database' | 'file' | 'cloudStorage' | 'schemaRegistry' | (string & {});
  /** Of "schemaRegistry", the keywords of those that the target has. All where nothing is said. */
  readonly registries?: readonly string[];
  /** Of its files, in menu and file dialog. "Names" is "Names File..." there. */
  readonly name?: string;
  readonly extensions?: readonly string[];
  /** Where inside `reverse_engineering` its `api.js` lies. */
  readonly rePluginPath?: string;
  readonly scenario?: Scenario;
  /** The first whose condition holds for the connection comes before `scenario`. */
  readonly scenarios?: readonly { readonly scenario: Scenario; readonly dependency: DependencyCondition }[];
  readonly errors?: { readonly WRONG_CONNECTION?: string; readonly NO_DATABASES?: string };
  /** Check boxes in the selection of entities. */
  readonly options?: readonly Pick<ConnectionInput, 'inputKeyword' | 'inputLabel' | 'inputTooltip'>[];
  /** Keys of a connection that are secret, although neither their name nor their input tells. */
  readonly hiddenKeys?: readonly string[];
  readonly excludeDocKind?: unknown;
  /** The connections that sign in through the browser. Where nothing is said, those of the `authType` "externalbrowser". */
  readonly externalBrowser?: DependencyCondition;
  readonly externalBrowserPort?: number;
  /** Off where the plugin describes its entities itself, and documents would add nothing. */
  readonly probabilisticSchema?: boolean;
  /** Its entities have versions, among which a person may choose. */
  readonly hasVersions?: boolean;
  readonly helpUrl?: string;
}

/** How a session begins. */
export const knownScenarios = [
  /** All entities are listed at once. */
  'connectToDB',
  'getDbEntityNames',
  /** A database is chosen, then the kinds of its documents. */
  'getDatabases',
  'getDocumentKinds',
  /** Containers are listed, and their entities when they are asked for. */
  'getSpecificContainersTables',
  /** Nothing is listed. */
  'directSubmit',
  /** As "connectToDB", for a login that a test would use up. */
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

/** The form that a connection was made with. Without one, that of the target's database: it may have no tabs. */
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

/** The storages and registries that a target has. */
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
