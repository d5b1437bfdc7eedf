/*
 * Translates the open tabs between the window's state and the form that is saved with a model's
 * settings. Writing looks each tab up in the model and sorts the chosen pages by whether their
 * object is a diagram view. Reading has no model at hand: it merges those groups again and accepts
 * two layouts, so the ids it returns may name objects that no longer exist.
 */
import { indexById } from '../../../model/indexById.ts';
import { isRecord, isTextList, listRows, recordOrEmpty, textOf } from '../../../model/objects.ts';
import type { CentralPaneState } from '../../store/centralPane.ts';
import type { WindowState } from '../../store/state.ts';
import { findObject } from '../../store/tabObjects.ts';

/** In front of a model's own pages there is no object. */
const noObject = -1;

/** The open tabs in the form in which every version keeps them. */
export const toStoredTabs = ({ centralPane, mainModel }: Pick<WindowState, 'centralPane' | 'mainModel'>) => {
  const { id, topTabs, bottomTabs } = centralPane;
  const diagramViews = indexById(mainModel.diagramViews);
  // Object.groupBy leaves out a group without members, hence the empty defaults.
  const { collection = [], diagramView = [] } = Object.groupBy(Object.entries(bottomTabs.objects), ([object]) =>
    diagramViews.has(object) ? 'diagramView' : 'collection',
  );
  return {
    id: id !== undefined && findObject(mainModel, id) ? id : noObject,
    topTabs: topTabs.flatMap((tab) => {
      const object = findObject(mainModel, tab);
      return object ? { id: tab, ...object } : [];
    }),
    bottomTabs: {
      model: { active: bottomTabs.model },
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
  // One tab without a text id makes the whole unreadable, and restoreUiSettings then shows a first
  // page instead.
  if (page === undefined || !isTextList(ids)) return undefined;

  // Only records are merged, since Object.assign would copy a text sign by sign. For an id in
  // several groups the last one wins.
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
