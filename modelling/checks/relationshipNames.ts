/*
 * Keeps the marks on relationship names and codes right after an edit, without judging every
 * relationship by the target's rules again. Repeats are counted over the whole list, because one
 * edit can create or end a clash for relationships that weren't edited. The rules themselves are
 * applied only to edited relationships and to those that have just stopped being repeated.
 */
import { checkFeature } from '../../config/features/features.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { validate } from '../../config/values/checks/validate.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { duplicateMark } from './checkNames.ts';
import { getMark, mergeErrors } from './itemErrors.ts';

/** Marks the names that several relationships have, and those of the edited ones that break the target's rules. */
export const checkRelationshipNames = (
  target: TargetConfigs,
  relationships: readonly RelationshipRecord[],
  editedIds: ReadonlySet<Id> = new Set(),
): readonly RelationshipRecord[] => {
  const keywords = ['name', 'code'] as const;
  const checks = keywords.map((keyword) => findRepeated(target, relationships, keyword));

  return mapList(relationships, (relationship) => {
    const found = keywords.flatMap((keyword, index) => {
      // Read from the old mark, so the caller has to pass relationships that still carry the marks
      // of the last check.
      const wasRepeated = getMark(relationship, 'relationship', keyword) === duplicateMark;
      // A repeat that is already marked needs no change. A new one gets the duplicate mark without
      // a look at the target's rules.
      if (checks[index]?.(relationship)) return wasRepeated ? [] : [[keyword, duplicateMark]];
      // All others were judged when they got their names.
      return wasRepeated || editedIds.has(relationship.id) ? [[keyword, checkName(target, relationship, keyword)]] : [];
    });
    // Without findings the same record is returned, so it can still be compared by identity.
    return found.length > 0 ? mergeErrors(relationship, 'relationship', Object.fromEntries(found)) : relationship;
  });
};

/** Edges of a graph may share a name as long as they join other entities: people and films both win awards. */
export const getNameGroup = (
  target: TargetConfigs,
  { level, parentCollection, childCollection }: Partial<RelationshipRecord>,
): string => (level === 'entity' && checkFeature(target, 'graphDB') ? `${parentCollection} ${childCollection}` : '');

const findRepeated = (
  target: TargetConfigs,
  relationships: readonly RelationshipRecord[],
  keyword: 'name' | 'code',
): ((relationship: RelationshipRecord) => boolean) => {
  // On a graph target, `wins` from people to awards and `wins` from films to awards give two keys,
  // each counted once. Elsewhere the group is empty, so both give the same key and count as
  // repeated.
  const keyOf = (relationship: RelationshipRecord): string =>
    `${getNameGroup(target, relationship)}\n${relationship[keyword]}`;
  // Relationships with an empty name or code are left out, or all those without a code would be
  // repeats of each other.
  const counts = Map.groupBy(
    relationships.filter((each) => each[keyword]),
    keyOf,
  );
  return (relationship) => (counts.get(keyOf(relationship))?.length ?? 0) > 1;
};

const checkName = (target: TargetConfigs, relationship: RelationshipRecord, keyword: 'name' | 'code'): unknown => {
  const descriptors = getConfigStructureByItemAndCategory({ target, item: {}, category: 'relationship' });
  const descriptor = descriptors.find(({ fieldKeyword }) => fieldKeyword === keyword);
  // A target that doesn't describe this property has no rule to break, so the result is the same
  // as for a valid value.
  if (!descriptor) return false;

  const value = relationship[keyword];
  return validate({ target, descriptor, data: relationship, value, category: 'relationship' })[keyword] ?? false;
};
