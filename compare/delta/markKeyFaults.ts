import type { Sliced } from '../../common/breathe.ts';
import { listWrittenDialects } from '../../config/writtenDialect.ts';
import type { Versions } from '../../formats/delta/delta.ts';
import { indexById } from '../../model/indexById.ts';
import { mapListInSlices } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../modelling/items/idToNames.ts';
import { listEmptyingActions } from '../../modelling/relationships/keyActions.ts';
import { isDefaultRelationshipName } from '../../modelling/relationships/relationshipName.ts';
import { findKeyFault } from '../../modelling/relationships/keyFault.ts';
import type { Comparison } from '../visual/comparison.ts';

/**
 * Marks the relationships that are no foreign keys, with the reason in each dialect: a delta lacks much of the tables by
 * which that is judged, and a person only chooses the dialect of its script later. `alter/judgedKeys.ts` reads the marks.
 */
export function* markKeyFaults({ target, left, right }: Comparison, models: Versions<Model>): Sliced<Versions<Model>> {
  const dialects = listWrittenDialects(target);
  if (dialects.length === 0) return models;

  const findFaults = (model: Model, relationship: RelationshipRecord, standing?: RelationshipRecord) => {
    const faults = dialects.flatMap((dialect) => {
      const find = (version: RelationshipRecord) => findKeyFault({ target, model, dialect }, version)?.reason;
      const reason = find(relationship);
      if (!reason) return [];
      // A column that is no longer to be empty only costs the key this action.
      const lostActions = standing && find(standing) ? listEmptyingActions(standing) : [];
      const stands = standing && !find(omit(standing, lostActions));
      return [[dialect, { reason, ...(stands && { lostActions }) }] as const];
    });
    return faults.length > 0 ? Object.fromEntries(faults) : undefined;
  };
  function* mark(model: Model, change: (item: RelationshipRecord) => RelationshipRecord): Sliced<Model> {
    if (!model.relationships) return model;
    return { ...model, relationships: yield* mapListInSlices(model.relationships, change) };
  }
  const [before, now] = [left, right].map(({ model }) => indexById(model.relationships));
  const byName = Map.groupBy(left.model.relationships ?? [], nameInSmallLetters);

  const old = yield* mark(models.old, (relationship) => {
    const keyFaults = findFaults(left.model, before?.get(relationship.id) ?? relationship);
    if (!keyFaults) return relationship;

    // A key of this name may also be that of another relationship.
    const namesakes = byName.get(nameInSmallLetters(relationship)) ?? [];
    const mayStand = relationship.isActivated !== false && namesakes.length < 2;
    return { ...relationship, keyFaults, ...(mayStand && { mayStand }) };
  });
  // The keys of half-finished relationships still have the names that these had when they were whole.
  const halfFinished = new Set(old.relationships?.flatMap((each) => (each.mayStand ? each.childCollection : [])));
  const present = yield* mark(models.new, (relationship) => {
    const given = now?.get(relationship.id) ?? relationship;
    const keyFaults = findFaults(right.model, given, before?.get(relationship.id));
    if (keyFaults) return { ...relationship, keyFaults };

    const mayStand =
      halfFinished.has(relationship.childCollection) && isDefaultRelationshipName(getNameInDatabase(relationship));
    return mayStand ? { ...relationship, mayStand } : relationship;
  });
  return { old, new: present };
}
