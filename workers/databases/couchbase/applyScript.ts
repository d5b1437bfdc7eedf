import { splitStatements } from '../../../formats/couchbase/splitStatements.ts';
import { quoteName } from '../../../formats/couchbase/writeIndexes.ts';
import type { ApplyResult } from '../../../formats/databases/service.ts';
import { describeDuplicates, getMessage } from '../serviceFailures.ts';
import { type Cluster, hasCode, queryCodes } from './cluster.ts';
import type { CouchbaseServer } from './sampleBucket.ts';

/** Statement by statement. An index or a document that the bucket has already stays as it is. */
export const applyScript = async ({ cluster, report }: CouchbaseServer, script: string): Promise<ApplyResult> => {
  const statements = splitStatements(script);
  if (statements.length === 0) throw new Error('The script has no statement that can be applied.');

  const existing: string[] = [];
  let duplicates = 0;
  let told = { message: '', at: 0 };
  for (const [index, statement] of statements.entries()) {
    const message = statement.split('\n', 1)[0] ?? '';
    // Thousands of samples begin alike.
    if (message !== told.message || Date.now() - told.at > 1000) {
      told = { message, at: Date.now() };
      report({ message, fraction: index / statements.length });
    }
    const sent = await withoutBuilt(cluster, statement);
    if (!sent) continue;
    await cluster.query(sent).catch((cause: unknown) => {
      if (hasCode(cause, queryCodes.indexExists))
        existing.push(`${message} wasn’t applied: an index of that name exists.`);
      else if (isDuplicate(cause)) duplicates += 1;
      else throw new Error(`${message} failed: ${getMessage(cause)}`, { cause });
    });
  }
  return {
    warnings: duplicates > 0 ? [describeDuplicates(duplicates)] : [],
    ...(existing.length > 0 && { remarks: existing }),
  };
};

/**
 * The server refuses to build any of the indexes if one of them is built already, as after an earlier run. The client
 * doesn't survive that refusal, so those are left out.
 */
const withoutBuilt = async (cluster: Cluster, statement: string): Promise<string | undefined> => {
  const [, start = '', bucket, names = ''] = /^(BUILD INDEX ON (`.+`)) \((`.+`)\)$/.exec(statement) ?? [];
  if (!start) return statement;

  const indexes = await cluster.query('SELECT i.* FROM system:indexes AS i').catch(() => []);
  const built = new Set(
    indexes.flatMap(({ name, state, bucket_id, keyspace_id }) =>
      state !== 'deferred' && quoteName(String(bucket_id ?? keyspace_id)) === bucket ? quoteName(String(name)) : [],
    ),
  );
  const deferred = names.split(', ').filter((name) => !built.has(name));
  return deferred.length > 0 ? `${start} (${deferred.join(', ')})` : undefined;
};

/** The server has one number for all writes that fail. */
const isDuplicate = (error: unknown): boolean =>
  hasCode(error, queryCodes.writeFailed) && /duplicate key/i.test(getMessage(error));
