/*
 * Turns the keys that a container level declares into descriptors at the end of its first tab. The
 * keyword of the name input links the two steps: it is written when a key is expanded and looked
 * up before, so expanding a level twice adds nothing.
 */
import type { ContainerLevelKey, LevelConfig } from '../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';

/** Adds inputs for the keys that a container declares, except for those that are on its first tab already. */
export const expandContainerLevelKeys = (level: LevelConfig): LevelConfig => {
  const [firstTab, ...otherTabs] = level;
  // Only the name input counts: a tab that has `sortName` but no `sortType` gets nothing for that
  // key.
  const missing = (firstTab?.containerLevelKeys ?? []).filter(
    (key) => !firstTab?.structure.some(({ fieldKeyword }) => fieldKeyword === nameKeyword(key)),
  );
  if (!firstTab || missing.length === 0) return level;

  return [{ ...firstTab, structure: [...firstTab.structure, ...getContainerKeysProperties(missing)] }, ...otherTabs];
};

/** A heading, a name and a type for each key. */
export const getContainerKeysProperties = (keys: readonly ContainerLevelKey[]): readonly PropertyDescriptor[] =>
  keys.flatMap((key): readonly PropertyDescriptor[] => [
    { fieldName: key.labelName, fieldType: 'empty', changeAction: '' },
    {
      fieldName: key.fieldName,
      ...(key.fieldNameFull && { propertyNameFull: key.fieldNameFull }),
      fieldKeyword: nameKeyword(key),
      fieldType: key.fieldType,
      changeAction: 'renameContainerKey',
    },
    {
      fieldName: key.typeName,
      ...(key.typeNameFull && { propertyNameFull: key.typeNameFull }),
      fieldKeyword: `${key.fieldKeyword}Type`,
      fieldType: 'select',
      options: key.typeOptions,
      disabled: key.disabledFieldOption ?? false,
      changeAction: 'changeContainerKeyType',
    },
  ]);

/**
 * Shared by the lookup and the new input, which have to agree: `partition` gives `partitionName`.
 */
const nameKeyword = ({ fieldKeyword }: ContainerLevelKey): string => `${fieldKeyword}Name`;
