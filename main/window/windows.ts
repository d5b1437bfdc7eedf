import type {} from '../../common/channels/windows.ts';
import { createPeer, type FindHandlers, type Peer, type Port } from '../../common/messages/peer.ts';
import { without } from '../../model/lists.ts';
import type { BrowserPage } from './browser.ts';

/** A window of the application, whoever shows it: our browser, another one, or this process itself. */
export interface WindowHandle {
  readonly id: string;
  /** The page that is loaded now. A page that is loaded again is another peer. */
  readonly peer: Peer;
  /** Absent where someone else's browser shows the window, or nobody does. */
  readonly page?: BrowserPage;
}

export type Windows = ReturnType<typeof createWindows>;

/** Knows every open window, and which of them a request comes from. */
export const createWindows = () => {
  /** The newest last: where the person's own browser shows a window, it may do so in several tabs. */
  const peers = new Map<string, readonly Peer[]>();
  const pages = new Map<string, BrowserPage>();
  const connectListeners = new Set<(window: WindowHandle) => void>();
  let lastId = 0;

  const listPeers = (id: string): readonly Peer[] => peers.get(id) ?? [];

  const find = (id: string): WindowHandle | undefined => {
    const peer = listPeers(id).at(-1);
    const page = pages.get(id);
    return peer && { id, peer, ...(page && { page }) };
  };

  const windows = {
    newId: () => String(++lastId),
    connect: ({ id, port, handlers }: { id: string; port: Port; handlers: FindHandlers }): WindowHandle => {
      const peer = createPeer(port, handlers);
      peers.set(id, [...listPeers(id), peer]);
      peer.onClose(
        () =>
          void peers.set(
            id,
            without(listPeers(id), (each) => each === peer),
          ),
      );
      const window = find(id) ?? { id, peer };
      for (const listener of connectListeners) listener(window);
      return window;
    },
    attachPage: (id: string, page: BrowserPage) => {
      pages.set(id, page);
      page.onClose(() => pages.delete(id));
    },
    find,
    listPeers,
    findByPeer: (peer: Peer) => [...peers].flatMap(([id, own]) => (own.includes(peer) ? (find(id) ?? []) : []))[0],
    /** Calls the listener for every page that connects, also when it is loaded again. */
    onConnect: (listener: (window: WindowHandle) => void) => {
      connectListeners.add(listener);
      return () => connectListeners.delete(listener);
    },
    whenConnected: (id: string): Promise<WindowHandle> =>
      new Promise((resolve) => {
        const connected = find(id);
        if (connected) return resolve(connected);
        const stop = windows.onConnect((window) => {
          if (window.id !== id) return;
          stop();
          resolve(window);
        });
      }),
  };
  return windows;
};
