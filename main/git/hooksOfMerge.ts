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
 * Returns options with which a commit runs the hooks of a merge. Git runs different hooks for a commit and for a merge
 * without conflicts: many teams forbid commits on their main branch, but allow merges.
 */
export const createHooksOfMerge = async (repository: Repository): Promise<HooksOfMerge> => {
  const own = await findOwnFile(repository, 'hooks');
  const temporary = createTemporaryFolder('git-hooks');
  const created = temporary.get();
  for (const name of await readdir(own).catch(() => [])) {
    const path = join(own, name);
    if (name === 'pre-commit' || !(await isExecutable(path))) continue;
    // The hooks are called by their own paths, since they may use other files beside them. Their paths
    // need slashes.
    const called = path.replaceAll(sep, '/').replaceAll("'", String.raw`'\''`);
    const script = `#!/bin/sh\nexec '${called}' "$@"\n`;
    await writeFile(join(created, name === 'pre-merge-commit' ? 'pre-commit' : name), script, { mode: 0o755 });
  }
  return { options: { configuration: [`core.hooksPath=${created}`] }, remove: temporary.remove };
};

/** Git ignores hooks that aren't executable. */
const isExecutable = (path: string): Promise<boolean> => succeeds(access(path, constants.X_OK));
