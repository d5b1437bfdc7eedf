/*
 * Runs operations of the connection list in a window store whose host keeps the stored connections
 * in a local array, then compares what the list of one target shows. The dialog that an operation
 * opens is answered through the store's state, so nothing is drawn. Each row of the table gives an
 * operation, the answer to its dialog and the connections expected afterwards.
 */
import { expect, test } from 'vitest';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import type { Host } from '../host/host.ts';
import { createWindowStore, type Thunk } from '../store/store.ts';
import type { ListRole } from './chooseConnection.ts';
import { addConnection, askAndRemove, copyConnection, editConnection, filterConnections } from './connectionList.ts';

const prod: ConnectionInfo = { id: 'a', name: 'prod', target: 'MONGODB', host: 'db' };
const others: readonly ConnectionInfo[] = [
  { id: 'b', name: 'prod', target: 'COUCHBASE' },
  { id: 'c', name: 'lake', target: 'MONGODB', connectionSourceType: 'cloud' },
];
const role = { sourceType: undefined } as ListRole;

/** The target's databases after the dialog of an operation was answered. */
const change = async (operation: Thunk<Promise<unknown>>, answer?: unknown) => {
  // A new array for each run, so that no row sees what another has stored.
  let stored: readonly ConnectionInfo[] = [prod, ...others];
  const request = async (channel: string, { value }: { readonly value?: readonly ConnectionInfo[] }) => {
    if (channel === 'secrets:set') stored = value!;
    return stored;
  };
  const { dispatch, getState } = createWindowStore({
    services: { host: { main: { request } } as unknown as Host },
    preloadedState: { mainModel: shopModel },
  });
  const changing = dispatch(operation);
  // The dialog is looked up before anything is awaited, so an operation has to open it at once.
  // Copying opens none, hence the optional call.
  getState().dialogs[0]?.answer(answer);
  await changing;
  // The connection of another target and the one from the cloud must survive each operation,
  // although the list below hides them.
  expect(stored).toEqual(expect.arrayContaining([...others]));
  // A new id is generated and can't be foretold, so a row only tells whether the id is still that
  // of the first connection.
  return filterConnections(stored, role, 'MONGODB').map(({ id, name, host }) => [id === 'a', name, host]);
};

const own = [true, 'prod', 'db'];

test.each<[string, Thunk<Promise<unknown>>, unknown, readonly unknown[]]>([
  ['a new one joins the others', addConnection(role), { name: 'test', host: 'x' }, [own, [false, 'test', 'x']]],
  ['nothing is added without an answer', addConnection(role), undefined, [own]],
  ['an edited one stays the same', editConnection(role, prod), { ...prod, host: 'x' }, [[true, 'prod', 'x']]],
  ['a copy has a name and an id of its own', copyConnection(role, prod), undefined, [own, [false, 'prod_1', 'db']]],
  ['one goes after a yes', askAndRemove(prod), 'delete', []],
  ['one stays after a no', askAndRemove(prod), 'cancel', [own]],
])('among the connections of a target, %s', async (_, operation, answer, expected) => {
  expect(await change(operation, answer)).toEqual(expected);
});
