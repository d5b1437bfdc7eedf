import type { Entity } from '../../model/entity.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getChildren, getParentPath } from '../edits/fieldTree.ts';
import { nameInSmallLetters } from '../items/idToNames.ts';
import { getItemByPath, isReference } from '../navigation.ts';

/**
 * The entity, or the field in it, that has the same names in another model: those of its schema, its table and its
 * columns. Nothing if that isn't clear.
 */
export const findByNames = (source: Model, path: IdPath, model: Model): IdPath | undefined => {
  const [entityId = '', ...below] = path;
  const entity = indexById(source.collections).get(entityId);
  const [found, ...others] = (model.collections ?? []).filter(
    (each) =>
      entity &&
      nameInSmallLetters(each) === nameInSmallLetters(entity) &&
      nameContainer(model, each) === nameContainer(source, entity),
  );
  if (!found || others.length > 0) return undefined;

  return below.reduce<IdPath | undefined>(
    (holder, _, place) => {
      const at = path.slice(0, place + 2);
      const item = getItemByPath(source, at);
      // Below a reference stands its definition, which has no name there.
      if (!holder || isReference(getItemByPath(source, at.slice(0, -1)))) return holder;
      const name = item && nameInSmallLetters(item);
      const field = name && getChildren(model, holder).find((each) => nameInSmallLetters(each) === name);
      return field ? [...getParentPath(model, holder), field.id] : undefined;
    },
    [found.id],
  );
};

const nameContainer = ({ buckets }: Model, { bucketId = '' }: Entity): string =>
  nameInSmallLetters(indexById(buckets).get(bucketId) ?? { name: '' });
