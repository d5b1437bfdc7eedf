import { mkdirSync, writeFileSync } from 'node:fs';
import { chmod, copyFile, lstat, readdir, readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import type { RepositoryFile } from '../../common/git/records.ts';
import { mapAtOnce } from '../../common/mapAtOnce.ts';
import { createTemporaryFolder } from '../files/temporaryFolder.ts';
import { countConflicts } from './conflictMarks.ts';
import { orNothing, runCommand, splitAtNul, splitOnce, type Repository, type RunOptions } from './repository.ts';

/** What a merge runs with to leave models in conflict. */
export interface StopAtModels {
  readonly options: RunOptions;
  /** Once the merge has stopped at these files: writes all versions of a model into it, and says which these are. */
  readonly showVersions: (conflicts: readonly RepositoryFile[]) => Promise<readonly RepositoryFile[]>;
  readonly remove: () => void;
}

/**
 * Where both sides have changed a model, git would join the lines, and what one side has removed may still be named by
 * the other. So such a file stays in conflict even where no line meets another, to be merged as a model. Joining the
 * lines of a large one takes seconds, and waits until somebody needs them (`joinLines`). Until then, the file holds all
 * versions as a whole. `incomingName` is what the marks of conflicts call the other side.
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
      await copyFile(join(driver.models, name), path);
      await chmod(path, mode);
      return { ...file, isQuorvelanModel: true, incomingName };
    });
  };
  return { options: driver?.options ?? {}, showVersions, remove: () => driver?.remove() };
};

const nothing = { mode: 0, text: '' };

/** Nothing of any other file. */
const readPlaceholder = async (path: string): Promise<typeof nothing> => {
  const entry = await lstat(path).catch(() => undefined);
  return entry?.isFile() && entry.size < 1000 ? { mode: entry.mode, text: await readFile(path, 'utf8') } : nothing;
};

/** Writes into each unjoined model what git makes of its lines. Answers with those in which no line has met another. */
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
      // Older versions of git also leave models that each side has moved elsewhere. These keep all versions.
      await orNothing(runCommand(repository, { args: ['checkout', '--merge'], paths: [path] }, driver?.options));
    }
  } finally {
    driver?.remove();
  }
  // Where git was told to remember how conflicts are solved, it has only seen the placeholder.
  await repository.git(['rerere']);
  const counts = await Promise.all(filePaths.map((path) => countConflicts(repository, path)));
  return filePaths.filter((_, index) => counts[index] === 0);
};

interface Driver {
  readonly incomingName: string;
  readonly script: string;
}

/** Nothing where somebody merges all files with a program of their own. */
const prepareDriver = async (repository: Repository, { incomingName, script }: Driver) => {
  const settings = await readSettings(repository);
  if (settings.get('merge.default')) return undefined;

  const own = await readOwnAttributes(repository, settings.get('core.attributesfile'));
  const folder = createTemporaryFolder('git-merge');
  const attributes = join(folder.get(), 'attributes');
  const models = join(folder.get(), 'models');
  mkdirSync(models);
  // The last line that speaks of a file counts, and those of the repository count before all of them.
  writeFileSync(attributes, `*.json merge=${driverName}\n${own}`);
  const options: RunOptions = {
    configuration: [
      `core.attributesFile=${attributes}`,
      `merge.${driverName}.driver=${script}`,
      // Versions that git makes up, to have one that both sides come from.
      `merge.${driverName}.recursive=text`,
    ],
    environment: { QUORVELAN_INCOMING: incomingName, QUORVELAN_MODELS: models },
  };
  return { options, models, remove: folder.remove };
};

/** By their names in small letters. Of a setting that is made twice, the last counts. */
const readSettings = async ({ git }: Repository): Promise<ReadonlyMap<string, string>> => {
  const names = '^(merge\\.default|core\\.attributesfile)$';
  const output = await orNothing(git(['config', '--null', '--type=path', '--get-regexp', names]));
  return new Map(splitAtNul(output ?? '').map((line) => splitOnce(line, '\n')));
};

/** Git reads one such file of a person, and ours takes its place. */
const readOwnAttributes = ({ folder }: Repository, path: string | undefined): Promise<string> => {
  const { XDG_CONFIG_HOME, HOME } = process.env;
  const usual = join(XDG_CONFIG_HOME || join(HOME || homedir(), '.config'), 'git', 'attributes');
  return readFile(path === undefined ? usual : resolve(folder, path), 'utf8').catch(() => '');
};

const driverName = 'quorvelan';

// Git runs these in its own shell, on Windows too, where only git itself is sure to be there.

const joinText = 'git merge-file -q --marker-size=%L -L HEAD -L base -L "$QUORVELAN_INCOMING" %A %O %B || exit 1';

/**
 * Git takes a while to keep what a driver makes and to write it into the folder, so all versions lie elsewhere until then,
 * and a placeholder names them. Longer marks say that git makes versions of what comes out, where both sides have moved
 * files: then it has to be the text itself.
 */
const leaveModels = [
  // Nearly all models say it at the beginning, and git would read a large one as a whole.
  'findWord() { git grep --no-index -q persistenceSchemaVersion -- %A %B; }',
  'isModel() { case "$(head -c 1000 %A)" in *persistenceSchemaVersion*) true;; *) findWord;; esac; }',
  'isModel; isOther=$?',
  'name=%A; name="${name##*/}"',
  String.raw`begin() { printf "<<<<<<< HEAD\n"; }; middle() { printf "\n=======\n"; }`,
  String.raw`end() { printf "\n>>>>>>> %%s\n" "$QUORVELAN_INCOMING"; }`,
  String.raw`showAll() { begin && cat %A && printf "\n||||||| base\n" && cat %O && middle && cat %B && end; }`,
  'placehold() { { begin; printf "$name"; middle; end; } > %A; exit 1; }',
  'test "%L $isOther" = "7 0" && showAll > "$QUORVELAN_MODELS/$name" && placehold',
  joinText,
  'test $isOther != 0',
].join('; ');
