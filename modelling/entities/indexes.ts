import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity, GroupRow } from '../../model/entity.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { isList } from '../../model/lists.ts';
import { isRecord } from '../../model/objects.ts';
import { indexFields } from '../fieldIndex.ts';
import type { Values } from '../items/defaults.ts';
import { getBlockItem } from '../items/newRelationships.ts';

/** A new index of an entity, without any key yet. */
export const getIndex = ({
  target,
  entity,
  fieldKeyword = 'indexes',
  id = getNewGuid(),
}: {
  readonly target: TargetConfigs;
  readonly entity: Entity;
  readonly fieldKeyword?: string;
  readonly id?: Id;
}): GroupRow => {
  const ofTarget = newIndexes[target.target.link];

  return ofTarget
    ? { id, ...ofTarget(entity) }
    : getBlockItem({ target, category: 'collection', fieldKeyword, entity, id });
};

/** The name of an index that a script gives none. */
export const getDefaultIndexName = (tableName: string, place: number): string => `${tableName}_index_${place + 1}`;

/** Gives an index with such a name the next number that is free. */
export const findFreeIndexName = (name: string, taken: ReadonlySet<unknown>): string => {
  const beginning = name.replace(/\d+$/, '');
  let number = 1;
  while (taken.has(`${beginning}${number}`)) number += 1;
  return `${beginning}${number}`;
};

export const isDefaultIndexName = (name: string): boolean => /_index_\d+$/.test(name);

/** Default values of indexes for targets whose properties don't preset any. */
const newIndexes: Readonly<Record<string, ((entity: Entity) => Values) | undefined>> = {
  MONGODB: () => ({
    name: 'New Index',
    isActivated: true,
    key: [],
    unique: false,
    dropDups: false,
    sparse: false,
    expireAfterSeconds: '',
    background: false,
    weights: '',
    min: -180,
    max: 180,
    bits: 26,
    language_override: 'language',
    storageEngineName: 'WiredTiger',
    collation: {},
  }),
  DYNAMODB: ({ capacityMode }) => ({
    // The target doesn't accept a name with a blank.
    name: 'New_Index',
    isActivated: true,
    lsi: false,
    projectionType: 'All',
    capacityMode: capacityMode || 'Provisioned',
    readCapacity: 5,
    writeCapacity: 5,
  }),
};

/** A new part of a key, with the presets of its list: an order for each part, or several properties. */
export const getPropertyKeyDefaultData = (keyId: Id, types: PropertyDescriptor['types']): Values => {
  if (isList(types)) {
    const [first] = types;
    const type = isRecord(first) ? first['name'] : first;
    return type ? { keyId, type } : { keyId };
  }

  const presets = Object.entries(types ?? {}).map(([key, property]) => [key, getPreset(property)] as const);
  return { keyId, ...Object.fromEntries(presets.filter(([, value]) => value !== '')) };
};

const getPreset = (property: unknown): unknown => {
  const { propertyType, options, defaultValue }: Values = isRecord(property) ? property : {};
  if (propertyType === 'select') return (Array.isArray(options) ? options[0] : undefined) ?? '';

  return propertyType === 'text' ? (defaultValue ?? '') : '';
};

/** Whether the entity has a primary key: a marked field, or a row with any fields. */
export const hasPrimaryKeyConstraint = (entity: Entity): boolean => {
  const listsFields = (row: unknown): boolean =>
    isRecord(row) && ('keyId' in row || Object.values(row).flat().some(listsFields));

  return (
    [entity.primaryKey].flat().some(listsFields) ||
    [...indexFields(entity).values()].some(({ field }) => field.primaryKey === true)
  );
};
