/*
 * Finds references between collections by their values: if an object id in some field is the _id
 * of a document, the field links to that document's collection. createIdCollector gathers ids by
 * field path from the values given to add. findLinks then asks each collection which of all these
 * ids it has, and leads each hit back to the fields that hold it. The collectors of all entities
 * have to be filled before that.
 */
import chunk from 'lodash/chunk.js';
import { BSON, type Collection, MongoServerError, ObjectId } from 'mongodb';
import type { SampledEntity } from '../../../formats/databases/sampleEntities.ts';
import type { FoundLink } from '../../../formats/mongoDb/readDatabases.ts';
import { isRecord } from '../../../model/objects.ts';
import { mapAtOnce } from '../../../common/mapAtOnce.ts';
import type { MongoDbServer } from './listCollections.ts';

/**
 * 500 fields with 20 ids each are 10,000 ids, so one collection fills at most one portion.
 */
const limits = { fields: 500, idsOfField: 20, idsOfQuery: 10_000 };

/** Collects a few of the object ids in each field of a collection. */
export const createIdCollector = () => {
  const fields = new Map<string, { readonly names: readonly string[]; readonly ids: Set<string> }>();

  // An array adds nothing to the path: in { lines: [{ by: id }] }, the id belongs to "lines",
  // "by", whatever its position.
  const add = (value: unknown, names: readonly string[] = []): void => {
    if (value instanceof ObjectId) {
      // The null character keeps the path "a", "b" apart from a single field named "a.b".
      const key = names.join('\0');
      // The document's own _id is left out, since it would link each collection to itself.
      if (key !== '_id' && !fields.has(key) && fields.size < limits.fields) fields.set(key, { names, ids: new Set() });
      const ids = fields.get(key)?.ids;
      if (ids && ids.size < limits.idsOfField) ids.add(value.toHexString());
    } else if (Array.isArray(value)) for (const item of value) add(item, names);
    else if (isRecord(value) && !(value instanceof BSON.BSONValue))
      for (const key in value) add(value[key], [...names, key]);
  };
  return { add, fields };
};

interface Source {
  readonly container: string;
  readonly name: string;
  readonly collection: Collection;
  readonly ids: ReturnType<typeof createIdCollector>;
}

/**
 * Each collection is searched once for the ids of all fields, since a search for each field would take quadratic time.
 */
export const findLinks = async (
  { report, log }: MongoDbServer,
  entities: readonly SampledEntity<Source>[],
): Promise<readonly FoundLink[]> => {
  const fields = entities.flatMap(({ source, draft }) =>
    [...source.ids.fields.values()].map(({ names, ids }) => ({ childId: draft.id, childNames: names, ids })),
  );
  // The same id may be in several fields, and a hit then has to count for each of them.
  const holders = Map.groupBy(
    fields.flatMap((field) => [...field.ids].map((id) => ({ id, field }))),
    ({ id }) => id,
  );
  const portions = chunk(
    [...holders.keys()].map((id) => new ObjectId(id)),
    limits.idsOfQuery,
  );

  const links = await mapAtOnce(entities, async ({ source: { container, name, collection }, draft }) => {
    report({ container, entity: name, message: 'infer relationships' });
    // A set, because a field with several ids that are found still makes one link.
    const children = new Set<(typeof fields)[number]>();
    try {
      for (const $in of portions) {
        // A collection without that index, such as a time series, refuses the hint. Otherwise it would be read
        // completely.
        for await (const { _id } of collection.find({ _id: { $in } }, { projection: { _id: 1 }, hint: '_id_' })) {
          for (const { field } of holders.get(String(_id)) ?? []) children.add(field);
        }
      }
    } catch (error) {
      // If the server refuses the search, only this collection loses links, and those found before
      // the refusal stay. A lost connection ends the whole search.
      if (!(error instanceof MongoServerError)) throw error;
      log('error', 'Check document exists with specific ids error', { container, name, message: error.message });
    }
    return [...children].map(({ childId, childNames }) => ({ parentId: draft.id, childId, childNames }));
  });
  return links.flat();
};
