import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getEntityOfKeys, type Owner } from './owner.ts';

/** Whose fields a key is chosen from. A container's key is made of fields of all that is in it. */
export const getEntitiesOfKeys = (model: Model, owner: Owner, descriptor: PropertyDescriptor): readonly Id[] => {
  const { fieldKeyword: keyword = '', dataToLoad } = descriptor;
  const [id = ''] = owner.selected.path;
  if (dataToLoad === 'viewOn') return [indexById(model.views).get(id)?.viewOn ?? ''].filter(Boolean);

  return owner.selected.category === 'bucket'
    ? (model.collections ?? []).filter(({ bucketId }) => bucketId === id).map((entity) => entity.id)
    : [getEntityOfKeys(owner, keyword)].filter(Boolean);
};

/** How many fields the key can have. Some containers take as many from each of their entities. */
export const getMostParts = ({ templateOptions = {} }: PropertyDescriptor, entityCount: number): number => {
  const { maxFields, maxField = 0, countStrategy } = templateOptions;
  if (maxFields !== undefined) return maxFields;
  return maxField > 0 ? maxField * (countStrategy === 'byCollection' ? entityCount : 1) : Infinity;
};
