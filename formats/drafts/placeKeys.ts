/*
 * Moves the `primaryKey` marks of an entity's direct fields to where the target declares keys. The
 * cases exclude each other and their order counts: a key from the container, then a list for
 * several keys, then the mark itself, and last partition and sort key. Where none applies, the
 * mark is dropped.
 */
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { getNewGuid } from '../../model/ids.ts';
import { omit } from '../../model/objects.ts';
import { getContainerLevelKeyConfig } from '../../modelling/convert/containerKeys.ts';
import { setCompositeField } from '../../modelling/keys/fieldKeys.ts';
import { isReference } from '../../modelling/navigation.ts';

/** The fields that are marked `primaryKey` as the target has keys: in a list of the entity, or as partition and sort key. */
export const placePrimaryKey = (target: TargetConfigs, entity: Entity): Entity => {
  const { properties = [] } = entity;
  // Fields that are already part of a composite key are passed over, so their keys aren't placed a
  // second time.
  const keys = properties.filter(({ primaryKey, compositePrimaryKey }) => primaryKey && !compositePrimaryKey);
  if (keys.length === 0) return entity;

  const declares = (item: Field | Entity, keyword: string): boolean =>
    getConfigStructureByItemAndCategory({ target, item, category: item === entity ? 'collection' : 'field' }).some(
      ({ fieldKeyword }) => fieldKeyword === keyword,
    );
  const isListed = keys.length > 1 && declares(entity, 'primaryKey');
  const place = (field: Field): Field => {
    // The position among the keys decides: of the keys a, b and c, "a" can become the partition
    // key and "b" the sort key, while "c" finds no entry in the list.
    const keyword = ['partitionKey', 'sortKey'][keys.indexOf(field)] ?? '';
    const plain = omit(field, ['primaryKey']);
    // The container brings the key of its documents.
    if (getContainerLevelKeyConfig(target).length > 0) return plain;
    if (isListed) return setCompositeField({ target, field, fieldKeyword: 'compositePrimaryKey', value: true });
    if (isReference(field) || declares(field, 'primaryKey')) return field;
    return declares(field, keyword) ? { ...plain, [keyword]: true } : plain;
  };
  const compositePrimaryKey = keys.map(({ id }) => ({ keyId: id, type: 'ascending' }));

  return {
    ...entity,
    ...(isListed && { primaryKey: [{ id: getNewGuid(), compositePrimaryKey }] }),
    properties: properties.map((field) => (keys.includes(field) ? place(field) : field)),
  };
};
