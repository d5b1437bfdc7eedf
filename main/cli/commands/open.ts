import { resolve } from 'node:path';
import { openMainWindow } from '../../startWindow.ts';
import type { CommandRun } from '../commandTypes.ts';

/** Goes on until the person closes the window, which ends the process. */
export const run = async ({ options: { model } }: CommandRun<'open'>): Promise<void> => {
  await openMainWindow({ modelToOpen: resolve(model) });
  await new Promise(() => {});
};
