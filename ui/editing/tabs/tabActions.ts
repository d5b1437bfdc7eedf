import { checkFeature } from '../../../config/features/features.ts';
import type { Id } from '../../../model/ids.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { getSelectedBoxIds, getSelectedItems, setSelectedObject } from '../selection/selectObjects.ts';
import { modelPageShown, topTabsClosed, topTabShown } from '../../store/centralPane.ts';
import { getOpenTabs, isPageOf } from '../../store/openTabs.ts';
import { selectionChanged } from '../../store/selection.ts';
import { findObject } from '../../store/tabObjects.ts';
import type { WindowState } from '../../store/state.ts';
import { getSnippet } from '../../../config/registry/snippets.ts';
import { findSourcePath } from '../../../modelling/references/definitionSources.ts';

interface ShownTab {
  readonly id: Id;
  /** The page to show; the one that was last in front when left out. */
  readonly page?: string;
}

/**
 * Opens an entity, a view, a graph connection or a diagram view in a tab of its own, or brings its tab to the front.
 */
export const openTab = ({ id, page }: ShownTab): Thunk =>
  function openTabAction(dispatch, getState) {
    const { mainModel, centralPane, selection } = getState();
    const object = findObject(mainModel, id);
    if (!object) return;

    const diagramPage = checkFeature(getTarget(getState()), 'graphDB') ? 'graphdiagram' : 'diagram';
    const firstPage = object.type === 'diagramView' ? diagramPage : 'schema';
    const wanted = [page, centralPane.bottomTabs.objects[id]];
    const shownPage = wanted.find((each) => isPageOf(object.type, each)) ?? firstPage;
    dispatch(topTabShown({ id, page: shownPage }));
    // On these pages one works with parts of the object, which stay selected. If something else were, keys and panes
    // would change that.
    const isInside = getSelectedItems(selection).every(({ path }) => path.includes(id));
    const category = object.type === 'graphConnection' ? 'relationship' : object.type;
    // Nobody has clicked on it there.
    const isOffered = true;
    if (!isInside || !pagesOfParts.has(shownPage)) dispatch(setSelectedObject({ category, path: [id], isOffered }));
    else if (!selection.isOffered) dispatch(selectionChanged({ ...selection, isOffered }));
  };

const pagesOfParts: ReadonlySet<string> = new Set(['jsonpreview', 'internaldefinitions', 'schema']);

/** Opens what is selected: each entity and view of several boxes, or the one object that the selection lies in. */
export const openSelectedTabs: Thunk = function openSelectedTabsAction(dispatch, getState) {
  const { selection } = getState();
  const boxes = getSelectedBoxIds(selection);
  const [first] = getSelectedItems(selection);
  const ids = boxes.length > 1 ? boxes : (first?.path.slice(0, 1) ?? []);
  for (const id of ids) dispatch(openTab({ id, page: 'schema' }));
};

/** Shows a page of the model: "diagram", "modeldefinitions", … */
export const showModelPage = (page: string): Thunk =>
  function showModelPageAction(dispatch, getState) {
    dispatch(modelPageShown(page));
    const selected = getSelectionOfPage(page, getState());
    if (selected) dispatch(setSelectedObject(selected));
  };

const getSelectionOfPage = (page: string, state: WindowState): SelectedItem | undefined => {
  const { mainModel, selection } = state;
  const { id, definitions, externalDefinitions } = mainModel;
  const { category } = selection.selectedObject;
  if (page === 'externaldefinitions' && externalDefinitions) {
    return { category: 'definitions', path: [id, externalDefinitions.id] };
  }
  if (page === 'definitionsdiagram' && definitions) {
    const source = findSourcePath(getSnippet(getTarget(state), 'definitions').properties ?? [], definitions.properties);
    return { category: source.length > 0 ? 'field' : 'definitions', path: [id, definitions.id, ...source] };
  }
  if (page === 'modeldefinitions' && category === 'model' && definitions) {
    return { category: 'definitions', path: [id, definitions.id] };
  }
  // A diagram view that isn't in front any more has nothing to show in the pane.
  return category === 'diagramView' ? { category: 'model', path: [] } : undefined;
};

/** Closes a tab. Whichever it is, the page of the model that was last in front shows again. */
export const closeTab = (id: Id): Thunk =>
  function closeTabAction(dispatch, getState) {
    const isObjectInFront = getOpenTabs(getState()).shown !== undefined;
    dispatch(topTabsClosed([id]));
    if (isObjectInFront) dispatch(showModelPage(getState().centralPane.bottomTabs.model));
  };
