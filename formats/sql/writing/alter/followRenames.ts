import type { Entity } from '../../../../model/entity.ts';
import { indexById } from '../../../../model/indexById.ts';
import type { Delta } from '../../../delta/delta.ts';
import type { DdlProvider } from '../provider.ts';
import { renameInExpressions } from '../renameInExpressions.ts';

/** A script that has taken checks and computed columns away for the change brings them back under the new names. */
export const followRenames = (delta: Delta, { quoteName }: DdlProvider): ((entity: Entity) => Entity) => {
  const before = indexById(delta.entities.old);
  const now = indexById(delta.new.collections);
  return (entity) =>
    renameInExpressions(entity, {
      before: before.get(entity.id),
      now: now.get(entity.id),
      quote: (_, name) => quoteName(name, { properties: entity }),
    });
};
