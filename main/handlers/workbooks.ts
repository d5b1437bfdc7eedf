/*
 * Lets a window read or write one workbook at a time, with the work done in a worker process.
 * Creating or opening starts a session, later requests find it by their window, and finishing or
 * closing ends it together with its worker. When writing, the worker sends the bytes back as
 * messages, which flow through a stream into the file.
 */
import { PassThrough } from 'node:stream';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import type { RunFacts, WorkbookChannels } from '../../formats/workbooks/channels.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import { startEngineeringLog, writeEngineeringLog } from '../log/engineeringLog.ts';
import { startWorker } from '../processes/startWorker.ts';
import { getApplicationFacts } from '../applicationFacts.ts';

interface Session {
  readonly worker: Peer;
  /** Only defined while a workbook is written. */
  readonly file?: WrittenFile;
}

interface WrittenFile {
  /** Throws if writing has failed. */
  readonly check: () => void;
  readonly finish: () => Promise<void>;
}

export const createHandlers = (): Handlers<keyof WorkbookChannels> => {
  // Held weakly, so the map alone doesn't keep a window in memory.
  const sessions = new WeakMap<Peer, Session>();
  // Can be called repeatedly: without a session it does nothing.
  const close = (window: Peer): void => {
    sessions.get(window)?.worker.close();
    sessions.delete(window);
  };
  const start = (window: Peer, createSession: (worker: Peer) => Session = (worker) => ({ worker })): Peer => {
    if (!sessions.has(window)) window.onClose(() => close(window));
    // Starting again ends the previous session first, otherwise its worker would stay behind
    // without an owner.
    close(window);
    const worker = startWorker({ name: 'excelWorker' });
    sessions.set(window, createSession(worker));
    return worker;
  };
  const find = (window: Peer): Session => {
    const session = sessions.get(window);
    if (!session) throw new Error('This workbook is no longer open.');
    return session;
  };

  return {
    'workbooks:create': ({ path }, window) =>
      void start(window, (worker) => ({ worker, file: writeFile(worker, path) })),
    'workbooks:add': (request, window) => {
      const { worker, file } = find(window);
      // Writing goes on in the background, so an earlier failure comes to light here, before the
      // worker gets more to do.
      file?.check();
      return worker.request('workbooks:add', request);
    },
    'workbooks:finish': async (_, window) => {
      // A session that only reads has no file, and is just closed.
      await find(window).file?.finish();
      close(window);
    },
    'workbooks:open': ({ path, run }, window) => {
      if (run) startLog(path, run);
      return start(window).request('workbooks:open', { path });
    },
    'workbooks:read': (request, window) => find(window).worker.request('workbooks:read', request),
    'workbooks:close': (_, window) => close(window),
  };
};

const startLog = (path: string, run: RunFacts): void => {
  startEngineeringLog('reverseEngineering', { ...run, ...getApplicationFacts() });
  writeEngineeringLog('reverseEngineering', { kind: 'info', title: 'Start reading files', data: { files: [path] } });
};

/** Writes into a file beside the destination, which is moved to its place at the end. */
const writeFile = (worker: Peer, path: string): WrittenFile => {
  const content = new PassThrough();
  // After a failed write, nothing listens to the stream any more, and an unhandled error would end the application.
  content.on('error', () => {});
  const writing = writeWholeFile(path, content, { chosen: 'file' });
  let failure: { readonly error: unknown } | undefined;
  // Keeps a failure from being an unhandled rejection until someone asks. The wrapping record
  // makes even a thrown undefined count as a failure.
  writing.catch((error: unknown) => (failure = { error }));
  worker.listen('workbooks:bytes', (bytes) => void content.write(bytes, 'base64'));
  // Without this, writing would wait for bytes that no longer come once the worker is gone.
  worker.onClose((reason) => void content.destroy(reason));

  return {
    check: () => {
      if (failure) throw failure.error;
    },
    finish: async () => {
      // The order matters: the worker has to answer before the stream ends, since a write after
      // the end is an error. Waiting for the writing then reports its failure to the caller.
      await worker.request('workbooks:finish');
      content.end();
      await writing;
    },
  };
};
