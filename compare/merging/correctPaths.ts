import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isSamePath } from '../../modelling/itemPaths.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../../modelling/navigation.ts';
import { mapIdPaths } from '../../modelling/polyglot/mapIdPaths.ts';

/**
 * Between an entity and a field there may be a definition on one side, and another or none on the other. Each path that
 * led to a field on its side leads to the same field in the merged model.
 */
export const correctPaths = (model: Model): Model => mapIdPaths(model, createPathCorrection(model));

export const createPathCorrection = (model: Model): ((path: IdPath) => IdPath) => {
  const roots = [model.collections, model.views, model.graphConnections].map((list) => indexById<TreeItem>(list));
  return (path) => {
    const [first = '', second = ''] = path;
    const root = roots.find((list) => list.has(first))?.get(first);
    // Nearly all paths lead to a field right below its entity, or aren't paths at all.
    if (path.length < 2 || (!root && first !== model.id)) return path;
    if (path.length === 2 && !isReference(root) && indexById(root?.properties).has(second)) return path;

    const length = root ? 1 : 3;
    const found = findPath(model, path.slice(0, length), path.slice(length));
    return found && !isSamePath(found, path) ? found : path;
  };
};

/** Answers nothing where no way leads to the field. */
const findPath = (model: Model, reached: IdPath, steps: IdPath): IdPath | undefined => {
  if (steps.length === 0) return reached;

  const item = getItemByPath(model, reached);
  if (!item || item.id !== reached.at(-1)) return undefined;
  if (!isReference(item)) return findPathInside(model, { item, reached, steps });

  const definition = getDefinitionByReference(item, model, 'stored');
  if (!definition) return undefined;
  const inDefinition = [...reached, definition.id];
  const content = getItemByPath(model, inDefinition);
  // No field could be marked as an end of a relationship behind two references.
  if (!content || isReference(content)) return undefined;
  if (steps[0] === definition.id) return findPath(model, inDefinition, steps.slice(1));
  return findPathInside(model, { item: content, reached: inDefinition, steps });
};

interface Place {
  readonly item: TreeItem;
  readonly reached: IdPath;
  readonly steps: IdPath;
}

/** A step that the item doesn't know was a definition, or a block of definitions, on the other side: it is skipped. */
const findPathInside = (model: Model, { item, reached, steps }: Place): IdPath | undefined => {
  const [next = '', ...rest] = steps;
  const { definitions } = item;
  const isIn = (holder: TreeItem | undefined, id: Id = ''): boolean => indexById(holder?.properties).has(id);
  if (isIn(item, next) || definitions?.id === next) return findPath(model, [...reached, next], rest);
  if (definitions && isIn(definitions, rest[0])) return findPath(model, [...reached, definitions.id], rest);
  return rest.length > 0 ? findPathInside(model, { item, reached, steps: rest }) : undefined;
};
