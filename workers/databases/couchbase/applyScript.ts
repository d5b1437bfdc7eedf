import { splitStatements } from '../../../formats/couchbase/splitStatements.ts';
import type { ApplyResult } from '../../../formats/databases/service.ts';
import { describeDuplicates, getMessage } from '../serviceFailures.ts';
import { hasCode, queryCodes } from './cluster.ts';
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
    await cluster.query(statement).catch((cause: unknown) => {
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

/** The server has one number for all writes that fail. */
const isDuplicate = (error: unknown): boolean =>
  hasCode(error, queryCodes.writeFailed) && /duplicate key/i.test(getMessage(error));
