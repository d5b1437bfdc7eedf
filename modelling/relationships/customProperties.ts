import { memoize } from '../../common/memoize.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { relationshipActions } from '../../config/plugins/levelActions.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isBlank, isRecord, omit, pick } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';

// In files, and for the code of plugins, the properties that a plugin or a person adds to relationships are in
// `customProperties`. In an open model they stand on the relationship itself, where conditions, defaults and checks
// find them.

/** Converts a relationship from a file for the open model. Undeclared properties stay in `customProperties`. */
export const spreadCustomProperties = (target: TargetConfigs, relationship: RelationshipRecord): RelationshipRecord => {
  const { customProperties, ...own } = relationship;
  if (!isRecord(customProperties)) return relationship;

  const declared = pick(customProperties, getCustomKeywords(target));
  if (isBlank(declared)) return relationship;

  const others = omit(customProperties, getCustomKeywords(target));
  return { ...declared, ...own, ...(!isBlank(others) && { customProperties: others }) };
};

/** Converts a relationship of the open model for a file. */
export const gatherCustomProperties = (target: TargetConfigs, relationship: RelationshipRecord): RelationshipRecord => {
  const declared = pick(relationship, getCustomKeywords(target));
  if (isBlank(declared)) return relationship;

  const customProperties = { ...relationship.customProperties, ...declared };
  return { ...omit(relationship, getCustomKeywords(target)), customProperties };
};

/** The keywords of the properties that a plugin adds to relationships, such as ON DELETE. */
export const getCustomKeywords = memoize((target: TargetConfigs): readonly string[] =>
  getConfigStructureByItemAndCategory({ target, item: {}, category: 'relationship' })
    .filter(({ changeAction, structure }) => changeAction === relationshipActions.changeAction && !structure)
    .flatMap(({ fieldKeyword }) => fieldKeyword ?? []),
);
