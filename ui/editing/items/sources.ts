import { getTargetText, getText } from '../../../config/texts/getText.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { isRecord } from '../../../model/objects.ts';
import { changeItem } from '../../../modelling/edits/itemAccess.ts';
import { withoutUnresolvedSources } from '../../../modelling/lineage/shownSources.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { addItemRow, removeItemRow } from './changeItemProperty.ts';
import type { Model } from '../../../model/model.ts';
import { createModelSource } from '../../../modelling/lineage/sources.ts';
import { tracePaste, traceRename, type Pasted, type Renamed } from '../../../modelling/lineage/traceEdits.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { findCopiedFile } from './clipboard.ts';

const model: SelectedItem = { category: 'model', path: [] };
const parentFieldKeyword = 'sources';

/** Adds an entry for a place where data of the model come from. Its first values describe the model's own file. */
export const addModelSource = ({ id }: { readonly id: Id }): Thunk =>
  function addModelSourceAction(dispatch, getState) {
    const additionalData = { ...createModelSource('other', getState().openFile.path), id };
    dispatch(addItemRow({ selected: model, parentFieldKeyword, additionalData }));
  };

/** Fields name sources of the model, so the person is asked first. */
export const removeModelSource = ({ id }: { readonly id: Id }): Thunk<Promise<void>> =>
  async function removeModelSourceAction(dispatch, getState) {
    const target = getTarget(getState());
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getTargetText(target, 'LINEAGE___MAIN_HEADER'),
        message: getTargetText(target, 'LINEAGE___REMOVING_MODEL_SOURCE_WARNING'),
        buttons: {
          ok: getTargetText(target, 'MODAL_WINDOW___OK'),
          cancel: getTargetText(target, 'MODAL_WINDOW___CANCEL'),
        },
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

/** Drops the entries of the selected field or entity whose sources the model no longer has. */
export const removeSelectedObjectSources: Thunk = function removeSelectedObjectSourcesAction(dispatch, getState) {
  const { mainModel, selection } = getState();
  if (!mainModel.isLineageEnabled) return;

  const cleaned = changeItem(mainModel, selection.selectedObject, (item) => withoutUnresolvedSources(mainModel, item));
  if (cleaned !== mainModel) dispatch(modelReplaced({ model: cleaned }));
};

/** Runs a rename of items, and notes it in the lineage of the fields that it concerns. */
export const withRenameInLineage = (renamed: Renamed, rename: Thunk): Thunk =>
  function renameAction(dispatch, getState) {
    const { mainModel: before, openFile } = getState();
    dispatch(rename);
    const { mainModel: after } = getState();
    const traced = after === before ? after : traceRename(after, renamed, openFile.path);
    if (traced !== after) dispatch(modelReplaced({ model: traced }));
  };

/** Notes on pasted fields where they were copied from. */
export const addSourcesOfPaste = (
  pasted: Pick<Pasted, 'kind' | 'copies' | 'idMap'>,
  source: Model | undefined,
): Thunk =>
  function addSourcesOfPasteAction(dispatch, getState) {
    const { mainModel, openFile } = getState();
    const isForeign = source && source.id !== mainModel.id;
    const fromPath = isForeign
      ? findCopiedFile(getState(), source) || source.modelName || getText('LINEAGE___ANOTHER_MODEL')
      : openFile.path;
    const traced = tracePaste(mainModel, { ...pasted, from: source ?? mainModel, fromPath });
    if (traced !== mainModel) dispatch(modelReplaced({ model: traced }));
  };
