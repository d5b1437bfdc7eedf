import { mapValues } from '../../common/records.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { isRecord, listRows, omit, ownValue } from '../../model/objects.ts';
import { addContainerKeysToEntity } from '../../modelling/convert/containerKeys.ts';
import { getItemPathById } from '../../modelling/fieldIndex.ts';
import { getNewContainer } from '../../modelling/items/newEntities.ts';
import { buildParts } from '../drafts/buildParts.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { findByDocumentNames } from '../../modelling/keys/documentPaths.ts';
import { type EntityDraft, type Values, withValues } from '../drafts/draft.ts';
import { findByNames, listNamedFields, withIds } from '../drafts/locate.ts';
import type { PartsRequest, ReadResult, ReadWarning } from '../reading/reader.ts';
import type { IndexRecord } from '../statements/n1ql/indexRecord.ts';
import { type DocumentKind, selectKinds, toDocumentKind } from './kindsOfIndex.ts';
import { toName } from './splitTokens.ts';

export interface FoundBucket {
  readonly name: string;
  /** The settings as the vendor's client returns them. */
  readonly settings?: Values | undefined;
  /** The field with the names of the entities. */
  readonly kindField?: string;
  readonly entities: readonly FoundEntity[];
  readonly indexes: readonly IndexRecord[];
}

interface FoundEntity extends EntityDraft {
  /** The key of one of its documents. */
  readonly sampleKey?: string | undefined;
  /** Whether these are the documents whose `kindField` tells no kind. */
  readonly isOfNoKind?: boolean | undefined;
}

/** A container for each bucket, with its indexes and its kinds of documents. */
export const readBuckets = (
  request: PartsRequest,
  found: readonly FoundBucket[],
  warnings: readonly ReadWarning[] = [],
): ReadResult => {
  const { target } = request;
  const read = found.map(({ name, settings, kindField, ...rest }) => {
    // As an index of the bucket, a script would create it for other documents.
    const indexes = rest.indexes.filter(({ collectionName }) => !collectionName);
    const others = rest.indexes.filter(({ collectionName }) => collectionName);
    // A document's key is outside of the document, so none of its fields is the key.
    const entities = rest.entities.map((entity) => ({
      ...entity,
      fields: withIds(entity.fields.map((field) => withValues(field, { primaryKey: undefined }))),
    }));
    const kinds = [...entities.map((entity) => toKind(entity, kindField)), ...listKnownKinds(request, name, entities)];
    const data = {
      ...(settings && readSettings(settings)),
      name,
      keyName: nameKey(entities),
      indexes: indexes.map((index) => toRow(index, selectKinds(index.whereClause, kinds))),
    };
    const bucket = getNewContainer({ target, data });

    const built = buildParts(request, { entities });
    const collections = (built.parts.collections ?? []).map((entity, place) => {
      const { sampleKey: sample, isOfNoKind } = entities[place] ?? {};
      const { properties } = addContainerKeysToEntity({ target, entity, container: bucket });
      const marked = properties?.map((field) => {
        if (field.containerLevelKey) return sample ? { ...field, sample } : field;
        return kindField && field.name === kindField && !isOfNoKind ? { ...field, documentKind: true } : field;
      });
      return { ...entity, bucketId: bucket.id, properties: marked };
    });
    const entitiesHere = [...collections, ...(request.model.collections ?? [])];
    // The bucket names the field that all of its documents have.
    const tellsAll = kindField && !entities.some(({ isOfNoKind }) => isOfNoKind);
    const linked = {
      ...bucket,
      ...(tellsAll && { documentKindName: kindField, documentKindType: 'string' }),
      indexes: listRows(bucket.indexes).map((index) => withPaths(index, entitiesHere)),
    };
    return {
      bucket: linked as Container,
      collections,
      warnings: [...others.map(warnOfCollection), ...(built.warnings ?? [])],
    };
  });

  return {
    parts: { buckets: read.map(({ bucket }) => bucket), collections: read.flatMap(({ collections }) => collections) },
    warnings: [...warnings, ...read.flatMap((each) => each.warnings)],
    content: 'document',
  };
};

/** Documents may already have a field with the usual name. */
const nameKey = (entities: readonly EntityDraft[]): string =>
  entities.some(({ fields }) => fields.some(({ name }) => name === 'KEY')) ? 'DOCUMENT_KEY' : 'KEY';

const readSettings = ({
  bucketType,
  ramQuotaMB,
  evictionPolicy,
  numReplicas,
  replicaIndexes,
  flushEnabled,
}: Values): Values => ({
  bucketType: ownValue({ memcached: 'Memcached' }, String(bucketType)) ?? 'Couchbase',
  cacheMetadata: evictionPolicy === 'fullEviction' ? 'Full ejection' : 'Value ejection',
  ...(typeof ramQuotaMB === 'number' && { ramQuota: ramQuotaMB }),
  ...(typeof numReplicas === 'number' && { replicasEnable: numReplicas > 0, replicasNumber: numReplicas }),
  replicasViewIndex: replicaIndexes === true,
  flushEnable: flushEnabled === true,
});

const warnOfCollection = ({ indxName, bucketName, collectionName }: IndexRecord): ReadWarning => ({
  message: `The index "${indxName}" was left out: it belongs to the collection ${bucketName}.${collectionName}, and a model has only buckets`,
  skipped: 'index',
});

interface KindWithFields extends DocumentKind {
  readonly find: (names: readonly string[]) => { readonly id: Id } | undefined;
}

const toKind = (entity: FoundEntity, kindField: string | undefined): KindWithFields => {
  const fields = listNamedFields(entity);
  return { values: entity.isOfNoKind ? [] : [entity.name], kindField, find: (names) => findByNames(fields, names) };
};

/** The kinds of documents in the model, since a script may name fields of a bucket that is there already. */
const listKnownKinds = (
  { model }: PartsRequest,
  bucketName: string,
  found: readonly EntityDraft[],
): readonly KindWithFields[] => {
  const bucket = model.buckets?.find((each) => getNameInDatabase(each) === bucketName);
  const names = new Set(found.map(({ name }) => name));

  return (model.collections ?? [])
    .filter((entity) => bucket && entity.bucketId === bucket.id && !names.has(getNameInDatabase(entity)))
    .map((entity) => ({ ...toDocumentKind(entity), find: (path) => findByDocumentNames(entity, path) }));
};

/**
 * A key refers to its field if only one kind has such a field. It only keeps the name if several do, if it is an
 * expression, or if no sample had the field.
 */
const toRow = (index: IndexRecord, kinds: readonly KindWithFields[]): Values => {
  const { indxKey, partitionByHashKeys, withOptions } = index;
  const link = (key: { readonly name: string; readonly isExpression?: boolean }): Values => {
    const names = toNames(key.name);
    const [field, ...others] = key.isExpression ? [] : kinds.flatMap((kind) => kind.find(names) ?? []);
    return { ...key, ...(field && others.length === 0 && { keyId: field.id }) };
  };
  const nodes = withOptions?.nodes?.map((node) => ({ id: getNewGuid(), ...node }));

  return {
    id: getNewGuid(),
    ...omit(index, ['bucketName']),
    ...(indxKey && { indxKey: indxKey.map(link) }),
    ...(partitionByHashKeys && { partitionByHashKeys: partitionByHashKeys.map(link) }),
    ...(withOptions && { withOptions: { id: getNewGuid(), ...withOptions, ...(nodes && { nodes }) } }),
  };
};

/** A container's keys have the whole way to each field, as those that a person adds. */
const withPaths = (index: Values, entities: readonly Entity[]): Values =>
  mapValues(index, (value) =>
    Array.isArray(value)
      ? value.map((key: unknown) => {
          const path = isRecord(key) && typeof key['keyId'] === 'string' ? getItemPathById(key['keyId'], entities) : [];
          return isRecord(key) && path.length > 0 ? { id: getNewGuid(), ...omit(key, ['keyId']), path } : key;
        })
      : value,
  );

/** The names in a path such as `address`.city. */
const toNames = (path: string): readonly string[] => (path.match(/`(?:``|[^`])*`|[^.`]+/g) ?? []).map(toName);
