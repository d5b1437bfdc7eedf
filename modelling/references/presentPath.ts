import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { mapPropertiesWithDefinitions, withDifferences } from '../../model/treeWalks.ts';
import { isReference } from '../navigation.ts';

/** Updates the path into an entity whose definition may have changed since the path was copied. */
export const throughPresentDefinition = ({ collections }: Model, path: IdPath): IdPath => {
  const entity = indexById(collections).get(path[0] ?? '');
  return isReference(entity) && entity?.ref && path.length > 2 ? path.with(1, entity.ref) : path;
};

/**
 * Redirects references to the model's own polyglot definitions. Models derived from the same one have the same
 * definitions, each in a block of its own.
 */
export const toOwnDefinitions = <Item extends TreeItem>(model: Model, item: Item): Item => {
  const blocks = [model.definitions, model.externalDefinitions, model.vodaravoDefinitions];
  const findOwnPath = (path: IdPath): IdPath => {
    const [ownerId = '', blockId, definitionId = ''] = path;
    if (ownerId === model.id || indexById(model.collections).has(ownerId)) return path;

    const block =
      blocks.find((each) => each?.id === blockId) ??
      blocks.find((each) => indexById(each?.properties).has(definitionId));
    return block ? [model.id, block.id, ...path.slice(2)] : path;
  };
  const change = <Any extends TreeItem>(each: Any): Any => {
    const { refIdPath } = each;
    const ownPath = isReference(each) && refIdPath && refIdPath.length > 2 ? findOwnPath(refIdPath) : refIdPath;
    return ownPath === refIdPath ? each : { ...each, refIdPath: ownPath };
  };
  return mapPropertiesWithDefinitions(item, withDifferences(change));
};
