import { createLocalPorts } from '../../common/messages/localPorts.ts';
import { createPeer, type Handlers } from '../../common/messages/peer.ts';
import type { WindowStore } from '../../ui/store/store.ts';
import { startWindow } from '../../ui/app/startWindow.ts';
import type { Windows } from './windows.ts';

interface NodeWindowOptions {
  readonly id: string;
  readonly windows: Windows;
  readonly handlers: Partial<Handlers>;
}

/** The window's own code without a page, for commands that draw nothing: the same work, and no browser. */
export const openNodeWindow = async ({ id, windows, handlers }: NodeWindowOptions): Promise<WindowStore> => {
  const [ownPort, portOfWindow] = createLocalPorts();
  windows.connect({ id, port: ownPort, handlers });

  const main = createPeer(portOfWindow);
  return startWindow({
    main,
    start: await main.request('window:start'),
    // Nobody looks at it: it has no title, follows no system's colours, and closes when its command is done.
    holdClosing: () => {},
    setTitle: () => {},
    onAppearanceOfSystem: () => {},
    onActivation: () => {},
    onInput: () => {},
  });
};
