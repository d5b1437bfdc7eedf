import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';

/** For changes that leave the ends alone: no field hears of them. The same model when none changes. */
export const mapRelationships = (
  model: Model,
  change: (relationship: RelationshipRecord) => RelationshipRecord,
): Model => withChanges(model, { relationships: model.relationships && mapList(model.relationships, change) });
