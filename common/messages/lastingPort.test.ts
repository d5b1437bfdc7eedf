/*
 * Runs a peer over a lasting port whose connections are local port pairs, and breaks them from the
 * far end one after the other. The second connection carries on; the third attempt is refused,
 * which closes the wire for good.
 */
import { expect, test } from 'vitest';
import type {} from '../channels/files.ts';
import { createLastingPort } from './lastingPort.ts';
import { createLocalPorts } from './localPorts.ts';
import { createPeer, type Peer } from './peer.ts';

test('a broken connection fails what was asked over it and is made again, until the other side is gone', async () => {
  const others: Peer[] = [];
  const connect = async () => {
    if (others.length === 2) throw new Error('Refused');
    const [own, other] = createLocalPorts();
    others.push(createPeer(other, { 'files:readText': ({ path }) => path }));
    return own;
  };
  const peer = createPeer(createLastingPort(await connect(), connect));
  const gone = new Promise((resolve) => peer.onClose(resolve));
  const ask = (path: string) => peer.request('files:readText', { path }).catch(() => 'failed');

  const before = ask('before');
  // Closing runs at once: `before` fails here, and `between` is asked while no connection exists,
  // so it waits for the second.
  others[0]!.close();
  expect(await Promise.all([before, ask('between')])).toEqual(['failed', 'between']);
  others[1]!.close();
  expect(await ask('after')).toBe('failed');
  await gone;
});
