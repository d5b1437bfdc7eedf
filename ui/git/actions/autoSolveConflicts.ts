import { isCancellation } from '../../../common/cancellation.ts';
import type { ChainAnswer } from '../../../common/git/records.ts';
import { gitAutoModelComparison } from '../../comparing/gitComparison.ts';
import type { Thunk } from '../../store/store.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';
import type { ModelReadAhead } from './readMergingModel.ts';
import { writeModelIntoRepository } from './modelTexts.ts';

interface Solving {
  readonly ahead?: ModelReadAhead | undefined;
  /** Whoever cancels has the conflicts that aren't solved by then for themselves, and can go on from there. */
  readonly signal?: AbortSignal | undefined;
}

/**
 * Merges the models in which no change meets another, and ends the merge when nothing else is left. `repositoryFolderPath`
 * says where the conflicts are, when it isn't the open repository itself.
 */
export const autoSolveConflicts = (
  answer: ChainAnswer,
  repositoryFolderPath?: string,
  { ahead, signal }: Solving = {},
): Thunk<Promise<ChainAnswer>> =>
  async function autoSolveConflictsAction(dispatch, getState, { host: { main } }) {
    const repository = getRepositoryRequest(getState(), repositoryFolderPath);
    const { mergeConflicts = [] } = answer;
    const names = new Map(mergeConflicts.map(({ filePath, incomingName }) => [filePath, incomingName]));
    // Git has left these models as they are, so what it says of them is complete. They may be too large to be read
    // again.
    const conflictedModels = mergeConflicts.every(({ incomingName }) => incomingName !== undefined)
      ? mergeConflicts
      : await main.request('git:retrieveConflictedModels', repository);
    const sorted = await dispatch(
      gitAutoModelComparison({
        conflictedModels: conflictedModels.map((file) => ({ ...file, incomingName: names.get(file.filePath) })),
        getVersions: ({ filePath }) => {
          const request = { ...repository, filePath };
          return names.get(filePath) === undefined
            ? main.request('git:getRepositoryFileVersions', { ...request, compareType: 'conflicts' })
            : main.request('git:getUnjoinedVersions', request);
        },
        findReadAhead: ahead?.find,
        signal,
      }),
    ).catch((error: unknown) => {
      if (!isCancellation(error)) throw error;
      return { resolvableConflicts: [], unresolvableConflicts: conflictedModels, filesToJoin: [] };
    });
    const { resolvableConflicts, unresolvableConflicts, filesToJoin } = sorted;
    for (const { filePath, merged } of resolvableConflicts) {
      await dispatch(writeModelIntoRepository(filePath, merged, repositoryFolderPath));
    }
    const unsolved = [...unresolvableConflicts, ...filesToJoin];
    const joined = unsolved.length > 0 ? await main.request('git:joinLines', { ...repository, files: unsolved }) : [];
    const joinedPaths = filesToJoin.map(({ filePath }) => filePath).filter((path) => joined.includes(path));
    const filePaths = [...resolvableConflicts.map(({ filePath }) => filePath), ...joinedPaths];
    await main.request('git:stageSolvedFiles', { ...repository, filePaths });
    if (joinedPaths.length < unsolved.length) {
      return { ...answer, mergeConflicts: await main.request('git:retrieveConflictedModels', repository) };
    }

    const end = await main.request('git:resolveConflicts', {
      ...repository,
      mergeType: 'markAsResolved',
      isUnasked: true,
    });
    // The steps that had stopped at these conflicts are done by now.
    const done = answer.gitOperationStatuses.map(({ label, result }) => ({
      label,
      result: result === 'error' ? 'success' : result,
    }));
    const more = end.gitOperationStatuses.filter(({ result }) => result !== 'empty');
    const solved = { ...end, gitOperationStatuses: [...done, ...more] };
    // The next commit of a rebase has stopped, too.
    const isNext = !end.error && end.mergeConflicts?.length;
    return isNext ? dispatch(autoSolveConflicts(solved, repositoryFolderPath, { signal })) : solved;
  };
