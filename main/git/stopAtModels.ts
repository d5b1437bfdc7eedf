import { readFileSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { createTemporaryFolder } from '../files/temporaryFolder.ts';
import { orNothing, splitAtNul, splitOnce, type Repository, type RunOptions } from './repository.ts';

/** What a merge runs with to leave models in conflict, and which ones it has left so. */
export interface StopAtModels {
  readonly options: RunOptions;
  /** Their paths. The files hold what git has made of them, without the marks of a conflict. */
  readonly listJoined: () => ReadonlySet<string>;
  readonly remove: () => void;
}

/**
 * Where both sides have changed a model, git joins the lines, and what one side has removed may still be named by the
 * other. So such a file stays in conflict even where no line meets another, to be merged as a model. `incoming` is what
 * the marks of other conflicts call the other side.
 */
export const stopAtModels = async (repository: Repository, incoming: string): Promise<StopAtModels> => {
  const settings = await readSettings(repository);
  // Somebody merges all files with a program of their own.
  if (settings.get('merge.default')) return { options: {}, listJoined: () => new Set(), remove: () => {} };

  const own = await readOwnAttributes(repository, settings.get('core.attributesfile'));
  const folder = createTemporaryFolder('git-merge');
  const attributes = join(folder.get(), 'attributes');
  const joined = join(folder.get(), 'joined');
  // The last line that speaks of a file counts, and those of the repository count before all of them.
  writeFileSync(attributes, `*.json merge=${driverName}\n${own}`);
  writeFileSync(joined, '');
  return {
    options: {
      configuration: [`core.attributesFile=${attributes}`, ...driver],
      environment: { QUORVELAN_INCOMING: incoming, QUORVELAN_JOINED: joined },
    },
    listJoined: () => new Set(splitAtNul(readFileSync(joined, 'utf8'))),
    remove: folder.remove,
  };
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

/** Git runs it in its own shell, on Windows too, where only git itself is sure to be there. */
const driver = [
  `merge.${driverName}.driver=${[
    'git merge-file -q --marker-size=%L -L HEAD -L base -L "$QUORVELAN_INCOMING" %A %O %B || exit 1',
    'git grep --no-index -q persistenceSchemaVersion -- %A || exit 0',
    String.raw`printf "%%s\0" %P >> "$QUORVELAN_JOINED"`,
    'exit 1',
  ].join('; ')}`,
  // Versions that git makes up, to have one that both sides come from.
  `merge.${driverName}.recursive=text`,
];
