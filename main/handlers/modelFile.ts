import type { ModelFileChannels } from '../../common/channels/modelFile.ts';
import { memoize } from '../../common/memoize.ts';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import { watchFile } from '../files/watchFile.ts';

export const createHandlers = (): Handlers<Exclude<keyof ModelFileChannels, 'modelFile:changed'>> => ({
  'modelFile:subscribeToModelChange': ({ filePath }, window) => watchOf(window).start(filePath),
  'modelFile:unsubscribeModelChange': (_, window) => watchOf(window).stop(),
});

/** A window has one model open at a time, and is told of changes to that one. */
const watchOf = memoize((window: Peer) => {
  let current: Promise<() => void> | undefined;
  const stop = async (): Promise<void> => {
    const ended = current;
    current = undefined;
    (await ended?.catch(() => undefined))?.();
  };
  window.onClose(() => void stop());

  return {
    stop,
    start: async (filePath: string): Promise<void> => {
      // The disk of the file before may not answer, so nobody waits for that.
      void stop();
      current = watchFile(filePath, (change) => window.push('modelFile:changed', { ...change, filePath }));
      await current;
    },
  };
});
