import { execFileSync } from 'node:child_process';
import {
  appendFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';

const settings = Object.entries({
  // The application doesn't trust repositories that git itself has created, so their folders are named as safe.
  'safe.directory': `${tmpdir()}/*`,
  // Repositories of tests are removed soon, so git needn't optimize them.
  'maintenance.auto': 'false',
});
process.env['GIT_CONFIG_COUNT'] = `${settings.length}`;
for (const [index, [key, value]] of settings.entries()) {
  Object.assign(process.env, { [`GIT_CONFIG_KEY_${index}`]: key, [`GIT_CONFIG_VALUE_${index}`]: value });
}

/** A real repository for a test, or a remote one. `using` removes it. */
export interface TestRepository extends Disposable {
  readonly folder: string;
  /** Runs git and returns its output, without the last line break. */
  git(...args: readonly string[]): string;
  read(path: string): string;
  write(files: Readonly<Record<string, string>>): void;
  /** Commits the files and returns the hash. Without files, all changes are committed. */
  commit(message: string, files?: Readonly<Record<string, string>>): string;
}

interface Beginning {
  /** The files of the first commit. Without them, there is no commit yet. */
  readonly files?: Readonly<Record<string, string>>;
  /** The folder of the repository from which it is cloned. */
  readonly cloneOf?: string;
  /** Whether it has no working folder, like the repositories on a server. */
  readonly isBare?: boolean;
  readonly author?: string;
}

export const createTestRepository = (beginning: Beginning = {}): TestRepository => {
  const { cloneOf, isBare, author = 'Ann' } = beginning;
  const parent = mkdtempSync(join(tmpdir(), 'repository-'));
  const folder = join(parent, isBare ? 'shop.git' : 'shop');
  const repository: TestRepository = {
    folder,
    git: (...args) => {
      const env = { ...process.env, ...identity(author) };
      return execFileSync('git', args, { cwd: folder, env, encoding: 'utf8', stdio: 'pipe' }).replace(/\n$/, '');
    },
    read: (path) => readFileSync(join(folder, path), 'utf8'),
    write: (written) => {
      for (const [path, text] of Object.entries(written)) {
        mkdirSync(dirname(join(folder, path)), { recursive: true });
        writeFileSync(join(folder, path), text);
      }
    },
    commit: (message, changed = {}) => {
      repository.write(changed);
      const said = repository.git('-c', `alias.record=${record}`, '-c', 'core.abbrev=no', 'record', message);
      // "[main 6b0c6cf…] Orders"
      return /^\[.* (\w{40,})\]/m.exec(said)?.[1] ?? '';
    },
    [Symbol.dispose]: () => rmSync(parent, { recursive: true, force: true, maxRetries: 5 }),
  };

  const kind = JSON.stringify({ ...beginning, ...(cloneOf !== undefined && { cloneOf: readReferences(cloneOf) }) });
  const alike = made.get(kind);
  if (alike === undefined) {
    mkdirSync(folder);
    begin(repository, beginning);
    const copy = mkdtempSync(join(tmpdir(), 'alike-'));
    cpSync(folder, copy, { recursive: true, preserveTimestamps: true });
    made.set(kind, copy);
  } else {
    cpSync(alike, folder, { recursive: true, preserveTimestamps: true });
    if (cloneOf !== undefined) {
      const path = isBare ? 'config' : '.git/config';
      const address = JSON.stringify(cloneOf);
      repository.write({ [path]: repository.read(path).replace(/url = .*/, () => `url = ${address}`) });
    }
  }
  return repository;
};

/** Copies of new repositories. Most tests of a file begin with the same, and copying is faster than git. */
const made = new Map<string, string>();

/** Returns the commits of all branches and tags. A clone depends on nothing else. */
const readReferences = (folder: string): readonly string[] => {
  const own = join(folder, '.git');
  const place = existsSync(own) ? own : folder;
  const below = readdirSync(join(place, 'refs'), { recursive: true, withFileTypes: true });
  const loose = below.filter((entry) => entry.isFile()).map(({ parentPath, name }) => join(parentPath, name));
  const files = [join(place, 'HEAD'), join(place, 'packed-refs'), ...loose].filter((path) => existsSync(path));
  return files.map((path) => `${relative(place, path)} ${readFileSync(path, 'utf8')}`);
};

/** Makes a new repository in its empty folder. */
const begin = (
  { git, folder, commit }: TestRepository,
  { files, cloneOf, isBare, author = 'Ann' }: Beginning,
): void => {
  const bare = isBare ? ['--bare'] : [];
  if (cloneOf !== undefined) git('clone', '--quiet', ...bare, '--', cloneOf, '.');
  else if (isBare && files) {
    using draft = createTestRepository({ files, author });
    git('clone', '--quiet', ...bare, '--', draft.folder, '.');
  } else git('init', '--quiet', '--initial-branch=main', ...bare);
  if (isBare) return;
  // Sets the name with which the application commits.
  const person = `[user]\n\tname = ${author}\n\temail = ${author.toLowerCase()}@example.com\n`;
  appendFileSync(join(folder, '.git/config'), person);
  if (files) commit('First', files);
};

/** Starting a program takes longest from a process as large as that of a test, so this one starts the others. */
const record = '!record() { git add --all && git commit --allow-empty --message "$1"; }; record';

/** The environment for git, so that this computer's own settings have no effect. */
const identity = (author: string): NodeJS.ProcessEnv => ({
  GIT_CONFIG_GLOBAL: '/dev/null',
  GIT_CONFIG_NOSYSTEM: '1',
  GIT_AUTHOR_NAME: author,
  GIT_AUTHOR_EMAIL: `${author.toLowerCase()}@example.com`,
  GIT_COMMITTER_NAME: author,
  GIT_COMMITTER_EMAIL: `${author.toLowerCase()}@example.com`,
  GIT_TERMINAL_PROMPT: '0',
});
