import { constants } from 'node:fs';
import { access, readdir, writeFile } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { succeeds } from '../../common/succeeds.ts';
import { createTemporaryFolder } from '../files/temporaryFolder.ts';
import { findOwnFile, type Repository, type RunOptions } from './repository.ts';

interface HooksOfMerge {
  readonly options: RunOptions;
  readonly remove: () => void;
}

/**
 * Git asks another hook about a merge without conflicts than about a commit: many teams let nobody commit on their main
 * branch, but merge there. With these options, a commit is asked about as such a merge.
 */
export const createHooksOfMerge = async (repository: Repository): Promise<HooksOfMerge> => {
  const own = await findOwnFile(repository, 'hooks');
  const temporary = createTemporaryFolder('git-hooks');
  const created = temporary.get();
  for (const name of await readdir(own).catch(() => [])) {
    const path = join(own, name);
    if (name === 'pre-commit' || !(await isExecutable(path))) continue;
    // Hooks look for other files beside their own, and know no other sign between folders.
    const called = path.replaceAll(sep, '/').replaceAll("'", String.raw`'\''`);
    const script = `#!/bin/sh\nexec '${called}' "$@"\n`;
    await writeFile(join(created, name === 'pre-merge-commit' ? 'pre-commit' : name), script, { mode: 0o755 });
  }
  return { options: { configuration: [`core.hooksPath=${created}`] }, remove: temporary.remove };
};

/** Git leaves out all others. */
const isExecutable = (path: string): Promise<boolean> => succeeds(access(path, constants.X_OK));
