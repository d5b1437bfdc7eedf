/*
 * Carries out the requests that change a repository, from commits, pulls and merges to stashes,
 * branches and tags. A request first looks up or checks what its commands need, then usually lets
 * `performSteps` run the steps that `gitActions` has built, with functions in place of steps that
 * need more. What is thrown before the chain starts rejects the whole request, while a throw
 * inside a step is recorded in the answer and ends the chain. Pulls and merges meet in
 * `mergeReference` and `runMerge`, and stashes share the collecting of conflicts with them.
 */
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { gitActions, type GitStep } from '../../common/git/actions.ts';
import type { ActionChannels, FileVersion, TagChannels } from '../../common/git/channels.ts';
import { createGitError, refuse } from '../../common/git/errorCodes.ts';
import type { ChainAnswer } from '../../common/git/records.ts';
import { toRemoteReference } from '../../common/git/references.ts';
import type { RequestOf } from '../../common/messages/channels.ts';
import { announceModel } from './announceModel.ts';
import { performActionChain, performSteps, runStep, type ChainStep } from './actionChain.ts';
import { findBranch, findReferences, nameForMerge } from './branches.ts';
import {
  checkNoIgnoredFileIsLost,
  checkNoConflictsExist,
  checkNoCommitIsLost,
  checkNoOperationHasStopped,
  checkNoOtherFileIsLost,
  checkStashIsApplicable,
} from './preventLoss.ts';
import { fetchBranchFromNowOn, getBranches, getDefaultRemoteName, getRemotes, noRemote } from './remotes.ts';
import { continueOperation, explainRefusal } from './continueOperation.ts';
import { findObject, keepsLineFeeds, orUndefined, runCommand, type Repository, type RunOptions } from './repository.ts';
import { restoreAndThrow } from './restoreWritten.ts';
import { withEmptyStage, stageFiles } from './stage.ts';
import { findStashReference } from './stashes.ts';
import { stopAtModels, type StopAtModels } from './stopAtModels.ts';
import { isOnlyWaiting } from './stoppedOperation.ts';
import { getConflicts } from './status.ts';

/** The members of a request, without its repository. */
type Words<Name extends keyof (ActionChannels & TagChannels)> = Omit<
  RequestOf<Name>,
  'repositoryFolderPath' | 'connectionOptions'
>;

export const commitFiles = async (
  repository: Repository,
  { isMergeCommit = false, ...words }: Words<'git:commitFiles'>,
): Promise<ChainAnswer> => {
  // An empty list of versions counts as none, so the files are then committed as they are in the
  // folder.
  if (words.versions?.length) return commitVersions(repository, words);
  // A merge commit without chosen files always continues the stopped operation. With chosen files,
  // that depends on `isOnlyWaiting`: where it resolves to true, `endsMerge` is false and an
  // ordinary commit is made.
  const endsMerge = isMergeCommit && (words.filePaths.length === 0 || !(await isOnlyWaiting(repository)));
  return performSteps(repository, gitActions.commitFiles({ ...words, isMergeCommit: endsMerge }), {
    GIT_CONTEXT_ACTIONS_COMMANDS_ADD: () => stageFiles(repository, words.filePaths),
    GIT_CONTEXT_ACTIONS_COMMANDS_COMMIT: async (step) => {
      if (endsMerge) return continueOperation(repository);
      // If the commit fails, the throw skips the update of the index below, so the chosen files
      // stay staged.
      const result = await runStep(repository, step);
      await unstageCommitted(repository, words.filePaths);
      return result;
    },
  });
};

/**
 * Updates the committed files in the person's own index, which still has their state from before the commit. The
 * commit counts as successful even if this fails.
 */
const unstageCommitted = async (repository: Repository, paths: readonly string[]): Promise<void> => {
  // Without paths, `git reset` would unstage everything, so an empty list must not get that far.
  if (paths.length > 0) await orUndefined(runCommand(repository, { args: ['reset', '--quiet'], paths }));
};

/** Commits the given versions with a temporary index, so that the files in the folder stay as they are. */
const commitVersions = async (
  repository: Repository,
  { filePaths, versions = [], commitMessage }: Words<'git:commitFiles'>,
): Promise<ChainAnswer> =>
  withEmptyStage(repository, (options, base) => {
    // A file with a given version must not be added from the folder too. With the files `a.json`
    // and `b.json` and a version of `a.json`, only `b.json` is left in `paths`.
    const own = new Set(versions.map(({ filePath }) => filePath));
    const paths = filePaths.filter((path) => !own.has(path));
    return performActionChain(repository.folder, [
      {
        label: 'GIT_CONTEXT_ACTIONS_COMMANDS_ADD',
        run: async () => {
          if (paths.length > 0) await runCommand(repository, { args: ['add'], paths }, options);
          // One after another, since each call writes the same index, and git locks that while
          // writing.
          for (const version of versions) await stageVersion(repository, version, options);
        },
      },
      {
        label: 'GIT_CONTEXT_ACTIONS_COMMANDS_COMMIT',
        run: async () => {
          // Only the commit gets `options`, and with them the temporary index. The two calls after
          // it work on the repository itself. The check comes first: if it takes the commit back,
          // the person's own index stays untouched.
          await repository.git(['commit', `--message=${commitMessage}`], options);
          await checkNoCommitIsUndone(repository, base);
          await unstageCommitted(repository, filePaths);
        },
      },
    ]);
  });

/**
 * The index was filled from `base`. If another program has committed in the meantime, this commit would undo those
 * changes, so it is removed again.
 */
const checkNoCommitIsUndone = async (repository: Repository, base: string | undefined): Promise<void> => {
  // If `base` is A and another program has committed B, this commit C has the parent B. That isn't
  // A, so HEAD goes back to B. A commit without a parent is the first one and can't undo anything.
  const [made = '', parent] = await Promise.all(['HEAD', 'HEAD^'].map((name) => findObject(repository, name)));
  if (parent === undefined || parent === base) return;
  // With `made` as the expected old value, git moves HEAD only if it is still at this commit. If
  // yet another commit has followed, the command fails instead of dropping that one.
  await repository.git(['update-ref', '-m', 'commit: taken back', 'HEAD', parent, made]);
  throw refuse('Another program has committed at the same moment. Please look at the changes again, and commit them.');
};

/**
 * Stores the text as an object and points the index entry of the file to it, without reading or
 * writing the file in the folder. Because of `--path`, git applies the filters that its attributes
 * set for that file.
 */
const stageVersion = async (
  { git }: Repository,
  { filePath, text }: FileVersion,
  options: RunOptions,
): Promise<void> => {
  const written = ['hash-object', '-w', '--stdin', `--path=${filePath}`];
  const hash = (await git(written, { ...options, configuration: [keepsLineFeeds], input: text })).trim();
  // "100644 6b0c6cf… 0\tshop.json"
  const [mode] = (await git(['ls-files', '--stage', '-z', '--', filePath], options)).split(' ');
  // The mode of a known file is kept, for example 100755 of an executable one. For a file that
  // isn't in the index, `ls-files` prints nothing and `mode` is an empty string, hence `||` and
  // not `??`. Without `--add`, git would refuse such a new file.
  await git(['update-index', '--add', '--cacheinfo', `${mode || '100644'},${hash},${filePath}`], options);
};

export const pullCommits = async (repository: Repository, words: Words<'git:pullCommits'>): Promise<ChainAnswer> => {
  const { sourceBranch, subtreeFolderPath, setUpstream } = words;
  const remoteNames = (await getRemotes(repository)).map(({ name }) => name);
  // Asks for the folder in the last commit, not on the disk. Without a subtree folder, nothing is
  // asked.
  const isNewFolder = Boolean(subtreeFolderPath) && !(await isCommitted(repository, subtreeFolderPath));
  return performSteps(repository, gitActions.pullCommits({ ...words, remoteNames, isNewFolder }), {
    GIT_CONTEXT_ACTIONS_COMMANDS_MERGE: async (step) => {
      if (!sourceBranch) return 'empty';
      const references = await findReferences(repository, sourceBranch);
      // A name can match several references. The one of the remote is preferred, since this is a
      // pull, and the first match is used only if that is missing.
      const reference = references.find((found) => found === toRemoteReference(sourceBranch)) ?? references[0];
      // Returned and not thrown, so the failure is noted for this step and the next steps still
      // run.
      if (!reference) return { error: { code: 'remoteBrachNotExist', message: 'Remote branch does not exist.' } };
      if (setUpstream) await orUndefined(repository.git(['branch', `--set-upstream-to=${reference}`]));
      return mergeReference(repository, { step, name: sourceBranch, reference, subtreeFolderPath });
    },
  });
};

/**
 * A folder that is only on the disk or only staged counts as not committed, since `HEAD:path`
 * looks into the last commit.
 */
const isCommitted = async (repository: Repository, path = ''): Promise<boolean> =>
  (await findObject(repository, `HEAD:${path}`)) !== undefined;

export const mergeBranch = async (
  repository: Repository,
  { sourceBranch: name }: Words<'git:mergeBranch'>,
): Promise<ChainAnswer> => {
  // Where no reference matches, the name is used as given. A pull reports an error in that case.
  const [reference = name] = await findReferences(repository, name);
  return performSteps(repository, gitActions.mergeBranch({ sourceBranch: name }), {
    GIT_CONTEXT_ACTIONS_COMMANDS_MERGE_CHANGES: (step) => mergeReference(repository, { step, name, reference }),
  });
};

interface NamedMerge {
  readonly step: GitStep;
  /** The name of the branch in the step's commands. */
  readonly name: string;
  /**
   * What was found for the name. The checks use it, and `nameForMerge` turns it into the word that
   * git gets.
   */
  readonly reference: string;
  readonly subtreeFolderPath?: string | undefined;
}

const mergeReference = async (repository: Repository, merge: NamedMerge) => {
  const { step, name, reference, subtreeFolderPath } = merge;
  // If this fails, the merge itself tells why.
  announceModel(repository, reference).catch(() => {});
  // Both checks have to come before the merge, so that a refusal leaves the files as they are.
  await checkNoIgnoredFileIsLost(repository, { reference, subtreeFolderPath });
  await checkNoConflictsExist(repository);
  const meant = await nameForMerge(repository, reference);
  // Only whole words are exchanged: with the name `other`, the argument `other` is replaced, while
  // `other/x` stays.
  const commands = step.commands.map(({ args }) => ({ args: args.map((word) => (word === name ? meant : word)) }));
  return runMerge(repository, { ...step, commands });
};

/** Runs a merge. Conflicts stay in the files, for the person to solve. */
export const runMerge = async (repository: Repository, step: GitStep): ReturnType<ChainStep['run']> => {
  // The number of commands is the only sign of a first pull into a new folder. Any other step with
  // a second command would be treated as one too, including the reset after a failure.
  const isNewFolder = step.commands.length > 1;
  if (isNewFolder) await checkNothingIsStaged(repository);
  // Relies on the first command having the reference as its last argument.
  const reference = step.commands[0]?.args.at(-1) ?? '';
  const models = await stopAtModels(repository, reference);
  try {
    // The `await` matters: without it, a failure would bypass the `catch` below, and `models`
    // would be removed while git is still running.
    return await runMergeStep(repository, step, models.options).catch((error: unknown) =>
      restoreAndThrow(repository, { reference, range: `HEAD...${reference}` }, error),
    );
  } catch (error) {
    const data = await getConflictData(repository, models);
    if (data) {
      const failure = createGitError('mergeConflictsOnPull', (error as Error).message, { data });
      // A single conflict without an `incomingName` ends the chain here.
      if (!data.mergeConflicts.every(({ incomingName }) => incomingName !== undefined)) throw failure;
      // Git itself would allow the next steps, so the chain isn't ended.
      return { error: { code: 'mergeConflictsOnPull', message: failure.message }, conflicts: data };
    }
    if (!isNewFolder) throw await explainRefusal(repository, error as Error);
    // Several commands may have stopped halfway, so what they staged is dropped. None of it is the
    // person's, as `checkNothingIsStaged` has made sure.
    await orUndefined(repository.git(['reset', '--merge']));
    throw error;
  } finally {
    models.remove();
  }
};

/**
 * A merge in the application always joins both works. `merge.ff=only` refuses that where both sides have new commits,
 * and is for terminals, which can rebase instead.
 */
const runMergeStep = (repository: Repository, step: GitStep, options: RunOptions): ReturnType<ChainStep['run']> =>
  runStep(repository, step, options).catch((error: Error) => {
    // Any other failure is passed on. Git refuses a fast-forward before it changes anything, so
    // the step can be run again.
    if (!/Not possible to fast-forward/.test(error.message)) throw error;
    return runStep(repository, step, {
      ...options,
      configuration: [...(options.configuration ?? []), 'merge.ff=true'],
    });
  });

/** The first pull into a new folder would commit all staged changes, or discard them after a failure. */
const checkNothingIsStaged = async ({ git }: Repository): Promise<void> => {
  if ((await git(['diff', '--cached', '--name-only'])) === '') return;
  throw refuse('Some changes are staged for the next commit. Please commit or discard them first.');
};

/**
 * Gives undefined if there are no conflicts, by which the callers tell a conflict from any other
 * failure.
 */
const getConflictData = async (repository: Repository, models: StopAtModels) => {
  const mergeConflicts = await models.showVersions((await getConflicts(repository)).mergeConflicts);
  return mergeConflicts.length > 0 ? { mergeConflicts, isMergeInProgress: true } : undefined;
};

export const pushCommits = async (repository: Repository, words: Words<'git:pushCommits'>): Promise<ChainAnswer> => {
  const { place, published } = findBranch(await getBranches(repository), words.sourceBranch);
  if (!place) throw refuse(noRemote);
  return performSteps(repository, gitActions.pushCommits({ ...words, place }), {
    GIT_CONTEXT_ACTIONS_COMMANDS_PUSH: async (step) => {
      // Runs before the first push of a branch. If it throws, nothing is pushed.
      if (published === undefined) await fetchBranchFromNowOn(repository, place);
      return runStep(repository, step);
    },
  });
};

export const discardChanges = async (
  repository: Repository,
  words: Words<'git:discardChanges'>,
): Promise<ChainAnswer> => {
  // Has to come before the chain, since discarded changes can't be brought back.
  await checkNoOtherFileIsLost(repository, words);
  return performSteps(repository, gitActions.discardChanges(words));
};

export const applyStash = async (
  repository: Repository,
  { stash, shouldPopStash }: Words<'git:applyStash'>,
): Promise<ChainAnswer> => {
  const ref = await findStashReference(repository, stash);
  const apply = async (step: GitStep) => {
    await checkNoConflictsExist(repository);
    const { untracked, same } = await checkStashIsApplicable(repository, ref);
    // Writes only to the folder and leaves the index alone. `git restore` fails without paths,
    // hence the check.
    const restore = async (source: string, paths: readonly string[]): Promise<void> => {
      if (paths.length > 0)
        await runCommand(repository, { args: ['restore', `--source=${source}`, '--worktree'], paths });
    };
    const models = await stopAtModels(repository, 'Stashed changes');
    // Git refuses to restore what is there already, even if nothing would change.
    await Promise.all(same.map((path) => rm(join(repository.folder, path))));
    try {
      return await runStep(repository, step, models.options);
    } catch (error) {
      const data = await getConflictData(repository, models);
      // The files that were removed above and that git hasn't written back. If git stops at once,
      // that is all of `same`.
      const lost = same.filter((path) => !existsSync(join(repository.folder, path)));
      // A stash keeps untracked files in a commit of their own, its third parent, so they can't be
      // restored from `ref` like the others.
      await restore(
        `${ref}^3`,
        lost.filter((path) => untracked.includes(path)),
      );
      await restore(
        ref,
        lost.filter((path) => !untracked.includes(path)),
      );
      if (!data) throw error;
      // Git 2.32 and 2.33 don't restore new files when others are in conflict.
      await restore(`${ref}^3`, untracked);
      // Thrown and not returned, so that no later step runs while there are conflicts.
      throw createGitError('applyStashConflicts', (error as Error).message, { data });
    } finally {
      models.remove();
    }
  };
  return performSteps(repository, gitActions.applyStash({ ref, shouldPopStash }), {
    GIT_CONTEXT_ACTIONS_COMMANDS_STASH_APPLY: apply,
    GIT_CONTEXT_ACTIONS_COMMANDS_STASH_POP_SELECTED: apply,
  });
};

export const dropStash = async (repository: Repository, { stash }: Words<'git:dropStash'>): Promise<ChainAnswer> => {
  // The number of a stash changes when another one is added or dropped, so it is looked up right
  // before use.
  const ref = await findStashReference(repository, stash);
  return performSteps(repository, gitActions.dropStash({ ref }));
};

export const deleteBranch = async (
  repository: Repository,
  { branchName, deleteFromRemoteRepository }: Words<'git:deleteBranch'>,
): Promise<ChainAnswer> => {
  const { place, published } = findBranch(await getBranches(repository), branchName);
  // A branch that was never published is only deleted here, even if the request includes the
  // remote: `place` is then left out.
  const isEverywhere = deleteFromRemoteRepository && published !== undefined;
  return performSteps(repository, gitActions.deleteBranch({ branchName, ...(isEverywhere && place && { place }) }));
};

export const createTag = async (repository: Repository, words: Words<'git:createTag'>): Promise<ChainAnswer> => {
  // The remote is only looked up if the tag is pushed, so a tag can be created without one.
  // `deleteTag` does the same.
  const remoteName = words.pushToRemoteRepository ? await getDefaultRemoteName(repository) : '';
  return performSteps(repository, gitActions.createTag({ ...words, remoteName }));
};

export const pushTag = async (repository: Repository, words: Words<'git:pushTag'>): Promise<ChainAnswer> => {
  const remoteName = await getDefaultRemoteName(repository);
  return performSteps(repository, gitActions.pushTag({ ...words, remoteName }));
};

export const deleteTag = async (repository: Repository, words: Words<'git:deleteTag'>): Promise<ChainAnswer> => {
  const remoteName = words.deleteFromRemoteRepository ? await getDefaultRemoteName(repository) : '';
  return performSteps(repository, gitActions.deleteTag({ ...words, remoteName }));
};

export const checkoutBranchFromTag = async (
  repository: Repository,
  words: Words<'git:checkoutBranchFromTag'>,
): Promise<ChainAnswer> => {
  // Both checks come before the chain, so a refusal leaves the person on the current commit.
  await checkNoOperationHasStopped(repository);
  await checkNoCommitIsLost(repository);
  return performSteps(repository, gitActions.checkoutBranchFromTag(words));
};
