import { getNewGuid, type Id } from '../../model/ids.ts';
import { omit, ownValue } from '../../model/objects.ts';
import { addContainerKeysToEntity } from '../../modelling/convert/containerKeys.ts';
import { getNewContainer } from '../../modelling/items/newEntities.ts';
import { buildParts } from '../drafts/buildParts.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { findByDocumentNames } from '../../modelling/keys/documentPaths.ts';
import { type EntityDraft, type Values, withValues } from '../drafts/draft.ts';
import { findByNames, listNamedFields, withIds } from '../drafts/locate.ts';
import type { PartsRequest, ReadResult, ReadWarning } from '../reading/reader.ts';
import type { IndexRecord } from '../statements/n1ql/indexRecord.ts';

export interface FoundBucket {
  readonly name: string;
  /** As the maker's client tells them. */
  readonly settings?: Values | undefined;
  /** The field whose values the entities are called after. */
  readonly kindField?: string;
  /** Each with the key of one of its documents. */
  readonly entities: readonly (EntityDraft & { readonly sampleKey?: string | undefined })[];
  readonly indexes: readonly IndexRecord[];
}

/** A container for each bucket, with its indexes and its kinds of documents. */
export const readBuckets = (
  request: PartsRequest,
  found: readonly FoundBucket[],
  warnings: readonly ReadWarning[] = [],
): ReadResult => {
  const { target } = request;
  const read = found.map(({ name, settings, kindField, indexes, ...rest }) => {
    // A document's key stands outside of it: no field of its own is one.
    const entities = rest.entities.map((entity) => ({
      ...entity,
      fields: withIds(entity.fields.map((field) => withValues(field, { primaryKey: undefined }))),
    }));
    const fields = entities.flatMap((entity) => listNamedFields(entity));
    const data = {
      ...(settings && readSettings(settings)),
      name,
      keyName: nameKey(entities),
      indexes: indexes.map((index) =>
        toRow(index, (names) => findByNames(fields, names) ?? findKnown(request, name, names)),
      ),
    };
    const bucket = getNewContainer({ target, data });

    const built = buildParts(request, { entities });
    const collections = (built.parts.collections ?? []).map((entity, place) => {
      const sample = entities[place]?.sampleKey;
      const { properties } = addContainerKeysToEntity({ target, entity, container: bucket });
      const marked = properties?.map((field) => {
        if (field.containerLevelKey) return sample ? { ...field, sample } : field;
        return kindField && field.name === kindField ? { ...field, documentKind: true } : field;
      });
      return { ...entity, bucketId: bucket.id, properties: marked };
    });
    return { bucket, collections, warnings: built.warnings ?? [] };
  });

  return {
    parts: { buckets: read.map(({ bucket }) => bucket), collections: read.flatMap(({ collections }) => collections) },
    warnings: [...warnings, ...read.flatMap((each) => each.warnings)],
    content: 'document',
  };
};

/** Documents may have a member of the usual name. */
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

/** A script names fields of a bucket that the model may have already. */
const findKnown = ({ model }: PartsRequest, bucketName: string, names: readonly string[]) => {
  const bucket = model.buckets?.find((each) => getNameInDatabase(each) === bucketName);
  const entities = bucket ? (model.collections ?? []).filter(({ bucketId }) => bucketId === bucket.id) : [];
  for (const entity of entities) {
    const field = findByDocumentNames(entity, names);
    if (field) return field;
  }
  return undefined;
};

/** A key leads to the first field of its name. One that is an expression, or that no sample had, keeps only its text. */
const toRow = (index: IndexRecord, find: (names: readonly string[]) => { readonly id: Id } | undefined): Values => {
  const { indxKey, partitionByHashKeys, withOptions } = index;
  const link = (key: { readonly name: string }): Values => {
    const field = find(key.name.replaceAll('`', '').split('.'));
    return { ...key, ...(field && { keyId: field.id }) };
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
