import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { followColumns } from '../../modelling/relationships/cardinalities.ts';

/**
 * Cardinalities that came from columns follow the merged ones, which may be of both sides: one person makes a column
 * required, and another one part of a key. What a person has chosen on either side stays.
 */
export const followCardinalities = ({ target, model }: ModelOfTarget, sides: readonly Model[]): Model => {
  const { relationships } = model;
  if (!relationships) return model;

  const versions = sides.map((before) => ({
    old: indexById(before.relationships),
    now: indexById(followColumns({ target, model, before }).relationships),
  }));
  const follow = (relationship: RelationshipRecord): RelationshipRecord => {
    const { id } = relationship;
    const find = (key: 'parentCardinality' | 'childCardinality') => {
      const found = versions.flatMap(({ old, now }) =>
        old.has(id) && old.get(id)?.[key] === relationship[key] ? [now.get(id)?.[key]] : [],
      );
      return new Set(found).size === 1 ? found[0] : relationship[key];
    };
    const [parentCardinality, childCardinality] = [find('parentCardinality'), find('childCardinality')];
    return withChanges(relationship, {
      ...(parentCardinality !== undefined && { parentCardinality }),
      ...(childCardinality !== undefined && { childCardinality }),
    });
  };
  return withChanges(model, { relationships: mapList(relationships, follow) });
};
