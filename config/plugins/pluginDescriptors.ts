import type { ContainerLevelKey } from '../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import type { PluginContainerKey, PluginDescriptor } from './pluginTree.ts';

/** The names of the actions that change the properties of a level, its lists and its blocks. */
export interface LevelActions {
  readonly changeAction: string;
  readonly addAction: string;
  readonly removeAction: string;
  readonly moveAction: string;
  readonly changeGroupItemAction: string;
  readonly addBlockAction: string;
  readonly removeBlockAction: string;
  readonly changeBlockItemAction: string;
}

/** Converts a plugin's descriptors to the application's form: with the usual keys, and with the level's actions. */
export const adaptDescriptors = (
  descriptors: readonly PluginDescriptor[],
  actions: LevelActions,
): readonly PropertyDescriptor[] =>
  descriptors.map((descriptor) => adaptDescriptor(renameKeys(descriptor), actions, actions.changeAction));

const adaptDescriptor = (
  descriptor: PropertyDescriptor,
  actions: LevelActions,
  changeAction: string,
): PropertyDescriptor => {
  const { fieldType, fieldKeyword, structure } = descriptor;
  if (fieldType === 'primaryKeySetter') return { changeAction, ...descriptor, isCompositeKey: true };
  if (!structure) return { changeAction, ...descriptor };

  const isGroup = fieldType === 'group';
  const changeMemberAction = isGroup ? actions.changeGroupItemAction : actions.changeBlockItemAction;
  return {
    ...descriptor,
    changeAction,
    addAction: isGroup ? actions.addAction : actions.addBlockAction,
    removeAction: isGroup ? actions.removeAction : actions.removeBlockAction,
    ...(isGroup && { moveAction: actions.moveAction }),
    structure: structure.map((member) =>
      adaptDescriptor({ ...member, parentType: fieldKeyword }, actions, changeMemberAction),
    ),
  };
};

/** Renames `propertyName`, `propertyKeyword` and `propertyType` to `fieldName`, `fieldKeyword` and `fieldType`. */
export const renameKeys = ({
  propertyName,
  propertyKeyword,
  propertyType,
  structure,
  ...descriptor
}: PluginDescriptor): PropertyDescriptor => ({
  ...descriptor,
  ...(propertyName !== undefined && { fieldName: propertyName }),
  ...(propertyKeyword !== undefined && { fieldKeyword: propertyKeyword }),
  fieldType: propertyType ?? descriptor.fieldType ?? 'text',
  ...(structure && { structure: structure.map(renameKeys) }),
});

export const renameContainerKey = ({
  propertyName,
  propertyKeyword,
  propertyType,
  ...key
}: PluginContainerKey): ContainerLevelKey => ({
  ...key,
  fieldName: propertyName,
  fieldKeyword: propertyKeyword,
  fieldType: propertyType,
});

/**
 * Merges the application's properties of a level with those of a plugin. A plugin's descriptor of a known property is
 * merged into the application's, in its place. New ones come behind the one that they follow in the plugin's list. A
 * plugin may describe a property several times, for different conditions: these never replace one another.
 */
export const mergeDescriptors = (
  known: readonly PropertyDescriptor[],
  own: readonly PropertyDescriptor[],
): readonly PropertyDescriptor[] => {
  const merged: PropertyDescriptor[] = [...known];
  const replaced = new Set<PropertyDescriptor>();
  let previous: PropertyDescriptor | undefined;

  for (const descriptor of own) {
    const base = known.find(
      ({ fieldKeyword }) => fieldKeyword !== undefined && fieldKeyword === descriptor.fieldKeyword,
    );
    const added = base ? overlayDescriptor(base, descriptor) : descriptor;
    if (base && !replaced.has(base)) {
      merged.splice(merged.indexOf(base), 1, added);
      replaced.add(base);
    } else {
      merged.splice(previous ? merged.indexOf(previous) + 1 : merged.length, 0, added);
    }
    previous = added;
  }
  return merged;
};

/**
 * The application's action stays, since it belongs to the property. So does the coupling of names, unless they are
 * chosen from a list.
 */
export const overlayDescriptor = (base: PropertyDescriptor, own: PropertyDescriptor): PropertyDescriptor => {
  const { changeAction, fieldType, addAction, removeAction, moveAction } = base;
  if (base.structure && own.structure) {
    const structure = mergeDescriptors(base.structure, own.structure);
    return { ...base, ...own, structure, changeAction, fieldType, addAction, removeAction, moveAction };
  }

  const isSameInput = own.fieldType === fieldType || (fieldType === 'coupled' && own.fieldType !== 'select');
  return isSameInput ? { ...base, ...own, changeAction, fieldType } : { ...own, changeAction };
};
