import { gitActions, type GitStep } from '../../common/git/actions.ts';
import { refuse } from '../../common/git/errorCodes.ts';
import type { ChainAnswer, Stash } from '../../common/git/records.ts';
import type { RequestOf } from '../../common/messages/channels.ts';
import { performSteps, runStep } from './actionChain.ts';
import { checkOnlyNamedFilesGo } from './preventLoss.ts';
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
 * Each new stash moves the others down, so their place is looked up when it is needed. A branch or a tag may be called
 * "stash" too.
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
  // To take a file out of the folder, git brings back the committed one.
  if (words.filePaths) await checkOnlyNamedFilesGo(repository, { modifedFilePaths: words.filePaths });
  return performSteps(repository, gitActions.stashFiles(words), {
    GIT_CONTEXT_ACTIONS_COMMANDS_STASH: async (step) => {
      if (step.commands.length === 0) return 'empty';
      const last = await findObject(repository, 'refs/stash');
      const base = await (words.filePaths ? stashSome(repository, step) : stashAll(repository, step));
      // Git says so, and calls it a success.
      if ((await findObject(repository, 'refs/stash')) === last) {
        throw refuse(
          'There was nothing to stash. Changes in a repository inside of this one have to be stashed there.',
        );
      }
      if (base) await restoreBaseOfStash(repository, base);
      // The person's own stage knows the files by their sizes before. With other line ends, they would seem to have
      // changed. The stash is made, whatever becomes of that.
      if (words.filePaths) await stageFiles(repository, words.filePaths).catch(() => {});
      return undefined;
    },
  });
};

const stashAll = async (repository: Repository, step: GitStep): Promise<undefined> => {
  // Waits until no other program holds the index, or says that one does: stashing would fail without a word.
  await repository.git(['update-index', '--force-write-index']);
  // To take new files out of the folder, git itself uses a pattern that means all.
  const environment = { GIT_LITERAL_PATHSPECS: '0' };
  const changed = ['ls-files', '--modified', '--others', '--exclude-standard', '-z'];
  await acceptLineFeeds(repository.folder, {
    listPaths: async () => splitAtNul(await repository.git(changed)),
    run: (configuration) => runStep(repository, step, { environment, configuration }),
  });
};

/**
 * With other files that are staged, applying the stash would meet them: they stay in the folder. Answers with the commit
 * that the stash was made on.
 */
const stashSome = (repository: Repository, step: GitStep): Promise<string | undefined> =>
  withEmptyStage(repository, async (options, base) => {
    await runStep(repository, step, options);
    return base;
  });

/**
 * The stage was filled from `base`. If another program has committed since, the stash seems to have been made of that
 * commit, and applying it would take the commit back.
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
