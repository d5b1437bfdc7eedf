/*
 * Runs the example worker as a real process and checks how requests, progress, errors and log
 * output cross between the processes, and how a worker ends. `withWorker` closes the worker after
 * the given work, while tests that end it in another way call `startWorker` themselves.
 */
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { isCancellation } from '../../common/cancellation.ts';
import type { LogRecord } from '../../common/channels/log.ts';
import type { Peer } from '../../common/messages/peer.ts';
import type {} from '../../testing/exampleWorker.ts';
import { isRunning } from '../../testing/isRunning.ts';
import { startWorker, withWorker } from './startWorker.ts';

const example = { name: 'exampleWorker', folder: join(import.meta.dirname, '../../testing') };

test('a worker answers, tells its progress, and is gone after its work', async () => {
  const reached: number[] = [];
  const [answer, processId] = await withWorker(example, async (worker) => {
    worker.listen('example:count', (count) => reached.push(count));
    await worker.request('example:countTo', 3);
    return [await worker.request('example:reverse', ['a', 'b']), await worker.request('example:processId')];
  });
  expect({ answer, reached }).toEqual({ answer: ['b', 'a'], reached: [1, 2, 3] });
  // Closing disconnects the worker without waiting for its end, so the process may live on for a
  // moment.
  await expect.poll(() => isRunning(processId)).toBe(false);
});

test('whoever waits for a worker that is killed hears it, and so does whoever asks later', async () => {
  const worker = startWorker(example);
  const processId = await worker.request('example:processId');
  // Both requests are still open when the signal comes, so both must be rejected with the reason
  // of the exit.
  const answers = [worker.request('example:computeForEver'), worker.request('example:reverse', [])];
  process.kill(processId, 'SIGKILL');
  const why = "Worker 'exampleWorker' closed unexpectedly.\nSignal: SIGKILL. Exit code: null";
  for (const answer of answers) await expect(answer).rejects.toThrow(why);
  await expect(worker.request('example:processId')).rejects.toThrow(why);
});

test('closing a worker in the middle of its work is a cancellation, not a failure', async () => {
  const worker = startWorker(example);
  // The first answer proves that the worker is up, so that closing meets a running process and not
  // one that is still loading.
  await worker.request('example:processId');
  const answer = worker.request('example:computeForEver').catch(isCancellation);
  // The reason for the end is settled once: closing sets the cancellation first, and the exit that
  // follows can't replace it with an error.
  worker.close();
  expect(await answer).toBe(true);
});

test('an error outside of any call fails the calls that wait, and the worker goes on', async () => {
  await withWorker(example, async (worker) => {
    // The error's `code` must survive the way between the processes, not just its message.
    await expect(worker.request('example:failLater')).rejects.toMatchObject({
      message: 'The connection broke',
      code: 'ECONNRESET',
    });
    expect(await worker.request('example:reverse', ['still here'])).toEqual(['still here']);
  });
});

test('a worker asks back, and is answered only what it was meant to know', async () => {
  const ask = (worker: Peer) => worker.request('example:askFor', 'door');
  expect(await withWorker({ ...example, handlers: { 'secrets:get': ({ key }) => `key of the ${key}` } }, ask)).toBe(
    'key of the door',
  );
  // The same question without handlers is refused, and the refusal comes back as the failure of
  // the outer request.
  await expect(withWorker(example, ask)).rejects.toThrow('Nobody answers "secrets:get"');
});

test('a worker that has no file says so instead of waiting', async () => {
  // Starting the process succeeds, since Node.js itself exists. It then finds no file to run and
  // exits with 1, which rejects the request.
  await expect(startWorker({ name: 'missing' }).request('example:processId')).rejects.toThrow('Exit code: 1');
});

test('100 MiB cross to a worker and back', async () => {
  // 1024 texts of 100 × 1024 characters make 104,857,600 characters. Each begins with its index,
  // so a wrong order would be noticed.
  const items = Array.from({ length: 1024 }, (_, index) => String(index).padEnd(100 * 1024));
  const answer = await withWorker(example, (worker) => worker.request('example:reverse', items));
  expect(answer).toEqual(items.toReversed());
}, 60_000);

test('during development, each worker has a debugger, at a port of its own', async () => {
  // The arguments of a worker are chosen from `process.env` when it starts, so both variables must
  // be set before that.
  vi.stubEnv('HOT', '1');
  vi.stubEnv('TEST_ENV', '');
  const lines: string[] = [];
  const log = ({ data }: LogRecord) => void lines.push(String(data));
  await withWorker({ ...example, log }, (one) =>
    withWorker({ ...example, log }, async (other) => {
      // Both workers are alive here, so the second can't simply take over a port that the first
      // has given up.
      await Promise.all([one, other].map((worker) => worker.request('example:reverse', [])));
      const listPorts = () => lines.join('\n').match(/(?<=listening on ws:\/\/127\.0\.0\.1:)\d+/g);
      // The addresses arrive with the workers' output, apart from their answers, and maybe later.
      // The set counts a shared port once, so two entries mean two different ports.
      await expect.poll(() => new Set(listPorts()).size).toBe(2);
    }),
  );
  vi.unstubAllEnvs();
});
