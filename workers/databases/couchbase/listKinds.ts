/*
 * Finds the kinds of documents in a bucket in two steps: `suggestKinds` proposes fields that may
 * tell them, and `listKinds` turns the values of the chosen field into named entities. Both prefer
 * queries. Without a primary index both end up with the documents that `fetchDocuments` keeps for
 * each bucket, so the values fit the fields that were offered.
 */
import { createKindFinder, findFlavorField } from '../../../formats/couchbase/documentKinds.ts';
import { quoteName } from '../../../formats/couchbase/writeIndexes.ts';
import type { DocumentKinds } from '../../../formats/databases/service.ts';
import { getMessage } from '../serviceFailures.ts';
import { hasCode, queryCodes } from './cluster.ts';
import {
  type CouchbaseServer,
  fetchDocuments,
  getSize,
  type Kind,
  sampleBucket,
  tellsKind,
  writeCondition,
} from './sampleBucket.ts';

/** The fields that may tell the kinds of a bucket's documents. If the server can infer one, that counts. */
export const suggestKinds = async (server: CouchbaseServer, bucketName: string): Promise<DocumentKinds> => {
  server.report({ container: bucketName, message: 'Looking for kinds of documents' });
  const finder = createKindFinder();
  for await (const { content } of sampleBucket(server, bucketName)) finder.add(content);

  // Inference is a bonus: if it fails, the sample alone decides.
  const flavors = await server.cluster.query(`INFER ${quoteName(bucketName)}`).catch((error: unknown) => {
    server.log('info', `[${bucketName}] The server infers no schema`, getMessage(error));
    return [];
  });
  return { bucketName, ...finder.suggest(findFlavorField(flavors.flat())) };
};

/** The kinds of documents, by the names of their entities. Those without one are a kind of their own. */
export const listKinds = async (
  server: CouchbaseServer,
  bucket: string,
  field: string,
): Promise<ReadonlyMap<string, Kind>> => {
  const path = `d.${quoteName(field)}`;
  // The documents aren't counted for a relative size. If that gives 0, `getSize` falls back to
  // 1000.
  const limit = await getSize(server, async () => 0);
  const source = `FROM ${quoteName(bucket)} AS d`;
  // Serves both queries below. It gives the field of each fetched document, undefined where it is
  // missing, and passes on errors other than a missing index.
  const fetchValues = async (error: unknown): Promise<readonly unknown[]> => {
    if (!hasCode(error, queryCodes.noPrimaryIndex)) throw error;
    return (await fetchDocuments(server, bucket)).map(({ content }) => content[field]);
  };
  const values = await server.cluster
    .query(`SELECT ${path} AS kind ${source} WHERE ${path} IS NOT MISSING GROUP BY ${path} LIMIT ${limit}`)
    .then((rows) => rows.map(({ kind }) => kind), fetchValues);
  // One row is enough to know that documents without a kind exist. It is mapped to undefined,
  // which `tellsKind` rejects in the last line, just as it does for the fetched values.
  const others = await server.cluster
    .query(`SELECT ${path} AS kind ${source} WHERE ${writeCondition({ field })} LIMIT 1 OFFSET 0`)
    .then((rows) => rows.map(() => undefined), fetchValues);

  // Fetched values repeat, and the map keeps one entry for each name.
  const kinds = values.filter(tellsKind).map((value) => [String(value), { field, value }] as const);
  const named = new Map<string, Kind>(kinds.toSorted(([one], [other]) => one.localeCompare(other, 'en')));
  // A kind may have the name of the bucket: in a bucket `beer` with the type `beer`, the others
  // are called `beer without type`.
  const nameOfOthers = named.has(bucket) ? `${bucket} without ${field}` : bucket;
  return others.every(tellsKind) ? named : named.set(nameOfOthers, { field });
};
