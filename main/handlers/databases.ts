/*
 * Passes the database requests of each window to that window's session. Opening creates the
 * session and puts it in a map by window; the other requests look it up there, so open has to come
 * first. Without a session, forwarded requests are rejected as cancelled, while an answer or a
 * close is ignored.
 */
import { createCancellation } from '../../common/cancellation.ts';
import type { RequestOf, RequestWords } from '../../common/messages/channels.ts';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import type { DatabaseChannels, SessionChannels } from '../../formats/databases/channels.ts';
import { createProxyFinder } from '../databases/proxyFinder.ts';
import { startSession, type Session } from '../databases/session.ts';
import type { HandlerContext } from '../mainProcess.ts';

/** A window has one session at a time. It ends with the window, at the latest. */
export const createHandlers = ({ loadHttp }: HandlerContext): Handlers<keyof DatabaseChannels> => {
  const sessions = new WeakMap<Peer, Session>();

  const forward =
    <Name extends keyof SessionChannels>(name: Name) =>
    (request: RequestOf<Name>, window: Peer) =>
      sessions.get(window)?.step(name, ...([request] as RequestWords<Name>)) ?? Promise.reject(createCancellation());

  const findProxy = createProxyFinder(loadHttp);

  return {
    'databases:open': (request, window) => {
      // The close listener is added only with a window's first session. It looks the session up
      // when the window closes, so it ends the latest one. Ended sessions stay in the map, so
      // end() can be called again on one.
      if (sessions.has(window)) void sessions.get(window)?.end();
      else window.onClose(() => void sessions.get(window)?.end());
      const session = startSession({ request, window, findProxy });
      // Stored before the first step ends, so that requests sent while it is opening, such as an
      // answer, find the session.
      sessions.set(window, session);
      return session.step('databases:open', request);
    },
    'databases:test': forward('databases:test'),
    'databases:validate': forward('databases:validate'),
    'databases:parseConnectionString': forward('databases:parseConnectionString'),
    'databases:listDatabases': forward('databases:listDatabases'),
    'databases:listDocumentKinds': forward('databases:listDocumentKinds'),
    'databases:listContainers': forward('databases:listContainers'),
    'databases:listEntities': forward('databases:listEntities'),
    'databases:listVersions': forward('databases:listVersions'),
    'databases:read': forward('databases:read'),
    'databases:listFiles': forward('databases:listFiles'),
    'databases:download': ({ files }, window) =>
      forward('databases:download')({ files, folder: sessions.get(window)?.getFolder() }, window),
    'databases:apply': forward('databases:apply'),
    'databases:answer': (answer, window) => sessions.get(window)?.answer(answer),
    'databases:close': (_, window) => sessions.get(window)?.end(),
  };
};
