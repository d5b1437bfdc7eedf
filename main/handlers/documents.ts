import type { Handlers, Peer } from '../../common/messages/peer.ts';
import type { DocumentChannels } from '../../ui/documents/channels.ts';
import type { HandlerContext } from '../mainProcess.ts';
import { startWorker } from '../processes/startWorker.ts';

/** A document is made in a worker: a cancel ends it at once, and all its memory goes with it. */
export const createHandlers = ({ handlers }: HandlerContext): Handlers<keyof DocumentChannels> => {
  const workers = new WeakMap<Peer, Peer>();

  return {
    'documents:write': async (work, window) => {
      // The worker does the work of a window, and asks for the same: files, scripts of plugins, samples, printed pages.
      const worker = startWorker({ name: 'documentWorker', handlers });
      if (!workers.has(window)) window.onClose(() => workers.get(window)?.close());
      workers.set(window, worker);
      worker.listen('documents:progress', (progress) => window.push('documents:progress', progress));
      try {
        await worker.request('documents:write', work);
      } finally {
        worker.close();
      }
    },
    'documents:cancel': (_, window) => workers.get(window)?.close(),
  };
};
