import { memoize } from '../../common/memoize.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import type { Versions } from '../../formats/delta/delta.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { findKeyFault } from '../../modelling/relationships/keyFault.ts';
import type { Comparison } from '../visual/comparison.ts';

/**
 * Marks the relationships that are no foreign keys, with the reason: a delta lacks much of the tables by which that is
 * judged. If a key was changed into something that isn't one, the old one stays until the new one is finished, since
 * the database has it.
 */
export const markKeyFaults = ({ target, left, right }: Comparison, models: Versions<Model>): Versions<Model> => {
  if (!getWrittenDialect(target)) return models;

  const find = (model: Model, relationship: RelationshipRecord | undefined): string | undefined =>
    relationship && findKeyFault({ target, model }, relationship)?.reason;
  const mark = (model: Model, change: (item: RelationshipRecord) => RelationshipRecord): Model =>
    model.relationships ? { ...model, relationships: mapList(model.relationships, change) } : model;
  const [before, now] = [left, right].map(({ model }) => indexById(model.relationships));

  const old = mark(models.old, (relationship) => {
    const keyFault = find(left.model, before?.get(relationship.id));
    if (!keyFault) return relationship;

    // A key of this name may also be that of another relationship.
    const mayStand = relationship.isActivated !== false && !hasNamesake(left.model, relationship);
    return { ...relationship, keyFault, ...(mayStand && { mayStand }) };
  });
  const present = mark(models.new, (relationship) => {
    const keyFault = find(right.model, now?.get(relationship.id));
    if (!keyFault) return relationship;

    const standing = indexById(old.relationships).get(relationship.id);
    const isThere = standing && !standing.keyFault && relationship.isActivated !== false;
    return isThere && !find(right.model, before?.get(relationship.id))
      ? { ...standing, unfinished: keyFault }
      : { ...relationship, keyFault };
  });
  return { old, new: present };
};

const hasNamesake = ({ relationships = [] }: Model, relationship: RelationshipRecord): boolean =>
  (groupByName(relationships).get(nameInSmallLetters(relationship))?.length ?? 0) > 1;

const nameInSmallLetters = (relationship: RelationshipRecord): string => getNameInDatabase(relationship).toLowerCase();

const groupByName = memoize((relationships: readonly RelationshipRecord[]) =>
  Map.groupBy(relationships, nameInSmallLetters),
);
