import { fork } from 'node:child_process';
import { getCompileCacheDir } from 'node:module';
import { join } from 'node:path';
import { createCancellation } from '../../common/cancellation.ts';
import type { LogRecord } from '../../common/channels/log.ts';
import { createPeer, type FindHandlers, type Handlers, type Peer, type Port } from '../../common/messages/peer.ts';
import { createProcessPort } from '../../workers/processPort.ts';
import { writeLog } from '../log/writeLog.ts';
import { debuggerArguments } from './debuggerArguments.ts';
import { endTree, hasGroups } from './endTree.ts';

export interface WorkerOptions {
  /** The name of the file: `databaseWorker` stands for `workers/databaseWorker.ts`. */
  readonly name: string;
  readonly folder?: string;
  /** The requests that the worker may send to this process. */
  readonly handlers?: Partial<Handlers> | FindHandlers;
  /** Whether to end processes that the worker has started: plugins may start some. */
  readonly runsForeignCode?: boolean;
  /** Receives the worker's log records and output, if they may contain secrets. */
  readonly log?: (record: LogRecord) => void;
}

const workersFolder = join(import.meta.dirname, '../../workers');

/**
 * Starts a process for work that would hold this one up, or that may fail hard. It runs until `close()`. If it ends by
 * itself, all requests to it fail with the reason; if it was closed, they are cancelled.
 */
export const startWorker = ({ handlers, ...options }: WorkerOptions): Peer => {
  const worker = createPeer(startProcess(options), handlers);
  worker.listen('log:write', options.log ?? writeLog);
  return worker;
};

/** Starts a worker for a single task, and ends it when the task is done or has failed. */
export const withWorker = async <Result>(
  options: WorkerOptions,
  work: (worker: Peer) => Promise<Result>,
): Promise<Result> => {
  const worker = startWorker(options);
  try {
    return await work(worker);
  } finally {
    worker.close();
  }
};

/**
 * In MB. Parsers create millions of short-lived objects, and with the usual memory for young ones, a third of the time
 * would go into garbage collection. More than this makes the start slower, since all loaded code is copied through
 * memory that is new to the process.
 */
const memoryArguments = ['--min-semi-space-size=8', '--max-semi-space-size=8'];

const startProcess = ({
  name,
  folder = workersFolder,
  runsForeignCode = false,
  log = writeLog,
}: WorkerOptions): Port => {
  const leadsGroup = runsForeignCode && hasGroups;
  const child = fork(join(folder, `${name}.ts`), [], {
    detached: leadsGroup,
    // Without this, Windows would open a terminal for each worker of an instance that has none itself.
    windowsHide: true,
    serialization: 'advanced',
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    execArgv: [...memoryArguments, ...debuggerArguments()],
    // The cache avoids compiling the worker's files at each start. It is only used if this process has one.
    env: { ...process.env, NODE_COMPILE_CACHE: getCompileCacheDir() },
  });
  // The output of a plugin goes to the log, so that it doesn't mix with the output of a command.
  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding('utf8').on('data', (text: string) => log({ kind: 'info', title: name, data: text.trimEnd() }));
  }
  const kill = () => (runsForeignCode ? endTree(child.pid, 'SIGKILL') : void child.kill('SIGKILL'));
  running.add(kill);
  child.once('exit', () => running.delete(kill) && leadsGroup && kill());

  const end = Promise.withResolvers<Error>();
  child.once('error', end.resolve);
  child.once('exit', (code, signal) =>
    end.resolve(new Error(`Worker '${name}' closed unexpectedly.\nSignal: ${signal}. Exit code: ${code}`)),
  );
  const port = createProcessPort(child, name);
  return {
    ...port,
    // The channel closes after its last message was received, so that an answer just before the end isn't lost.
    onClose: (listener) => port.onClose(() => void end.promise.then(listener)),
    close: () => {
      end.resolve(createCancellation(`Worker '${name}' was stopped`));
      if (child.connected) child.disconnect();
      // A worker that waits ends by itself now, and keeps its compiled code. One that is computing doesn't notice, and
      // is killed.
      setTimeout(() => running.has(kill) && kill(), 500).unref();
    },
  };
};

const running = new Set<() => void>();
process.once('exit', () => running.forEach((kill) => kill()));
