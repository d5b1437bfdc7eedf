import type { Peer } from '../../common/messages/peer.ts';
import type { ReaderNeed } from '../../formats/importing/channels.ts';
import { startWorker } from './startWorker.ts';

let waiting: Peer | undefined;

/** The worker that waits, or a new one. The caller closes it. */
export const takeImportWorker = (): Peer => {
  const worker = waiting ?? startWorker({ name: 'importWorker', runsForeignCode: true });
  waiting = undefined;
  return worker;
};

/**
 * Lets a worker start and load its reader while the work gets ready to hand it a file: each takes a third of a second.
 * One that nobody took is ended afterwards.
 */
export const withImportWorkerAhead = async (need: ReaderNeed, work: () => Promise<void>): Promise<void> => {
  waiting = takeImportWorker();
  // If this fails, reading the file fails as well, and that is reported.
  waiting.request('importing:loadReader', need).catch(() => {});
  try {
    await work();
  } finally {
    waiting?.close();
    waiting = undefined;
  }
};
