/*
 * Gives a page what it needs to start, and answers its questions about its own window. The asking
 * peer identifies the window, so no request has to name one. If no window belongs to the peer,
 * closing does nothing and a dropped file has no path.
 */
import { homedir } from 'node:os';
import { sep } from 'node:path';
import type { StartRecord, WindowChannels } from '../../common/channels/windows.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import type { HandlerContext } from '../mainProcess.ts';
import { readApplicationVersion } from '../version.ts';

type AnsweredHere = Extract<
  keyof WindowChannels,
  'window:start' | 'window:close' | 'window:isOpenTwice' | 'window:pathOfDroppedFile'
>;

export const createHandlers = ({ windows, settings, startOptions }: HandlerContext): Handlers<AnsweredHere> => {
  // A page that is reloaded after a crash offers the backup, instead of the file that was opened at the start.
  const { modelToOpen, linkToOpen, modelsToCompare } = startOptions;
  // The first start takes the only entry. Later ones find the list empty and get undefined for all
  // three, which must be spread after the start options to override the same fields there.
  const begin = [{ modelToOpen, linkToOpen, modelsToCompare }];
  return {
    'window:start': (): StartRecord => ({
      version: readApplicationVersion().text,
      homeFolder: homedir(),
      pathSeparator: sep,
      machine: { platform: process.platform, arch: process.arch },
      settings: settings.getAll(),
      ...startOptions,
      ...(begin.pop() ?? { modelToOpen: undefined, linkToOpen: undefined, modelsToCompare: undefined }),
    }),
    'window:close': async (_, asking) => windows.findByPeer(asking)?.page?.close(),
    'window:isOpenTwice': (_, asking) => windows.listPeers(windows.findByPeer(asking)?.id ?? '').length > 1,
    'window:pathOfDroppedFile': ({ name }, asking) => windows.findByPeer(asking)?.page?.pathOfDroppedFile(name),
  };
};
