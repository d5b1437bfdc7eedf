import type { SampleChannels } from '../../common/channels/samples.ts';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import { startWorker } from '../processes/startWorker.ts';

/** The worker stops a single function or pattern by itself. This is for very many slow ones. */
const timeLimit = 60_000;
/** Documents are asked for one after the other, and the worker takes a moment to start. */
const keptFor = 60_000;

/** A window has a new worker for each model that it shows: what the functions of one model do to the library reaches no other. */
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
