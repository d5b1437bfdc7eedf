import { shortenHome } from '../frame/dialogs/files/paths.ts';
import type { Thunk } from '../store/store.ts';

/** A path as the welcome page shows it: short, and seen from the person's home folder. */
export const showPath = (path: string): Thunk<string> =>
  function showPathAction(_dispatch, _getState, { host }) {
    return truncatePath(shortenHome(path, host.start.homeFolder));
  };

/** A long path keeps its end, which tells most, in whole names: ".../models/shop.json". */
export const truncatePath = (path: string, max = 100): string => {
  if (path.length <= max) return path;
  const separator = path.includes('/') ? '/' : '\\';
  const names = path.split(separator);
  let length = 0;
  const kept = names.findLastIndex((name) => (length += name.length + 1) > max - 3) + 1;
  return ['...', ...names.slice(kept)].join(separator);
};
