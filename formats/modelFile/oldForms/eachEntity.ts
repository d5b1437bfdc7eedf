import type { Entity } from '../../../model/entity.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { withChanges } from '../../../model/objects.ts';

/** Returns the same model if no entity changes. */
export const mapEntities = (model: Model, change: (entity: Entity) => Entity): Model =>
  withChanges(model, { collections: model.collections && mapList(model.collections, change) });
