/*
 * Answers a page that starts with the version and facts about the machine, with settings left
 * empty. Closing and finding a dropped file work on the window of the asking peer, and do nothing
 * if there is none.
 */
import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { EOL } from 'node:os';
import { join, sep } from 'node:path';
import type { StartRecord, WindowChannels } from '../../common/channels/windows.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import type { HandlerContext } from './handlers.ts';

type AnsweredHere = Exclude<keyof WindowChannels, 'window:closeAttempted'>;

export const windowHandlers = ({ windows }: HandlerContext): Handlers<AnsweredHere> => ({
  'window:start': (): StartRecord => ({
    version: readVersion(),
    homeFolder: homedir(),
    temporaryFolder: tmpdir(),
    pathSeparator: sep,
    lineEnd: EOL as '\n' | '\r\n',
    settings: {},
  }),
  'window:close': async (_, asking) => windows.findByPeer(asking)?.page?.close(),
  'window:pathOfDroppedFile': (({ name }, asking) => windows.findByPeer(asking)?.page?.pathOfDroppedFile(name)),
});

const readVersion = (): string => {
  // Resolved from the folder of this module, so the working directory doesn't matter. The file is
  // read again at each start of a page.
  const text = readFileSync(join(import.meta.dirname, '../../package.json'), 'utf8');
  return (JSON.parse(text) as { version: string }).version;
};
