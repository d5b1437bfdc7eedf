/*
 * Builds the request for discarding from the files chosen for it, split into added and other ones.
 */
import type { WindowState } from '../../store/state.ts';
import { getChangedFiles } from '../repositoryFiles.ts';
import { getFilesOfAction } from './runActions.ts';

/** New files are removed, all others become what was committed last. */
export const getDiscardRequest = (state: WindowState) => {
  const chosen = getFilesOfAction(state, 'discard');
  const pathsOf = (isAdded: boolean) =>
    chosen.filter(({ fileStatus }) => (fileStatus === 'added') === isAdded).map(({ filePath }) => filePath);
  // Nothing was left out if the numbers agree: 3 chosen of 3 changed gives true, 2 of 3 false.
  return {
    discardAllChanges: chosen.length === getChangedFiles(state.gitContext.files).length,
    addedFilePaths: pathsOf(true),
    modifedFilePaths: pathsOf(false),
  };
};
