import type {} from '../../common/channels/secrets.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { getNewGuid } from '../../model/ids.ts';
import { listRows, omit } from '../../model/objects.ts';
import { getCheckedName } from '../../modelling/names/uniqueNames.ts';
import type { Thunk } from '../store/store.ts';

// Connections are read from the encrypted store whenever they are needed: the window's state never holds a password.
const key = 'connections';

/** The connections of all targets. */
export const listStoredConnections: Thunk<Promise<readonly ConnectionInfo[]>> = async function listConnectionsAction(
  _dispatch,
  _getState,
  { host },
) {
  return listRows(await host.main.request('secrets:get', { key }));
};

/** Takes the place of the one with its id, or is added under a new one. */
export const saveConnection = (given: ConnectionInfo): Thunk<Promise<ConnectionInfo>> =>
  async function saveConnectionAction(dispatch, _getState, { host }) {
    const all = await dispatch(listStoredConnections);
    const connection = { ...omit(given, ['tokenInfo']), id: given.id ?? getNewGuid() };
    const place = all.findIndex(({ id }) => id === connection.id);
    await host.main.request('secrets:set', {
      key,
      value: place < 0 ? [...all, connection] : all.with(place, connection),
    });
    return connection;
  };

export const removeConnection = ({ id }: ConnectionInfo): Thunk<Promise<void>> =>
  async function removeConnectionAction(dispatch, _getState, { host }) {
    const value = (await dispatch(listStoredConnections)).filter((each) => each.id !== id);
    await host.main.request('secrets:set', { key, value });
  };

/** The connection as a new one, under a name that none of the others has: commands find a connection by its name. */
export const asNewConnection = (connection: ConnectionInfo, others: readonly ConnectionInfo[]): ConnectionInfo => {
  const { name } = connection;
  return {
    ...omit(connection, ['id']),
    name: name && getCheckedName({ name, fieldKeyword: 'name', siblings: others }),
  };
};
