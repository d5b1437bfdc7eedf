import type { ReferenceType, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { mapListedTrees } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { textOf } from '../../model/objects.ts';
import { type ChangeItem, mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { getDefinitionsBlock } from '../structure.ts';
import { createRefText } from './definitions.ts';

/** The names that lead to a definition from its block, or to a field from its entity. */
export const getReferenceNames = (model: Model, refIdPath: IdPath): readonly string[] => {
  const first = getDefinitionsBlock(model, refIdPath) ? 2 : 0;
  const paths = refIdPath.map((_id, index) => refIdPath.slice(0, index + 1)).slice(first);
  // Below a reference, the path leads through the definition, whose name isn't part of the names.
  const isDefinition = (path: IdPath): boolean => {
    const parent = getItemByPath(model, path.slice(0, -1));
    return isReference(parent) && parent?.ref === path.at(-1);
  };

  return paths
    .filter((path) => !isDefinition(path))
    .map((path) => nameOf(getItemByPath(model, path)) || placeOf(model, path));
};

/** References to other files contain the names there, which don't change here. */
export const namedHere: readonly ReferenceType[] = ['internal', 'model', 'collectionReference'];

/**
 * Updates the names in `$ref` after items were renamed: in all references that lead to these items or into them, or in
 * every reference when no ids are given.
 */
export const updateReferenceNames = (model: Model, renamedIds?: ReadonlySet<Id>): Model => {
  const update: ChangeItem = (item) => {
    const { refType, refIdPath = [] } = item;
    if (!isReference(item) || !refType || !namedHere.includes(refType)) return item;
    if (renamedIds && !refIdPath.some((id) => renamedIds.has(id))) return item;
    if (!getItemByPath(model, refIdPath)) return item;

    const $ref = createRefText(refType, getReferenceNames(model, refIdPath));
    return $ref === item.$ref ? item : { ...item, $ref };
  };
  const { definitions } = model;

  return {
    ...mapListedTrees(model, (item) => mapPropertiesWithDefinitions(item, update)),
    ...(definitions?.properties && {
      definitions: { ...definitions, properties: mapPropertiesWithDefinitions(definitions.properties, update) },
    }),
  };
};

const nameOf = (item: TreeItem | undefined): string => (item && (getNameInDatabase(item) || textOf(item.choice))) ?? '';

/** Items of an array and alternatives of a choice have no names. */
const placeOf = (model: Model, path: IdPath): string => {
  const index = getItemByPath(model, path.slice(0, -1))?.properties?.findIndex(({ id }) => id === path.at(-1)) ?? -1;

  return index < 0 ? '' : String(index);
};
