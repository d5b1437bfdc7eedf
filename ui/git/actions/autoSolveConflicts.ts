import type { ChainAnswer } from '../../../common/git/records.ts';
import { gitAutoModelComparison } from '../../comparing/gitComparison.ts';
import type { Thunk } from '../../store/store.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';
import { writeModelIntoRepository } from './modelTexts.ts';

/**
 * Merges the models in which no change meets another, and ends the merge when nothing else is left. `repositoryFolderPath`
 * says where the conflicts are, when it isn't the open repository itself.
 */
export const autoSolveConflicts = (answer: ChainAnswer, repositoryFolderPath?: string): Thunk<Promise<ChainAnswer>> =>
  async function autoSolveConflictsAction(dispatch, getState, { host: { main } }) {
    const repository = getRepositoryRequest(getState(), repositoryFolderPath);
    const joined = new Set(answer.mergeConflicts?.flatMap((file) => (file.isJoined ? file.filePath : [])));
    const conflictedModels = await main.request('git:retrieveConflictedModels', repository);
    const { resolvableConflicts, unresolvableConflicts, joinedFiles } = await dispatch(
      gitAutoModelComparison({
        conflictedModels: conflictedModels.map((file) => ({ ...file, isJoined: joined.has(file.filePath) })),
        getVersions: ({ filePath }) =>
          main.request('git:getRepositoryFileVersions', { ...repository, compareType: 'conflicts', filePath }),
      }),
    );
    for (const { filePath, merged } of resolvableConflicts) {
      await dispatch(writeModelIntoRepository(filePath, merged, repositoryFolderPath));
    }
    const filePaths = [...resolvableConflicts.map(({ filePath }) => filePath), ...joinedFiles];
    await main.request('git:stageSolvedFiles', { ...repository, filePaths });
    if (unresolvableConflicts.length > 0) return { ...answer, mergeConflicts: unresolvableConflicts };

    const end = await main.request('git:resolveConflicts', {
      ...repository,
      mergeType: 'markAsResolved',
      isUnasked: true,
    });
    // What has stopped at these conflicts is done by now.
    const done = answer.gitOperationStatuses.map(({ label, result }) => ({
      label,
      result: result === 'error' ? 'success' : result,
    }));
    const more = end.gitOperationStatuses.filter(({ result }) => result !== 'empty');
    return { ...end, gitOperationStatuses: [...done, ...more] };
  };
