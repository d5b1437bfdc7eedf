import { hasPluginCode } from '../../formats/scripts/kinds.ts';
import type { Host } from '../host/host.ts';
import { getOpenTabs } from '../store/openTabs.ts';
import type { WindowStore } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/** In the tab of an entity, its script is one click away. By then the process for a plugin's code has started. */
export const expectPluginRuns = ({ host, store }: { readonly host: Host; readonly store: WindowStore }): void => {
  let lastId: string | undefined;
  store.subscribe(() => {
    const id = getOpenTabs(store.getState()).shown?.id;
    if (id && id !== lastId && hasPluginCode(getTarget(store.getState()))) expectPluginRun(host);
    lastId = id;
  });
};

/** If that fails, the run itself will tell. */
export const expectPluginRun = ({ main }: Host): void =>
  void main.request('scripts:expectRun', undefined).catch(() => {});
