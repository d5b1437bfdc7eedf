import type { WindowStore } from '../../store/store.ts';
import { onceAtATime } from '../onceAtATime.ts';
import { autoSaveModel } from './autoSave.ts';

const second = 1000;

/** Saves by itself from time to time. A crash costs a minute of work at most. */
export const startAutoSave = ({ dispatch, subscribe }: WindowStore): void => {
  let lastSave = performance.now();
  let lastChange = lastSave;
  subscribe(() => {
    lastChange = performance.now();
  });

  const save = async () => {
    if (!isTimeToSave({ sinceSave: performance.now() - lastSave, sinceChange: performance.now() - lastChange })) return;
    await dispatch(autoSaveModel());
    lastSave = performance.now();
  };
  setInterval(onceAtATime(save), second);
};

/** Writing a large model stops the window for a moment, so it waits until the person pauses; but not for ever. */
const isTimeToSave = ({ sinceSave, sinceChange }: Readonly<Record<'sinceSave' | 'sinceChange', number>>): boolean =>
  sinceSave >= 60 * second || (sinceSave >= 20 * second && sinceChange >= 2 * second);
