import { readFile, writeFile } from 'node:fs/promises';
import type { FileChannels } from '../common/channels/files.ts';
import type { Handlers } from '../common/messages/peer.ts';

/** Answered by the main process, and by a worker for itself: what only it reads again needn't cross twice. */
export const temporaryTexts: Handlers<keyof Pick<FileChannels, 'files:writeTemporary' | 'files:readTemporary'>> = {
  'files:writeTemporary': ({ path, text }) => writeFile(path, text),
  'files:readTemporary': ({ path }) => readFile(path, 'utf8'),
};
