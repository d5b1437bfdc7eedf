/*
 * Checks that the server closes a connection that never ends its message, and that the real client
 * still gets an answer afterwards.
 */
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { connect } from 'node:net';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { withAskpass } from './askpassServer.ts';

test('whoever sends without an end is hung up on, and questions are still answered', async () => {
  const answer = await withAskpass(
    async (question) => `${question}? yes`,
    async (environment) => {
      const stranger = connect(Number(environment['DESKTOP_PORT']), '127.0.0.1').on('error', () => {});
      const isClosed = once(stranger, 'close');
      // The fourth piece makes 80,000 characters and exceeds the limit of 65,536, long before the
      // time limit of ten seconds.
      const sending = setInterval(() => stranger.write('x'.repeat(20_000)), 5);
      await isClosed;
      clearInterval(sending);

      const program = [environment['QUORVELAN_ASKPASS'] ?? '', 'Password'];
      return promisify(execFile)(process.execPath, program, { env: { ...process.env, ...environment } });
    },
  );

  expect(answer.stdout).toBe('Password? yes\n');
});
