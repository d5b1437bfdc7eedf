import type { IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { getOpenTabs } from '../../store/openTabs.ts';

/** The path of the root of the tree that is shown: the object of the tab, its definitions, or those of the model. */
export const findTreeInFront = (state: Parameters<typeof getOpenTabs>[0]): IdPath | undefined => {
  const { id, collections, definitions, externalDefinitions } = state.mainModel;
  const { shown, modelPage } = getOpenTabs(state);
  if (shown?.page === 'schema') return [shown.id];
  if (shown) {
    const own = shown.page === 'internaldefinitions' ? indexById(collections).get(shown.id)?.definitions : undefined;
    return own && [shown.id, own.id];
  }

  if (modelPage === 'modeldefinitions') return definitions && [id, definitions.id];
  return modelPage === 'externaldefinitions' && externalDefinitions ? [id, externalDefinitions.id] : undefined;
};
