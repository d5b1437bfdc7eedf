/*
 * Samples the documents of a bucket, either all or those of one kind. `sampleBucket` pages through
 * a query and yields as it goes; if the primary index is missing, it filters what `fetchDocuments`
 * gets via REST. Those documents are kept in `fetched` for as long as the server object lives, so
 * later calls see the same sample. `getSize` sets the size for both ways, and `tellsKind`,
 * `writeCondition` and `isOfKind` must agree on what a kind is.
 */
import { quoteName } from '../../../formats/couchbase/writeIndexes.ts';
import type { Values } from '../../../formats/drafts/draft.ts';
import type { ServiceContext } from '../../../formats/databases/service.ts';
import { getSampleDocSize } from '../../../formats/documents/sampling.ts';
import { isRecord } from '../../../model/objects.ts';
import { mapAtOnce } from '../../../common/mapAtOnce.ts';
import { getMessage } from '../serviceFailures.ts';
import { type Cluster, hasCode, queryCodes } from './cluster.ts';
import type { KeyedDocument, RestApi } from './restApi.ts';

export interface CouchbaseServer extends ServiceContext {
  readonly cluster: Cluster;
  readonly rest: RestApi;
  /**
   * Documents that were fetched one by one, by bucket. Another random sample could have other kinds than those that
   * were offered.
   */
  readonly fetched: Map<string, Promise<readonly KeyedDocument[]>>;
}

/** A kind of document, by the value of the field that tells it. Without a value, all whose field tells no kind. */
export interface Kind {
  readonly field: string;
  readonly value?: unknown;
}

/**
 * Null and arrays are objects for `typeof`, so they tell no kind. The values 0 and false do.
 */
export const tellsKind = (value: unknown): boolean => value !== undefined && value !== '' && typeof value !== 'object';

/**
 * The value goes into the parameter `$1`, which the caller has to send along; the name of the
 * field can't be a parameter and is quoted. Without a value the condition is the reverse of
 * `tellsKind`: a missing field, null, arrays and objects have other types than the three, and the
 * empty string is added.
 */
export const writeCondition = ({ field, value }: Kind): string => {
  const path = `d.${quoteName(field)}`;
  return value === undefined ? `TYPE(${path}) NOT IN ["string", "number", "boolean"] OR ${path} = ""` : `${path} = $1`;
};

/**
 * Compares strictly, as the query does: the number 5 isn't of the kind "5".
 */
const isOfKind = (document: Values, { field, value }: Kind): boolean =>
  value === undefined ? !tellsKind(document[field]) : document[field] === value;

/** Reads a sample by a query, or by random keys if the bucket has no index for one. */
export async function* sampleBucket(
  server: CouchbaseServer,
  bucket: string,
  kind?: Kind,
): AsyncIterable<KeyedDocument> {
  const { cluster, settings, log, report } = server;
  const source = `FROM ${quoteName(bucket)} AS d${kind ? ` WHERE ${writeCondition(kind)}` : ''}`;
  const parameters = kind?.value === undefined ? [] : [kind.value];
  try {
    // The count is only queried for a relative size.
    const size = await getSize(server, async () =>
      Number((await cluster.query(`SELECT COUNT(*) AS total ${source}`, parameters))[0]?.['total']),
    );
    // A page size that is 0 or no number becomes 1000. Without pagination the whole sample is one
    // page.
    const pageSize = settings.pagination.enabled ? Number(settings.pagination.value) || 1000 : size;
    for (let offset = 0; offset < size; offset += pageSize) {
      const limit = Math.min(pageSize, size - offset);
      const rows = await cluster.query(
        `SELECT d, META(d).id AS docid ${source} LIMIT ${limit} OFFSET ${offset}`,
        parameters,
      );
      // Documents that aren't objects are dropped after the query, so a sample can be smaller than
      // its size.
      yield* rows.map(({ d, docid }) => ({ key: String(docid), content: d })).filter(hasMembers);
      if (pageSize < size)
        report({ container: bucket, message: `collection sampling: ${offset + rows.length} / ${size}` });
      // Compares the unfiltered rows: a short page means that the bucket has no more.
      if (rows.length < limit) return;
    }
  } catch (error) {
    if (!hasCode(error, queryCodes.noPrimaryIndex)) throw error;
    log('info', `[${bucket}] Getting documents`, "Primary index doesn't exist. Trying get documents via REST API");
    // The kind is picked from the common sample, so it can have far fewer documents than the size
    // allows.
    yield* (await fetchDocuments(server, bucket)).filter(({ content }) => !kind || isOfKind(content, kind));
  }
}

/** A bucket may also contain counters and binary data. */
const hasMembers = (document: KeyedDocument<unknown> | void): document is KeyedDocument => isRecord(document?.content);

/**
 * An absolute size needs no count, so the largest integer stands for one and doesn't limit it. A
 * result of 0 or NaN becomes 1000.
 */
export const getSize = async ({ settings }: ServiceContext, count: () => Promise<number>): Promise<number> => {
  const sampling = settings.recordSamplingSettings;

  return getSampleDocSize(sampling.active === 'relative' ? await count() : Number.MAX_SAFE_INTEGER, sampling) || 1000;
};

/**
 * Keeps the promise rather than its result, so calls that come while the documents are still being
 * fetched share the same requests.
 */
export const fetchDocuments = (server: CouchbaseServer, bucket: string): Promise<readonly KeyedDocument[]> => {
  const fetching = server.fetched.get(bucket) ?? fetchAtRandom(server, bucket).then((all) => all.filter(hasMembers));
  server.fetched.set(bucket, fetching);
  return fetching;
};

/**
 * `characters` is a budget for the JSON text of one sample, 104,857,600 characters, which bounds
 * the memory when documents are large.
 */
const limits = { atOnce: 50, failures: 5, characters: 100 * 2 ** 20 };

const fetchAtRandom = async (
  server: CouchbaseServer,
  bucket: string,
): Promise<readonly (KeyedDocument<unknown> | void)[]> => {
  const { rest, log, report } = server;
  const [total, firstKey] = await Promise.all([rest.countDocuments(bucket), rest.getRandomKey(bucket)]);
  const size = await getSize(server, async () => total);
  // With as many random keys as there are documents, a third of the documents would be missed.
  if (firstKey === undefined || (total <= size && total <= 1000))
    return rest.listDocuments(bucket, Math.min(size, 1000));

  let failures = 0;
  let count = 0;
  let characters = 0;
  const fetchOne = async () => {
    // When the budget is used up, the remaining calls end without a request and leave gaps, which
    // `fetchDocuments` filters out. Calls already under way still finish, so the budget can be
    // exceeded a little.
    const key = characters < limits.characters ? await rest.getRandomKey(bucket) : undefined;
    if (key === undefined) return undefined;

    const document = await rest.getDocument(bucket, key).catch((error: unknown) => {
      // The fifth failure is only logged, the sixth ends the sample.
      if (++failures > limits.failures) throw error;
      log('error', `Error fetching document by random key from bucket "${bucket}"`, {
        key,
        message: getMessage(error),
      });
    });
    // A failed document is undefined, for which `JSON.stringify` gives no text, hence the empty
    // string.
    characters += JSON.stringify(document ?? '').length;
    if (++count % 250 === 0) report({ container: bucket, message: `collection sampling: ${count} / ${size}` });
    return document;
  };
  // The size is the number of draws. A key can be drawn twice, so there may be fewer different
  // documents.
  return mapAtOnce(Array.from({ length: size }), fetchOne, limits.atOnce);
};
