import { createCancellation } from '../../common/cancellation.ts';
import type { RequestOf, RequestWords } from '../../common/messages/channels.ts';
import type { Handlers, Peer } from '../../common/messages/peer.ts';
import type { DatabaseChannels, SessionChannels } from '../../formats/databases/channels.ts';
import { startSession, type Session } from '../databases/session.ts';
import type { HandlerContext } from '../mainProcess.ts';

/** A window has one session at a time. It ends with the window, at the latest. */
export const createHandlers = ({ loadHttp }: HandlerContext): Handlers<keyof DatabaseChannels> => {
  const sessions = new WeakMap<Peer, Session>();

  const handOn =
    <Name extends keyof SessionChannels>(name: Name) =>
    (request: RequestOf<Name>, window: Peer) =>
      sessions.get(window)?.step(name, ...([request] as RequestWords<Name>)) ?? Promise.reject(createCancellation());

  const findProxy = async (address: string, wasRefused = false): Promise<string | undefined> => {
    const http = await loadHttp();
    const proxy = await http.findProxy(address);
    const known = proxy ? http.logins.find(proxy) : undefined;
    const login = proxy && wasRefused ? await http.logins.ask(proxy, known) : known;
    if (wasRefused && !login) return undefined;
    if (!proxy || !login) return proxy;

    const [username, password] = [login.username, login.password].map(encodeURIComponent);
    return Object.assign(new URL(proxy), { username, password }).href;
  };

  return {
    'databases:open': (request, window) => {
      if (sessions.has(window)) void sessions.get(window)?.end();
      else window.onClose(() => void sessions.get(window)?.end());
      const session = startSession({ request, window, findProxy });
      sessions.set(window, session);
      return session.step('databases:open', request);
    },
    'databases:test': handOn('databases:test'),
    'databases:validate': handOn('databases:validate'),
    'databases:parseConnectionString': handOn('databases:parseConnectionString'),
    'databases:listDatabases': handOn('databases:listDatabases'),
    'databases:listDocumentKinds': handOn('databases:listDocumentKinds'),
    'databases:listContainers': handOn('databases:listContainers'),
    'databases:listEntities': handOn('databases:listEntities'),
    'databases:listVersions': handOn('databases:listVersions'),
    'databases:read': async (request, window) => {
      const session = sessions.get(window);
      if (!session) throw createCancellation();
      return session.withoutSecrets(await session.step('databases:read', request));
    },
    'databases:listFiles': handOn('databases:listFiles'),
    'databases:download': ({ files }, window) =>
      handOn('databases:download')({ files, folder: sessions.get(window)?.getFolder() }, window),
    'databases:apply': handOn('databases:apply'),
    'databases:answer': (answer, window) => sessions.get(window)?.answer(answer),
    'databases:close': (_, window) => sessions.get(window)?.end(),
  };
};
