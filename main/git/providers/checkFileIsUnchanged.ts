import { createGitError } from '../../../common/git/errorCodes.ts';

interface SeenFile {
  readonly filePath: string;
  /** The last commit that the person has seen. */
  readonly seen: string | undefined;
  /** The latest commit of the branch, if it exists. */
  readonly head: string | undefined;
  readonly hasChanged: () => Promise<boolean>;
}

/**
 * Fails if somebody else has changed the file. This is for providers that only accept commits on top of the branch,
 * where other new commits are no conflict.
 */
export const checkFileIsUnchanged = async ({ filePath, seen, head, hasChanged }: SeenFile): Promise<void> => {
  if (!seen || !head || seen === head || !(await hasChanged())) return;
  throw createGitError('requestConflictError', `Somebody else has changed ${filePath} since you have opened it.`);
};

/** The error for a new file whose name was used by somebody else in the meantime. */
export const createTakenError = (): Error =>
  createGitError(
    'requestConflictError',
    'Somebody else has just created a file of this name. Choose another one, or save again to replace it.',
  );
