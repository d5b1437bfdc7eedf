import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';

/**
 * Changes relationships without changing their ends, so that their fields needn't be updated. The same model is
 * returned when nothing changes.
 */
export const mapRelationships = (
  model: Model,
  change: (relationship: RelationshipRecord) => RelationshipRecord,
): Model => withChanges(model, { relationships: model.relationships && mapList(model.relationships, change) });
