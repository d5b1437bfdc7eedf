import { expect, test } from 'vitest';
import { createPeer, type Handlers, type Message, type Port } from './peer.ts';

declare module './channels.ts' {
  interface Channels {
    'test:length': (text: string) => number;
    'test:fail': () => void;
    'test:progress': (percent: number) => void;
  }
}

const connect = (handlers: Partial<Handlers>) => {
  const [near, far] = createWire();
  return { asking: createPeer(near), answering: createPeer(far, handlers), cut: near.close };
};

test('two requests of one name at once get their own answers', async () => {
  const { asking } = connect({
    'test:length': async (text) => {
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
  await expect(answer).rejects.toThrow('gone');
  await expect(asking.request('test:length', 'late')).rejects.toThrow('gone');
});

test('a push reaches its listeners until they stop', () => {
  const { asking, answering } = connect({});
  const heard: number[] = [];
  const stop = asking.listen('test:progress', (percent) => heard.push(percent));
  answering.push('test:progress', 50);
  stop();
  answering.push('test:progress', 100);
  expect(heard).toEqual([50]);
});

const createWire = (): [Port, Port] => {
  const ends = [0, 1].map(() => ({ messages: [] as ((message: Message) => void)[], closings: [] as ((reason: Error) => void)[] }));
  const close = () => ends.forEach(({ closings }) => closings.forEach((closing) => closing(new Error('The wire is gone'))));
  const port = (own: number): Port => ({
    send: (message) => ends[1 - own]!.messages.forEach((listener) => listener(JSON.parse(JSON.stringify(message)))),
    onMessage: (listener) => ends[own]!.messages.push(listener),
    onClose: (listener) => ends[own]!.closings.push(listener),
    close,
  });
  return [port(0), port(1)];
};
