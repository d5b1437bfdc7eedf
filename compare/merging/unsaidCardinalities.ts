import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isFromColumns } from '../../modelling/relationships/cardinalities.ts';

/**
 * The model with the cardinalities of another one in relationships that both have added, where its own only follow from the
 * columns: those are nobody's word. A line that was drawn by hand comes back from the database with others.
 */
export const takeSaidCardinalities = (
  target: TargetConfigs,
  { model, other, base }: Readonly<Record<'model' | 'other' | 'base', Model>>,
): Model => {
  const take = (own: RelationshipRecord): RelationshipRecord => {
    const theirs = indexById(other.relationships).get(own.id);
    if (!theirs || theirs === own || indexById(base.relationships).has(own.id)) return own;
    const choose = (keyword: 'parentCardinality' | 'childCardinality') => {
      const [ours = '', said = ''] = [own[keyword], theirs[keyword]];
      if (ours === said || !said || !isFromColumns({ target, model }, own, keyword)) return {};
      // Whoever merges, both have the same.
      const isUnsaid = isFromColumns({ target, model: other }, theirs, keyword);
      return isUnsaid && ours < said ? {} : { [keyword]: said };
    };
    return withChanges(own, { ...choose('parentCardinality'), ...choose('childCardinality') });
  };
  return withChanges(model, { ...(model.relationships && { relationships: mapList(model.relationships, take) }) });
};
