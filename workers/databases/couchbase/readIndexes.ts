/*
 * Reads the indexes of a cluster as CREATE INDEX statements and parses them into records. The
 * statements come from REST, or if that fails, from rows of `system:indexes` that `toDefinition`
 * puts together, so both ways share one parser. Failures become warnings, since documents can be
 * modelled without their indexes.
 */
import { quoteName } from '../../../formats/couchbase/writeIndexes.ts';
import type { Values } from '../../../formats/drafts/draft.ts';
import type { ReadWarning } from '../../../formats/reading/reader.ts';
import type { IndexRecord } from '../../../formats/statements/n1ql/indexRecord.ts';
import { parseIndexesFromN1qlStatements } from '../../../formats/statements/n1ql/parseIndexes.ts';
import { getMessage } from '../serviceFailures.ts';
import type { CouchbaseServer } from './sampleBucket.ts';

/** The indexes of all buckets. There are two ways to read them, and few people have the rights for both. */
export const readIndexes = async (
  { rest, cluster, log }: CouchbaseServer,
  warn: (warning: ReadWarning) => void,
): Promise<readonly IndexRecord[]> => {
  // The second `catch` handles a failure of the query within the first. If both ways fail, there
  // is one warning and an empty list.
  const definitions = await rest
    .listIndexDefinitions()
    .catch(async (error: unknown) => {
      log(
        'error',
        'Failed to get index statements via REST API. Use fallback to get indexes via N1ql query',
        getMessage(error),
      );
      // `i.*` puts the fields of an index directly into the row, where `toDefinition` looks for
      // them.
      return (await cluster.query('SELECT i.* FROM system:indexes AS i')).map(toDefinition);
    })
    .catch((error: unknown) => {
      log('error', 'Failed to get index statements via N1ql query', getMessage(error));
      warn({ message: 'Failed to get indexes from Couchbase server' });
      return [];
    });

  // An index is listed once for each of its replicas. If one can't be read, the others still are.
  return [...new Set(definitions)].flatMap((definition) => {
    try {
      return parseIndexesFromN1qlStatements(definition);
    } catch (error) {
      warn({ message: `An index was left out (${getMessage(error)}): ${definition}`, skipped: 'index' });
      return [];
    }
  });
};

/**
 * Ids that are absent are left out of the path: with only the keyspace `orders`, the index `open`
 * on `total` becomes CREATE INDEX `open` ON `orders` (`total`), whereas three ids give a path of
 * three names. A primary index has no list of keys.
 */
export const toDefinition = ({
  name,
  bucket_id,
  scope_id,
  keyspace_id,
  is_primary,
  index_key,
  partition,
  condition,
}: Values): string =>
  [
    `CREATE ${is_primary ? 'PRIMARY ' : ''}INDEX ${quoteName(String(name))} ON ${[bucket_id, scope_id, keyspace_id].filter(Boolean).map(String).map(quoteName).join('.')}`,
    !is_primary && `(${[index_key].flat().join(',')})`,
    partition && `PARTITION BY ${partition}`,
    condition && `WHERE ${condition}`,
  ]
    .filter(Boolean)
    .join(' ');
