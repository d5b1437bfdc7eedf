/*
 * Joins two peers by local ports in one process, so that requests, failures, pushes and closing
 * take the same path through `createPeer` as between processes. Each test gets a fresh pair from
 * `connect`.
 */
import { expect, test } from 'vitest';
import { createLocalPorts } from './localPorts.ts';
import { createPeer, type Handlers } from './peer.ts';

/**
 * Channel names are the keys of this interface, so the tests' own channels have to be merged into
 * it.
 */
declare module './channels.ts' {
  interface Channels {
    'test:length': (text: string) => number;
    'test:fail': () => void;
    'test:progress': (percent: number) => void;
  }
}

const connect = (handlers: Partial<Handlers>) => {
  const [near, far] = createLocalPorts();
  return { asking: createPeer(near), answering: createPeer(far, handlers), cut: near.close };
};

test('two requests of one name at once get their own answers', async () => {
  const { asking } = connect({
    'test:length': async (text) => {
      // The later request is answered first: "slow" waits 6 ms and "quicker" 3. Answers matched by
      // order instead of by id would come out swapped.
      await new Promise((resolve) => setTimeout(resolve, 10 - text.length));
      return text.length;
    },
  });
  const answers = [asking.request('test:length', 'slow'), asking.request('test:length', 'quicker')];
  expect(await Promise.all(answers)).toEqual([4, 7]);
});

test('an error arrives with its message, code and stack', async () => {
  const fail = () => {
    throw Object.assign(new Error('The file is in use'), { code: 'EBUSY' });
  };
  const { asking } = connect({ 'test:fail': fail });
  const error = await asking.request('test:fail').catch((caught: unknown) => caught);
  expect(error).toMatchObject({ message: 'The file is in use', code: 'EBUSY', stack: expect.stringContaining('fail') });
});

test('whoever waits hears that the other side is gone, and so does whoever asks later', async () => {
  const { asking, cut } = connect({ 'test:length': () => new Promise(() => {}) });
  const answer = asking.request('test:length', 'never');
  cut();
  await expect(answer).rejects.toThrow('The window is closed');
  // Asked after the close, it is rejected with the kept reason, and nothing is sent.
  await expect(asking.request('test:length', 'late')).rejects.toThrow('The window is closed');
});

test('a push reaches its listeners until they stop', async () => {
  const { asking, answering } = connect({});
  const heard: number[] = [];
  const stop = asking.listen('test:progress', (percent) => heard.push(percent));
  answering.push('test:progress', 50);
  // The push queued its delivery as a microtask, so one await lets it arrive before the listening
  // stops.
  await Promise.resolve();
  stop();
  answering.push('test:progress', 100);
  await Promise.resolve();
  expect(heard).toEqual([50]);
});
