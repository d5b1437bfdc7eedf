import type { Handlers, Peer } from '../../common/messages/peer.ts';
import type { ViewStatementChannels } from '../../formats/sql/views/channels.ts';
import { startWorker, withWorker } from '../processes/startWorker.ts';

/** In a worker. A plugin's code, which may do the parsing, gets a new one each time. */
export const createHandlers = (): Handlers<keyof ViewStatementChannels> => ({
  'ddl:parseViewStatements': (request) => {
    const read = (worker: Peer) => worker.request('ddl:parseViewStatements', request);
    return request.target.target.pluginPath
      ? withWorker({ name: 'ddlRevEngWorker', runsForeignCode: true }, read)
      : withWaitingWorker(read);
  },
});

/** Loading the parser takes far longer than reading a query with it, so its worker waits a minute for the next one. */
const waitingTime = 60_000;
let waiting: Peer | undefined;
let end: NodeJS.Timeout | undefined;

const withWaitingWorker = async <Result>(read: (worker: Peer) => Promise<Result>): Promise<Result> => {
  const worker = waiting ?? startParser();
  waiting = undefined;
  try {
    const result = await read(worker);
    // Queries that were read at the same time have started several.
    stopWaiting();
    waiting = worker;
    end = setTimeout(stopWaiting, waitingTime).unref();
    return result;
  } catch (error) {
    worker.close();
    throw error;
  }
};

const stopWaiting = (): void => {
  clearTimeout(end);
  waiting?.close();
  waiting = undefined;
};

const startParser = (): Peer => {
  const worker = startWorker({ name: 'ddlRevEngWorker' });
  worker.onClose(() => {
    if (waiting === worker) waiting = undefined;
  });
  return worker;
};
