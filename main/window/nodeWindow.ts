import { createLocalPorts } from '../../common/messages/localPorts.ts';
import { createPeer, type FindHandlers } from '../../common/messages/peer.ts';
import { startWindow } from '../../ui/app/startWindow.ts';
import type { Host } from '../../ui/host/host.ts';
import type { WindowStore } from '../../ui/store/store.ts';
import type { Windows } from './windows.ts';

interface NodeWindowOptions {
  readonly windows: Windows;
  readonly handlers: FindHandlers;
  readonly unattended?: Host['unattended'];
}

/** The window's own code without a page: the same work, and no browser. It is never the one that a person is asked in. */
export const openNodeWindow = async ({ windows, handlers, unattended }: NodeWindowOptions): Promise<WindowStore> => {
  const [ownPort, portOfWindow] = createLocalPorts();
  windows.connect({ id: windows.newId(), port: ownPort, handlers });

  const main = createPeer(portOfWindow);
  return startWindow({
    main,
    start: await main.request('window:start'),
    ...(unattended && { unattended }),
    // Nobody looks at it: it has no title, follows no system's colours, and closes when its command is done.
    holdClosing: () => {},
    setTitle: () => {},
    onAppearanceOfSystem: () => {},
    onActivation: () => {},
    onInput: () => {},
  });
};
