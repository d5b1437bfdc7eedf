import type {} from '../../common/channels/windows.ts';
import { createPeer, type FindHandlers, type Peer, type Port } from '../../common/messages/peer.ts';
import { without } from '../../model/lists.ts';
import type { BrowserPage } from './browser.ts';

/** A window of the application, shown in our browser, in another one, or by this process itself. */
export interface WindowHandle {
  readonly id: string;
  /** The connection to the page. A reloaded page has a new one. */
  readonly peer: Peer;
  /** Undefined if the window is shown in the person's own browser, or is invisible. */
  readonly page?: BrowserPage;
}

export type Windows = ReturnType<typeof createWindows>;

/** Keeps track of open windows, and finds the window that sent a request. */
export const createWindows = () => {
  /** The connections by window, the newest last. In the person's own browser, a window may be open in several tabs. */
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
