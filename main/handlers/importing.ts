/*
 * Reads files for a window in a worker of its own and passes messages between the two. The
 * worker's questions and progress go to the window, and the window's answer goes back through a
 * stored resolver. Each reading starts a log, notes the outcome of every file there and ends by
 * closing the worker.
 */
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import type { FileOutcome, ImportingChannels } from '../../formats/importing/channels.ts';
import type { Question } from '../../formats/reading/reader.ts';
import { createProxyFinder } from '../databases/proxyFinder.ts';
import { startEngineeringLog, writeEngineeringLog } from '../log/engineeringLog.ts';
import type { HandlerContext } from '../mainProcess.ts';
import { getImportWorker } from '../processes/importWorker.ts';
import { getApplicationFacts } from '../applicationFacts.ts';

const log = 'reverseEngineering';

/** Files are read in a worker: a cancel ends it at once, and all its memory goes with it. */
export const createHandlers = ({ loadHttp }: HandlerContext): Handlers<keyof ImportingChannels> => {
  const workers = new WeakMap<Peer, Peer>();
  // Holds the resolver of the latest question to a window. An answer that comes when nothing was
  // asked is ignored.
  const waiting = new WeakMap<Peer, (answer: boolean) => void>();
  const ask = (window: Peer, question: Question) =>
    new Promise<boolean>((answer) => {
      waiting.set(window, answer);
      window.push('importing:question', question);
    });

  return {
    'importing:read': async (request, window) => {
      const worker = getImportWorker();
      // Both answers have to be in place before the reading is requested below, since the worker
      // may ask while it reads.
      worker.answer('importing:question', (question) => ask(window, question));
      worker.answer('databases:findProxy', ({ address }) => createProxyFinder(loadHttp)(address));
      // Registered at the first reading of a window only, so this check must come before the
      // worker is stored. The callback looks the worker up when the window closes, and so ends the
      // latest one.
      if (!workers.has(window)) window.onClose(() => workers.get(window)?.close());
      workers.set(window, worker);
      worker.listen('importing:progress', (progress) => window.push('importing:progress', progress));

      const { files, target, options } = request;
      const run = { appTarget: target.target.link, pluginVersion: target.plugin?.version };
      startEngineeringLog(log, { ...run, ...getApplicationFacts() });
      writeEngineeringLog(log, { kind: 'info', title: 'Start reading files', data: { files, options } });
      try {
        // Closing the worker in the finally block covers success and failure alike.
        const outcomes = await worker.request('importing:read', request);
        outcomes.forEach(logOutcome);
        return outcomes;
      } finally {
        worker.close();
      }
    },
    'importing:cancel': (_, window) => workers.get(window)?.close(),
    'importing:answer': (answer, window) => waiting.get(window)?.(answer),
  };
};

const logOutcome = (outcome: FileOutcome): void =>
  'error' in outcome
    ? writeEngineeringLog(log, { kind: 'error', title: outcome.path, data: outcome.error })
    : writeEngineeringLog(log, { kind: 'info', title: 'File read', data: outcome.path });
