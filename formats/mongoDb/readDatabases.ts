import { getTargetText } from '../../config/texts/getText.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { isRecord, pick, recordOrEmpty } from '../../model/objects.ts';
import type { View } from '../../model/view.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { getNewContainer, getView } from '../../modelling/items/newEntities.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { joinFields } from '../../modelling/relationships/joinFields.ts';
import { relationshipDbRef } from '../../modelling/relationships/reverseEngineered.ts';
import { buildParts } from '../drafts/buildParts.ts';
import { type EntityDraft, type FieldDraft, type Values } from '../drafts/draft.ts';
import { findByNames, locateFields, mergeByName, nest, withIds } from '../drafts/locate.ts';
import type { ModelParts, PartsRequest, ReadResult, ReadWarning } from '../reading/reader.ts';
import { readCollation } from './collation.ts';
import { type IndexRecord, withIndexes } from './indexes.ts';
import { generateViewFromPipeline } from './pipeline/updateView.ts';
import { readQueryValidator } from './readQueryValidator.ts';
import { draftValidator } from './readValidator.ts';
import { withSampledFields } from './sampledFields.ts';
import { listFieldNames } from './namesOnServer.ts';
import { compareWithServer, isQueryValidator } from './validatorOnServer.ts';
import { bucketOptions } from './writeCollection.ts';
import { getSchema, writeJsonSchemaValidator } from './writeValidator.ts';

/** A database as it was read from the server. All values are relaxed Extended JSON. */
interface FoundDatabase {
  readonly name: string;
  readonly collections: readonly FoundCollection[];
  readonly views: readonly { readonly name: string; readonly options: Values }[];
}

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
  const warnings = [...found.warnings];
  const warn = (warning: ReadWarning) => void warnings.push(warning);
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
    const validators = new Map(database.collections.map(({ draft, options }) => [draft.id, options['validator']]));
    const model = { ...request.model, collections: built.parts.collections ?? [] };
    const collections = (built.parts.collections ?? []).map((entity) => {
      const written = writeJsonSchemaValidator(getSchema(target, model, entity), true);
      const validatorOnServer = {
        name: getNameInDatabase(entity),
        fieldNames: listFieldNames(entity),
        ...compareWithServer(written, recordOrEmpty(validators.get(entity.id))),
      };
      return { ...entity, bucketId: bucket.id, quorvelanMeta: { ...entity.quorvelanMeta, validatorOnServer } };
    });
    return { bucket, collections, views: readViews(request, database, { collections, bucketId: bucket.id, warn }) };
  });

  const collections = read.flatMap((each) => each.collections);
  const model = { ...request.model, collections };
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
    describedIds: validated.map(({ draft }) => draft.id),
  };
};

type Warn = (warning: ReadWarning) => void;

const draftCollection = ({ target }: PartsRequest, found: FoundCollection, warn: Warn): EntityDraft => {
  const { draft, options, sharding } = found;
  const indexes = found.indexes.filter(({ name, clustered }) => name !== '_id_' && !clustered);
  const validator = recordOrEmpty(options['validator']);
  const { schema, isWhole } = readQueryValidator(validator);
  if (!isWhole && isQueryValidator(validator))
    warn({ message: getTargetText(target, 'READING___VALIDATOR_REDUCED', { name: draft.name }) });

  if (Object.keys(sharding?.['key'] ?? {}).length > 1) {
    warn({ message: getTargetText(target, 'READING___SHARD_KEY_REDUCED', { name: draft.name }) });
  }

  const { clusteredIndex } = options;
  if (isRecord(clusteredIndex)) {
    const name = String(clusteredIndex['name'] ?? draft.name);
    warn({ message: getTargetText(target, 'READING___INDEX_LEFT_OUT', { name }), skipped: 'index' });
  }

  const described = Object.keys(validator).length > 0 ? draftValidator(schema, options) : undefined;
  const known = described ? withSampledFields(described.fields, draft.fields) : draft.fields;
  const fields = withIds(withNamedFields(known, { indexes, options }));
  const values = {
    ...draft.values,
    ...(described?.values ?? readCollation(options['collation'])),
    ...(options['capped'] === true && pick(options, ['capped', 'size', 'max'])),
    ...readTimeSeries(options, fields),
    ...readSharding(sharding, fields),
  };
  return withIndexes({ ...draft, fields, values }, { target, indexes, warn });
};

/**
 * Adds fields that an index or a time series names and no sampled document has. The model couldn't hold the index
 * otherwise.
 */
const withNamedFields = (
  fields: readonly FieldDraft[],
  { indexes, options }: Pick<FoundCollection, 'indexes' | 'options'>,
): readonly FieldDraft[] => {
  const { timeField, metaField } = recordOrEmpty(options['timeseries']);
  const indexed = indexes
    .flatMap(({ key, weights }) => [...Object.keys(key), ...Object.keys(weights ?? {})])
    .flatMap((path) => (/^_ftsx?$|^\$\*\*$/.test(path) ? [] : path.replace(/\.\$\*\*$/, '')));
  const missing = [
    ...(typeof timeField === 'string' ? [nest(timeField, { kind: 'date' })] : []),
    ...indexed.map((path) => nest(path, { kind: 'string' })),
    // An index may already have told which fields the "metaField" has.
    ...(typeof metaField === 'string' ? [nest(metaField, { kind: 'string' })] : []),
  ];
  const key: FieldDraft = { name: '_id', kind: 'objectId', values: { primaryKey: true, required: true } };
  const keyed = fields.some(({ name }) => name === '_id') ? fields : [key, ...fields];

  return withSampledFields(keyed, mergeByName(missing), { onlyAdds: true });
};

const readTimeSeries = ({ timeseries, expireAfterSeconds }: Values, fields: readonly FieldDraft[]): Values => {
  if (!isRecord(timeseries)) return {};

  const listKey = (keyword: string) =>
    fields.filter(({ name }) => name === timeseries[keyword]).map(({ id }) => ({ keyId: id }));
  const row = {
    id: getNewGuid(),
    timeField: listKey('timeField'),
    metaField: listKey('metaField'),
    // The pane has no words for buckets of one's own, but without them a script would create others.
    ...pick(timeseries, timeseries['granularity'] === undefined ? bucketOptions : ['granularity']),
    ...(typeof expireAfterSeconds === 'number' && { expireAfterSeconds }),
  };
  return { timeseries: true, timeseriesOptions: [row] };
};

const readSharding = (sharding: Values | undefined, fields: readonly FieldDraft[]): Values => {
  const [path, kind] = Object.entries(sharding?.['key'] ?? {})[0] ?? [];
  if (!path) return {};

  const key = fields.find(({ name }) => name === path)?.id ?? path;
  return { sharding: { key, hashed: kind === 'hashed', unique: sharding?.['unique'] === true, collation: 'null' } };
};

interface ViewPlace extends Pick<ModelParts, 'collections'> {
  readonly bucketId: Id;
  readonly warn: Warn;
}

const readViews = (request: PartsRequest, { views }: FoundDatabase, place: ViewPlace): readonly View[] => {
  const { target } = request;
  const { collections = [], bucketId, warn } = place;
  const ids = new Map(collections.map(({ collectionName, id }) => [collectionName, id]));
  const model = { ...request.model, collections };

  return views.flatMap(({ name, options: { viewOn, pipeline = [], collation } }) => {
    const sourceId = ids.get(String(viewOn));
    if (!sourceId) {
      warn({
        message: getTargetText(target, 'READING___VIEW_WITHOUT_SOURCE', { name, source: String(viewOn) }),
        skipped: 'view',
        unreadName: name,
      });
      return [];
    }
    const data = { name, bucketId, viewOn: sourceId, pipeline: JSON.stringify(pipeline), ...readCollation(collation) };
    return generateViewFromPipeline({ target, model, view: getView({ target, data }) });
  });
};
