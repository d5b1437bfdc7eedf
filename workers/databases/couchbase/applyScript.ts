import { splitStatements } from '../../../formats/couchbase/splitStatements.ts';
import { quoteName } from '../../../formats/couchbase/writeIndexes.ts';
import type { ApplyResult } from '../../../formats/databases/service.ts';
import { describeDuplicates, getMessage } from '../serviceFailures.ts';
import { type Cluster, hasCode, queryCodes } from './cluster.ts';
import { toDefinition } from './readIndexes.ts';
import type { CouchbaseServer } from './sampleBucket.ts';

/** Runs a script statement by statement. Existing indexes and documents stay as they are. */
export const applyScript = async ({ cluster, report }: CouchbaseServer, script: string): Promise<ApplyResult> => {
  const statements = splitStatements(script);
  if (statements.length === 0) throw new Error('The script has no statement that can be applied.');

  const existing: string[] = [];
  let duplicates = 0;
  let reported = { message: '', at: 0 };
  for (const [index, statement] of statements.entries()) {
    const message = statement.split('\n', 1)[0] ?? '';
    // Thousands of samples have the same message.
    if (message !== reported.message || Date.now() - reported.at > 1000) {
      reported = { message, at: Date.now() };
      report({ message, fraction: index / statements.length });
    }
    const sent = await withoutBuilt(cluster, statement);
    if (!sent) continue;
    await cluster.query(sent).catch(async (cause: unknown) => {
      if (hasCode(cause, queryCodes.indexExists)) {
        if (!(await hasIndex(cluster, statement)))
          existing.push(`${message} wasn’t applied: an index of that name exists, and isn’t the same.`);
      } else if (isDuplicate(cause)) duplicates += 1;
      else throw new Error(`${message} failed: ${getMessage(cause)}`, { cause });
    });
  }
  return {
    warnings: duplicates > 0 ? [describeDuplicates(duplicates)] : [],
    ...(existing.length > 0 && { remarks: existing }),
  };
};

/**
 * Removes indexes from a BUILD statement that are built already, as after an earlier run. The server would refuse the
 * whole statement, and the client doesn't survive that.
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

/** Whether the server has this very index. It writes keys and conditions with other brackets, quotes and letters. */
const hasIndex = async (cluster: Cluster, statement: string): Promise<boolean> => {
  const normalize = (text: string): string =>
    text
      .replaceAll(/\bUSING GSI\b|\bWITH\s*\{[^]*?\}|\bASC\b|[\s();]/gi, ' ')
      .replaceAll(
        /`([^`]*)`|"[^"]*"|(\w+)/g,
        (text, quoted?: string, word?: string) => quoted ?? word?.toLowerCase() ?? text,
      )
      .replaceAll("'", '"')
      .replaceAll(/\s+/g, '');
  const indexes = await cluster.query('SELECT i.* FROM system:indexes AS i').catch(() => []);
  return indexes.some((index) => normalize(toDefinition(index)) === normalize(statement));
};

/** The server uses one number for all failed writes. */
const isDuplicate = (error: unknown): boolean =>
  hasCode(error, queryCodes.writeFailed) && /duplicate key/i.test(getMessage(error));
