import { groupByKeyword } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { getProperty, isBlank, omit, withChanges } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { decorateType } from './columnTypes.ts';
import { findRulesOf } from './dialectRules.ts';
import { mssqlTypes } from './typeTables.ts';

export interface Tables {
  readonly collections: readonly Entity[];
  readonly relationships: readonly RelationshipRecord[];
}

/**
 * Gives the columns of a diagram or a document whose types have no sizes there those that they get from a script. A new
 * column would have the target's own: `DECIMAL(18)` cuts off all fractions. They are marked, so that a column of the
 * model keeps the size that it has.
 */
export const fitUnsized = (
  target: TargetConfigs,
  { collections, relationships }: Tables,
  unsized: ReadonlySet<Id>,
): readonly Entity[] => {
  if (!getWrittenDialect(target) || unsized.size === 0) return collections;
  const joined = listJoined(relationships);
  const limitsKeys = findRulesOf(target)?.limitsKeys === true;
  return mapList(collections, (entity) => {
    const plain = addScaleToDecimals(
      mapColumns(entity, (field) => (unsized.has(field.id) ? withoutSizes(target, field) : field)),
      joined,
    );
    const unlimited = limitsKeys ? findUnlimited(plain) : new Set();
    return mapColumns(plain, (field) =>
      unlimited.has(field.id) && (joined.has(field.id) || isInKey(field)) ? withLengthOfKey(field) : field,
    );
  });
};

const withoutSizes = (target: TargetConfigs, field: Field): Field => {
  const { childType = '' } = field;
  if (decimals.test(childType)) return { ...omit(field, ['precision', 'scale']), _hasNoSize: true };
  if (!/^(?:n?varchar|varbinary)$/.test(childType)) return field;
  const descriptors = getConfigStructureByItemAndCategory({ target, item: field, category: 'field' });
  const hasMaxLength = groupByKeyword(descriptors).has('hasMaxLength');
  return { ...omit(field, ['length']), ...(hasMaxLength && { hasMaxLength }), _hasNoSize: true };
};

const decimals = /^(?:decimal|numeric|number)$/;

/** The fields at both ends of relationships. */
export const listJoined = (relationships: readonly RelationshipRecord[]): ReadonlySet<Id> =>
  new Set(
    relationships.flatMap(({ parentField, childField }) => [parentField, childField].flatMap(getFieldPaths).flat()),
  );

/**
 * Gives decimals without a size a scale, since they may hold fractions. Keys are taken to be whole numbers, and both
 * ends of a foreign key stay alike.
 */
export const addScaleToDecimals = (entity: Entity, joined: ReadonlySet<Id>): Entity => {
  const isUnlimited = ({ childType = '', primaryKey, compositePrimaryKey, identity, precision, scale }: Field) =>
    decimals.test(childType) && !primaryKey && !compositePrimaryKey && [identity, precision, scale].every(isBlank);
  return mapColumns(entity, (field) =>
    isUnlimited(field) && !joined.has(field.id) ? { ...field, precision: 38, scale: 10 } : field,
  );
};

/** The columns of texts and bytes of any length, which SQL Server allows in no key. */
export const findUnlimited = ({ properties = [] }: Entity): ReadonlySet<Id> =>
  new Set(
    properties.flatMap((field) => {
      const type = field.expression ? undefined : decorateType([field.childType ?? ''], field, mssqlTypes);
      return type?.endsWith('(MAX)') && !field.type.startsWith('json') ? field.id : [];
    }),
  );

export const isInKey = (field: Field): boolean =>
  ['primaryKey', 'unique', 'compositePrimaryKey', 'compositeUniqueKey'].some(
    (keyword) => getProperty(field, keyword) === true,
  );

export const withLengthOfKey = (field: Field): Field => ({
  ...omit(field, ['hasMaxLength']),
  length: field.childType === 'nvarchar' ? 450 : 900,
});

export const mapColumns = (entity: Entity, change: (field: Field) => Field): Entity =>
  withChanges<Entity>(entity, { properties: mapList(entity.properties ?? [], change) });
