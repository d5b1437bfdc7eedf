/*
 * Parses scripts through a pair of connected peers, as a window would, and checks the table names
 * that come back, alone and within a run.
 */
import { expect, test } from 'vitest';
import { createLocalPorts } from '../../common/messages/localPorts.ts';
import { createPeer } from '../../common/messages/peer.ts';
import { createHandlers } from './ddl.ts';

test('a window has its scripts parsed one by one, or in a run', async () => {
  const [own, other] = createLocalPorts();
  createPeer(own, createHandlers());
  const window = createPeer(other);
  const parse = async (table: string) => {
    const parsed = await window.request('ddl:parse', { ddl: `CREATE TABLE ${table} (id int);`, typeOfDb: 'postgres' });
    return parsed.tableList.map(({ tableName }) => tableName);
  };

  expect(await parse('orders')).toEqual(['orders']);
  await window.request('ddl:startRun');
  // Both requests are sent before either is answered, so each answer has to reach its own request.
  expect(await Promise.all([parse('customers'), parse('payments')])).toEqual([['customers'], ['payments']]);
  await window.request('ddl:endRun');
  await expect(window.request('ddl:parse', { ddl: 'CRAETE TABLE x;', typeOfDb: 'postgres' })).rejects.toMatchObject({
    line: 1,
  });
});
