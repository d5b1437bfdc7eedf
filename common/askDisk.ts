import { withTimeLimit } from './withTimeLimit.ts';

interface Question<Answer> {
  readonly ask: () => Promise<Answer>;
  readonly milliseconds: number;
}

/**
 * Asks a disk about one of its paths, and fails when it doesn't answer in time, such as that of a server which is out of
 * reach. Each question that waits takes one of the threads that all files share, so nobody asks the same again meanwhile.
 */
export const askDisk = async <Answer>(path: string, { ask, milliseconds }: Question<Answer>): Promise<Answer> => {
  const reason = `The disk doesn't answer: ${path}`;
  if (silentPaths.has(path)) throw new Error(reason);
  const answer = ask();
  try {
    return await withTimeLimit(answer, milliseconds, reason);
  } catch (error) {
    silentPaths.add(path);
    const end = () => void silentPaths.delete(path);
    answer.then(end, end);
    throw error;
  }
};

const silentPaths = new Set<string>();
