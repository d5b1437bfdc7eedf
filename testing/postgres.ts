import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PGlite } from '@electric-sql/pglite';

/** Starts an empty PostgreSQL. Creating its files takes seconds, so the first one of a run leaves them to the others. */
export const startPostgres = async (): Promise<PGlite> => {
  const files = join(tmpdir(), 'postgres.tar');
  if (!existsSync(files)) {
    const first = await PGlite.create(small);
    const dump = await first.dumpDataDir('none');
    await first.close();
    // Other tests may be doing the same.
    writeFileSync(`${files}.${process.pid}`, await dump.bytes());
    renameSync(`${files}.${process.pid}`, files);
  }
  return PGlite.create({ ...small, loadDataDir: new Blob([readFileSync(files)]) });
};

/** Clearing the usual 128 MB of shared memory takes longer than many tests. */
const small = {
  startParams: [...PGlite.defaultStartParams, '-c', 'shared_buffers=4MB'],
  initDbStartParams: ['--wal-segsize=1', '--set', 'shared_buffers=4MB'],
};
