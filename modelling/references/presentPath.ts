import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isReference } from '../navigation.ts';

/** An entity may have come to follow another definition since a path into it was copied. */
export const throughPresentDefinition = ({ collections }: Model, path: IdPath): IdPath => {
  const entity = indexById(collections).get(path[0] ?? '');
  return isReference(entity) && entity?.ref && path.length > 2 ? path.with(1, entity.ref) : path;
};
