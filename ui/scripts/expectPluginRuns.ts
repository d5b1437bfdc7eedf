import { hasPluginCode } from '../../formats/scripts/kinds.ts';
import type { Host } from '../host/host.ts';
import { getOpenTabs } from '../store/openTabs.ts';
import type { WindowStore } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/**
 * Starts the process for a plugin's code as soon as the tab of an entity is open, since its script is only one click
 * away then.
 */
export const expectPluginRuns = ({ host, store }: { readonly host: Host; readonly store: WindowStore }): void => {
  let lastId: string | undefined;
  store.subscribe(() => {
    const id = getOpenTabs(store.getState()).shown?.id;
    if (id && id !== lastId && hasPluginCode(getTarget(store.getState()))) expectPluginRun(host);
    lastId = id;
  });
};

/** If that fails, the run itself will report it. */
export const expectPluginRun = ({ main }: Host): void =>
  void main.request('scripts:expectRun', undefined).catch(() => {});
