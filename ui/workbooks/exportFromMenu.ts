/*
 * Lets a person export the open model by hand: a loop shows the dialog, asks for a path and hands
 * both answers to exportWorkbook. The form is kept in a local variable from round to round, so a
 * cancel of the file choice or of the writing leads back to the dialog with the same entries. The
 * loop ends when the dialog itself is cancelled, when the workbook is written and opened, or when
 * a failure has been shown.
 */
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import { omit } from '../../model/objects.ts';
import { defineDialog, openDialog } from '../frame/dialogs/dialogs.ts';
import { chooseFileToSave } from '../frame/dialogs/files/chooseFiles.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { getFailureButtons } from '../frame/errors/failureButtons.ts';
import { showWritten } from '../frame/toast/toast.ts';
import { toFileName } from '../lifecycle/saving/choosePathToSave.ts';
import { forwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import type { Thunk } from '../store/store.ts';
import { getWorkbookOptions, writeDefaultColumns } from './columnChoice.ts';
import { exportWorkbook } from './exportWorkbook.ts';

/** What stands in the dialog. */
export interface WorkbookForm {
  /** The ids of the objects that get rows. Without it, all. */
  readonly chosen?: ReadonlySet<Id>;
  readonly fullPathTechnicalNames: boolean;
  readonly resolvedDefinitions: boolean;
}

export const workbookDialog = defineDialog<WorkbookForm, WorkbookForm>('workbook');

/** Asks what and where, writes the workbook and opens it. After a cancel further on, the dialog is there as it was left. */
export const exportFromMenu: Thunk<Promise<void>> = async function exportFromMenuAction(dispatch, getState, { host }) {
  await dispatch(writeDefaultColumns);
  const { fullPathTechnicalNames, resolvedDefinitions } = forwardEngineeringOptions.get(getState());
  // Has no chosen ids, so an export from here starts with all objects.
  let form: WorkbookForm = { fullPathTechnicalNames, resolvedDefinitions };
  for (;;) {
    const filled = await dispatch(openDialog(workbookDialog, form));
    if (!filled) return;
    form = filled;
    // The two flags are stored before the path is asked for, so they outlast a later cancel. The
    // chosen ids are left out: they belong to this model's objects, not to the options.
    dispatch(forwardEngineeringOptions.change(omit(form, ['chosen'])));
    const path = await dispatch(
      chooseFileToSave({
        title: getText('MODAL_WINDOW___EXCEL_EXPORT'),
        fileName: `${toFileName(getState().mainModel.modelName)}.xlsx`,
        filters: [{ name: 'Excel', extensions: ['xlsx'] }],
        category: 'forwardEngineering',
      }),
    );
    if (!path) continue;
    try {
      const isWritten = await dispatch(exportWorkbook({ path, options: getWorkbookOptions(getState()), ...form }));
      // False stands for a cancel while writing; a failure is thrown instead and ends the loop
      // below.
      if (!isWritten) continue;
      dispatch(showWritten(getText('MODAL_WINDOW___FILE_WRITTEN', { path }), path));
      return void (await host.main.request('links:openPath', { path }));
    } catch (error) {
      const title = getText('MODAL_WINDOW__TITLE_EXCEL_EXPORT_ERROR');
      const failure = { title, message: toPlainError(error).message };
      // The log gets the whole plain error, the message box its message alone.
      host.main.push('log:write', { kind: 'error', title, data: toPlainError(error) });
      return void (await dispatch(showMessageBox({ type: 'error', ...failure, buttons: getFailureButtons(failure) })));
    }
  }
};
