/*
 * Turns what was found on a server into parts of a model. Each database gets a bucket, and its
 * collections pass through drafts with fields, indexes and sharding before they become entities,
 * against which its views are read. Relationships come last, because links join fields by the ids
 * that the drafts received, and a link may cross databases. Warnings from all these steps gather
 * in one list that is handed down as a callback.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import { isRecord, recordOrEmpty } from '../../model/objects.ts';
import { getNewContainer } from '../../modelling/items/newEntities.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { joinFields } from '../../modelling/relationships/joinFields.ts';
import { relationshipDbRef } from '../../modelling/relationships/reverseEngineered.ts';
import { buildParts } from '../drafts/buildParts.ts';
import { type EntityDraft, type FieldDraft, type Values } from '../drafts/draft.ts';
import { findByNames, locateFields, withIds } from '../drafts/locate.ts';
import type { PartsRequest, ReadResult, ReadWarning } from '../reading/reader.ts';
import { readCollation } from './collation.ts';
import { readStorage } from './readStorage.ts';
import { type IndexRecord, withIndexes } from './indexes.ts';
import { readQueryValidator } from './readQueryValidator.ts';
import { draftValidator } from './readValidator.ts';
import { type FoundView, readViews } from './readViews.ts';
import { withNamedFields, withSampledFields } from './sampledFields.ts';
import { noteServer } from './noteServer.ts';
import { isQueryValidator, type ShardKey } from './validatorOnServer.ts';

/** A database as it was read from the server. All values are relaxed Extended JSON. */
interface FoundDatabase {
  readonly name: string;
  readonly collections: readonly FoundCollection[];
  readonly views: readonly FoundView[];
}

/**
 * The id of the draft ties everything together: after the parts are built, options and sharding
 * are looked up by it again, and links name their collections by it.
 */
interface FoundCollection {
  /** The fields that its sampled documents have. */
  readonly draft: EntityDraft;
  readonly options: Values;
  readonly indexes: readonly IndexRecord[];
  /** The database's record in the configuration of a sharded cluster. */
  readonly sharding?: Values | undefined;
}

/** A field whose values were found as `_id` in a collection. */
export interface FoundLink {
  /**
   * The parent is the collection whose `_id` holds the values, the child the one with the field
   * that repeats them. `childNames` is the path to that field, one name for each level.
   */
  readonly parentId: Id;
  readonly childId: Id;
  readonly childNames: readonly string[];
}

interface Findings {
  readonly databases: readonly FoundDatabase[];
  readonly links: readonly FoundLink[];
  readonly warnings: readonly ReadWarning[];
}

/** A container for each database, with its collections and views. */
export const readDatabases = (request: PartsRequest, { databases, links, ...found }: Findings): ReadResult => {
  const { target } = request;
  // A copy, so that the warnings added here don't end up in the list of the caller.
  const warnings = [...found.warnings];
  const warn = (warning: ReadWarning) => void warnings.push(warning);
  // Spans all databases, unlike the other lookups, since a link may lead from one database to
  // another.
  const drafts = new Map<Id, EntityDraft>();

  const read = databases.map((database) => {
    const isSharded = database.collections.some(({ sharding }) => sharding);
    const bucket = getNewContainer({
      target,
      data: { name: database.name, ...(isSharded && { enableSharding: true }) },
    });
    const entities = database.collections.map((collection) => draftCollection(request, collection, warn));
    for (const entity of entities) drafts.set(entity.id, entity);

    const built = buildParts(request, { entities });
    built.warnings?.forEach(warn);
    const found = new Map(database.collections.map((collection) => [collection.draft.id, collection]));
    // Holds the collections of this database only, so a collection of the same name elsewhere
    // can't be mistaken for one of them.
    const model = { ...request.model, collections: built.parts.collections ?? [] };
    const collections = (built.parts.collections ?? []).map((entity) => {
      const { options = {}, sharding } = found.get(entity.id) ?? {};
      const validator = recordOrEmpty(options['validator']);
      // Only a key of several fields is passed on, because `readSharding` can keep no more than
      // one field. With `{ region: 1, userId: 1 }` both entries go to `noteServer`; with `{
      // userId: 1 }` none do.
      const shardKey = listShardKey(sharding);
      const place = { isNamed: true, databaseName: database.name };
      const read = { target, model, validator, ...place, ...(shardKey.length > 1 && { shardKey }) };
      return { ...noteServer(entity, read), bucketId: bucket.id };
    });
    return {
      bucket,
      collections,
      valuesFound: built.valuesFound,
      views: readViews(request, database.views, { collections, bucketId: bucket.id, warn }),
    };
  });

  const collections = read.flatMap((each) => each.collections);
  const model = { ...request.model, collections };
  // Gives a list of one path, or an empty one if the collection or the field is unknown, so a link
  // that leads nowhere doesn't stop the reading.
  const findPath = (id: Id, names: readonly string[]) => {
    const draft = drafts.get(id);
    const path = draft && findByNames(locateFields(draft), names)?.path;
    return path ? [path] : [];
  };
  const inferred = links.flatMap(({ parentId, childId, childNames }) => {
    const parentField = findPath(parentId, ['_id']);
    const childField = findPath(childId, childNames);
    return joinFields({ target, model, parentField, childField });
  });
  // A reference names a collection of its own database.
  const referred = read.flatMap((each) => relationshipDbRef(target, each.collections));
  // One checker serves both kinds of relationships, so names are told apart across them.
  // References come first in the list and so get their names before the inferred links.
  const nameApart = createNameChecker({ fieldKeyword: 'name', siblings: [] });
  const relationships = [...referred.filter(({ parentCollection }) => parentCollection), ...inferred].map((each) => ({
    ...each,
    name: nameApart(each.name),
  }));

  const buckets = read.map(({ bucket }) => bucket);
  const views = read.flatMap((each) => each.views);
  const validated = databases.flatMap((each) => each.collections.filter(({ options }) => options['validator']));
  return {
    parts: { buckets, collections, views, relationships },
    warnings,
    content: 'document',
    valuesFound: Object.assign({}, ...read.map(({ valuesFound }) => valuesFound)),
    describedIds: validated.map(({ draft }) => draft.id),
  };
};

type Warn = (warning: ReadWarning) => void;

const draftCollection = ({ target }: PartsRequest, found: FoundCollection, warn: Warn): EntityDraft => {
  const { draft, options, sharding } = found;
  // The server creates `_id_` by itself, and a clustered index is reported from the options
  // further down, so neither is drafted as an index.
  const indexes = found.indexes.filter(({ name, clustered }) => name !== '_id_' && !clustered);
  const validator = recordOrEmpty(options['validator']);
  const { schema, isWhole } = readQueryValidator(validator);
  if (!isWhole && isQueryValidator(validator))
    warn({ message: getTargetText(target, 'READING___VALIDATOR_REDUCED', { name: draft.name }) });

  if (listShardKey(sharding).length > 1) {
    warn({ message: getTargetText(target, 'READING___SHARD_KEY_REDUCED', { name: draft.name }) });
  }

  const { clusteredIndex } = options;
  if (isRecord(clusteredIndex)) {
    const name = String(clusteredIndex['name'] ?? draft.name);
    warn({ message: getTargetText(target, 'READING___INDEX_LEFT_OUT', { name }), skipped: 'index' });
  }

  // An empty validator describes nothing. Then the sampled fields stand alone, and the collation
  // has to be read from the options here.
  const described = Object.keys(validator).length > 0 ? draftValidator(schema, options) : undefined;
  const known = described ? withSampledFields(described.fields, draft.fields) : draft.fields;
  // Ids must be there before the values are read, because the sharding refers to a field by its
  // id.
  const fields = withIds(withNamedFields(known, { indexes, options }));
  // Later spreads win: what the options and the sharding say replaces values of the same name in
  // the draft.
  const values = {
    ...draft.values,
    ...(described?.values ?? readCollation(options['collation'])),
    ...readStorage(options, fields),
    ...readSharding(sharding, fields),
  };
  return withIndexes({ ...draft, fields, values }, { target, indexes, warn });
};

const readSharding = (sharding: Values | undefined, fields: readonly FieldDraft[]): Values => {
  const [first, ...others] = listShardKey(sharding);
  if (!first) return {};

  // A key of several fields leaves no path and no kind, so it counts as not hashed. `{ userId:
  // 'hashed' }` gives the path `userId` and `hashed: true`.
  const [path, kind] = others.length > 0 ? [''] : first;
  // Only top-level names are compared. A path that matches none of them, such as one into a nested
  // document, is kept as text.
  const key = fields.find(({ name }) => name === path)?.id ?? path;
  return { sharding: { key, hashed: kind === 'hashed', unique: sharding?.['unique'] === true, collation: 'null' } };
};

/**
 * Pairs of path and kind; an empty list stands for a collection that isn't sharded.
 */
const listShardKey = (sharding: Values | undefined): ShardKey => Object.entries(sharding?.['key'] ?? {});
