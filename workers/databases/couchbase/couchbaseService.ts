/*
 * Connects to a cluster and offers its buckets for choosing kinds of documents, listing entities,
 * reading a model and applying a script. The operations share one server object with the
 * connection, the REST requests and the documents already fetched. They also share a set of
 * unreadable buckets, which `listDocumentKinds` fills and `listEntities` consults. Reading samples
 * the documents first, then reads the indexes, and hands both to `readBuckets`, grouped by bucket.
 * The caller has to end with `close`, which releases the cluster and the requests.
 */
import { readBuckets } from '../../../formats/couchbase/readBuckets.ts';
import { createRefusal, sampleEntities } from '../../../formats/databases/sampleEntities.ts';
import type {
  Choices,
  ContainerListing,
  DatabaseService,
  DocumentKinds,
  Selection,
  ServiceContext,
} from '../../../formats/databases/service.ts';
import type { PartsRequest, ReadResult } from '../../../formats/reading/reader.ts';
import { ownValue, textOf } from '../../../model/objects.ts';
import { mapAtOnce } from '../../../common/mapAtOnce.ts';
import { createServerRequests } from '../serverRequests.ts';
import { getMessage } from '../serviceFailures.ts';
import { applyScript } from './applyScript.ts';
import { type BucketSettings, type Cluster, connectCluster, hasCode } from './cluster.ts';
import { listKinds, suggestKinds } from './listKinds.ts';
import { createRestApi } from './restApi.ts';
import { type CouchbaseServer, sampleBucket } from './sampleBucket.ts';

/** Buckets are containers, and each kind of document in them is an entity. */
export const couchbaseService: DatabaseService = async (context) => {
  const cluster = await connectCluster(context);
  // If the buckets can't be listed or the named one is missing, the caller gets no service that it
  // could close, so the connection is closed here.
  const buckets = await listBuckets(context, cluster).catch(async (error: unknown) => {
    await cluster.close();
    throw error;
  });
  const requests = await createServerRequests(context);
  const server: CouchbaseServer = {
    ...context,
    cluster,
    rest: createRestApi(context, requests.send),
    fetched: new Map(),
  };
  const failed = new Set<string>();
  const suggest = ({ name }: BucketSettings) =>
    suggestKinds(server, name).catch((error: unknown): DocumentKinds => {
      context.log('error', `The bucket "${name}" can’t be read`, getMessage(error));
      // Added before the comparison, so that the last failure counts too. With two buckets the
      // first failure becomes a status and the second is thrown.
      failed.add(name);
      // If no bucket can be read, there is nothing to choose from, and the person needs the reason.
      if (failed.size === buckets.length) throw error;
      return { bucketName: name, status: 'hasError' };
    });

  return {
    listDocumentKinds: () => mapAtOnce(buckets, suggest),
    listEntities: (choices) =>
      mapAtOnce(buckets, async ({ name }) =>
        failed.has(name) ? { dbName: name, ...unreadable } : listBucket(server, name, choices),
      ),
    read: (selection, request) => read({ ...server, buckets }, selection, request),
    apply: ({ script }) => applyScript(server, script),
    close: async () => void (await Promise.all([cluster.close(), requests.close()])),
  };
};

const unreadable = {
  status: 'hasError',
  disabledTooltip: 'Something went wrong. Please, check logs for more details',
} as const;

const listBuckets = async ({ connection }: ServiceContext, cluster: Cluster): Promise<readonly BucketSettings[]> => {
  const all = await cluster.listBuckets();
  // A name that is absent or blank selects all buckets.
  const named = textOf(connection['couchbase_bucket'])?.trim();
  if (named && !all.some(({ name }) => name === named)) throw new Error(`Bucket ${named} doesn't exist`);

  return all.filter(({ name }) => !named || name === named);
};

/**
 * An empty result means that the bucket isn't split into kinds. A lone `*` is taken for that too.
 */
const getKindField = ({ documentKinds = {} }: Choices, bucket: string): string =>
  (ownValue(documentKinds, bucket)?.documentKindName ?? '').replace(/^\*$/, '');

/** If documents have no kinds, they are one entity with the name of their bucket. */
const listBucket = async (server: CouchbaseServer, dbName: string, choices: Choices): Promise<ContainerListing> => {
  const field = getKindField(choices, dbName);

  return { dbName, dbCollections: field ? [...(await listKinds(server, dbName, field)).keys()] : [dbName] };
};

const read = async (
  server: CouchbaseServer & { readonly buckets: readonly BucketSettings[] },
  selection: Selection,
  request: PartsRequest,
): Promise<ReadResult> => {
  const sources = await mapAtOnce(selection.containers, async ({ name: container, entities }) => {
    const field = getKindField(selection, container);
    // Entities are chosen by name, which is text, while a query compares typed values: the kind
    // `5` may stand for the number 5. The list gives the value back.
    const kinds = field ? await listKinds(server, container, field) : undefined;
    // A name that isn't in the list is used as the value itself. Without a field the result is
    // undefined, and the whole bucket is sampled.
    const getKind = (name: string) => kinds && (kinds.get(name) ?? { field, value: name });
    return entities.map((name) => {
      // Set while the documents are read, so `getKey` has an answer only after `sampleEntities`
      // has consumed them.
      let firstKey: string | undefined;
      const documents = async function* () {
        try {
          for await (const { key, content } of sampleBucket(server, container, getKind(name))) {
            firstKey ??= key;
            yield content;
          }
        } catch (error) {
          // Without a connection no other entity could be read either, so this ends the whole
          // reading. Other errors concern one entity and become a refusal, which is told as a
          // warning while the rest goes on.
          if (hasCode(error, ['noConnection'])) throw error;
          throw createRefusal(`"${name}" can’t be read: ${getMessage(error)}`, error);
        }
      };
      // True only if a field was chosen and this entity holds the documents without a value for
      // it.
      const kind = getKind(name);
      return { container, name, documents, getKey: () => firstKey, isOfNoKind: kind && kind.value === undefined };
    });
  });
  const { entities, warnings } = await sampleEntities({ sources: sources.flat(), request, report: server.report });
  const { readIndexes } = await import('./readIndexes.ts');
  // Adds its warnings to those of the sampling, so the model comes with a single list.
  const indexes = await readIndexes(server, (warning) => warnings.push(warning));

  // Empty entities are dropped unless they were asked for. A bucket that loses all of its entities
  // this way gets no group, and so its indexes are left out as well.
  const kept = Map.groupBy(
    entities.filter(({ count }) => count > 0 || selection.includeEmptyCollection),
    ({ source }) => source.container,
  );
  const buckets = [...kept].map(([name, own]) => ({
    name,
    settings: server.buckets.find((each) => each.name === name),
    kindField: getKindField(selection, name),
    entities: own.map(({ draft, source }) => ({
      ...draft,
      sampleKey: source.getKey(),
      isOfNoKind: source.isOfNoKind,
    })),
    indexes: indexes.filter(({ bucketName }) => bucketName === name),
  }));
  return readBuckets(request, buckets, warnings);
};
