import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isRecord } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import { isSamePath } from '../itemPaths.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { findPrimaryKey } from './uniqueKeys.ts';
import {
  getCompositeKeywords,
  getFieldPropertyAbbreviation,
  hasCompositeKey,
  type MarkedDescriptor,
} from './fieldKeys.ts';

const marks = {
  primary: 'pk',
  partition: 'ptk',
  sort: 'sk',
  distribution: 'dk',
  unique: 'uk',
  referenced: 'rk',
  foreign: 'fk',
  master: 'm',
  masterChild: 'mc',
} as const;

interface MarkedField {
  readonly field: Field;
  readonly entity: Pick<Entity, 'id'>;
  /** At least those that end at the entity. */
  readonly relationships: readonly RelationshipRecord[] | undefined;
  /** Only read where a relationship ends at the field, since diagrams create a new one for each row. */
  readonly path: IdPath;
}

/**
 * The keys that a field is part of, as trees and diagrams show them beside it: "PK, FK". Empty when there are none. What
 * others refer to has a mark, too: "PK, RK".
 */
export const getFieldKey = (target: TargetConfigs, marked: MarkedField): string => {
  const keys = getKeyMarks(target, marked);
  const ofRelationships = findRelationshipKeys(marked);
  if (keys.length === 0) return ofRelationships.toUpperCase();

  const shown = checkFeature(target, 'enableKeysMultipleAbrr') ? keys : keys.slice(0, 1);
  return [...new Set([...shown.flat(), ofRelationships])].filter(Boolean).join(', ').toUpperCase();
};

/** The marks in their order of importance. The primary key comes first. */
const getKeyMarks = (target: TargetConfigs, { field, entity }: MarkedField): readonly (readonly string[])[] => {
  const { partitionKey, sortKey, compositeSortKey, distKey } = field;
  // A table has one primary key. A column that is marked beside it gets a unique key in the database.
  const isBeside = field.primaryKey === true && !field.compositePrimaryKey && isKeyElsewhere(target, field, entity);
  const [primaryKey, unique] = isBeside ? [false, true] : [field.primaryKey, field.unique];
  if (!(primaryKey || partitionKey || sortKey || distKey || unique || hasCompositeKey(field))) return noMarks;

  const partition = partitionKey ? getFieldPropertyAbbreviation(target, field, 'partitionKey') : undefined;
  const composite = hasCompositeKey(field) ? getAbbreviationCompositeKey(target, field, entity) : [];
  const others = [
    partitionKey ? [partition ? (primaryKey ? `${marks.primary},${partition}` : partition) : marks.partition] : [],
    sortKey && !compositeSortKey ? [marks.sort] : [],
    distKey ? [marks.distribution] : [],
    composite,
    // The mark of the partition key can stand for the primary key already.
  ].filter((key) => key.length > 0);
  const isFirst = primaryKey && (others.length === 0 || checkFeature(target, 'enableKeysMultipleAbrr'));

  return [...(isFirst ? [[marks.primary]] : []), ...others, ...(unique ? [[marks.unique]] : [])];
};

const isKeyElsewhere = (target: TargetConfigs, field: Field, entity: MarkedField['entity']): boolean => {
  const key = getWrittenDialect(target) ? findPrimaryKey(entity) : [];
  return key.length > 0 && !key.some(({ id }) => id === field.id);
};

const noMarks: readonly never[] = [];

/** The marks of the composite keys that a field is part of, with the type that it has in each. */
const getAbbreviationCompositeKey = (
  target: TargetConfigs,
  field: Field,
  entity: MarkedField['entity'],
): readonly string[] =>
  getCompositeKeywords(field).flatMap((keyword) => {
    if (!getProperty(field, keyword)) return [];

    const descriptor = getEntityDescriptors(target).get(keyword);
    const mark = getCompositeMark(descriptor, keyword);
    if (!mark) return [];

    const rows: unknown = getProperty(entity as Entity, keyword);
    const row = Array.isArray(rows) ? rows.find((part) => isRecord(part) && part['keyId'] === field.id) : undefined;
    const types: readonly unknown[] = Array.isArray(descriptor?.types) ? descriptor.types : [];
    const type = types.find((candidate) => isRecord(candidate) && candidate['name'] === row?.type);
    return isRecord(type) && typeof type['abbr'] === 'string' ? [mark, type['abbr']] : [mark];
  });

const getCompositeMark = (descriptor: MarkedDescriptor | undefined, keyword: string): string => {
  if (typeof descriptor?.abbr !== 'string') return marks.primary;

  return descriptor.abbr.trim() || (keyword === 'compositeUniqueKey' ? marks.unique : '');
};

/**
 * The properties of entities by keyword, also those inside of groups. The last tab wins where several have the same.
 */
const getEntityDescriptors = memoize((target: TargetConfigs): ReadonlyMap<string, MarkedDescriptor> => {
  const flatten = (descriptors: readonly PropertyDescriptor[]): readonly PropertyDescriptor[] =>
    descriptors.flatMap((descriptor) => (descriptor.structure ? flatten(descriptor.structure) : [descriptor]));
  const descriptors = flatten(getConfigStructureByItemAndCategory({ target, item: {}, category: 'collection' }));

  return new Map(
    descriptors.flatMap((descriptor) => (descriptor.fieldKeyword ? [[descriptor.fieldKeyword, descriptor]] : [])),
  );
});

/** The marks of the relationships that end at a path. */
const findRelationshipKeys = (marked: MarkedField): string => {
  const { field, relationships } = marked;
  const ofField = relationships && groupEnds(relationships).get(field.id);
  if (!ofField) return '';

  const { path } = marked;
  const ends = ofField.get(path[0]) ?? [];
  return ends.flatMap((end) => (isSamePath(end.path, path) ? end.mark : [])).join(', ');
};

interface MarkedEnd {
  readonly path: IdPath;
  readonly mark: string;
}

/**
 * Relationships by the last and first ids of their ends, since whole paths make slow keys. Built once for each list, as
 * diagrams ask for every row.
 */
const groupEnds = memoize((relationships: readonly RelationshipRecord[]) => {
  const groups = new Map<Id | undefined, Map<Id | undefined, MarkedEnd[]>>();
  const add = (path: IdPath, mark: string): void => {
    const ofField = groups.get(path.at(-1)) ?? new Map<Id | undefined, MarkedEnd[]>();
    groups.set(path.at(-1), ofField);
    const ends = ofField.get(path[0]);
    if (!ends) ofField.set(path[0], [{ path, mark }]);
    else if (!ends.some((end) => end.mark === mark && isSamePath(end.path, path))) ends.push({ path, mark });
  };
  for (const { relationshipType, parentField, childField } of relationships) {
    if (!relationshipType) continue;
    const isMaster = relationshipType === relationshipTypes.foreignMaster;
    const parentPaths = getFieldPaths(parentField);
    for (const path of parentPaths) add(path, isMaster ? marks.master : marks.referenced);
    for (const path of getFieldPaths(childField)) {
      if (!parentPaths.some((other) => isSamePath(other, path)))
        add(path, isMaster ? marks.masterChild : marks.foreign);
    }
  }

  return groups;
});

/**
 * Whether a field is in the primary key, the partition key or a clustering key. Unique keys don't count, since records
 * aren't looked up by them.
 */
export const isInPrimaryKey = (field: Field, model: Model): boolean =>
  isPrimaryKeySortable(field, model).isPrimary ||
  getCompositeKeywords(field).some((keyword) => keyword !== 'compositeUniqueKey' && getProperty(field, keyword));

/** Whether a field counts as a primary key, and whether its place among the keys is fixed. */
export const isPrimaryKeySortable = (
  field: Field,
  model: Model,
  visited: readonly string[] = [],
): { readonly isPrimary: boolean; readonly isSortDisabled: boolean } => {
  const isPrimary = field.primaryKey === true || field.compositePrimaryKey === true;
  // The reference itself says which keys it is part of, since its definition may be used in several entities.
  if (isReference(field) && !isPrimary) {
    const definition = visited.includes(field.ref ?? '') ? undefined : getDefinitionByReference(field, model, 'shown');
    return definition
      ? isPrimaryKeySortable(definition, model, [...visited, field.ref ?? ''])
      : { isPrimary: false, isSortDisabled: false };
  }

  const fixedBy = ['partitionKey', 'key', 'sortKey', 'documentKind'];
  return {
    isPrimary,
    isSortDisabled: hasCompositeKey(field) || fixedBy.some((keyword) => Boolean(getProperty(field, keyword))),
  };
};
