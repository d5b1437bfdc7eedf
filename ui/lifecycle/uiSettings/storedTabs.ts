import { indexById } from '../../../model/indexById.ts';
import { isRecord, isTextList, listRows, pick, recordOrEmpty, textOf } from '../../../model/objects.ts';
import type { CentralPaneState } from '../../store/centralPane.ts';
import { getOpenTabs } from '../../store/openTabs.ts';
import type { WindowState } from '../../store/state.ts';

/** In front of a model's own pages there is no object. */
const noObject = -1;

/** The open tabs in the form in which every version keeps them. */
export const toStoredTabs = (state: Pick<WindowState, 'centralPane' | 'mainModel'>) => {
  const { topTabs, shown, modelPage } = getOpenTabs(state);
  const diagramViews = indexById(state.mainModel.diagramViews);
  const { collection = [], diagramView = [] } = Object.groupBy(
    Object.entries(state.centralPane.bottomTabs.objects),
    ([id]) => (diagramViews.has(id) ? 'diagramView' : 'collection'),
  );
  return {
    id: shown?.id ?? noObject,
    topTabs: topTabs.map((tab) => pick(tab, ['id', 'name', 'type'])),
    bottomTabs: {
      model: { active: modelPage },
      collection: Object.fromEntries(collection),
      diagramView: Object.fromEntries(diagramView),
    },
  };
};

/** Nothing where they can't be read. */
export const readStoredTabs = (stored: unknown): CentralPaneState | undefined => {
  const { id, topTabs, bottomTabs } = recordOrEmpty(stored);
  const { model, objects, collection, diagramView } = recordOrEmpty(bottomTabs);
  // Version 0.1.0 had a form of its own.
  const page = textOf(model) ?? textOf(recordOrEmpty(model)['active']);
  const ids = isTextList(topTabs) ? topTabs : listRows(topTabs).map((tab) => tab['id']);
  if (page === undefined || !isTextList(ids)) return undefined;

  const pages = Object.entries(Object.assign({}, ...[objects, collection, diagramView].filter(isRecord)) as object);
  return {
    ...(typeof id === 'string' && { id }),
    topTabs: ids,
    bottomTabs: {
      model: page.toLowerCase(),
      objects: Object.fromEntries(pages.map(([object, name]) => [object, String(name).toLowerCase()])),
    },
  };
};
