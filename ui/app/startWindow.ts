import type { Host } from '../host/host.ts';
import { appearanceChosen, systemAppearanceChanged, type Appearance } from '../frame/appearance.ts';
import { watchSettings } from '../store/savedSettings.ts';
import { restoreOptions } from '../store/options.ts';
import { createWindowStore, type WindowStore } from '../store/store.ts';

/** Brings a window to life, in a page as well as in a command: its state, and what it listens to. */
export const startWindow = (host: Host, { isChecked = false } = {}): WindowStore => {
  const store = createWindowStore({ services: { host }, isChecked });
  const { dispatch } = store;

  dispatch(restoreOptions(host.start.settings));
  watchSettings(host.main, (settings) => dispatch(restoreOptions(settings)));
  dispatch(appearanceChosen({ chosen: host.start.settings['appearance'] as Appearance | undefined }));
  host.onAppearanceOfSystem((system) => dispatch(systemAppearanceChanged({ system })));
  return store;
};
