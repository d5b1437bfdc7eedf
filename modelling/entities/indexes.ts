import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity, GroupRow } from '../../model/entity.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { changeById, isList } from '../../model/lists.ts';
import { isRecord, omit } from '../../model/objects.ts';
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

  return ofTarget ? { id, ...ofTarget } : getBlockItem({ target, category: 'collection', fieldKeyword, entity, id });
};

/** What the targets without presets in their index properties give an index. */
const newIndexes: Readonly<Record<string, Values | undefined>> = {
  MONGODB: {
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
  },
  DYNAMODB: {
    name: 'New Index',
    isActivated: true,
    lsi: false,
    projectionType: 'All',
    readCapacity: 5,
    writeCapacity: 5,
  },
};

/** An index without any key is wrong, so a new one begins like that. */
export const addIndex = (entity: Entity, index: GroupRow, needsKey: boolean): Entity => {
  const indexes = [...(entity.indexes ?? []), index];

  return setKeyError({ ...entity, indexes }, index.id, needsKey);
};

interface IndexKeyChange {
  readonly entity: Entity;
  readonly indexId: Id;
  /** The index's list of keys. */
  readonly fieldKeyword?: string;
  readonly shouldValidate?: boolean;
}

export const addIndexKey = (change: IndexKeyChange & { readonly keyId: Id }): Entity =>
  changeKeys(change, (keys) => [...keys, { keyId: change.keyId, type: 'ascending' }]);

export const removeIndexKey = (change: IndexKeyChange & { readonly keyIndex: number }): Entity =>
  changeKeys(change, (keys) => keys.toSpliced(change.keyIndex, 1));

const changeKeys = (
  { entity, indexId, fieldKeyword = 'key', shouldValidate }: IndexKeyChange,
  change: (keys: readonly unknown[]) => readonly unknown[],
): Entity => {
  let keyCount = 0;
  const indexes = changeById(entity.indexes ?? [], indexId, (index) => {
    const keys = change(Array.isArray(index[fieldKeyword]) ? index[fieldKeyword] : []);
    keyCount = keys.length;
    return { ...index, [fieldKeyword]: keys };
  });
  const changed = { ...entity, indexes };

  return shouldValidate ? setKeyError(changed, indexId, keyCount === 0, fieldKeyword) : changed;
};

/** Errors of an index are kept by its place, as `indexes[0].key`. */
const setKeyError = (entity: Entity, indexId: Id, isWrong: boolean, fieldKeyword = 'key'): Entity => {
  const place = entity.indexes?.findIndex(({ id }) => id === indexId) ?? -1;
  const key = `indexes[${place}].${fieldKeyword}`;
  const errors = isRecord(entity['error']) ? entity['error'] : {};
  const changed = isWrong ? { ...errors, [key]: true } : omit(errors, [key]);

  return changed === errors ? entity : { ...entity, error: changed };
};

/** A new part of a key, with what its list presets: an order for each part, or several properties. */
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

/** The types that the parts of a key can have. */
export const getTypesForPropertyKey = ({
  target,
  fieldKeyword,
  parentFieldKeyword,
}: {
  readonly target: TargetConfigs;
  readonly fieldKeyword: string;
  /** The group that the key is in, such as the indexes. */
  readonly parentFieldKeyword?: string;
}): PropertyDescriptor['types'] => {
  const descriptors = getConfigStructureByItemAndCategory({ target, item: {}, category: 'collection' });
  const group = descriptors.find((descriptor) => descriptor.fieldKeyword === parentFieldKeyword);
  const properties = parentFieldKeyword ? (group?.structure ?? []) : descriptors;

  return properties.find((descriptor) => descriptor.fieldKeyword === fieldKeyword && descriptor.types)?.types;
};

/** Whether the entity has a primary key of its own, apart from marks on its fields. */
export const hasPrimaryKeyConstraint = ({ primaryKey }: Entity): boolean =>
  Array.isArray(primaryKey) && primaryKey.length > 0;

/** The place of the nearest entity of the same container, or its own when there is none. */
export const getCollectionClosestSiblingIndex = ({
  target,
  entities,
  index,
  direction = 'up',
}: {
  readonly target: TargetConfigs;
  readonly entities: readonly Entity[];
  readonly index: number;
  readonly direction?: 'up' | 'down';
}): number => {
  const skipsNested =
    Boolean(target.featuresConfigJSON['nestedCollections']) || checkFeature(target, 'nestedCollections');
  const isSibling = ({ bucketId, parentCollection }: Entity): boolean =>
    bucketId === entities[index]?.bucketId && !(skipsNested && parentCollection);
  const found =
    direction === 'up'
      ? entities.slice(0, index).findLastIndex(isSibling)
      : entities.findIndex((entity, place) => place > index && isSibling(entity));

  return found < 0 ? index : found;
};
