import { groupByKeyword } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, listRows, omit, pick, withChanges } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { getTypeSizes } from '../typeMapping/sizes.ts';
import { decorateType } from './columnTypes.ts';
import { findRulesOf } from './dialectRules.ts';
import { mssqlTypes } from './typeTables.ts';

interface Tables {
  readonly collections?: readonly Entity[] | undefined;
  readonly definitions?: readonly Field[] | undefined;
  readonly relationships?: readonly RelationshipRecord[] | undefined;
}

/**
 * Marks a field if its source says no size of its type. It gets one by `fitUnsized`, once its table and all that refers
 * to it have been read.
 */
export const markUnsized = (target: TargetConfigs, field: Field, said: Readonly<Record<string, unknown>>): Field =>
  getWrittenDialect(target) &&
  sized.test(field.childType ?? '') &&
  [...sizes, 'maxLength'].every((keyword) => isBlank(said[keyword]))
    ? { ...field, _hasNoSize: true }
    : field;

/**
 * Gives marked columns and definitions the sizes that they get from a script, whichever source they come from. A new
 * column would have the target's own: `DECIMAL(18)` cuts off all fractions, and `VARCHAR(255)` long texts. They stay
 * marked, so that a column of the model keeps the size that it has.
 */
export const fitUnsized = <Parts extends Tables>(target: TargetConfigs, parts: Parts): Parts => {
  const { collections = [], definitions = [], relationships = [] } = parts;
  if (!getWrittenDialect(target)) return parts;

  const joined = listJoined(relationships);
  const isKey = (field: Field): boolean => joined.has(field.id) || isInKey(field);
  const ofKeys = new Set(collections.flatMap(({ properties = [] }) => properties.filter(isKey).map(({ ref }) => ref)));
  const fitType = (field: Field): Field =>
    isUnsized(field) && !ofKeys.has(field.id) ? addScale(withoutSizes(target, field)) : field;
  const limitsKeys = findRulesOf(target)?.limitsKeys === true;
  const fitted = mapList(collections, (entity) => {
    const { definitions: block } = entity;
    const types = mapList(block?.properties ?? [], fitType);
    const typed =
      block && types !== block.properties ? { ...entity, definitions: { ...block, properties: types } } : entity;
    if (!entity.properties?.some(isUnsized)) return typed;

    const plain = mapColumns(typed, (field) => (isUnsized(field) ? withoutSizes(target, field) : field));
    const unlimited = limitsKeys ? findUnlimited(plain) : new Set();
    return mapColumns(plain, (field) => {
      if (!isUnsized(field)) return field;
      return unlimited.has(field.id) && isKey(field) ? withLengthOfKey(field) : addScaleToFraction(field, joined);
    });
  });
  return { ...parts, collections: fitted, ...(parts.definitions && { definitions: mapList(definitions, fitType) }) };
};

/**
 * Gives new columns without a size that of the column at the other end of their relationship, if the model had that
 * before. SQL Server only joins columns of the same size.
 */
export const fitToKeys = (
  { target, before }: { readonly target: TargetConfigs; readonly before: Model },
  model: Model,
): Model => {
  if (!findRulesOf(target)?.joinsSameSizes) return model;
  const known = indexById(before.collections?.flatMap(({ properties = [] }) => properties));
  const columns = indexById(model.collections?.flatMap(({ properties = [] }) => properties));
  const models = new Map<Id, Field>();
  for (const { parentField, childField } of model.relationships ?? []) {
    const [parents = [], children = []] = [parentField, childField].map((end) =>
      getFieldPaths(end).map((path) => columns.get(path.at(-1) ?? '')),
    );
    for (const [place, parent] of parents.entries()) {
      const child = children[place];
      if (!parent || !child || parent.childType !== child.childType) continue;
      if (!known.has(child.id) && known.has(parent.id)) models.set(child.id, parent);
      if (!known.has(parent.id) && known.has(child.id)) models.set(parent.id, child);
    }
  }
  const fit = (field: Field): Field => {
    const other = isUnsized(field) ? models.get(field.id) : undefined;
    return other ? { ...omit(field, sizes), ...pick(other, sizes) } : field;
  };
  return models.size === 0
    ? model
    : { ...model, collections: mapList(model.collections ?? [], (entity) => mapColumns(entity, fit)) };
};

/**
 * Texts in keys and indexes keep the length that they have in the model, where SQL Server requires one. A script that breaks
 * off, or has its keys in another file, gives them none.
 */
export const keepLengthsOfKeys = (
  { target, before }: { readonly target: TargetConfigs; readonly before: Model },
  model: Model,
): Model => {
  if (!findRulesOf(target)?.limitsKeys) return model;
  const known = indexById(before.collections?.flatMap(({ properties = [] }) => properties));
  const collections = mapList(model.collections ?? [], (entity) => {
    const parts = listRows(entity.Indxs).flatMap((index) => listRows(index['indxKey']));
    const indexed = new Set(parts.map(({ keyId }) => keyId));
    return mapColumns(entity, (field) => {
      const own = field.hasMaxLength && (isInKey(field) || indexed.has(field.id)) ? known.get(field.id) : undefined;
      const isLimited = own?.childType === field.childType && !own?.hasMaxLength && !isBlank(own?.length);
      return own && isLimited ? { ...omit(field, sizes), ...pick(own, sizes) } : field;
    });
  });
  return withChanges(model, { collections });
};

export const sizes = ['length', 'hasMaxLength', 'precision', 'scale'];

export const isUnsized = ({ _hasNoSize }: Field): boolean => _hasNoSize === true;

const withoutSizes = (target: TargetConfigs, field: Field): Field => {
  if (decimals.test(field.childType ?? '')) return omit(field, ['precision', 'scale']);
  const descriptors = getConfigStructureByItemAndCategory({ target, item: field, category: 'field' });
  const hasMaxLength = groupByKeyword(descriptors).has('hasMaxLength');
  return { ...omit(field, ['length']), ...(hasMaxLength && { hasMaxLength }) };
};

const decimals = /^(?:decimal|numeric|number)$/;
const sized = /^(?:decimal|numeric|number|n?varchar|varbinary)$/;

/** The fields at both ends of relationships. */
export const listJoined = (relationships: readonly RelationshipRecord[]): ReadonlySet<Id> =>
  new Set(
    relationships.flatMap(({ parentField, childField }) => [parentField, childField].flatMap(getFieldPaths).flat()),
  );

/**
 * Gives decimals without a size a scale, since they may hold fractions. Keys are taken to be whole numbers, and both
 * ends of a foreign key stay alike.
 */
export const addScaleToDecimals = (entity: Entity, joined: ReadonlySet<Id>): Entity =>
  mapColumns(entity, (field) => addScaleToFraction(field, joined));

const addScaleToFraction = (field: Field, joined: ReadonlySet<Id>): Field => {
  const { primaryKey, compositePrimaryKey, identity } = field;
  const isWhole = Boolean(primaryKey) || Boolean(compositePrimaryKey) || !isBlank(identity) || joined.has(field.id);
  return isWhole ? field : addScale(field);
};

/**
 * Gives a decimal that a person has just made the size of one that a source brings without a size. That of its type may
 * have no room for fractions, and 12.50 would be stored as 13.
 */
export const withRoomForFractions = (target: TargetConfigs, field: Field): Field => {
  const { childType = '', precision, scale, parentRelationship } = field;
  if (!getWrittenDialect(target) || !decimals.test(childType)) return field;
  const isOfType = isBlank(scale) && precision === getTypeSizes(target, childType)['precision'];
  const unsized = omit(field, ['precision', 'scale']);
  const sized = addScaleToFraction(unsized, new Set(parentRelationship ? [field.id] : []));
  return isOfType && sized !== unsized ? sized : field;
};

const addScale = (field: Field): Field =>
  decimals.test(field.childType ?? '') && isBlank(field.precision) && isBlank(field.scale)
    ? { ...field, precision: 38, scale: 10 }
    : field;

/** The columns of texts and bytes of any length, which SQL Server allows in no key. */
export const findUnlimited = ({ properties = [] }: TreeItem): ReadonlySet<Id> =>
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
