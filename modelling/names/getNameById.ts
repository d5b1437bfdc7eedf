import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getItemById } from '../fieldIndex.ts';
import { getName } from '../items/idToNames.ts';

/** The current name of an item, wherever it is in the model. */
export const getNameById = (model: Model, id: Id): string | undefined => {
  const item = getItemById(model, id) ?? indexById(model.diagramViews).get(id);

  return item && getName(item);
};
