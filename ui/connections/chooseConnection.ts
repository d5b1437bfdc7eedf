import { isCloudConnection, type RegistryKeyword, registryTypes } from '../../config/connections/cloudConnections.ts';
import type { ConnectionInfo, ConnectionInput, ConnectionTemplate } from '../../config/connections/connection.ts';
import { isDictionaryConnection } from '../../config/connections/dataDictionary.ts';
import { createCloudTemplate } from '../../config/connections/forms/cloud.ts';
import { dataDictionaryTemplate } from '../../config/connections/forms/dataDictionary.ts';
import { parseMongoDbUri } from '../../config/connections/mongoDbUri.ts';
import {
  getConnectionTemplate,
  getDatabaseConfig,
  getReScenario,
  listCloudTypes,
} from '../../config/connections/reverseEngineering.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import { omit } from '../../model/objects.ts';
import { defineDialog, openDialog } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { runLong, type LongRun } from '../frame/longRun/longRun.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { showMessage } from './connectionFiles.ts';
import { showSessionFailure } from './describeFailure.ts';
import { withSession } from './session.ts';

/** What the list of connections is for at the moment. */
export interface ListRole {
  readonly title: string;
  /** The text on the main button. */
  readonly action: string;
  readonly template: ConnectionTemplate;
  readonly helpUrl?: string | undefined;
  /** The list holds the target's connections of this `connectionSourceType`. Those to databases have none. */
  readonly sourceType?: string | undefined;
  /** Fails where the connection doesn't work. */
  readonly test: (connection: ConnectionInfo, run: LongRun) => Thunk<Promise<unknown>>;
  readonly canTest: (connection: ConnectionInfo) => boolean;
  /** Selected at first: the one that has just failed. */
  readonly selectedId?: string | undefined;
}

export const connectionsDialog = defineDialog<ListRole, ConnectionInfo>('connections');

export interface SettingsRequest {
  readonly role: ListRole;
  /** A function, so that the state of the window holds no password. */
  readonly getConnection: () => ConnectionInfo;
}

export const settingsDialog = defineDialog<SettingsRequest, ConnectionInfo>('connectionSettings');

export interface MoreInputsRequest {
  /** The button that was pressed. */
  readonly input: ConnectionInput;
  readonly getValues: () => ConnectionInfo;
}

export const moreInputsDialog = defineDialog<MoreInputsRequest, ConnectionInfo>('connectionMoreInputs');

/** Shows the stored connections of the open model's target. What the role leaves open is as for reading its database. */
export const chooseConnection = (role: Partial<ListRole> = {}): Thunk<Promise<ConnectionInfo | undefined>> =>
  function chooseConnectionAction(dispatch, getState) {
    const target = getTarget(getState());
    return dispatch(
      openDialog(connectionsDialog, {
        title: findText(target, 'MODAL_WINDOW___DB_CONNECTIONS_LIST_TITLE') ?? '',
        action: getTargetText(target, 'MODAL_WINDOW___CONNECT'),
        template: getConnectionTemplate(target),
        helpUrl: getDatabaseConfig(target).helpUrl,
        test: (connection, run) => withSession({ connection }, run, (main) => main.request('databases:test')),
        canTest: (connection) => getReScenario(target, connection) !== 'noTest',
        ...role,
      }),
    );
  };

/** The role of the list of a target's storages and registries. A new connection is to the given registry at first. */
export const getCloudRole = (target: TargetConfigs, registry?: RegistryKeyword): Partial<ListRole> => ({
  title: getTargetText(target, 'CLOUDS___CONNECTIONS'),
  template: createCloudTemplate(listCloudTypes(target), registry && registryTypes[registry]),
  helpUrl: undefined,
  sourceType: 'cloud',
  canTest: () => true,
});

/** The role of the list of data dictionaries. */
export const getDictionaryRole = (target: TargetConfigs): Partial<ListRole> => ({
  title: getTargetText(target, 'DATA_DICTIONARY_CONNECTIONS_HEADER'),
  template: dataDictionaryTemplate,
  helpUrl: undefined,
  sourceType: 'dataDictionary',
  canTest: () => true,
});

export const testConnection = ({ test, sourceType }: ListRole, given: ConnectionInfo): Thunk<Promise<void>> =>
  async function testConnectionAction(dispatch, getState) {
    const target = getTarget(getState());
    const title = getTargetText(target, 'CONNECTIONS___TEST');
    // A connection that hasn't been saved yet doesn't say of which kind it is.
    const connection = { ...given, connectionSourceType: sourceType };
    const success = describeSuccess(target, connection);
    try {
      const request = { title, message: getTargetText(target, 'MODAL_WINDOW___CONNECTING') };
      const works = await dispatch(runLong(request, (run) => dispatch(test(connection, run)).then(() => true)));
      if (works) await dispatch(showMessageBox({ type: 'success', title, ...(success && { message: success }) }));
    } catch (error) {
      await dispatch(showSessionFailure(error, connection, { isConnecting: true }));
    }
  };

const describeSuccess = (target: TargetConfigs, connection: ConnectionInfo): string | undefined => {
  if (isDictionaryConnection(connection))
    return `${getTargetText(target, 'MODAL_WINDOW___SUCCESSFULLY_CONNECT_TO_DATA_DICTIONARY')}: ${connection.connectionType}`;
  return findText(
    target,
    isCloudConnection(connection)
      ? 'MODAL_WINDOW___SUCCESSFULLY_CONNECT_TO_CLOUD_STORAGE'
      : 'MODAL_WINDOW___SUCCESSFULLY_CONNECT_TO_DB',
  );
};

/** The inputs that a connection string fills. Nothing where it is none, and the person has been told. */
export const parseConnectionString = (text: string): Thunk<Promise<ConnectionInfo | undefined>> =>
  async function parseConnectionStringAction(dispatch, getState) {
    const target = getTarget(getState());
    const title = getTargetText(target, 'DATABASE_CONNECTIONS___IMPORT_URI_BUTTON');
    // Under this name it is masked wherever the plugin quotes it.
    const connection = { secretText: text };
    try {
      if (target.target.pluginPath) {
        const parsed = await dispatch(
          runLong({ title }, (run) =>
            dispatch(withSession({ connection }, run, (main) => main.request('databases:parseConnectionString', text))),
          ),
        );
        return parsed && omit(parsed, ['id', 'target']);
      }
      const parsed = parseMongoDbUri(text);
      if (!parsed)
        await dispatch(showMessage({ type: 'error', title, message: getTargetText(target, 'CONNECTIONS___NO_URI') }));
      return parsed;
    } catch (error) {
      await dispatch(showSessionFailure(error, connection));
      return undefined;
    }
  };
