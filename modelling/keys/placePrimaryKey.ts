import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import { omit } from '../../model/objects.ts';
import { listMarkedKeyFields } from './keyOrder.ts';
import { setPrimaryKey } from './setPrimaryKey.ts';

/**
 * Makes the fields that are marked `primaryKey` a key as the target has it: in a list of the entity, or as partition
 * and sort key.
 */
export const placePrimaryKey = (target: TargetConfigs, entity: Entity): Entity => {
  const { properties = [] } = entity;
  const keys = listMarkedKeyFields(entity);
  if (keys.length === 0) return entity;

  const plain = properties.map((field) => (keys.includes(field) ? omit(field, ['primaryKey']) : field));
  return setPrimaryKey({ target, entity: { ...entity, properties: plain }, fieldIds: keys.map(({ id }) => id) });
};
