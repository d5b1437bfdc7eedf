import type { ChainAnswer } from '../../../common/git/records.ts';
import { getConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import { printModelInChunks } from '../../../formats/modelFile/writeModelFile.ts';
import type { Document } from '../../../model/document.ts';
import { gitAutoModelComparison } from '../../comparing/gitComparison.ts';
import { joinPath } from '../../frame/dialogs/files/paths.ts';
import type { Thunk } from '../../store/store.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';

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

export const writeModelIntoRepository = (filePath: string, document: Document): Thunk<Promise<void>> =>
  async function writeModelIntoRepositoryAction(_dispatch, getState, { host }) {
    const target = getConfigsByTarget(getState().targets, document.model.appTarget);
    if (!target) throw new Error(`No configuration of the target "${document.model.appTarget}"`);
    const { pathSeparator: separator, version: applicationVersion } = host.start;
    const { repositoryFolderPath } = getState().gitContext;
    await host.main.request('files:writeText', {
      path: joinPath(repositoryFolderPath, filePath.replaceAll('/', separator), separator),
      text: printModelInChunks({ document, target, applicationVersion }),
    });
  };
