import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import type { Model } from '../../../../model/model.ts';
import { omit, ownValue, recordOrEmpty, textOf } from '../../../../model/objects.ts';
import type { RelationshipRecord } from '../../../../model/relationship.ts';
import type { Delta } from '../../../delta/delta.ts';

/**
 * The delta with the foreign keys that this dialect takes. If a key was changed into something that isn't one, the old
 * one stays until the new one is finished, since the database has it, maybe without an action.
 */
export const judgeKeys = (delta: Delta, dialect: string): Delta => {
  const judge = (relationship: RelationshipRecord): RelationshipRecord => {
    const keyFault = textOf(ownValue(recordOrEmpty(relationship.keyFaults), dialect));
    const unmarked = omit(relationship, ['keyFaults', 'standsIn']);
    return keyFault ? { ...unmarked, keyFault } : unmarked;
  };
  const old = mapList(delta.old.relationships ?? [], judge);
  const present = mapList(delta.new.relationships ?? [], (relationship) => {
    const judged = judge(relationship);
    const standing = indexById(old).get(relationship.id);
    const stands = [relationship.standsIn].flat().includes(dialect) && relationship.isActivated !== false;
    return stands && standing && !standing.keyFault
      ? { ...withoutActions(standing, relationship.lostActions), unfinished: judged.keyFault }
      : judged;
  });
  const withKeys = (model: Model, relationships: readonly RelationshipRecord[]): Model => ({ ...model, relationships });
  const find = (changed: readonly RelationshipRecord[], judged: readonly RelationshipRecord[]) =>
    changed.flatMap(({ id }) => indexById(judged).get(id) ?? []);
  return {
    ...delta,
    old: withKeys(delta.old, old),
    new: withKeys(delta.new, present),
    relationships: { old: find(delta.relationships.old, old), new: find(delta.relationships.new, present) },
  };
};

/** Notes which actions the foreign key can't have any more. */
export const withoutActions = (relationship: RelationshipRecord, lostActions: unknown): RelationshipRecord =>
  Array.isArray(lostActions) && lostActions.length > 0
    ? { ...relationship, ...Object.fromEntries(lostActions.map((each) => [each, 'NO ACTION'])), lostActions }
    : relationship;
