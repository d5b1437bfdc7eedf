import { createGitError } from '../../../common/git/errorCodes.ts';

interface SeenFile {
  readonly filePath: string;
  /** The commit that the person has seen last. */
  readonly seen: string | undefined;
  /** The latest one of the branch, if that is there. */
  readonly head: string | undefined;
  readonly hasChanged: () => Promise<boolean>;
}

/**
 * For providers that take a commit only on top of the branch: whatever else was committed there since is no conflict, but
 * a new version of the file is.
 */
export const refuseToSaveOver = async ({ filePath, seen, head, hasChanged }: SeenFile): Promise<void> => {
  if (!seen || !head || seen === head || !(await hasChanged())) return;
  throw createGitError('requestConflictError', `Somebody else has changed ${filePath} since you have opened it.`);
};

/** Instead of a new file that would take the place of another. */
export const createTakenError = (): Error =>
  createGitError(
    'requestConflictError',
    'Somebody else has just created a file of this name. Choose another one, or save again to replace it.',
  );
