import type { DdlChannels } from '../../common/channels/ddl.ts';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import type { ViewStatementChannels } from '../../formats/sql/views/channels.ts';
import { startWorker, withWorker } from '../processes/startWorker.ts';

const worker = { name: 'ddlRevEngWorker' };

/** Scripts are parsed in a worker: one for each, or one for a whole run of a window. */
export const createHandlers = (): Handlers<keyof DdlChannels | keyof ViewStatementChannels> => {
  const runs = new Map<Peer, Peer>();
  const endRun = (window: Peer) => {
    runs.get(window)?.close();
    runs.delete(window);
  };

  return {
    'ddl:startRun': (_, window) => {
      endRun(window);
      const parser = startWorker(worker);
      runs.set(window, parser);
      // One that died is forgotten: the next script gets another.
      parser.onClose(() => runs.get(window) === parser && runs.delete(window));
      window.onClose(() => endRun(window));
    },
    'ddl:parse': (request, window) => {
      const parse = (parser: Peer) => parser.request('ddl:parse', request);
      const running = runs.get(window);
      return running ? parse(running) : withWorker(worker, parse);
    },
    'ddl:parseViewStatement': (request) =>
      withWorker(worker, (parser) => parser.request('ddl:parseViewStatement', request)),
    'ddl:endRun': (_, window) => endRun(window),
  };
};
