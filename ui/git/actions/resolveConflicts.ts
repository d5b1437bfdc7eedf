import type { ConflictSide, MergeType } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { DecidedFile } from '../../comparing/comparedFile.ts';
import type { Thunk } from '../../store/store.ts';
import { writeModelIntoRepository } from './modelTexts.ts';
import { runMerging } from './merging.ts';
import type { GitAction } from '../gitContext.ts';
import { compareVersions } from '../review.ts';
import { getRepositoryRequest, runOnRepository } from '../runOnRepository.ts';

/**
 * Ends a merge that stopped on conflicts, in the way that the person has chosen. `action` is what it goes on with: a
 * pull, a merge. Tells whether nothing of it is left.
 */
export const resolveConflicts = (mergeType: MergeType, action: GitAction = 'solveConflicts'): Thunk<Promise<boolean>> =>
  mergeType === 'solveConflicts' ? solveConflicts(action) : endMerge(mergeType, action);

const endMerge = (mergeType: Exclude<MergeType, 'solveConflicts'>, action: GitAction): Thunk<Promise<boolean>> =>
  runMerging(action, (_dispatch, getState, { host }) =>
    host.main.request('git:resolveConflicts', { ...getRepositoryRequest(getState()), mergeType }),
  );

const solveConflicts = (action: GitAction): Thunk<Promise<boolean>> =>
  solveModels({ end: endMerge('markAsResolved', action) });

interface ModelsToSolve {
  /** Where the conflicts are, when it isn't the open repository itself. */
  readonly repositoryFolderPath?: string | undefined;
  /** Ends the merge. */
  readonly end: Thunk<Promise<boolean>>;
}

/** Shows both sides of each model in conflict, and makes one of them as the person decides. */
export const solveModels = ({ repositoryFolderPath, end }: ModelsToSolve): Thunk<Promise<boolean>> =>
  async function solveModelsAction(dispatch, getState, { host }) {
    const request = getRepositoryRequest(getState(), repositoryFolderPath);
    const filesForReview = await dispatch(
      runOnRepository(() => host.main.request('git:retrieveConflictedModels', request)),
    );
    if (!filesForReview) return false;
    if (filesForReview.length === 0) return dispatch(end);

    let isSolved = false;
    const save = (files: readonly DecidedFile[]): Thunk<Promise<boolean>> =>
      async function saveSolvedAction(run) {
        await run(writeSolved(files, repositoryFolderPath));
        isSolved = await run(end);
        return isSolved;
      };
    await dispatch(
      compareVersions({
        comparison: { compareType: 'conflicts' },
        filesForReview,
        repositoryFolderPath,
        merge: { action: getText(undefined, 'MODAL_WINDOW___SOLVE'), save },
      }),
    );
    return isSolved;
  };

const sides = { left: 'keepLocalChanges', right: 'keepIncomingChanges' } as const satisfies Readonly<
  Record<string, ConflictSide>
>;

/** What the person hasn't looked at keeps its conflicts, and is asked for. */
const writeSolved = (files: readonly DecidedFile[], repositoryFolderPath?: string): Thunk<Promise<void>> =>
  async function writeSolvedAction(dispatch, getState, { host: { main } }) {
    for (const { name, merged, kept } of files) {
      if (merged) await dispatch(writeModelIntoRepository(name, merged, repositoryFolderPath));
      else if (kept) {
        const request = { ...getRepositoryRequest(getState(), repositoryFolderPath), filePaths: [name] };
        await main.request('git:autoSolveConflicts', { ...request, corruptedModelResolutionStrategy: sides[kept] });
      }
    }
  };
