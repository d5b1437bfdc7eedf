import { lineageSourceFormats } from '../../../config/levels/shared/modelSources.ts';
import { getText } from '../../../config/texts/getText.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { isRecord } from '../../../model/objects.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { addItemRow, removeItemRow } from './changeItemProperty.ts';

const model: SelectedItem = { category: 'model', path: [] };
const parentFieldKeyword = 'sources';

/** Notes where data of the model come from. What isn't known yet is the model's own file. */
export const addModelSource = ({ id }: { readonly id: Id }): Thunk =>
  function addModelSourceAction(dispatch, getState) {
    const target = getTarget(getState());
    const { directory } = getState().mainModel;
    const additionalData = {
      id,
      sourceName: getText(target, 'LINEAGE___NEW_SOURCE'),
      lineageSourceFormat: lineageSourceFormats.file,
      lineageSourceType: getText(target, 'LINEAGE___SOURCE_TYPE_OPTION_OTHER'),
      lineageFilePathName: directory || getText(target, 'LINEAGE___CURRENT_MODEL'),
      lineageTimestamp: new Date().toISOString(),
    };
    dispatch(addItemRow({ selected: model, parentFieldKeyword, additionalData }));
  };

/** Fields name sources of the model, so the person is asked first. */
export const removeModelSource = ({ id }: { readonly id: Id }): Thunk<Promise<void>> =>
  async function removeModelSourceAction(dispatch, getState) {
    const target = getTarget(getState());
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText(target, 'LINEAGE___MAIN_HEADER'),
        message: getText(target, 'LINEAGE___REMOVING_MODEL_SOURCE_WARNING'),
        buttons: { ok: getText(target, 'MODAL_WINDOW___OK'), cancel: getText(target, 'MODAL_WINDOW___CANCEL') },
        isDestructive: true,
      }),
    );
    if (choice === 'ok') dispatch(removeItemRow({ selected: model, parentFieldKeyword, id }));
  };

/** Notes where the data of a field come from: the model's first source, until the person chooses another one. */
export const addFieldSource = ({ selected, id }: { readonly selected: SelectedItem; readonly id: Id }): Thunk =>
  function addFieldSourceAction(dispatch, getState) {
    const readFirst = (): unknown => {
      const source = getState().mainModel.sources?.[0];
      return isRecord(source) ? source['id'] : undefined;
    };
    if (readFirst() === undefined) dispatch(addModelSource({ id: getNewGuid() }));
    dispatch(addItemRow({ selected, parentFieldKeyword, additionalData: { id, lineageSourceGUID: readFirst() } }));
  };
