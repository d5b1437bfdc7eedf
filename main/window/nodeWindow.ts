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

/** Runs the window's code without a browser. Questions to a person never appear in this window. */
export const openNodeWindow = async ({ windows, handlers, unattended }: NodeWindowOptions): Promise<WindowStore> => {
  const [ownPort, portOfWindow] = createLocalPorts();
  windows.connect({ id: windows.newId(), port: ownPort, handlers });

  const main = createPeer(portOfWindow);
  return startWindow({
    main,
    start: await main.request('window:start'),
    ...(unattended && { unattended }),
    // The window is invisible, so it needs no title or colours, and closes when its command is done.
    holdClosing: () => {},
    setTitle: () => {},
    onAppearanceOfSystem: () => {},
    onActivation: () => {},
    onInput: () => {},
  });
};
