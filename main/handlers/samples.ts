import type { SampleChannels } from '../../common/channels/samples.ts';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import { startWorker } from '../processes/startWorker.ts';

/** The worker stops single slow functions and patterns itself. This limit is for large numbers of them. */
const timeLimit = 60_000;
/** The worker is kept for a while, since it takes a moment to start and further documents are often requested soon. */
const keptFor = 60_000;

/**
 * Each model in a window has a worker of its own, so that functions which change the library don't affect other models.
 */
export const createHandlers = (): Handlers<keyof SampleChannels> => {
  const running = new Map<Peer, { readonly worker: Peer; readonly idle: NodeJS.Timeout }>();

  const end = (window: Peer, worker: Peer | undefined) => {
    if (running.get(window)?.worker === worker) running.delete(window);
    worker?.close();
  };

  const start = (window: Peer) => {
    const worker = startWorker({ name: 'sampleWorker' });
    const stop = () => end(window, worker);
    worker.onClose(stop);
    window.onClose(stop);
    const started = { worker, idle: setTimeout(stop, keptFor + timeLimit).unref() };
    running.set(window, started);
    return started;
  };

  const ask = async <Answer>(window: Peer, request: (worker: Peer) => Promise<Answer>): Promise<Answer> => {
    const { worker, idle } = running.get(window) ?? start(window);
    idle.refresh();
    const late = Promise.withResolvers<never>();
    const timer = setTimeout(() => {
      late.reject(new Error('A function or a pattern of the model took longer than a minute, and was stopped.'));
      end(window, worker);
    }, timeLimit);

    return Promise.race([late.promise, request(worker)]).finally(() => clearTimeout(timer));
  };

  return {
    'samples:evaluateFakes': (request, window) =>
      ask(window, (worker) => worker.request('samples:evaluateFakes', request)),
    'samples:validate': (request, window) => ask(window, (worker) => worker.request('samples:validate', request)),
    'samples:forgetModel': (_request, window) => end(window, running.get(window)?.worker),
  };
};
