import type {} from '../../common/channels/links.ts';
import { createLastingPort } from '../../common/messages/lastingPort.ts';
import type { Peer, Port } from '../../common/messages/peer.ts';
import { createPeer } from '../../common/messages/peer.ts';
import { createSocketPort, type Socket } from '../../common/messages/socketPort.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Host, SystemClipboard } from './host.ts';
import { measurePage } from './measurePage.tsx';
import { readTypedTexts, watchTyping } from './typedTexts.tsx';
import { endTyping } from './typing.tsx';
import { beginUnasked, isAskedFor, noteWish, untilKeysRest, watchKeys } from './typingPause.tsx';

declare global {
  /** Files dropped on the window, for the main process to look up where they came from. */
  var droppedFiles: Map<string, File> | undefined;
}

/** Connects this page to the main process. */
export const connectPage = async (): Promise<Host> => {
  const main = createPeer(createLastingPort(await openPort(), openPort));
  const start = await main.request('window:start');
  openLinksOutside(main);
  watchTyping();
  watchKeys();
  main.listen('window:closeAttempted', noteWish);
  const holdClosing = createClosingGuard();
  const darkness = matchMedia('(prefers-color-scheme: dark)');

  return {
    main,
    start,
    holdClosing,
    // The address for a person's own browser names no window.
    isOwnWindow: new URLSearchParams(location.search).has('window'),
    endTyping,
    isAskedFor,
    beginUnasked,
    untilKeysRest,
    readTypedTexts,
    reload: () => {
      holdClosing(false);
      location.reload();
    },
    measurePage,
    systemClipboard: createSystemClipboard(),
    setTitle: (title) => {
      document.title = title;
    },
    onAppearanceOfSystem: (listener) => {
      const report = () => listener(darkness.matches ? 'dark' : 'light');
      darkness.addEventListener('change', report);
      report();
    },
    onActivation: (listener) => {
      addEventListener('focus', () => listener(true));
      addEventListener('blur', () => listener(false));
    },
    onInput: (listener) => {
      for (const type of ['pointermove', 'pointerdown', 'wheel', 'keydown']) {
        addEventListener(type, listener, { capture: true, passive: true });
      }
    },
  };
};

/** The path of a dropped file; nothing where the browser isn't ours, and the file has to be read in the page. */
export const findPathOfFile = async (main: Peer, file: File): Promise<string | undefined> => {
  const name = crypto.randomUUID();
  globalThis.droppedFiles ??= new Map();
  globalThis.droppedFiles.set(name, file);
  try {
    return await main.request('window:pathOfDroppedFile', { name });
  } finally {
    globalThis.droppedFiles.delete(name);
  }
};

/**
 * The key comes with the page's first address, and is kept for the next ones. Storage, unlike a cookie, is shown to no other
 * port; but any page can open this one with a key that it has made up. So only one that has worked takes another's place.
 */
const openPort = async (): Promise<Port> => {
  const given = new URLSearchParams(location.hash.slice(1)).get('key');
  const storedKey = localStorage.getItem('socketKey');
  if (!given) return connect(storedKey);
  try {
    const port = await connect(given);
    localStorage.setItem('socketKey', given);
    return port;
  } catch {
    return await connect(storedKey);
  } finally {
    history.replaceState(null, '', `${location.pathname}${location.search}`);
  }
};

const connect = (key: string | null): Promise<Port> =>
  new Promise((resolve, reject) => {
    const windowId = new URLSearchParams(location.search).get('window') ?? 'main';
    const socket = new WebSocket(
      `ws://${location.host}/messages?window=${encodeURIComponent(windowId)}&key=${encodeURIComponent(key ?? '')}`,
    );
    socket.addEventListener('open', () => resolve(createSocketPort(socket as Socket, 'the application')));
    socket.addEventListener('error', () => reject(new Error(getText('WELCOME_PAGE___NO_APPLICATION'))));
  });

/** A browser that isn't ours may refuse both. Then nobody can tell, and what was copied here counts. */
const createSystemClipboard = (): SystemClipboard => {
  let refused: string | undefined;
  return {
    write: (text) => {
      refused = undefined;
      navigator.clipboard.writeText(text).catch(() => (refused = text));
    },
    has: async (text) => text === refused || (await navigator.clipboard.readText().catch(() => text)) === text,
  };
};

/**
 * Left to the browser of this window, a link would show a stranger's page in what seems to be ours, whatever key or
 * button goes with the click.
 */
const openLinksOutside = (main: Peer): void => {
  const openAddress = async (address: string) => {
    if (!(await main.request('links:follow', { address }))) open(address, '_blank', 'noreferrer');
  };
  const openers: Readonly<Record<string, (address: string) => Promise<void>>> = {
    'http:': openAddress,
    'https:': openAddress,
    'mailto:': (address) => main.request('links:open', { address }),
    'file:': (address) => main.request('links:showInFolder', { address }),
  };
  const openOutside = (event: MouseEvent): void => {
    const link = event.target instanceof Element && event.target.closest<HTMLAnchorElement>('a[href]');
    const isRightClick = event.button === 2;
    const openLink = link && !isRightClick && link.origin !== location.origin && openers[link.protocol];
    if (!openLink) return;
    event.preventDefault();
    void openLink(link.href);
  };
  addEventListener('click', openOutside);
  addEventListener('auxclick', openOutside);
};

const createClosingGuard = (): Host['holdClosing'] => {
  let isHeld = false;
  addEventListener('beforeunload', (event) => {
    // A typed text that is still being read may turn out to be a change.
    if (endTyping() || isHeld) event.preventDefault();
  });
  return (isHeldNow) => {
    isHeld = isHeldNow;
  };
};
