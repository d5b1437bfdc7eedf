import type { Peer } from '../../common/messages/peer.ts';
import type { ReaderNeed } from '../../formats/importing/channels.ts';
import { startWorker } from './startWorker.ts';

let waiting: Peer | undefined;

/** The worker that waits, or a new one. The caller closes it. */
export const getImportWorker = (): Peer => {
  const worker = waiting ?? startWorker({ name: 'importWorker', runsForeignCode: true });
  waiting = undefined;
  return worker;
};

/**
 * Starts a worker and loads its reader while the work prepares the file, since both take a third of a second. If the
 * worker isn't used, it is ended afterwards.
 */
export const withImportWorkerAhead = async (need: ReaderNeed, work: () => Promise<void>): Promise<void> => {
  waiting = getImportWorker();
  // If this fails, reading the file fails as well, and that is reported.
  waiting.request('importing:loadReader', need).catch(() => {});
  try {
    await work();
  } finally {
    waiting?.close();
    waiting = undefined;
  }
};
