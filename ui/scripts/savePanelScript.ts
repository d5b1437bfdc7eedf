/*
 * Saves the text of a panel under a suggested name. The text comes from the caller and is not
 * generated again here.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import { getNameById } from '../../modelling/names/getNameById.ts';
import { addExtension } from '../../formats/scripts/scriptFiles.ts';
import { getFileInfo } from '../../formats/scripts/kinds.ts';
import { saveText } from '../frame/dialogs/files/saveText.ts';
import { toFileName } from '../lifecycle/saving/choosePathToSave.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import type { Panel } from './panels.ts';
import { nameBesideModel } from './saveScripts.ts';

/** Saves the script that a panel shows, named after what it is of. */
export const savePanelScript = ({ id, kindKey, format }: Panel, text: string): Thunk<Promise<void>> =>
  function savePanelScriptAction(dispatch, getState) {
    const { mainModel } = getState();
    const target = getTarget(getState());
    const { extension, filterName } = getFileInfo({ target, kindKey, format });
    // Falls back to the model's name where the panel has no id, or where the name found for the id
    // is empty.
    const name = toFileName((id && getNameById(mainModel, id)) || mainModel.modelName);
    // The suggestion avoids the name of the open model's file: beside an open 'shop.sql', the name
    // 'shop.sql' becomes 'shop script.sql'. A kind without an extension gets no filter.
    return dispatch(
      saveText({
        title: getTargetText(target, 'CENTRAL_PANE___SCRIPT_FE_TOOLTIP'),
        text,
        fileName: dispatch(nameBesideModel(addExtension(name, extension))),
        filters: extension ? [{ name: filterName, extensions: [extension] }] : [],
      }),
    );
  };
