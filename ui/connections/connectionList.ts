/*
 * Turns what a person does in the connection list into changes of the stored connections. Adding
 * and importing first obtain a connection, then take the path of a copy, which gives it a free
 * name and no id; editing keeps the id and goes straight to saving. An undefined connection, from
 * a dialog that was dismissed, travels down the same path and ends it without a write. The target
 * is read from the store's state, the kind of source from the role of the list.
 */
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { isConnectionOfTarget } from '../../config/connections/dataDictionary.ts';
import { getText } from '../../config/texts/getText.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { settingsDialog, type ListRole } from './chooseConnection.ts';
import { importConnection } from './connectionFiles.ts';
import { asNewConnection, listStoredConnections, removeConnection, saveConnection } from './storedConnections.ts';

/** What a person does with the stored connections. Nothing comes back where they have changed their mind. */
type Change = Thunk<Promise<ConnectionInfo | undefined>>;

/** Those of a target that the list is for. */
export const filterConnections = (
  stored: readonly ConnectionInfo[],
  { sourceType }: Pick<ListRole, 'sourceType'>,
  target: string,
): readonly ConnectionInfo[] =>
  stored.filter(
    (each) => isConnectionOfTarget(each, target) && (each.connectionSourceType || undefined) === sourceType,
  );

const save = ({ sourceType }: ListRole, connection: ConnectionInfo | undefined): Change =>
  async function saveInListAction(dispatch, getState) {
    // Target and source type are spread last and override what the connection brings, for instance
    // from a file. So what is saved here passes the filter of the list it was saved from.
    const target = getTarget(getState()).target.link;
    return connection && dispatch(saveConnection({ ...connection, target, connectionSourceType: sourceType }));
  };

export const copyConnection = (role: ListRole, connection: ConnectionInfo | undefined): Change =>
  async function copyConnectionAction(dispatch, getState) {
    if (!connection) return undefined;
    const target = getTarget(getState()).target.link;
    // Only the connections of the same list count as taken names: a 'prod' of COUCHBASE leaves the
    // name free for MONGODB, while a second 'prod' in one list becomes 'prod_1'.
    const others = filterConnections(await dispatch(listStoredConnections), role, target);
    // Without its id the connection is appended under a new one. With the id still there, saving
    // would overwrite the original.
    return dispatch(save(role, asNewConnection(connection, others)));
  };

const ask = (role: ListRole, connection: ConnectionInfo): Change =>
  openDialog(settingsDialog, { role, getConnection: () => connection });

export const addConnection = (role: ListRole): Change =>
  async function addConnectionAction(dispatch, getState) {
    const target = getTarget(getState()).target.link;
    // The dialog starts from nothing but the target, and its answer is saved as a copy so that a
    // name already in the list is changed.
    return dispatch(copyConnection(role, await dispatch(ask(role, { target }))));
  };

export const editConnection = (role: ListRole, connection: ConnectionInfo): Change =>
  async function editConnectionAction(dispatch) {
    // The answer must still carry the id of the edited connection, because saving finds the one to
    // replace by it.
    return dispatch(save(role, await dispatch(ask(role, connection))));
  };

export const importIntoList = (role: ListRole): Change =>
  async function importIntoListAction(dispatch) {
    return dispatch(copyConnection(role, await dispatch(importConnection(role))));
  };

export const askAndRemove = (connection: ConnectionInfo): Change =>
  async function askAndRemoveAction(dispatch) {
    const answer = await dispatch(
      showMessageBox({
        title: getText('CONNECTIONS___DELETE', { name: connection.name ?? '' }),
        message: getText('CONNECTIONS___DELETE_MESSAGE'),
        isDestructive: true,
        buttons: {
          delete: getText('MODAL_WINDOW___DELETE'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    // The answer is the key of the chosen button, and anything but 'delete' leaves the store as it
    // is.
    if (answer === 'delete') await dispatch(removeConnection(connection));
    return undefined;
  };
