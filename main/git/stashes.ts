import { gitActions, type GitStep } from '../../common/git/actions.ts';
import { refuse } from '../../common/git/errorCodes.ts';
import type { ChainAnswer, Stash } from '../../common/git/records.ts';
import type { RequestOf } from '../../common/messages/channels.ts';
import { performSteps, runStep } from './actionChain.ts';
import { checkNoOtherFileIsLost } from './preventLoss.ts';
import { acceptLineFeeds, findObject, splitAtNul, type Repository } from './repository.ts';
import { stageFiles, withEmptyStage } from './stage.ts';

export const getStashes = async ({ git }: Repository): Promise<readonly Stash[]> =>
  (await git(['stash', 'list', '--format=%H%x00%aI%x00%gs']))
    .split('\n')
    .filter(Boolean)
    .map((line, index) => {
      const [hash = '', date = '', message = ''] = line.split('\0');
      return { hash, ref: `stash@{${index}}`, date, message };
    });

/**
 * Returns the reference of a stash. It is looked up each time, since every new stash changes the numbers of the others.
 * The full name is used, as a branch or a tag may also be named "stash".
 */
export const findStashReference = async (repository: Repository, hash: string): Promise<string> => {
  const found = (await getStashes(repository)).find((stash) => stash.hash === hash);
  if (!found) throw refuse('The stash does not exist anymore.');
  return `refs/${found.ref}`;
};

export const stashFiles = async (
  repository: Repository,
  words: Omit<RequestOf<'git:stashFiles'>, 'repositoryFolderPath'>,
): Promise<ChainAnswer> => {
  // To remove a file's changes, git restores the committed version.
  if (words.filePaths) await checkNoOtherFileIsLost(repository, { modifedFilePaths: words.filePaths });
  return performSteps(repository, gitActions.stashFiles(words), {
    GIT_CONTEXT_ACTIONS_COMMANDS_STASH: async (step) => {
      if (step.commands.length === 0) return 'empty';
      const last = await findObject(repository, 'refs/stash');
      const base = await (words.filePaths ? stashSome(repository, step) : stashAll(repository, step));
      // Git reports that nothing was stashed, but with a successful status.
      if ((await findObject(repository, 'refs/stash')) === last) {
        throw refuse(
          'There was nothing to stash. Changes in a repository inside of this one have to be stashed there.',
        );
      }
      if (base) await restoreBaseOfStash(repository, base);
      // The person's own index still has the old sizes of the files. If their line breaks differ, they would seem to be
      // changed. The stash is complete, so a failure here is ignored.
      if (words.filePaths) await stageFiles(repository, words.filePaths).catch(() => {});
      return undefined;
    },
  });
};

const stashAll = async (repository: Repository, step: GitStep): Promise<undefined> => {
  // Waits until no other program has locked the index, or fails with a message: stashing itself would fail silently.
  await repository.git(['update-index', '--force-write-index']);
  // Git uses a pattern for all files to remove new ones from the folder.
  const environment = { GIT_LITERAL_PATHSPECS: '0' };
  const changed = ['ls-files', '--modified', '--others', '--exclude-standard', '-z'];
  await acceptLineFeeds(repository.folder, {
    listPaths: async () => splitAtNul(await repository.git(changed)),
    run: (configuration) => runStep(repository, step, { environment, configuration }),
  });
};

/**
 * Stashes some files with a temporary index. If the stash contained other staged files, which stay in the folder, it
 * couldn't be applied there. Returns the commit on which the stash is based.
 */
const stashSome = (repository: Repository, step: GitStep): Promise<string | undefined> =>
  withEmptyStage(repository, async (options, base) => {
    await runStep(repository, step, options);
    return base;
  });

/**
 * Corrects the parent of the stash. The index was filled from `base`: if another program has committed since, the stash
 * seems to be based on that commit, and applying it would undo it.
 */
const restoreBaseOfStash = async (repository: Repository, base: string): Promise<void> => {
  const [stash = '', seeming = ''] = await Promise.all(
    ['refs/stash', 'refs/stash^1'].map((name) => findObject(repository, name)),
  );
  if (seeming === base) return;
  const replaceParents = async (commit: string, parents: Readonly<Record<string, string>>): Promise<string> => {
    const text = await repository.git(['cat-file', 'commit', commit]);
    const input = text.replaceAll(/^parent (.*)$/gm, (line, parent: string) =>
      parents[parent] ? `parent ${parents[parent]}` : line,
    );
    return (await repository.git(['hash-object', '-t', 'commit', '-w', '--stdin'], { input })).trim();
  };
  const index = (await findObject(repository, `${stash}^2`)) ?? '';
  const parents = { [seeming]: base, [index]: await replaceParents(index, { [seeming]: base }) };
  const message = (await repository.git(['log', '-1', '--format=%s', stash, '--'])).trim();
  await repository.git(['stash', 'store', `--message=${message}`, await replaceParents(stash, parents)]);
  await repository.git(['stash', 'drop', await findStashReference(repository, stash)]);
};
