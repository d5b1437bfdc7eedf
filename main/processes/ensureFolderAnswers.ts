import { stat } from 'node:fs/promises';
import { withTimeLimit } from '../../common/withTimeLimit.ts';

/**
 * Fails when the disk of a folder doesn't answer, such as that of a server which is out of reach. Starting a program there
 * would hold up this whole process until it does.
 */
export const ensureFolderAnswers = async (folder: string): Promise<void> => {
  const reason = `The disk of this folder doesn't answer: ${folder}`;
  if (silentFolders.has(folder)) throw new Error(reason);
  // Whatever is wrong with a folder that answers, the program finds it out itself.
  const answer = stat(folder).then(
    () => {},
    () => {},
  );
  try {
    await withTimeLimit(answer, patience, reason);
  } catch (error) {
    // Each question that waits takes one of the threads that all files share.
    silentFolders.add(folder);
    void answer.then(() => silentFolders.delete(folder));
    throw error;
  }
};

const silentFolders = new Set<string>();

/** In milliseconds. */
const patience = 3000;
