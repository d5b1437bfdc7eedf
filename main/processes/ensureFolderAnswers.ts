import { stat } from 'node:fs/promises';
import { askDisk } from '../../common/askDisk.ts';
import { succeeds } from '../../common/succeeds.ts';

/**
 * Fails when the disk of a folder doesn't answer. Starting a program there would hold up this whole process until it
 * does. Whatever is wrong with a folder that answers, the program finds it out itself.
 */
export const ensureFolderAnswers = async (folder: string): Promise<void> => {
  await askDisk(folder, { ask: () => succeeds(stat(folder)), milliseconds: 3000 });
};
