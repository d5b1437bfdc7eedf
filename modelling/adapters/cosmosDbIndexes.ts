import { isEqual } from '../../common/records.ts';
import { getNewGuid } from '../../model/ids.ts';
import { omit } from '../../model/objects.ts';
import { findFieldPathByNamePath, type AdaptedItem } from './adaptedItem.ts';

/** A field as an index names it: by a text, and by the ids that the text leads to. */
interface FieldLink {
  readonly name: string;
  readonly path: readonly string[];
  readonly type?: string;
}

type Row = Readonly<Record<string, unknown>>;

/**
 * Replaces the indexes of a container by the indexing policy that the database has now. The last index decides its
 * mode.
 */
export const convertCosmosDbIndexes = (entity: AdaptedItem): AdaptedItem => {
  const { indexes, ...others } = entity;
  if (!Array.isArray(indexes)) return entity;

  const kinds = Map.groupBy(indexes as readonly Row[], ({ kind }) => {
    const name = String(kind).toLowerCase();
    return name === 'spatial' || name === 'composite' ? name : 'plain';
  });
  const rowsOf = (kind: 'plain' | 'spatial' | 'composite', toRow: (index: Row) => Row): readonly Row[] =>
    (kinds.get(kind) ?? []).map((index) => ({ id: getNewGuid(), ...toRow(index) }));
  const link = (rows: readonly Row[], keyword: string): readonly Row[] =>
    rows.map((row) => ({ ...row, [keyword]: convertPathToFieldLink(entity, row[keyword]) }));
  const last = (indexes as readonly Row[]).at(-1);

  return {
    ...others,
    indexingMode: last ? last['mode'] : 'Consistent',
    indexingAutomatic: !last || String(last['automatic']) === 'true' ? 'true' : 'false',
    includedPaths: link(rowsOf('plain', getIncludedPath), 'indexIncludedPath'),
    excludedPaths: link(uniqueExcludedPaths(rowsOf('plain', getExcludedPath)), 'indexExcludedPath'),
    spatialIndexes: link(rowsOf('spatial', getIncludedPath), 'indexIncludedPath'),
    compositeIndexes: link(rowsOf('composite', getCompositeIndex), 'compositeFieldPath'),
  };
};

/**
 * The properties of an index that belong to its path. All others belong to the policy now, or to the index as a whole.
 */
const getIncludedPath = (index: Row): Row =>
  omit(index, ['id', 'mode', 'automatic', 'indexExcludedPath', 'isActivated']);

const getExcludedPath = ({ indexExcludedPath }: Row): Row => ({ indexExcludedPath });

const getCompositeIndex = ({ name, compositeFieldPath, indexIncludedPath }: Row): Row => ({
  ...(name !== undefined && { name }),
  compositeFieldPath: compositeFieldPath ?? indexIncludedPath,
});

const uniqueExcludedPaths = (rows: readonly Row[]): readonly Row[] => {
  const named = rows.filter(({ indexExcludedPath }) => indexExcludedPath);

  return [...new Map(named.toReversed().map((row) => [row['indexExcludedPath'], row])).values()].toReversed();
};

/** The indexes of a collection of the database's MongoDB interface. Indexes on the same fields are joined. */
export const convertCosmosMongoDbIndexes = (entity: AdaptedItem): AdaptedItem => {
  const { indexes } = entity;
  if (!Array.isArray(indexes)) return entity;

  const converted = (indexes as readonly Row[]).map((index) => convertMongoDbIndex(entity, index));
  const pathsOf = ({ indexKey }: MongoDbIndex) => indexKey.map(({ path }) => path);
  const isFirst = (index: MongoDbIndex, place: number): boolean =>
    converted.findIndex((other) => isEqual(pathsOf(other), pathsOf(index))) === place;

  return { ...entity, indexes: converted.filter(isFirst) };
};

interface MongoDbIndex extends Row {
  readonly indexKey: readonly FieldLink[];
}

const convertMongoDbIndex = (entity: AdaptedItem, { kind, indexIncludedPath }: Row): MongoDbIndex => {
  const steps = String(indexIncludedPath ?? '').split('/');
  // These two steps only say that a value, or its type, is indexed.
  const path = steps.filter((step) => step !== '"$v"' && step !== '"$t"').join('/');
  const links = convertPathToFieldLink(entity, path);
  const isWholeDocument = links[0]?.name === '/*';
  const indexKey = isWholeDocument ? [{ name: '/*', path: [entity.id ?? ''] }] : links;
  const index = { id: getNewGuid(), indexKey, indexType: getIndexType(path) };

  return kind === 'Spatial'
    ? { ...index, indexKey: indexKey.map((key) => ({ ...key, type: '2dsphere' })) }
    : { ...index, spatial: false };
};

const getIndexType = (path: string): string => {
  if (path.split(',').length > 1) return 'Compound';

  return path.endsWith('/*') ? 'Wildcard' : 'Single Field';
};

/** A text may name several fields: "/address/city/?,/name/?". Its ending says how far the index goes. */
const convertPathToFieldLink = ({ properties }: AdaptedItem, text: unknown): readonly FieldLink[] =>
  (typeof text === 'string' ? text.split(',') : [])
    .map((part) => part.trim())
    .filter(Boolean)
    .map((name) => {
      const steps = name.split('/').map((step) => step.replace(/^"(.*)"$/, '$1'));
      const names = steps.filter((step) => step !== '' && step !== '?' && step !== '*');
      return {
        name,
        path: findFieldPathByNamePath(
          properties,
          names.map((step) => (step === '[]' ? 0 : step)),
        ),
      };
    });
