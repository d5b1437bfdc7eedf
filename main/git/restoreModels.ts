import { existsSync } from 'node:fs';
import { lstat, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { succeeds } from '../../common/succeeds.ts';
import { listLeftovers, mergePurpose } from '../files/temporaryFolder.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import { ensureFolderAnswers } from '../processes/ensureFolderAnswers.ts';
import { findGitFolder } from './gitFolder.ts';
import { readPlaceholder } from './stopAtModels.ts';
import { findStoppedOperation } from './stoppedOperation.ts';
import { splitVersions } from './unjoinedVersions.ts';

/**
 * Brings back the models of merges during which the application was killed. Git then has a placeholder in place of each
 * model that both sides have changed (`stopAtModels`).
 */
export const restoreModels = async (): Promise<void> => {
  for (const { purpose, path } of await listLeftovers())
    if (purpose === mergePurpose && (await restoreFrom(path))) await rm(path, { recursive: true });
};

/** Tells whether all is done. Git may still run after a long time, and write more placeholders. */
const restoreFrom = async (folder: string): Promise<boolean> => {
  const repository = await readFile(join(folder, 'repository'), 'utf8').catch(() => '');
  // A folder on a server that is out of reach waits for a later start.
  if (!(await succeeds(ensureFolderAnswers(repository)))) return false;
  if (!existsSync(repository)) return true;
  const lock = join(await findGitFolder(repository), 'index.lock');
  // Git goes on without this application, and writes its placeholders last.
  while (await isRecent(lock)) await wait(50);
  const isMerging = (await findStoppedOperation({ folder: repository })) !== null;
  const models = join(folder, 'models');
  for (const name of await readdir(models)) {
    const filePath = await readFile(join(models, `${name}.path`), 'utf8').catch(() => '');
    const path = join(repository, filePath);
    if (!filePath || !(await readPlaceholder(path)).text.includes(name)) continue;

    const versions = await readFile(join(models, name));
    // Where git knows of no merge, nobody would be asked about the other versions.
    const [own = versions] = splitVersions(versions);
    await writeWholeFile(path, isMerging ? versions : own, { chosen: { folder: repository } });
  }
  return !existsSync(lock);
};

/** An older lock was left by a git that was killed itself. */
const isRecent = async (lock: string): Promise<boolean> =>
  Date.now() - ((await lstat(lock).catch(() => undefined))?.mtimeMs ?? 0) < 15_000;
