import { getAssociatedId, getNewGuid, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';

/** The id of an object that is read into a model: the same for whoever reads one of this name. */
export const getIdFromName = (model: Model, list: string, path: readonly string[]): Id =>
  getAssociatedId(`${list} ${path.join('.').toLowerCase()}`, model.id);

/** The same for a container that no file has, and that is created for what comes from it. */
export const getIdOfNewContainer = (model: Model, name: string): Id => {
  const id = getIdFromName(model, 'buckets', ['', name]);
  return indexById(model.buckets).has(id) ? getNewGuid() : id;
};
