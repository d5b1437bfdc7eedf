import { readFile, writeFile } from 'node:fs/promises';
import type { FileChannels } from '../common/channels/files.ts';
import type { Handlers } from '../common/messages/peer.ts';

/**
 * Writes and reads temporary texts. The main process answers these, or a worker for itself: texts that only the worker
 * reads again don't have to be sent twice.
 */
export const temporaryTexts: Handlers<keyof Pick<FileChannels, 'files:writeTemporary' | 'files:readTemporary'>> = {
  'files:writeTemporary': ({ path, text }) => writeFile(path, text),
  'files:readTemporary': ({ path }) => readFile(path, 'utf8'),
};
