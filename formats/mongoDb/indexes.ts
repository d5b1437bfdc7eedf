import { printMarkedJson } from '../../common/bson/longNumbers.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { isRecord, omit, ownValue, pick, recordOrEmpty } from '../../model/objects.ts';
import { getIndex } from '../../modelling/entities/indexes.ts';
import { getEmptyEntity } from '../../modelling/items/newEntities.ts';
import { type EntityDraft, type FieldDraft, type Values, withValues } from '../drafts/draft.ts';
import { findByNames, listNamedFields, withIds } from '../drafts/locate.ts';
import type { ReadWarning } from '../reading/reader.ts';
import { readCollation } from './collation.ts';

/** An index as MongoDB tells it. */
export interface IndexRecord extends Values {
  /** The direction, or the kind of index, by the dotted path of the field. */
  readonly key: Values;
}

interface Indexing {
  readonly target: TargetConfigs;
  readonly indexes: readonly IndexRecord[];
  /** The definitions that the entity refers to, with ids on their fields. */
  readonly definitions?: readonly FieldDraft[];
  readonly warn: (warning: ReadWarning) => void;
}

/** The entity with its indexes, whose keys name its fields by id. */
export const withIndexes = (draft: EntityDraft, { target, indexes, definitions, warn }: Indexing): EntityDraft => {
  const entity = { ...draft, fields: withIds(draft.fields) };
  const fields = listNamedFields(entity, definitions);
  const places = Map.groupBy(fields, ({ id }) => id);

  const rows = indexes.flatMap((record) => {
    const complete = withTextFields(record);
    // A text index on all fields is no wildcard index: it answers other queries. A model has no form for it.
    const index = Object.values(complete.key).includes('text') ? complete : convertWildcardIndex(complete);
    const name = String(index['name'] ?? Object.entries(record.key).flat().join('_'));
    const key = Object.entries(index.key).map(([dotted, kind]) => {
      const { id = '' } = findByNames(fields, dotted.split('.')) ?? {};
      // A key has only the id of its field, which doesn't tell two uses of one definition apart.
      return {
        keyId: places.get(id)?.length === 1 ? id : undefined,
        type: ownValue(keyTypes, String(kind)) ?? 'ascending',
        ...(isBesideOthers(complete, dotted) && { wildcard: true }),
      };
    });
    if (target.target.link === 'MONGODB' && key.every(({ keyId }) => keyId)) {
      const texts = Object.entries(pick(index, ['partialFilterExpression', 'weights'])).map(
        ([keyword, value]) => [keyword, printMarkedJson(value)] as const,
      );
      if (isReduced(index)) warn({ message: getTargetText(target, 'READING___INDEX_REDUCED', { name }) });
      const preset = getIndex({ target, entity: getEmptyEntity() });
      return [
        {
          ...preset,
          ...pick(index, options),
          ...Object.fromEntries(texts),
          ...readCollation(index['collation']),
          ...readSphereVersion(index),
          name,
          key,
        },
      ];
    }

    warn({ message: getTargetText(target, 'READING___INDEX_LEFT_OUT', { name }), skipped: 'index' });
    return [];
  });
  return rows.length > 0 ? withValues(entity, { indexes: rows }) : entity;
};

/** A model's wildcard index lists the fields that it covers, and has no form for fields that it leaves out. */
const isReduced = ({ wildcard, wildcardOnAllFields, key }: IndexRecord): boolean =>
  wildcard === true && !wildcardOnAllFields && Object.keys(key).length === 0;

/** Among several keys, one may be a wildcard for all below its field. An index with a single key says so by itself. */
const isBesideOthers = ({ key }: IndexRecord, dotted: string): boolean =>
  Object.keys(key).length > 1 && `${dotted}.$**` in key;

/** A server tells the fields of a text index by their weights, and has keys of its own in their place. */
const withTextFields = (index: IndexRecord): IndexRecord => {
  const fields = Object.keys(recordOrEmpty(index['weights'])).map((path): [string, unknown] => [path, 'text']);
  const entries = Object.entries(omit(index.key, ['_ftsx'])).flatMap((entry) =>
    entry[0] === '_fts' ? fields : [entry],
  );

  return { ...index, key: Object.fromEntries(entries) };
};

/** An index over "$**" with the fields that it covers as its key. Any other stays as it is. */
const convertWildcardIndex = (index: IndexRecord): IndexRecord => {
  const paths = Object.keys(index.key);
  if (!paths.some((path) => path.endsWith('$**'))) return index;
  if (!paths.every((path) => path === '$**')) {
    return { ...index, wildcard: true, wildcardOnAllFields: false, key: Object.fromEntries(flatten(index.key)) };
  }

  const projection = recordOrEmpty(index['wildcardProjection']);
  return {
    ...omit(index, ['wildcardProjection']),
    wildcard: true,
    wildcardOnAllFields: Object.keys(projection).length === 0,
    key: Object.fromEntries(flatten(projection)),
  };
};

const flatten = (projection: Values, above = ''): readonly (readonly [string, number])[] =>
  Object.entries(projection).flatMap(([path, value]) => {
    if (isRecord(value)) return flatten(value, `${above}${path}.`);
    return value ? [[above + path.replace(/\.?\$\*\*$/, ''), Number(value)] as const] : [];
  });

/** A server always tells the version. The third is the one that it chooses by itself. */
const readSphereVersion = ({ '2dsphereIndexVersion': version }: IndexRecord): Values =>
  Number(version) < 3 ? { '2dsphereIndexVersion': `Version ${String(version)}` } : {};

const keyTypes = {
  '-1': 'descending',
  desc: 'descending',
  hashed: 'hashed',
  text: 'text',
  '2dsphere': '2DSphere',
  '2d': '2D',
  geoHaystack: 'geoHaystack',
};

const options = [
  'unique',
  'sparse',
  'hidden',
  'background',
  'expireAfterSeconds',
  'default_language',
  'language_override',
  'bits',
  'min',
  'max',
  'bucketSize',
  'wildcard',
  'wildcardOnAllFields',
];
