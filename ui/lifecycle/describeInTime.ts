import { askDisk } from '../../common/askDisk.ts';
import type { FileDescription } from '../../common/channels/files.ts';
import type { Thunk } from '../store/store.ts';

/**
 * Describes a file that nobody may have to wait for, such as one on a server that is out of reach. Returns undefined if
 * its disk doesn't answer, and no `file` if it isn't there.
 */
export const describeInTime = (path: string): Thunk<Promise<{ readonly file?: FileDescription } | undefined>> =>
  async function describeInTimeAction(_dispatch, _getState, { host }) {
    try {
      const ask = () => host.main.request('files:describe', { path });
      const file = await askDisk(path, { ask, milliseconds: 5000 });
      return file ? { file } : {};
    } catch {
      return undefined;
    }
  };
