import type { ChainAnswer } from '../../../common/git/records.ts';
import { gitAutoModelComparison } from '../../comparing/gitComparison.ts';
import type { Thunk } from '../../store/store.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';
import { writeModelIntoRepository } from './modelTexts.ts';

/** Merges the models in which no change meets another, and ends the merge when nothing else is left. */
export const autoSolveConflicts = (answer: ChainAnswer): Thunk<Promise<ChainAnswer>> =>
  async function autoSolveConflictsAction(dispatch, getState, { host: { main } }) {
    const repository = getRepositoryRequest(getState());
    const { resolvableConflicts, unresolvableConflicts } = await dispatch(
      gitAutoModelComparison({
        conflictedModels: await main.request('git:retrieveConflictedModels', repository),
        getVersions: ({ filePath }) =>
          main.request('git:getRepositoryFileVersions', { ...repository, compareType: 'conflicts', filePath }),
      }),
    );
    for (const { filePath, merged } of resolvableConflicts) await dispatch(writeModelIntoRepository(filePath, merged));
    const filePaths = resolvableConflicts.map(({ filePath }) => filePath);
    await main.request('git:stageSolvedFiles', { ...repository, filePaths });
    if (unresolvableConflicts.length > 0) return { ...answer, mergeConflicts: unresolvableConflicts };

    const end = await main.request('git:resolveConflicts', { ...repository, mergeType: 'markAsResolved' });
    const done = answer.gitOperationStatuses.filter(({ result }) => result !== 'error');
    return { ...end, gitOperationStatuses: [...done, ...end.gitOperationStatuses] };
  };
