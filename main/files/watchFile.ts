import { existsSync, watch } from 'node:fs';
import { basename, dirname } from 'node:path';
import { findRealPath } from '../../workers/findRealPath.ts';

/** What belongs to one change comes within this time, in milliseconds. */
const pause = 100;

/** Tells of a file that others write or remove. Its folder is watched, since saving puts a new file in its place. */
export const watchFile = async (
  path: string,
  onChange: (change: { readonly isDeleted: boolean }) => void,
): Promise<() => void> => {
  const file = await findRealPath(path);
  let timer: NodeJS.Timeout | undefined;
  const report = () => {
    timer = undefined;
    onChange({ isDeleted: !existsSync(file) });
  };
  const watcher = watch(dirname(file), (_, name) => {
    if (name === null || name === basename(file)) timer ??= setTimeout(report, pause);
  });
  const stop = () => {
    clearTimeout(timer);
    watcher.close();
  };
  // The folder itself is gone, or its disk.
  watcher.on('error', stop);
  return stop;
};
