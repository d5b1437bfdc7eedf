import { execFileSync } from 'node:child_process';
import { appendFileSync, cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

// The application doesn't trust repositories that git itself has created, so their folders are named as safe.
Object.assign(process.env, {
  GIT_CONFIG_COUNT: '1',
  GIT_CONFIG_KEY_0: 'safe.directory',
  GIT_CONFIG_VALUE_0: `${tmpdir()}/*`,
});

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
  /** The address or the folder from which it is cloned. */
  readonly cloneOf?: string;
  /** Whether it has no working folder, like the repositories on a server. */
  readonly isBare?: boolean;
  readonly author?: string;
}

export const createTestRepository = (beginning: Beginning = {}): TestRepository => {
  const { files, cloneOf, isBare, author = 'Ann' } = beginning;
  if (isBare && files) {
    using draft = createTestRepository({ files, author });
    return createTestRepository({ isBare, cloneOf: draft.folder });
  }
  const parent = mkdtempSync(join(tmpdir(), 'repository-'));
  const folder = join(parent, isBare ? 'shop.git' : 'shop');
  const run = (cwd: string, args: readonly string[]) =>
    execFileSync('git', args, { cwd, env: { ...process.env, ...identity(author) }, encoding: 'utf8', stdio: 'pipe' });

  const bare = isBare ? ['--bare'] : [];
  const kind = JSON.stringify(beginning);
  const canCopy = cloneOf === undefined && !isBare;
  const alike = canCopy ? made.get(kind) : undefined;
  if (alike !== undefined) cpSync(alike, folder, { recursive: true, preserveTimestamps: true });
  else if (cloneOf === undefined) run(parent, ['init', '--quiet', '--initial-branch=main', ...bare, folder]);
  else run(parent, ['clone', '--quiet', ...bare, '--', cloneOf, folder]);
  const repository: TestRepository = {
    folder,
    git: (...args) => run(folder, args).replace(/\n$/, ''),
    read: (path) => readFileSync(join(folder, path), 'utf8'),
    write: (written) => {
      for (const [path, text] of Object.entries(written)) {
        mkdirSync(dirname(join(folder, path)), { recursive: true });
        writeFileSync(join(folder, path), text);
      }
    },
    commit: (message, changed = {}) => {
      repository.write(changed);
      return repository.git('-c', `alias.record=${record}`, 'record', message);
    },
    [Symbol.dispose]: () => rmSync(parent, { recursive: true, force: true, maxRetries: 5 }),
  };
  if (alike !== undefined) return repository;
  // Sets the name with which the application commits.
  if (!isBare) {
    const person = `[user]\n\tname = ${author}\n\temail = ${author.toLowerCase()}@example.com\n`;
    appendFileSync(join(folder, '.git/config'), person);
  }
  if (files) repository.commit('First', files);
  if (canCopy) {
    const copy = mkdtempSync(join(tmpdir(), 'alike-'));
    cpSync(folder, copy, { recursive: true, preserveTimestamps: true });
    made.set(kind, copy);
  }
  return repository;
};

/** Copies of new repositories. Most tests of a file begin with the same, and copying is faster than git. */
const made = new Map<string, string>();

/** Starting a program takes longest from a process as large as that of a test, so this one starts the others. */
const record =
  '!record() { git add --all && git commit --quiet --allow-empty --message "$1" && git rev-parse HEAD; }; record';

/** The environment for git, so that this computer's own settings have no effect. */
const identity = (author: string): NodeJS.ProcessEnv => ({
  GIT_CONFIG_GLOBAL: '/dev/null',
  GIT_CONFIG_NOSYSTEM: '1',
  GIT_AUTHOR_NAME: author,
  GIT_AUTHOR_EMAIL: `${author.toLowerCase()}@example.com`,
  GIT_COMMITTER_NAME: author,
  GIT_COMMITTER_EMAIL: `${author.toLowerCase()}@example.com`,
  GIT_TERMINAL_PROMPT: '0',
  // Repositories of tests are removed soon, so git needn't optimize them.
  GIT_CONFIG_COUNT: '2',
  GIT_CONFIG_KEY_0: 'maintenance.auto',
  GIT_CONFIG_VALUE_0: 'false',
  GIT_CONFIG_KEY_1: 'gc.auto',
  GIT_CONFIG_VALUE_1: '0',
});
