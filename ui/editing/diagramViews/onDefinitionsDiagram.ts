import { rememberLast } from '../../../common/memoize.ts';
import {
  restoreDefinitionsLayout,
  toItemOfDiagram,
  toItemOfModel,
  showDefinitionsAsEntities,
} from '../../../diagrams/definitions/asEntities.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { pick } from '../../../model/objects.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { getDrawnDefinitions } from '../../../modelling/references/usage.ts';
import { layoutChanged } from '../../store/layout.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { getOpenTabs } from '../../store/openTabs.ts';
import { selectionChanged, type SelectionState } from '../../store/selection.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { getDiagramSource } from './diagramSource.ts';

export const isDefinitionsDiagramShown = (state: WindowState): boolean => {
  const { shown, modelPage } = getOpenTabs(state);
  return !shown && modelPage === 'definitionsdiagram';
};

/** The path of the item that holds the definitions which are drawn as boxes. */
export const getDefinitionsRoot = (state: WindowState): IdPath => findRoot(getTarget(state), state.mainModel);

const findRoot = rememberLast(
  (target: TargetConfigs, model: Model): IdPath => getDrawnDefinitions(target, model).rootPath,
);

/** The selection as the diagram of definitions names things. */
export const getSelectionAmongDefinitions = (state: WindowState): SelectionState =>
  toDiagram(state.selection, state.mainModel, getDefinitionsRoot(state));

const toDiagram = rememberLast((selection: SelectionState, model: Model, rootPath: IdPath) =>
  mapSelection(selection, (item) => toItemOfDiagram(model, item, rootPath)),
);

const mapSelection = (selection: SelectionState, change: (item: SelectedItem) => SelectedItem): SelectionState => ({
  ...selection,
  selectedObject: change(selection.selectedObject),
  selectedObjects: selection.selectedObjects.map(change),
  ...(selection.lastSelectedElement && { lastSelectedElement: change(selection.lastSelectedElement) }),
});

/** For commands that work on the boxes of the diagram in front, whichever that is. */
export const onShownDiagram = (operation: Thunk<unknown>): Thunk =>
  nameAfter(operation, (dispatch, getState) => {
    dispatch(isDefinitionsDiagramShown(getState()) ? onDefinitionsDiagram(operation) : operation);
  });

/**
 * Lets an operation on the model's diagram work on that of its definitions: for the length of its step, which nobody
 * sees, the definitions are the entities. It may change boxes, notes, lines and the selection, and must not wait.
 */
export const onDefinitionsDiagram = (operation: Thunk<unknown>): Thunk =>
  nameAfter(operation, (dispatch, getState) => {
    const before = getState();
    const rootPath = getDefinitionsRoot(before);
    const shown = showDefinitionsAsEntities(getDiagramSource(before));
    const selection = getSelectionAmongDefinitions(before);
    dispatch(modelReplaced({ model: shown.model }));
    dispatch(layoutChanged({ layout: shown.layout }));
    dispatch(selectionChanged(selection));

    dispatch(operation);

    const after = getState();
    const changes = after.mainModel !== shown.model && pick(after.mainModel, ['relationships', 'decorativeSymbols']);
    const model = changes ? { ...before.mainModel, ...changes } : before.mainModel;
    const toModel = (item: SelectedItem): SelectedItem => toItemOfModel(model, item, rootPath);
    dispatch(modelReplaced({ model }));
    dispatch(layoutChanged({ layout: restoreDefinitionsLayout(before.layout, after.layout, rootPath) }));
    dispatch(
      selectionChanged(after.selection === selection ? before.selection : mapSelection(after.selection, toModel)),
    );
  });

/** The history calls a step by the name of its operation. */
const nameAfter = ({ name }: Thunk<unknown>, run: Thunk): Thunk => Object.defineProperty(run, 'name', { value: name });
