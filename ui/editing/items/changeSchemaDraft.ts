import { getProperty } from '../../../model/objects.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { adaptToValue, findAdapters } from '../../../modelling/adapters/propertyAdapters.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { changeItemProperty, type PropertyChange } from './changeItemProperty.ts';

/**
 * Changes a property of the model that the whole model has to follow, such as its draft of JSON Schema. The person is
 * asked first, since some of what the items say may get lost.
 */
export const changeModelPropertyWithAdapters = (change: PropertyChange): Thunk<Promise<void>> =>
  async function changeModelPropertyWithAdaptersAction(dispatch, getState) {
    const target = getTarget(getState());
    const { mainModel: model } = getState();
    if (
      getProperty(model, change.fieldKeyword) !== change.value &&
      findAdapters({ target, model }, change).length > 0
    ) {
      const choice = await dispatch(
        showMessageBox({
          type: 'warning',
          title: getTargetText(target, 'PROPERTIES_PANE___DB_VERSION'),
          message: getTargetText(target, 'MODAL_WINDOW___MODEL_SCHEMA_MIGRATION', { spec: String(change.value) }),
          buttons: {
            migrate: getTargetText(target, 'MODAL_WINDOW___MIGRATE'),
            cancel: getTargetText(target, 'MODAL_WINDOW___CANCEL'),
          },
        }),
      );
      if (choice !== 'migrate') return;
    }
    dispatch(changeAndAdaptModel(change));
  };

/** The same without the question. */
export const changeAndAdaptModel = (change: PropertyChange): Thunk =>
  function changeAndAdaptModelAction(dispatch, getState) {
    const { mainModel } = getState();
    const isOther = getProperty(mainModel, change.fieldKeyword) !== change.value;
    const model = isOther ? adaptToValue({ target: getTarget(getState()), model: mainModel }, change) : mainModel;
    if (model !== mainModel) dispatch(modelReplaced({ model }));
    dispatch(changeItemProperty(change));
  };
