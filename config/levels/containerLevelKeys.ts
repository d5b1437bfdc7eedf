import type { ConfigTab, ContainerLevelKey, LevelConfig } from '../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';

/** Adds the inputs of the keys that a container declares, unless its first tab has them already. */
export const expandContainerLevelKeys = (level: LevelConfig): LevelConfig => {
  const [firstTab, ...otherTabs] = level;
  if (!firstTab?.containerLevelKeys?.length || hasKeyInputs(firstTab)) return level;

  const structure = [...firstTab.structure, ...getContainerKeysProperties(firstTab.containerLevelKeys)];
  return [{ ...firstTab, structure }, ...otherTabs];
};

/** A heading, a name and a type for each key. */
export const getContainerKeysProperties = (keys: readonly ContainerLevelKey[]): readonly PropertyDescriptor[] =>
  keys.flatMap((key): readonly PropertyDescriptor[] => [
    { fieldName: key.labelName, fieldType: 'empty', changeAction: '' },
    {
      fieldName: key.fieldName,
      fieldKeyword: nameKeyword(key),
      fieldType: key.fieldType,
      changeAction: 'renameContainerKey',
    },
    {
      fieldName: key.typeName,
      fieldKeyword: `${key.fieldKeyword}Type`,
      fieldType: 'select',
      options: key.typeOptions,
      disabled: key.disabledFieldOption ?? false,
      changeAction: 'changeContainerKeyType',
    },
  ]);

const nameKeyword = ({ fieldKeyword }: ContainerLevelKey): string => `${fieldKeyword}Name`;

const hasKeyInputs = ({ structure, containerLevelKeys = [] }: ConfigTab): boolean =>
  structure.some(({ fieldKeyword }) => containerLevelKeys.some((key) => nameKeyword(key) === fieldKeyword));
