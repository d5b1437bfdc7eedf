import type { TreeItem } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import { indexById } from '../model/indexById.ts';
import type { ItemCategory } from '../model/itemKinds.ts';
import type { Model } from '../model/model.ts';
import { getItemByPath, isReference } from './navigation.ts';
import { getPolyglotItemCategory } from './references/polyglot.ts';

/** The category of the item at a path. */
export const getItemCategory = (model: Model, path: IdPath): ItemCategory => {
  const [first = model.id, ...below] = path;
  if (below.length === 0) return getRootCategory(model, first);

  const inPolyglotEntity = getPolyglotItemCategory(model, path);
  if (inPolyglotEntity) return inPolyglotEntity;

  const above = path.slice(0, -1);
  if (isReference(getItemByPath(model, above))) return 'referenceRoot';
  // The first id alone may be the model's, which is no reference.
  const passesReference = above.some(
    (_id, index) => index > 0 && isReference(getItemByPath(model, path.slice(0, index))),
  );
  if (passesReference) return 'reference';

  return getBelowCategory(getItemByPath(model, path));
};

const getRootCategory = (model: Model, id: string): ItemCategory => {
  const entity = indexById(model.collections).get(id);
  if (entity) return entity.parentCollection ? 'nestedCollection' : 'collection';
  if (indexById(model.views).has(id)) return 'view';
  if (indexById(model.buckets).has(id)) return 'bucket';
  // An edge of a graph has the id of its relationship. Paths to its fields begin with that id, too.
  if (indexById(model.relationships).has(id)) return 'relationship';
  if (indexById(model.graphConnections).has(id)) return 'graphConnection';
  if (indexById(model.decorativeSymbols).has(id)) return 'decorativeSymbol';

  return indexById(model.diagramViews).has(id) ? 'diagramView' : 'model';
};

const getBelowCategory = (item: TreeItem | undefined): ItemCategory => {
  if (item?.type === 'definitions') return 'definitions';

  return item?.isPatternField === true ? 'patternField' : 'field';
};
