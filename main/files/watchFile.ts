import { existsSync, watch } from 'node:fs';
import { basename, dirname } from 'node:path';
import { findRealPath } from '../../workers/findRealPath.ts';

/** Milliseconds within which several events count as one change. */
const pause = 100;

/** Reports when others write or remove a file. Its folder is watched, since saving replaces the file with a new one. */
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
  // The folder itself or its disk was removed.
  watcher.on('error', stop);
  return stop;
};
