import { indexById } from '../../../../../model/indexById.ts';
import type { KeyFault } from '../../../../../model/namedProperties.ts';
import { isTextList, ownValue, recordOrEmpty, textOf } from '../../../../../model/objects.ts';
import type { RelationshipRecord } from '../../../../../model/relationship.ts';
import { type Delta, mapObjects } from '../../../../delta/delta.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';

/**
 * The delta with the foreign keys that this dialect takes. If a key was changed into something that isn't one, the old
 * one stays until the new one is finished, since the database has it, maybe without an action.
 */
export const judgeKeys = (delta: Delta, dialect: string): Delta => {
  const judge = (
    { keyFaults, ...relationship }: RelationshipRecord,
    existing?: RelationshipRecord,
  ): RelationshipRecord => {
    const fault = recordOrEmpty(ownValue(recordOrEmpty(keyFaults), dialect));
    const [reason, lostActions] = [textOf(fault['reason']), fault['lostActions']];
    if (!reason) return relationship;
    return isTextList(lostActions) && existing && !existing.keyFault && isItemActivated(relationship)
      ? withoutActions(existing, { reason, lostActions })
      : { ...relationship, keyFault: { reason } };
  };
  const judged = mapObjects(delta, 'old', { relationships: (relationship) => judge(relationship) });
  const before = indexById(judged.old.relationships);
  return mapObjects(judged, 'new', {
    relationships: (relationship) => judge(relationship, before.get(relationship.id)),
  });
};

/** The existing foreign key, as it stands for one that has this fault. */
export const withoutActions = (relationship: RelationshipRecord, keyFault: Required<KeyFault>): RelationshipRecord => ({
  ...relationship,
  ...Object.fromEntries(keyFault.lostActions.map((each) => [each, 'NO ACTION'])),
  keyFault,
});
