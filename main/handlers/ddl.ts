import type { Handlers } from '../../common/messages/peer.ts';
import type { ViewStatementChannels } from '../../formats/sql/views/channels.ts';
import { withWorker } from '../processes/startWorker.ts';

/** In a worker, since a plugin's code may do the parsing. */
export const createHandlers = (): Handlers<keyof ViewStatementChannels> => ({
  'ddl:parseViewStatements': (request) =>
    withWorker({ name: 'ddlRevEngWorker', runsForeignCode: true }, (worker) =>
      worker.request('ddl:parseViewStatements', request),
    ),
});
