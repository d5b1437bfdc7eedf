import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { ModelFileChannels } from '../../common/channels/modelFile.ts';
import { memoize } from '../../common/memoize.ts';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import { tryParseJson } from '../../common/parseJson.ts';
import { watchFile } from '../files/watchFile.ts';
import { writeLog } from '../log/writeLog.ts';

export const createHandlers = (): Handlers<Exclude<keyof ModelFileChannels, 'modelFile:changed'>> => ({
  'modelFile:subscribeToModelChange': ({ filePath }, window) => watchOf(window).start(filePath),
  'modelFile:unsubscribeModelChange': (_, window) => watchOf(window).stop(),
  'modelFile:createHashFromFile': async ({ filePath }) => {
    try {
      return createHash('sha256')
        .update(withUniformIndents(await readFile(filePath, 'utf8')))
        .digest('hex');
    } catch (error) {
      writeLog({ kind: 'error', title: `failed to createHashFromFile for model ${filePath} with`, data: error });
      return '';
    }
  },
});

/** A window has one model open at a time, and hears of that one. */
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
      const stopped = stop();
      current = stopped.then(() =>
        watchFile(filePath, (change) => window.push('modelFile:changed', { ...change, filePath })),
      );
      await current;
    },
  };
});

const withUniformIndents = (text: string): string => {
  const data = tryParseJson(text);
  return data === undefined ? text : JSON.stringify(data, null, 4);
};
