import { memoize } from '../../common/memoize.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { relationshipActions } from '../../config/plugins/levelActions.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isBlank, isRecord, omit, pick } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';

// Files and plugins' code have the single values that a plugin or a person adds to relationships in `customProperties`.
// In an open model they are properties like all others, which conditions, defaults and checks find.

/** As an open model has it. What no descriptor declares stays where it is. */
export const spreadCustomProperties = (target: TargetConfigs, relationship: RelationshipRecord): RelationshipRecord => {
  const { customProperties, ...own } = relationship;
  if (!isRecord(customProperties)) return relationship;

  const declared = pick(customProperties, getCustomKeywords(target));
  if (isBlank(declared)) return relationship;

  const others = omit(customProperties, getCustomKeywords(target));
  return { ...declared, ...own, ...(!isBlank(others) && { customProperties: others }) };
};

/** As a file has it. */
export const gatherCustomProperties = (target: TargetConfigs, relationship: RelationshipRecord): RelationshipRecord => {
  const declared = pick(relationship, getCustomKeywords(target));
  if (isBlank(declared)) return relationship;

  const customProperties = { ...relationship.customProperties, ...declared };
  return { ...omit(relationship, getCustomKeywords(target)), customProperties };
};

/** What a plugin adds to relationships: ON DELETE, say. */
export const getCustomKeywords = memoize((target: TargetConfigs): readonly string[] =>
  getConfigStructureByItemAndCategory({ target, item: {}, category: 'relationship' })
    .filter(({ changeAction, structure }) => changeAction === relationshipActions.changeAction && !structure)
    .flatMap(({ fieldKeyword }) => fieldKeyword ?? []),
);
