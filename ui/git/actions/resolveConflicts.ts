import type {
  ChainAnswer,
  ConflictedModel,
  ConflictSide,
  MergeType,
  RepositoryFile,
} from '../../../common/git/records.ts';
import { shortenList } from '../../../common/shortenList.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import type { DecidedFile } from '../../comparing/comparedFile.ts';
import { decisionsWritten } from '../../comparing/comparing.ts';
import { gitAutoModelComparison } from '../../comparing/gitComparison.ts';
import { goToFile } from '../../comparing/runComparison.ts';
import { closeButton, showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { runLong, type LongRun, type LongRunRequest } from '../../frame/longRun/longRun.ts';
import { showToast } from '../../frame/toast/toast.ts';
import type { Thunk } from '../../store/store.ts';
import { autoSolveConflicts } from './autoSolveConflicts.ts';
import { pushAfter } from './localChanges.ts';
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
  async function resolveConflictsAction(dispatch, getState) {
    const { isPushedAfterMerge = false } = getState().gitContext;
    const isReplacing = mergeType !== 'markAsResolved' && mergeType !== 'undoOperation';
    if (isReplacing && !(await dispatch(runOnRepository(keepEdited)))) return false;
    const isDone = await dispatch(
      mergeType === 'solveConflicts' ? solveConflicts(action) : endMerge(mergeType, action),
    );
    return isDone && isPushedAfterMerge && mergeType !== 'undoOperation' ? dispatch(pushAfter(action)) : isDone;
  };

/**
 * Asks about files that were edited since git has left them in conflict, since both versions that git knows lack that.
 * Those that are solved are staged as they are. Tells whether to go on.
 */
const keepEdited: Thunk<Promise<boolean>> = async function keepEditedAction(dispatch, getState, { host: { main } }) {
  const repository = getRepositoryRequest(getState());
  const edited = await main.request('git:findEditedConflicts', repository);
  const hasMarks = ({ conflictsNumber = 0 }: RepositoryFile): boolean => conflictsNumber > 0;
  const [begun, solved] = [true, false].map((isBegun) =>
    edited.filter((file) => hasMarks(file) === isBegun).map(({ filePath }) => filePath),
  ) as [string[], string[]];
  const again = getText('GIT_CONTEXT_ACTIONS__EDITED_CONFLICTS_AGAIN');
  const cancel = getText('MODAL_WINDOW___CANCEL');

  if (begun.length > 0) {
    const request = describeEdited('GIT_CONTEXT_ACTIONS__BEGUN_CONFLICTS', begun);
    const choice = await dispatch(showMessageBox({ ...request, buttons: { again, cancel }, isDestructive: true }));
    if (choice !== 'again') return false;
  }
  if (solved.length === 0) return true;
  const request = describeEdited('GIT_CONTEXT_ACTIONS__EDITED_CONFLICTS', solved);
  const asTheyAre = getText('GIT_CONTEXT_ACTIONS__EDITED_CONFLICTS_ARE_SOLVED');
  const choice = await dispatch(showMessageBox({ ...request, buttons: { solved: asTheyAre, again, cancel } }));
  if (choice === 'solved') await main.request('git:stageSolvedFiles', { ...repository, filePaths: solved });
  return choice === 'solved' || choice === 'again';
};

const describeEdited = (question: TextKey, filePaths: readonly string[]) =>
  ({
    type: 'warning',
    title: getText('GIT_CONTEXT_SOLVE_CONFLICTS_SCREEN___TITLE'),
    message: [getText(question), '', ...shortenList(filePaths)].join('\n'),
  }) as const;

const endMerge = (
  mergeType: Exclude<MergeType, 'solveConflicts'>,
  action: GitAction,
  writeSolved?: Thunk<Promise<void>>,
): Thunk<Promise<boolean>> =>
  runMerging(
    action,
    async function endMergeAction(dispatch, getState, { host }) {
      if (writeSolved) await dispatch(writeSolved);
      const repository = getRepositoryRequest(getState());
      const answer = await host.main.request('git:resolveConflicts', { ...repository, mergeType });
      const isNext = !answer.error && answer.mergeConflicts?.length;
      return isNext ? dispatch(solveNextCommits(answer, repository.repositoryFolderPath)) : answer;
    },
    { isUndone: mergeType === 'undoOperation' },
  );

const merging: LongRunRequest = {
  title: getText('GIT_CONTEXT_SOLVE_CONFLICTS_SCREEN___TITLE'),
  message: getText('COMPARING___IS_MERGING'),
};

/** The next commit of a rebase has stopped. Each may take long; what git does is always completed. */
const solveNextCommits = (answer: ChainAnswer, repositoryFolderPath: string): Thunk<Promise<ChainAnswer>> =>
  async function solveNextCommitsAction(dispatch) {
    let solved = Promise.resolve(answer);
    const solve = ({ signal }: LongRun) =>
      (solved = dispatch(autoSolveConflicts(answer, repositoryFolderPath, { signal })));
    await dispatch(runLong(merging, solve));
    return solved;
  };

const solveConflicts = (action: GitAction): Thunk<Promise<boolean>> =>
  solveModels({ end: (writeSolved) => endMerge('markAsResolved', action, writeSolved) });

interface ModelsToSolve {
  /** Where the conflicts are, when it isn't the open repository itself. */
  readonly repositoryFolderPath?: string | undefined;
  /** Writes what was decided, if anything had to be, and ends the merge. */
  readonly end: (writeSolved?: Thunk<Promise<void>>) => Thunk<Promise<boolean>>;
}

/**
 * Shows both sides of each model in conflict, and makes one of them as the person decides. Git has also stopped at models
 * in which no change of one side meets one of the other: nobody is asked about these.
 */
export const solveModels = ({ repositoryFolderPath, end }: ModelsToSolve): Thunk<Promise<boolean>> =>
  async function solveModelsAction(dispatch, getState, { host }) {
    const request = getRepositoryRequest(getState(), repositoryFolderPath);
    const sorted = await dispatch(
      runOnRepository(runLong(merging, ({ signal }) => dispatch(sortConflicts(repositoryFolderPath, signal)))),
    );
    if (!sorted) return false;
    const { filesForReview, solved } = sorted;
    if (filesForReview.length === 0) {
      const isEnded = await dispatch(end(solved.length > 0 ? writeSolved(solved, repositoryFolderPath) : undefined));
      if (isEnded && solved.length > 0) dispatch(showToast(getText('GIT_CONTEXT_ACTIONS__MERGED_UNASKED')));
      return isEnded;
    }

    let isSolved = false;
    const save = (files: readonly DecidedFile[]): Thunk<Promise<boolean>> =>
      async function saveSolvedAction(run) {
        const now = await run(runOnRepository(() => host.main.request('git:retrieveConflictedModels', request)));
        const undecided = now && findUndecided({ before: filesForReview, now, decided: files });
        if (!undecided) return false;
        if (undecided.length > 0) {
          await run(askToDecide(undecided));
          await run(goToFile(filesForReview.findIndex(({ filePath }) => filePath === undecided[0])));
          return false;
        }
        isSolved = await run(end(writeSolved([...files, ...solved], repositoryFolderPath)));
        return isSolved;
      };
    await dispatch(
      compareVersions({
        comparison: { compareType: 'conflicts' },
        filesForReview,
        repositoryFolderPath,
        merge: { action: getText('MODAL_WINDOW___SOLVE'), save },
      }),
    );
    return isSolved;
  };

interface Sorted {
  readonly filesForReview: readonly ConflictedModel[];
  readonly solved: readonly DecidedFile[];
}

const sortConflicts = (repositoryFolderPath: string | undefined, signal: AbortSignal): Thunk<Promise<Sorted>> =>
  async function sortConflictsAction(dispatch, getState, { host: { main } }) {
    const request = getRepositoryRequest(getState(), repositoryFolderPath);
    const conflictedModels = await main.request('git:retrieveConflictedModels', request);
    const { resolvableConflicts } = await dispatch(
      gitAutoModelComparison({
        conflictedModels,
        getVersions: ({ filePath }) =>
          main.request('git:getRepositoryFileVersions', { ...request, compareType: 'conflicts', filePath }),
        signal,
      }),
    );
    const solved = resolvableConflicts.map(({ filePath, merged }) => ({ name: filePath, merged }));
    const names = new Set(solved.map(({ name }) => name));
    return { filesForReview: conflictedModels.filter(({ filePath }) => !names.has(filePath)), solved };
  };

interface Decided {
  readonly before: readonly ConflictedModel[];
  readonly now: readonly ConflictedModel[];
  readonly decided: readonly DecidedFile[];
}

/** Files in conflict about which the person has said nothing, neither here nor with another program. */
const findUndecided = ({ before, now, decided }: Decided): readonly string[] => {
  const done = new Set(decided.filter(({ merged, kept }) => merged || kept).map(({ name }) => name));
  const marks = new Map(now.map(({ filePath, conflictsNumber }) => [filePath, conflictsNumber]));
  return before
    .filter(({ filePath, conflictsNumber = 0 }) => {
      const isSolvedElsewhere = !marks.has(filePath) || (conflictsNumber > 0 && marks.get(filePath) === 0);
      return !done.has(filePath) && !isSolvedElsewhere;
    })
    .map(({ filePath }) => filePath);
};

/** Nothing is written before all is decided: if the person cancels in between, each file is as it was. */
const askToDecide = (filePaths: readonly string[]): Thunk<Promise<unknown>> =>
  showMessageBox({
    type: 'warning',
    title: getText('GIT_CONTEXT_SOLVE_CONFLICTS_SCREEN___TITLE'),
    message: [
      getText('GIT_ERROR_HAVE_CONFLICTS_TO_RESOLVE', { n: filePaths.length }),
      '',
      ...shortenList(filePaths),
    ].join('\n'),
    buttons: closeButton,
  });

const sides = { left: 'keepLocalChanges', right: 'keepIncomingChanges' } as const satisfies Readonly<
  Record<string, ConflictSide>
>;

const writeSolved = (files: readonly DecidedFile[], repositoryFolderPath?: string): Thunk<Promise<void>> =>
  async function writeSolvedAction(dispatch, getState, { host: { main } }) {
    const repository = getRepositoryRequest(getState(), repositoryFolderPath);
    for (const { name, merged, kept } of files) {
      if (merged) await dispatch(writeModelIntoRepository(name, merged, repositoryFolderPath));
      else if (kept) {
        const request = { ...repository, filePaths: [name] };
        await main.request('git:autoSolveConflicts', { ...request, corruptedModelResolutionStrategy: sides[kept] });
      }
    }
    // After a commit that was refused, git has the first decision, and would commit that one.
    const unsolved = new Set(
      (await main.request('git:retrieveConflictedModels', repository)).map((file) => file.filePath),
    );
    const filePaths = files.filter(({ name, merged }) => merged && !unsolved.has(name)).map(({ name }) => name);
    if (filePaths.length > 0) await main.request('git:stageSolvedFiles', { ...repository, filePaths });
    // A temporary folder goes with the comparison, and only what was pushed from there has arrived.
    if (repositoryFolderPath === undefined) dispatch(decisionsWritten());
  };
