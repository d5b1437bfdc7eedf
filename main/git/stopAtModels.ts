import { mkdirSync, writeFileSync } from 'node:fs';
import { chmod, copyFile, lstat, readdir, readFile, rename } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import type { RepositoryFile } from '../../common/git/records.ts';
import { mapAtOnce } from '../../common/mapAtOnce.ts';
import { createTemporaryFolder, mergePurpose } from '../files/temporaryFolder.ts';
import { countConflicts } from './conflictMarks.ts';
import { orUndefined, runCommand, splitAtNul, splitOnce, type Repository, type RunOptions } from './repository.ts';

/** The options of a merge that leaves models in conflict. */
export interface StopAtModels {
  readonly options: RunOptions;
  /**
   * Called after the merge has stopped with these conflicts. Writes all versions of a model into its file, and marks
   * these files in the result.
   */
  readonly showVersions: (conflicts: readonly RepositoryFile[]) => Promise<readonly RepositoryFile[]>;
  readonly remove: () => void;
}

/**
 * Makes a merge stop at models that both sides have changed. Git would merge them by lines, and one side could still
 * refer to items that the other has removed. So these files stay in conflict even if no lines overlap, to be merged as
 * models. Merging the lines of a large model takes seconds, and is only done when needed (`joinLines`). Until then, the
 * file contains all complete versions. `incomingName` is the name of the other side in the marks of conflicts.
 */
export const stopAtModels = async (repository: Repository, incomingName: string): Promise<StopAtModels> => {
  const driver = await prepareDriver(repository, { incomingName, script: leaveModels });
  const showVersions: StopAtModels['showVersions'] = async (conflicts) => {
    const left = driver ? await readdir(driver.models) : [];
    return mapAtOnce(conflicts, async (file) => {
      const path = join(repository.folder, file.filePath);
      const { mode, text } = left.length > 0 ? await readPlaceholder(path) : nothing;
      const name = left.find((known) => text.includes(known));
      if (!driver || name === undefined) return file;
      const versions = join(driver.models, name);
      // Moving a large file is much faster, but impossible between two disks.
      await rename(versions, path).catch(() => copyFile(versions, path));
      await chmod(path, mode);
      return { ...file, isQuorvelanModel: true, incomingName };
    });
  };
  return { options: driver?.options ?? {}, showVersions, remove: () => driver?.remove() };
};

/**
 * The same for the next commits of a rebase. Their files have the joined lines of both sides, as git leaves them, since
 * somebody may go on in a terminal.
 */
export const stopAtJoinedModels = async (
  repository: Repository,
  incomingName: string,
): Promise<Omit<StopAtModels, 'showVersions'>> => {
  const driver = await prepareDriver(repository, { incomingName, script: joinModels });
  return { options: driver?.options ?? {}, remove: () => driver?.remove() };
};

const nothing = { mode: 0, text: '' };

/** Returns an empty text for any other file. */
export const readPlaceholder = async (path: string): Promise<typeof nothing> => {
  const entry = await lstat(path).catch(() => undefined);
  return entry?.isFile() && entry.size < 1000 ? { mode: entry.mode, text: await readFile(path, 'utf8') } : nothing;
};

/** Merges the lines of models that still contain all versions. Returns the files without overlapping changes. */
export const joinLines = async (
  repository: Repository,
  files: readonly RepositoryFile[],
): Promise<readonly string[]> => {
  const unjoined = files.filter((file) => file.incomingName !== undefined);
  const filePaths = unjoined.map(({ filePath }) => filePath);
  const incomingName = unjoined[0]?.incomingName;
  if (incomingName === undefined) return [];
  const driver = await prepareDriver(repository, { incomingName, script: joinText });
  try {
    for (const path of filePaths) {
      // Older versions of git also stop at models that each side has moved to another place. These keep all versions.
      await orUndefined(runCommand(repository, { args: ['checkout', '--merge'], paths: [path] }, driver?.options));
    }
  } finally {
    driver?.remove();
  }
  // If git is set to remember solutions of conflicts, it must do so now, since it has only seen the placeholder before.
  await repository.git(['rerere']);
  const counts = await Promise.all(filePaths.map((path) => countConflicts(repository, path)));
  return filePaths.filter((_, index) => counts[index] === 0);
};

interface Driver {
  readonly incomingName: string;
  readonly script: string;
}

/** Returns undefined if the person merges all files with another program. */
const prepareDriver = async (repository: Repository, { incomingName, script }: Driver) => {
  const settings = await readSettings(repository);
  if (settings.get('merge.default')) return undefined;

  const own = await readOwnAttributes(repository, settings.get('core.attributesfile'));
  const folder = createTemporaryFolder(mergePurpose);
  const attributes = join(folder.get(), 'attributes');
  const models = join(folder.get(), 'models');
  mkdirSync(models);
  // For each file, the last matching line counts, and the repository's own lines have priority over all of these.
  // `restoreModels` needs it if this process is killed meanwhile.
  writeFileSync(join(folder.get(), 'repository'), repository.folder);
  writeFileSync(attributes, `*.json merge=${driverName}\n${own}`);
  const options: RunOptions = {
    configuration: [
      `core.attributesFile=${attributes}`,
      `merge.${driverName}.driver=${script}`,
      // This applies to versions that git creates when there are several common ancestors.
      `merge.${driverName}.recursive=text`,
    ],
    environment: { QUORVELAN_INCOMING: incomingName, QUORVELAN_MODELS: models },
  };
  return { options, models, remove: folder.remove };
};

/** Returns the settings by their name in lower case. If one occurs several times, the last value counts. */
const readSettings = async ({ git }: Repository): Promise<ReadonlyMap<string, string>> => {
  const names = '^(merge\\.default|core\\.attributesfile)$';
  const output = await orUndefined(git(['config', '--null', '--type=path', '--get-regexp', names]));
  return new Map(splitAtNul(output ?? '').map((line) => splitOnce(line, '\n')));
};

/** Returns the person's own attributes, since git only reads one such file and this one is replaced. */
const readOwnAttributes = ({ folder }: Repository, path: string | undefined): Promise<string> => {
  const { XDG_CONFIG_HOME, HOME } = process.env;
  const usual = join(XDG_CONFIG_HOME || join(HOME || homedir(), '.config'), 'git', 'attributes');
  return readFile(path === undefined ? usual : resolve(folder, path), 'utf8').catch(() => '');
};

const driverName = 'quorvelan';

// Git runs these commands in its own shell, also on Windows, where only programs that come with git are available.

const joinText = 'git merge-file -q --marker-size=%L -L HEAD -L base -L "$QUORVELAN_INCOMING" %A %O %B || exit 1';

const findModels = [
  // Nearly all models contain this word at the beginning. Searching a large model with git would read it as a whole.
  'findWord() { git grep --no-index -q persistenceSchemaVersion -- %A %B; }',
  'isModel() { case "$(head -c 1000 %A)" in *persistenceSchemaVersion*) true;; *) findWord;; esac; }',
  'isModel; isOther=$?',
];
const joinButStop = [joinText, 'test $isOther != 0'];

const joinModels = [...findModels, ...joinButStop].join('; ');

/**
 * Git needs a while to store a driver's output and to write it into the folder. So the driver writes all versions to
 * another place, and only returns a placeholder with their name. If the marks are longer than usual, git uses the
 * result for another merge, because both sides have moved files: then it must be the text itself.
 */
const leaveModels = [
  ...findModels,
  'name=%A; name="${name##*/}"',
  String.raw`begin() { printf "<<<<<<< HEAD\n"; }; middle() { printf "\n=======\n"; }`,
  String.raw`end() { printf "\n>>>>>>> %%s\n" "$QUORVELAN_INCOMING"; }`,
  String.raw`showAll() { begin && cat %A && printf "\n||||||| base\n" && cat %O && middle && cat %B && end; }`,
  'placehold() { { begin; printf "$name"; middle; end; } > %A; exit 1; }',
  'test "%L $isOther" = "7 0" && printf %%s %P > "$QUORVELAN_MODELS/$name.path" && showAll > "$QUORVELAN_MODELS/$name" && placehold',
  ...joinButStop,
].join('; ');
