import type { Entity } from '../../../../model/entity.ts';
import { indexById } from '../../../../model/indexById.ts';
import type { Delta } from '../../../delta/delta.ts';
import type { DdlProvider } from '../provider.ts';
import { renameInExpressions } from '../renameInExpressions.ts';

/**
 * Creates a function that renames columns in checks and computed columns. Those that were removed for the change must
 * come back with the new names.
 */
export const createExpressionRenamer = (delta: Delta, { quoteName }: DdlProvider): ((entity: Entity) => Entity) => {
  const before = indexById(delta.entities.old);
  const now = indexById(delta.new.collections);
  return (entity) =>
    renameInExpressions(entity, {
      before: before.get(entity.id),
      now: now.get(entity.id),
      quote: (_, name) => quoteName(name, { properties: entity }),
    });
};
