/*
 * Maps each request about a repository to the function that carries it out. The types derive the
 * list of names from the channels, so the table and the channels can't drift apart. Many entries
 * name a function directly, and others reshape the request or the answer. What has to last from
 * one request to the next lies in the window's `WindowGit`: the detection type, the stash that
 * caused conflicts, and the update of a source branch that is under way.
 */
import type { GitChannels } from '../../common/git/channels.ts';
import type { AnswerOf, RequestOf } from '../../common/messages/channels.ts';
import * as actions from './actions.ts';
import { countOwnCommits, toRevision } from './branches.ts';
import { checkoutBranch } from './checkoutBranch.ts';
import * as commits from './commits.ts';
import { getDifferentFiles, getFileVersions } from './comparisons.ts';
import { applySide, resolveConflicts, retrieveConflictedModels } from './conflicts.ts';
import { findEditedConflicts } from './editedConflicts.ts';
import { getFilesByPaths, getMarkedStatus, readSnapshot } from './files.ts';
import { getCommitsLog } from './history.ts';
import * as remotes from './remotes.ts';
import type { Repository } from './repository.ts';
import * as updates from './sourceBranchUpdate.ts';
import { stageFiles } from './stage.ts';
import { joinLines } from './stopAtModels.ts';
import { getStashes, stashFiles } from './stashes.ts';
import { getRepositoryTags } from './tags.ts';
import { getUnjoinedVersions } from './unjoinedVersions.ts';
import type { WindowGit } from './windowGit.ts';

/** The requests about a repository. The other channels are messages to the window. */
export type GitOperation = Exclude<
  keyof GitChannels,
  'git:askCredentials' | 'git:askTrust' | 'git:statusChanged' | 'git:filesChanged' | 'git:mergingModel'
>;

/**
 * Each name maps to itself if its request has a `repositoryFolderPath`, otherwise to never.
 * Reading the result by all names gives a union, from which never vanishes.
 */
type RepositoryOperation = {
  [Name in GitOperation]: RequestOf<Name> extends { readonly repositoryFolderPath: string } ? Name : never;
}[GitOperation];

/**
 * A new channel with a folder in its request fails to compile until it has an entry here or is
 * excluded by name, as the two are that don't belong in this table.
 */
type Operations = {
  readonly [Name in Exclude<RepositoryOperation, 'git:getLocalRepositoryData' | 'git:fetch'>]: (
    repository: Repository,
    request: RequestOf<Name>,
    git: WindowGit,
  ) => Promise<AnswerOf<Name>>;
};

/** The operations on the repository that a request names. */
export const repositoryOperations: Operations = {
  'git:getRepositoryFiles': async (repository, { quorvelanModelDetectionType }, git) => {
    // The type is kept in the window, because later requests such as 'git:status' don't bring it
    // along and read it from there.
    git.detection = quorvelanModelDetectionType;
    return (await readSnapshot(repository, git.detection)).files;
  },
  'git:status': async (repository, _, git) => {
    // `workTreeFiles` leaves the answer under that name and returns as `files`.
    const { workTreeFiles, ...status } = await getMarkedStatus(repository, git.detection);
    return { ...status, files: workTreeFiles };
  },

  'git:checkoutBranch': checkoutBranch,
  'git:deleteBranch': actions.deleteBranch,
  'git:countOwnCommits': countOwnCommits,
  'git:getBranchHeadCommitHash': async (repository, { branchName = 'HEAD' }) =>
    (await repository.git(['rev-parse', '--verify', `${await toRevision(repository, branchName)}^{commit}`])).trim(),
  'git:checkIsSourceBranchOutOfDate': async (repository, branches) => {
    // The fetch comes first, so that the comparison sees the remote branches as they are now.
    await remotes.fetchRemotes(repository);
    return updates.isSourceBranchOutOfDate(repository, branches);
  },

  'git:isDiffForMerge': async (repository, { baseBranch, headBranch }) => {
    const base = await toRevision(repository, baseBranch);
    const head = await toRevision(repository, headBranch);
    // Three dots compare the head with the commit where both branches parted, so changes of the
    // base alone don't count. If the base is two commits ahead and the head has none of its own,
    // the output is empty and the answer false. The closing "--" keeps git from taking a revision
    // for a path.
    return (await repository.git(['diff', '--name-only', `${base}...${head}`, '--'])) !== '';
  },

  'git:addNewRemote': remotes.addNewRemote,
  'git:removeRemote': (repository, { remoteName }) => remotes.removeRemote(repository, remoteName),

  'git:getStashes': getStashes,
  'git:getStashChangedFiles': (repository, { stashHash }) =>
    getDifferentFiles(repository, { compareType: 'stash', comparisonData: { stash: stashHash } }),

  'git:getCommitsLog': getCommitsLog,
  'git:getCommitsAuthors': commits.getCommitsAuthors,
  'git:getCommitDetails': commits.getCommitDetails,
  'git:getCommitInfo': (repository, { commit }) => commits.getCommitInfo(repository, commit),
  'git:getCommitChangedFiles': commits.getCommitChangedFiles,
  'git:getRecentCommitForFiles': (repository, { filePaths }) => commits.getRecentCommitForFiles(repository, filePaths),

  'git:retrieveFilesForReview': async (repository, { filesData = [], ...comparison }) => {
    // An empty set means that no choice was made, and all files are returned.
    const paths = new Set(filesData.map(({ filePath }) => filePath));
    const files = await getDifferentFiles(repository, comparison);
    const chosen = paths.size === 0 ? files : files.filter(({ filePath }) => paths.has(filePath));
    // Models come first: for a model `b` and another file `a`, 1 - 0 is positive and puts `b` in
    // front. The sort is stable, so both groups keep their order.
    return chosen.toSorted((a, b) => Number(b.isQuorvelanModel ?? false) - Number(a.isQuorvelanModel ?? false));
  },
  'git:getRepositoryFileVersions': getFileVersions,

  'git:retrieveConflictedModels': (repository, { unresolvableConflicts }) =>
    retrieveConflictedModels(repository, unresolvableConflicts),
  'git:getUnjoinedVersions': (repository, { filePath }) => getUnjoinedVersions(repository, filePath),
  'git:joinLines': (repository, { files }) => joinLines(repository, files),
  'git:findEditedConflicts': findEditedConflicts,
  'git:autoSolveConflicts': (repository, { filePaths, corruptedModelResolutionStrategy: side }, { update }) =>
    // What was decided there is committed already when its push fails.
    applySide(repository, { filePaths, side, isAmended: repository.folder === update?.worktreeFolder }),
  'git:stageSolvedFiles': async (repository, { filePaths }) => {
    await stageFiles(repository, filePaths);
  },
  'git:resolveConflicts': async (repository, { mergeType, commitMessage, isUnasked }, git) => {
    // `resolveConflicts` gets the stash that caused the conflicts, since undoing has to take away
    // the files that it brought. After an error it stays known, so that another try can still use
    // it.
    const stash = git.conflictingStash;
    const answer = await resolveConflicts(repository, { mergeType, commitMessage, isUnasked, stash });
    // The stash is forgotten, so that undoing later conflicts doesn't remove its changes.
    if (!answer.error) git.conflictingStash = undefined;
    return answer;
  },

  'git:commitFiles': async (repository, request, { detection }) => {
    const answer = await actions.commitFiles(repository, request);
    // After a failed commit, there are no committed files to report.
    if (answer.error) return answer;
    const { filePaths } = request;
    // The files are read after the commit, so their marks and states are the new ones.
    return { ...answer, committedFiles: await getFilesByPaths(repository, { filePaths, detection }) };
  },
  'git:pullCommits': actions.pullCommits,
  'git:mergeBranch': actions.mergeBranch,
  'git:pushCommits': actions.pushCommits,
  'git:discardChanges': actions.discardChanges,
  'git:stashFiles': async (repository, request, { detection }) => {
    const answer = await stashFiles(repository, request);
    // Without `filePaths`, the request names no files to read again, so the answer goes back as it
    // is.
    if (answer.error || !request.filePaths) return answer;
    const { filePaths } = request;
    return { ...answer, stashedFiles: await getFilesByPaths(repository, { filePaths, detection }) };
  },
  'git:applyStash': async (repository, request, git) => {
    // Three outcomes matter to the window: conflicts store the hash of this stash, success without
    // conflicts clears the field, and an error without conflicts leaves it as it was.
    const answer = await actions.applyStash(repository, request);
    // A stash that is refused changes nothing, also where another one has left conflicts.
    if (!answer.error || answer.mergeConflicts) git.conflictingStash = answer.mergeConflicts && request.stash;
    return answer;
  },
  'git:dropStash': actions.dropStash,

  'git:updateSourceBranch': async (repository, branches, git) => {
    // A window has one update at a time. The former one is removed first, because its place in
    // `git.update` is about to be overwritten and nothing here would lead to it any more.
    if (git.update) await updates.removeUpdate(git.update);
    const { answer, update } = await updates.updateSourceBranch(repository, branches);
    // The update may be undefined. Then the field is cleared and the answer has no
    // `tempWorktreeFolderPath`.
    git.update = update;
    return { ...answer, ...(update && { tempWorktreeFolderPath: update.worktreeFolder }) };
  },
  'git:pushTemporaryBranch': async (_, __, git) => {
    // Without an update there is nothing to push, which is an empty answer and no error.
    if (!git.update) return { gitOperationStatuses: [], isSourceBranchOutOfDate: false };
    const answer = await updates.pushTemporaryBranch(git.update);
    // After a failed push the update stays, so that its decisions can be changed and the push
    // tried again.
    if (!answer.error) git.update = undefined;
    return answer;
  },
  'git:returnToDecisions': async (_, { commit }, { update }) => {
    // Without an update, this does nothing.
    if (update) await updates.returnToCommit(update, commit);
  },

  'git:getRepositoryTags': getRepositoryTags,
  'git:createTag': actions.createTag,
  'git:pushTag': actions.pushTag,
  'git:deleteTag': actions.deleteTag,
  'git:checkoutBranchFromTag': actions.checkoutBranchFromTag,
};
