/*
 * Looks up the item at a path together with its root, its parent and, for a reference, the
 * definition behind it.
 */
import type { DependencyContext } from '../config/descriptors/checkDependency.ts';
import type { TargetConfigs } from '../config/target.ts';
import type { IdPath } from '../model/ids.ts';
import type { Model } from '../model/model.ts';
import { getDefinitionByReference, getItemByPath, isReference } from './navigation.ts';

/** The surroundings of the item at a path, which conditions of descriptors may ask for. */
export const getDependencyContext = ({
  target,
  model,
  path,
}: {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly path: IdPath;
}): DependencyContext => {
  const item = getItemByPath(model, path);

  // With a path of one id, root and objectRoot come from the same lookup and parent is undefined.
  // An item that isn't found gets no definition either.
  return {
    target,
    model,
    root: getItemByPath(model, path.slice(0, 1)),
    parent: path.length > 1 ? getItemByPath(model, path.slice(0, -1)) : undefined,
    objectRoot: item,
    definition: item && isReference(item) ? getDefinitionByReference(item, model, 'shown') : undefined,
  };
};
