import { indexById } from '../../../../model/indexById.ts';
import { getProperty, ownValue, recordOrEmpty, textOf } from '../../../../model/objects.ts';
import type { RelationshipRecord } from '../../../../model/relationship.ts';
import { type Delta, mapObjects } from '../../../delta/delta.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';

/**
 * The delta with the foreign keys that this dialect takes. If a key was changed into something that isn't one, the old
 * one stays until the new one is finished, since the database has it, maybe without an action.
 */
export const judgeKeys = (delta: Delta, dialect: string): Delta => {
  const judge = (
    { keyFaults, ...relationship }: RelationshipRecord,
    standing?: RelationshipRecord,
  ): RelationshipRecord => {
    const fault = recordOrEmpty(ownValue(recordOrEmpty(keyFaults), dialect));
    const keyFault = textOf(getProperty(fault, 'reason'));
    if (!keyFault) return relationship;
    const lostActions = getProperty(fault, 'lostActions');
    return Array.isArray(lostActions) && standing && !standing.keyFault && isItemActivated(relationship)
      ? { ...withoutActions(standing, lostActions), unfinished: keyFault }
      : { ...relationship, keyFault };
  };
  const judged = mapObjects(delta, 'old', { relationships: (relationship) => judge(relationship) });
  const before = indexById(judged.old.relationships);
  return mapObjects(judged, 'new', {
    relationships: (relationship) => judge(relationship, before.get(relationship.id)),
  });
};

/** Notes which actions the foreign key can't have any more. */
export const withoutActions = (relationship: RelationshipRecord, lostActions: readonly string[]): RelationshipRecord =>
  lostActions.length > 0
    ? { ...relationship, ...Object.fromEntries(lostActions.map((each) => [each, 'NO ACTION'])), lostActions }
    : relationship;
