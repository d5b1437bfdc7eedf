import type { FileDescription } from '../../common/channels/files.ts';
import { withTimeLimit } from '../../common/withTimeLimit.ts';
import type { Thunk } from '../store/store.ts';

/**
 * Describes a file that nobody may have to wait for, such as one on a server that is out of reach. Returns undefined if
 * its disk doesn't answer, and no `file` if it isn't there.
 */
export const describeInTime = (path: string): Thunk<Promise<{ readonly file?: FileDescription } | undefined>> =>
  async function describeInTimeAction(_dispatch, _getState, { host }) {
    if (unanswered.has(path)) return undefined;
    const description = host.main.request('files:describe', { path });
    try {
      const file = await withTimeLimit(description, patience);
      return file ? { file } : {};
    } catch {
      // Each question that waits takes a thread of the main process.
      unanswered.add(path);
      const end = () => void unanswered.delete(path);
      description.then(end, end);
      return undefined;
    }
  };

const unanswered = new Set<string>();

/** In milliseconds. */
const patience = 5000;
