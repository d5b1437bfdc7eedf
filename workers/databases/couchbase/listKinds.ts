import { createKindFinder, findFlavorField } from '../../../formats/couchbase/documentKinds.ts';
import { quoteName } from '../../../formats/couchbase/writeIndexes.ts';
import type { DocumentKinds } from '../../../formats/databases/service.ts';
import { getMessage } from '../serviceFailures.ts';
import { hasCode, queryCodes } from './cluster.ts';
import { type CouchbaseServer, fetchDocuments, getSize, sampleBucket } from './sampleBucket.ts';

/** The fields that may tell the kinds of a bucket's documents. If the server can infer one, that counts. */
export const suggestKinds = async (server: CouchbaseServer, bucketName: string): Promise<DocumentKinds> => {
  server.report({ container: bucketName, message: 'Looking for kinds of documents' });
  const finder = createKindFinder();
  for await (const { content } of sampleBucket(server, bucketName)) finder.add(content);

  const flavors = await server.cluster.query(`INFER ${quoteName(bucketName)}`).catch((error: unknown) => {
    server.log('info', `[${bucketName}] The server infers no schema`, getMessage(error));
    return [];
  });
  return { bucketName, ...finder.suggest(findFlavorField(flavors.flat())) };
};

/** The values of the field, by the names of their entities. */
export const listKindValues = async (
  server: CouchbaseServer,
  bucket: string,
  field: string,
): Promise<ReadonlyMap<string, unknown>> => {
  const path = `d.${quoteName(field)}`;
  const limit = await getSize(server, async () => 0);
  const values = await server.cluster
    .query(
      `SELECT ${path} AS kind FROM ${quoteName(bucket)} AS d WHERE ${path} IS NOT MISSING GROUP BY ${path} LIMIT ${limit}`,
    )
    .then(
      (rows) => rows.map(({ kind }) => kind),
      async (error: unknown) => {
        if (!hasCode(error, queryCodes.noPrimaryIndex)) throw error;
        return (await fetchDocuments(server, bucket)).map(({ content }) => content[field]);
      },
    );

  const named = values.filter((value) => value !== undefined && value !== '' && typeof value !== 'object');
  return new Map(
    named.map((value) => [String(value), value] as const).toSorted(([one], [other]) => one.localeCompare(other, 'en')),
  );
};
