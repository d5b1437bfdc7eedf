import { createCancellation } from '../../common/cancellation.ts';
import type { Peer } from '../../common/messages/peer.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { readsFromCloud } from '../../config/connections/reverseEngineering.ts';
import { getText } from '../../config/texts/getText.ts';
import type { FilePortion } from '../../formats/databases/service.ts';
import { chooseConnection, getCloudRole } from '../connections/chooseConnection.ts';
import { showSessionFailure } from '../connections/describeFailure.ts';
import { closeSession, openSession, watchSession } from '../connections/session.ts';
import { defineDialog, openDialog } from '../frame/dialogs/dialogs.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { importInto } from '../importing/importFromMenu.ts';
import type { ImportRequest } from '../importing/runImport.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { type CloudChoice, createCloudSource } from './cloudSource.ts';

export interface CloudFilesRequest {
  readonly first: FilePortion;
  /** A function, so that the state of the window holds no password. */
  readonly getConnection: () => ConnectionInfo;
}

export const cloudFilesDialog = defineDialog<CloudFilesRequest, CloudChoice>('cloudFiles');

/** Leads from the list of connections to entities in the model. However it ends, the session is closed. */
export const reverseFromCloudStorage: Thunk<Promise<void>> = async function reverseFromCloudStorageAction(dispatch) {
  try {
    await dispatch(importInto(readsFromCloud, askForCloudFiles));
  } finally {
    await dispatch(closeSession);
  }
};

/**
 * A connection that fails leads back to the list, where it can be corrected. So does one that is cancelled. The caller
 * closes the session.
 */
export const askForCloudFiles: Thunk<Promise<ImportRequest | undefined>> = async function askForCloudFilesAction(
  dispatch,
  getState,
) {
  const role = getCloudRole(getTarget(getState()));
  for (let selectedId: string | undefined; ;) {
    const connection = await dispatch(chooseConnection({ ...role, selectedId }));
    if (!connection) return undefined;
    try {
      const first = await dispatch(
        waitForCloud(async (main) => {
          await dispatch(openSession({ connection }));
          return main.request('databases:listFiles', { folder: '' });
        }),
      );
      const choice = await dispatch(openDialog(cloudFilesDialog, { first, getConnection: () => connection }));
      return choice && { files: [], source: createCloudSource(connection, choice) };
    } catch (error) {
      await dispatch(closeSession);
      await dispatch(showSessionFailure(error, connection, { isConnecting: true }));
      selectedId = connection.id;
    }
  }
};

/** Steps of the open session that a person waits for. A cancel ends the session, and is thrown. */
export const waitForCloud = <Result extends object>(work: (main: Peer) => Promise<Result>): Thunk<Promise<Result>> =>
  async function waitForCloudAction(dispatch) {
    const title = getText('MODAL_WINDOW___REVERSE_ENGINEER');
    const message = getText('MODAL_WINDOW___CONNECTING');
    const result = await dispatch(runLong({ title, message }, (run) => dispatch(watchSession(run, work))));
    if (!result) throw createCancellation();
    return result;
  };
