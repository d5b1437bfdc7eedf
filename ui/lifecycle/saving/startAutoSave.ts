import type { Host } from '../../host/host.ts';
import type { WindowStore } from '../../store/store.ts';
import { onceAtATime } from '../onceAtATime.ts';
import { autoSaveModel } from './autoSave.ts';

const second = 1000;

interface AutoSaveSettings {
  readonly host: Pick<Host, 'onInput'>;
  readonly store: Pick<WindowStore, 'dispatch' | 'subscribe'>;
}

/** Saves by itself from time to time. A crash costs a minute of work at most. */
export const startAutoSave = ({ host, store }: AutoSaveSettings): void => {
  let lastSave = performance.now();
  let lastAction = lastSave;
  const noteAction = (): void => {
    lastAction = performance.now();
  };
  store.subscribe(noteAction);
  // The store doesn't hear of everything that must not falter: a diagram is moved and zoomed without it.
  host.onInput(noteAction);

  const save = async () => {
    if (!isTimeToSave({ sinceSave: performance.now() - lastSave, sinceAction: performance.now() - lastAction })) return;
    await store.dispatch(autoSaveModel());
    lastSave = performance.now();
  };
  setInterval(onceAtATime(save), second);
};

/** Writing a large model stops the window for a moment, so it waits until the person pauses; but not for ever. */
const isTimeToSave = ({ sinceSave, sinceAction }: Readonly<Record<'sinceSave' | 'sinceAction', number>>): boolean =>
  sinceSave >= 60 * second || (sinceSave >= 20 * second && sinceAction >= 2 * second);
