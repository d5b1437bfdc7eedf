/*
 * Samples the selected collections and passes the results to `readDatabases`, along with
 * collection options, indexes, sharding records and inferred links. Views are resolved first,
 * because their underlying collections must join the list to be sampled. Each source carries a
 * lazy document generator and an id collector that fills while the documents stream. Links can
 * therefore be looked for only after sampling has finished.
 */
import { type AbstractCursor, BSON, type Collection, type Document, MongoServerError } from 'mongodb';
import { toExtendedJson } from '../../../common/bson/extendedJson.ts';
import { getText } from '../../../config/texts/getText.ts';
import { createRefusal, sampleEntities } from '../../../formats/databases/sampleEntities.ts';
import type { Selection } from '../../../formats/databases/service.ts';
import { getSampleDocSize } from '../../../formats/documents/sampling.ts';
import type { Values } from '../../../formats/drafts/draft.ts';
import type { IndexRecord } from '../../../formats/mongoDb/indexes.ts';
import { readDatabases } from '../../../formats/mongoDb/readDatabases.ts';
import type { PartsRequest, ReadResult } from '../../../formats/reading/reader.ts';
import { parseScript, readValue } from '../../../formats/writing/readValues.ts';
import { isRecord } from '../../../model/objects.ts';
import { mapAtOnce } from '../../../common/mapAtOnce.ts';
import { createIdCollector, findLinks } from './findLinks.ts';
import { type MongoDbServer, unlessRefused } from './listCollections.ts';
import { shellValues } from './shellValues.ts';

export const readCollections = async (
  server: MongoDbServer,
  selection: Selection,
  request: PartsRequest,
): Promise<ReadResult> => {
  const { client, report } = server;
  // Parsed before the first request, so malformed criteria fail without touching the server. The
  // same criteria apply to every selected collection.
  const criteria = { query: readCriteria(selection.queryCriteria), sort: readCriteria(selection.sortCriteria) };
  const chosen = await mapAtOnce(selection.containers, async ({ name, entities, views }) => {
    const listed = await client
      .db(name)
      .listCollections({}, { nameOnly: false, ...asStored })
      .toArray()
      .catch(unlessRefused([]));
    const options = new Map(listed.map((each) => [each.name, toPlain(each.options ?? {})]));
    const found = views.map((view) => ({ name: view, options: resolveView(options, view) }));
    // The fields of a view are those of its collection, so that is read as well.
    const needed = new Set(found.map((view) => String(view.options['viewOn'])).filter((source) => options.has(source)));
    // The set keeps a collection from being sampled twice when it is both selected and the source
    // of a view.
    return { name, options, needed, views: found, entities: [...new Set([...entities, ...needed])] };
  });

  const sources = chosen.flatMap(({ name: container, entities }) =>
    entities.map((name) => {
      const collection = client.db(container).collection(name);
      const ids = createIdCollector();
      // Nothing is queried until this generator is iterated, and each call starts a new sample.
      const documents = async function* () {
        for await (const document of sample(server, collection, criteria)) {
          if (selection.inferRelationships) ids.add(document);
          // Must follow `ids.add`: `withTypes` rewrites the document in place, and the collector
          // would otherwise see `{ $oid }` objects instead of ObjectIds.
          yield withTypes(document);
        }
      };
      return { container, name, collection, ids, documents };
    }),
  );
  const { entities, warnings } = await sampleEntities({ sources, request, report });
  const byDatabase = Map.groupBy(entities, ({ source }) => source.container);

  const databases = [];
  for (const { name, options, needed, views } of chosen) {
    // An empty collection stays if the selection asks for it or if a view is built on it.
    const kept = (byDatabase.get(name) ?? []).filter(
      ({ count, source }) => count > 0 || selection.includeEmptyCollection || needed.has(source.name),
    );
    const sharded = await readSharding(server, name);
    const collections = await mapAtOnce(kept, async ({ draft, source }) => {
      const indexes = await source.collection.indexes(asStored).catch(unlessRefused([]));
      report({ container: name, entity: source.name, message: `Indexes read: ${indexes.length}` });
      // Both sides use the full namespace as key, such as `shop.orders`.
      const sharding = sharded.get(source.collection.namespace);
      return {
        draft,
        options: options.get(source.name) ?? {},
        indexes: indexes.map(toPlain) as IndexRecord[],
        sharding,
      };
    });
    // A database with no collections kept is left out together with its views.
    if (collections.length > 0) databases.push({ name, collections, views });
  }

  const links = selection.inferRelationships ? await findLinks(server, entities) : [];
  return readDatabases(request, { databases, links, warnings });
};

/** Resolves a view of another view to one of its collection, with the stages of both, as the server does. */
const resolveView = (known: ReadonlyMap<string, Values>, name: string): Values => {
  const { pipeline = [], ...view } = known.get(name) ?? {};
  const stages = [pipeline];
  let { viewOn } = view;
  // The server allows no more levels.
  for (let depth = 0; depth < 20; depth++) {
    // Say view `c` reads view `b`, which reads collection `a`. The first round puts the stages of
    // `b` before those of `c` and moves `viewOn` to `a`; the second finds no `viewOn` on `a` and
    // stops. The inner stages come first because their output feeds the outer ones.
    const source = known.get(String(viewOn));
    if (!source?.['viewOn']) break;
    stages.unshift(source['pipeline'] ?? []);
    viewOn = source['viewOn'];
  }
  return { ...view, viewOn, pipeline: stages.flat() };
};

/** Reads criteria as people write them in the shell, or as Extended JSON. */
const readCriteria = (text = ''): Document => {
  // The parentheses make the braces parse as an object instead of a block. Blank text becomes
  // `({})`, which matches everything.
  const [statement] = parseScript(`(${text.trim() || '{}'})`).body;
  const value = statement?.type === 'ExpressionStatement' && readValue(statement.expression, shellValues);
  if (!isRecord(value)) throw new Error(`Criteria stand in braces. These don’t: ${text}`);

  // The round trip turns typed wrappers such as `{ $oid: … }` into BSON values. With `relaxed:
  // false` on both sides, integers, longs and doubles stay distinct.
  return BSON.EJSON.deserialize(BSON.EJSON.serialize(value, { relaxed: false }), { relaxed: false });
};

const toPlain = (document: Document) => toExtendedJson(document) as Values;

/** The server's regular expressions may contain syntax that JavaScript refuses. */
const asStored = { bsonRegExp: true };

const unknownStageCodes: readonly unknown[] = [115, 40_324];

async function* sample(
  { settings }: MongoDbServer,
  collection: Collection,
  { query, sort }: Record<'query' | 'sort', Document>,
): AsyncIterable<Document> {
  const { recordSamplingSettings: sampling, queryRequestTimeout: maxTimeMS, pagination } = settings;
  const isFiltered = Object.keys(query).length > 0;
  const isSorted = Object.keys(sort).length > 0;
  const count = () =>
    isFiltered ? collection.countDocuments(query, { maxTimeMS }) : collection.estimatedDocumentCount({ maxTimeMS });
  // Only relative sampling depends on the real total, so other modes save the counting request.
  const total = sampling.active === 'relative' ? await count() : Number.MAX_SAFE_INTEGER;
  // At least 1, because `$sample` refuses a size of 0 and `find` takes a limit of 0 as no limit.
  const size = Math.max(1, getSampleDocSize(total, sampling));
  // Numbers keep the types that they are stored with.
  const options = {
    maxTimeMS,
    promoteValues: false,
    ...asStored,
    ...(pagination.enabled && { batchSize: Number(pagination.value) || 1000 }),
  };

  // Directions arrive as BSON numbers after `readCriteria`, so `Number` unwraps them before the
  // comparison.
  const order = Object.entries(sort).map(([key, direction]) => [key, Number(direction) < 0 ? -1 : 1] as const);
  // With a sort, the sample is the first `size` documents in that order; without one, it is a
  // random pick among those that match.
  const cursor: AbstractCursor<Document> = isSorted
    ? collection.find(query, { ...options, sort: new Map(order), limit: size })
    : collection.aggregate([...(isFiltered ? [{ $match: query }] : []), { $sample: { size } }], {
        ...options,
        allowDiskUse: true,
      });
  try {
    // The cursor sends its query only when iterated, so server errors surface here and not where
    // it was created.
    yield* cursor;
  } catch (error) {
    // Errors that the server did not report, such as a lost connection, pass through unchanged for
    // the caller to explain.
    if (!(error instanceof MongoServerError)) throw error;
    if (!unknownStageCodes.includes(error.code))
      throw createRefusal(`"${collection.namespace}" can’t be read: ${error.message}`, error);

    const customMsgCode = 'MODAL_WINDOW___ERROR_MONGODB_RE_PIPELINES';
    throw Object.assign(new Error(getText(customMsgCode)), { customMsgCode });
  }
}

/** Converts values to Extended JSON. The library would first create a text, which takes longer than everything else. */
const withTypes = (value: unknown): unknown => {
  if (typeof value !== 'object' || value === null || value instanceof Date) return value;
  if (Array.isArray(value)) return value.map(withTypes);
  if (value instanceof BSON.Int32) return value.value;
  // Keeps a stored double apart from an integer: an Int32 5 becomes `5`, a double 5 becomes `{
  // $numberDouble: 5 }`.
  if (value instanceof BSON.Double) return { $numberDouble: value.value };
  if (value instanceof BSON.ObjectId) return { $oid: value.toHexString() };
  if (value instanceof BSON.Binary) return value.buffer;
  // Must come after the checks above, since those classes extend `BSONValue` too and would
  // otherwise all end up here.
  if (value instanceof BSON.BSONValue) return BSON.EJSON.serialize(value, { relaxed: false });

  const document = value as Record<string, unknown>;
  for (const key in document) document[key] = withTypes(document[key]);
  return document;
};

/**
 * Few people may read a cluster's configuration, and other servers have none. Since MongoDB 8 it also lists collections
 * that were only moved to another shard.
 */
const readSharding = async ({ client }: MongoDbServer, database: string): Promise<ReadonlyMap<string, Values>> => {
  // `$ne: true` also matches records that lack the field.
  const isSharded = { dropped: { $ne: true }, unsplittable: { $ne: true } };
  // `/` directly follows `.` in character order, so the range holds exactly the ids that start
  // with the database name and a dot: for `shop`, `shop.orders` is in and `shop2.orders` is not.
  const records = await client
    .db('config')
    .collection<{ _id: string }>('collections')
    .find({ _id: { $gt: `${database}.`, $lt: `${database}/` }, ...isSharded })
    .toArray()
    .catch((error: unknown) => {
      // A refusal by the server leaves the map empty, and the collections are then read without
      // sharding details.
      if (error instanceof MongoServerError) return [];
      throw error;
    });
  return new Map(records.map((record) => [record._id, toPlain(record)]));
};
