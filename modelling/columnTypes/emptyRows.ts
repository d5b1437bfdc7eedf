import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import { mapList } from '../../model/lists.ts';
import { withChanges } from '../../model/objects.ts';
import { withNote } from '../../model/systemData.ts';
import { listUniqueKeys } from '../keys/uniqueKeys.ts';
import { findRulesOf } from './dialectRules.ts';

/**
 * Notes which columns may be empty in several rows, although they are in a unique key: that is so in diagrams, and in most
 * databases but SQL Server.
 */
export const noteEmptyRows = (target: TargetConfigs, entity: Entity): Entity => {
  if (!findRulesOf(target)?.takesOneEmptyRow) return entity;
  const keys = listUniqueKeys(entity).filter(({ kind }) => kind !== 'primary');
  const members = new Set(keys.flatMap(({ columns }) => columns.map(({ id }) => id)));
  const properties = mapList(entity.properties ?? [], (field) =>
    members.has(field.id) && !field.required ? withNote(field, 'repeatsEmpty', true) : field,
  );
  return withChanges<Entity>(entity, { properties });
};
