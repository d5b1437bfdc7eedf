import { checkFeature } from '../../../config/features/features.ts';
import { isRecord, pick } from '../../../model/objects.ts';
import { navigationPaneRestored, type NavigationPaneState } from '../../browser/navigationPane.ts';
import { viewRested, type SightState } from '../../editing/diagramViews/sight.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { selectionChanged } from '../../store/selection.ts';
import { modelPageShown, tabsRestored, type CentralPaneState } from '../../store/centralPane.ts';
import { propertiesTabShown } from '../../properties/propertiesPane.ts';
import { getNameById } from '../../../modelling/names/getNameById.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { findTarget } from '../../store/targets.ts';

/** How a person had a model in front of them. Nothing of it is in the model's file, which others may share. */
export interface ModelUiSettings {
  readonly navigationPane: Partial<Pick<NavigationPaneState, 'collapsedNodes' | 'isSorted'>>;
  readonly propertiesPane: { readonly activeTab?: string };
  readonly tabs: CentralPaneState;
  readonly selectedObject: SelectedItem;
  /** What is in sight of each diagram. */
  readonly sight: SightState;
}

export const prepareSettingsContentForSave = (state: WindowState): string => {
  const settings: ModelUiSettings = {
    navigationPane: pick(state.navigationPane, ['collapsedNodes', 'isSorted']),
    propertiesPane: pick(state.propertiesPane, ['activeTab']),
    tabs: state.centralPane,
    selectedObject: state.selection.selectedObject,
    sight: state.sight,
  };
  return JSON.stringify(settings, null, 4);
};

/** Another version may have written them, and the model may have changed since: what doesn't fit is left out. */
export const restoreUiSettings = (settings: unknown): Thunk =>
  function restoreUiSettingsAction(dispatch, getState) {
    const { navigationPane, propertiesPane, tabs, selectedObject, sight } = toRecord(settings);

    const { collapsedNodes, isSorted } = toRecord(navigationPane);
    const collapsed = isTexts(collapsedNodes) ? collapsedNodes : [];
    dispatch(navigationPaneRestored({ collapsedNodes: collapsed, isSorted: isSorted === true }));

    const { activeTab } = toRecord(propertiesPane);
    if (typeof activeTab === 'string') dispatch(propertiesTabShown(activeTab));

    dispatch(tabsRestored(isTabs(tabs) ? tabs : undefined));
    if (!isTabs(tabs)) dispatch(modelPageShown(getFirstPage(getState())));
    for (const [diagramId, view] of Object.entries(toRecord(sight))) {
      if (isView(view)) dispatch(viewRested({ diagramId, view }));
    }

    if (!isSelectedItem(selectedObject)) return;
    const selectedId = selectedObject.path.at(-1) ?? '';
    const isThere = getNameById(getState().mainModel, selectedId) !== undefined;
    if (isThere) dispatch(selectionChanged({ selectedObject, selectedObjects: [] }));
  };

/** What a model shows when it is opened for the first time. */
const getFirstPage = (state: Pick<WindowState, 'targets' | 'mainModel'>): string => {
  const target = findTarget(state);
  if (!target) return 'diagram';
  const isEmpty = !state.mainModel.collections?.length;
  if (isEmpty && checkFeature(target, 'openModelDefinitionsTabIfNoCollections')) return 'modeldefinitions';

  return checkFeature(target, 'graphDB') ? 'graphdiagram' : 'diagram';
};

const toRecord = (value: unknown): Readonly<Record<string, unknown>> => (isRecord(value) ? value : {});

const isTexts = (value: unknown): value is readonly string[] =>
  Array.isArray(value) && value.every((element) => typeof element === 'string');

const isTabs = (value: unknown): value is CentralPaneState => {
  const { topTabs, bottomTabs } = toRecord(value);
  const { model, objects } = toRecord(bottomTabs);
  return isTexts(topTabs) && typeof model === 'string' && isRecord(objects);
};

const isView = (value: unknown): value is SightState[string] => {
  const { x, y, zoom } = toRecord(value);
  return [x, y, zoom].every(Number.isFinite);
};

const isSelectedItem = (value: unknown): value is SelectedItem => {
  const { category, path } = toRecord(value);
  return typeof category === 'string' && isTexts(path);
};
