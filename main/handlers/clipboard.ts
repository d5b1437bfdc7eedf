import { rmSync, statSync, unwatchFile, watchFile } from 'node:fs';
import { mkdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { ClipboardChannels, SharedCopy } from '../../common/channels/clipboard.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import type { HandlerContext } from '../mainProcess.ts';

type AnsweredHere = Exclude<keyof ClipboardChannels, 'clipboard:changed'>;

/**
 * Shares copied items with other instances through a file that only its owner can read. It is removed when its instance
 * ends.
 */
export const createHandlers = ({ settings: { folder } }: HandlerContext): Handlers<AnsweredHere> => {
  const path = join(folder, 'clipboard.json');
  let writtenAt: number | undefined;
  const isOwn = (): boolean =>
    writtenAt !== undefined && statSync(path, { throwIfNoEntry: false })?.mtimeMs === writtenAt;
  const removeOwn = () => isOwn() && rmSync(path, { force: true });

  return {
    'clipboard:share': async (copy) => {
      await mkdir(folder, { recursive: true });
      await writeWholeFile(path, JSON.stringify(copy), { isPrivate: true, chosen: 'file' });
      if (writtenAt === undefined) process.once('exit', removeOwn);
      writtenAt = (await stat(path)).mtimeMs;
    },
    'clipboard:follow': async (_, asking) => {
      const send = async () => {
        const copy = isOwn() ? undefined : await readCopy(path);
        if (copy) asking.push('clipboard:changed', copy);
      };
      const sendCopy = () => void send();
      watchFile(path, { persistent: false, interval: 300 }, sendCopy);
      asking.onClose(() => unwatchFile(path, sendCopy));
      await send();
    },
  };
};

/** Returns undefined if there is no copy, or none that can be read: then there is nothing to paste. */
const readCopy = (path: string): Promise<SharedCopy | undefined> =>
  readFile(path, 'utf8')
    .then((text) => JSON.parse(text) as SharedCopy)
    .catch(() => undefined);
