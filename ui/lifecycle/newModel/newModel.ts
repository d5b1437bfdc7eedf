/*
 * Begins a new model, from the question about its target to an empty document in the window. The
 * asking part hands its result to replaceModel as a thunk, so the store changes only when that
 * thunk is dispatched. The building part asks nothing and can be dispatched with a choice made
 * elsewhere. It puts the model together first, shows it, and then adds a first container where the
 * target wants one.
 */
import { checkFeature } from '../../../config/features/features.ts';
import { getConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import { getText } from '../../../config/texts/getText.ts';
import { getEmptyModel } from '../../../modelling/items/newEntities.ts';
import { addDefinitionStructures } from '../../../modelling/items/templateFields.ts';
import { runHook } from '../../frame/hook.ts';
import { togglePane } from '../../frame/panes/panes.ts';
import { modelShown } from '../hooks.ts';
import { showNewModelDialog, type NewModelChoice } from './newModelDialog.ts';
import { emptyLayout } from '../../../model/layout.ts';
import { addContainer } from '../../editing/containers/addContainer.ts';
import { selectionReset } from '../../store/selection.ts';
import { getDocument } from '../../store/document.ts';
import { historyDropped } from '../../store/history.ts';
import type { Thunk } from '../../store/store.ts';
import { documentSaved } from '../../store/openFile.ts';
import { showDocument } from '../opening/showDocument.ts';
import { replaceModel } from '../replaceModel.ts';
import { applyNamingOptions } from '../../../modelling/names/coupledNames.ts';
import { getNamingOptions } from '../../store/targetOptions.ts';
import { formatModelName } from './modelName.ts';

/** Asks what the new model is for, and shows it empty. */
export const createNewProject = (): Thunk<Promise<boolean>> =>
  function createNewProjectAction(dispatch) {
    return dispatch(
      replaceModel({
        discard: getText('MODAL_WINDOW___CREATE_WITHOUT_SAVING'),
        // A dismissed dialog yields undefined instead of a thunk, so there is nothing to show.
        prepare: async () => {
          const choice = await dispatch(showNewModelDialog());
          return choice && showNewProject(choice);
        },
      }),
    );
  };

/** Whoever begins a model needs its properties. */
const showNewProject = (choice: NewModelChoice): Thunk =>
  function showNewProjectAction(dispatch, getState) {
    dispatch(createNewProjectHandle(choice));
    // The action toggles, so it would hide a pane that is already open.
    if (!getState().panes.propertiesPane.isVisible) dispatch(togglePane('propertiesPane'));
  };

export const createNewProjectHandle = ({ target: link, targetVersion }: NewModelChoice): Thunk =>
  function createNewProjectHandleAction(dispatch, getState) {
    const target = getConfigsByTarget(getState().targets, link);
    // Thrown before the first dispatch, so the open model stays as it is.
    if (!target) throw new Error(`No configuration of the target "${link}"`);

    const { isLineageEnabled, modelNameFormat } = getState().options.general;
    // Lineage and version are added only when they are set, which keeps keys with false or
    // undefined out of the model. A chosen version replaces one that the empty model brings along.
    const empty = {
      ...addDefinitionStructures(target, getEmptyModel(target)),
      ...(isLineageEnabled && { isLineageEnabled }),
      ...(targetVersion && { dbVersion: targetVersion }),
    };
    // Comes after the version is set, as the format may ask for it: "<target> <version>" gives
    // "MongoDB 7.0" for a target of that name and version 7.0.
    const named = { ...empty, modelName: formatModelName(modelNameFormat, empty, target) };
    const model = checkFeature(target, 'disableNamingConvention.modelLevel')
      ? named
      : applyNamingOptions(named, 'modelName', getNamingOptions(getState(), link));
    dispatch(showDocument({ document: { model, layout: emptyLayout } }));
    if (!checkFeature(target, 'initNewModelWithDefaultBucket')) return;

    // The container belongs to the model as it begins: there is nothing to undo, and nothing that would have to be
    // saved.
    dispatch(addContainer());
    // From here on the order matters: selection and history are cleared after the container was
    // added, so that neither keeps a trace of it.
    dispatch(selectionReset());
    dispatch(historyDropped());
    dispatch(runHook(modelShown, undefined));
    // Reads the document anew, with the container in it. Taken any earlier, it would differ from
    // what the window holds, and the untouched model would count as changed.
    dispatch(documentSaved({ saved: getDocument(getState()) }));
  };
