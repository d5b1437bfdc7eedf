import { checkFeature } from '../../../config/features/features.ts';
import type { View } from '../../../diagrams/view.ts';
import { isTextList, recordOrEmpty } from '../../../model/objects.ts';
import { viewRested } from '../../editing/diagramViews/sight.ts';
import { isItemThere } from '../../editing/selection/selectObjects.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { listEntries } from '../../frame/hook.ts';
import { selectionChanged } from '../../store/selection.ts';
import { modelPageShown, tabsRestored } from '../../store/centralPane.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { findTarget } from '../../store/targets.ts';
import { rememberedWithModel } from '../hooks.ts';
import { readStoredTabs, toStoredTabs } from './storedTabs.ts';

/** How a person had a model in front of them. Nothing of it is in the model's file, which others may share. */
interface ModelUiSettings {
  readonly tabs: ReturnType<typeof toStoredTabs>;
  readonly selectedObject: SelectedItem;
  /** What is in sight of each diagram. */
  readonly sight: WindowState['sight'];
}

export const prepareSettingsContentForSave = (state: WindowState): string => {
  const settings: ModelUiSettings = {
    tabs: toStoredTabs(state),
    selectedObject: state.selection.selectedObject,
    sight: state.sight,
  };
  const ofFeatures = listEntries(rememberedWithModel).map(({ name, read }) => [name, read(state)]);
  return JSON.stringify({ ...Object.fromEntries(ofFeatures), ...settings }, null, 4);
};

/** The same objects as long as the model is shown in the same way. */
export const listShown = (state: WindowState): readonly unknown[] => [
  state.centralPane,
  state.selection.selectedObject,
  state.sight,
  ...listEntries(rememberedWithModel).flatMap(({ read }) => Object.values(recordOrEmpty(read(state)))),
];

/** Another version may have written them, and the model may have changed since: what doesn't fit is left out. */
export const restoreUiSettings = (settings: unknown): Thunk =>
  function restoreUiSettingsAction(dispatch, getState) {
    const { tabs: stored, selectedObject, sight } = recordOrEmpty(settings);
    const tabs = readStoredTabs(stored);

    for (const { name, restore } of listEntries(rememberedWithModel))
      dispatch(restore(recordOrEmpty(recordOrEmpty(settings)[name])));

    dispatch(tabsRestored(tabs));
    if (!tabs) dispatch(modelPageShown(getFirstPage(getState())));
    for (const [diagramId, view] of Object.entries(recordOrEmpty(sight))) {
      if (isView(view)) dispatch(viewRested({ diagramId, view }));
    }

    if (isSelectedItem(selectedObject) && isItemThere(getState().mainModel, selectedObject))
      dispatch(selectionChanged({ selectedObject, selectedObjects: [], isOffered: true }));
  };

/** What a model shows when it is opened for the first time. */
const getFirstPage = (state: Pick<WindowState, 'targets' | 'mainModel'>): string => {
  const target = findTarget(state);
  if (!target) return 'diagram';
  const isEmpty = !state.mainModel.collections?.length;
  if (isEmpty && checkFeature(target, 'openModelDefinitionsTabIfNoCollections')) return 'modeldefinitions';

  return checkFeature(target, 'graphDB') ? 'graphdiagram' : 'diagram';
};

const isView = (value: unknown): value is View => {
  const { x, y, zoom } = recordOrEmpty(value);
  return [x, y, zoom].every(Number.isFinite);
};

const isSelectedItem = (value: unknown): value is SelectedItem => {
  const { category, path } = recordOrEmpty(value);
  return typeof category === 'string' && isTextList(path);
};
