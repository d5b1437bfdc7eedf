/*
 * Leads a person from the menu to a finished document: it checks the logo, asks for contents and
 * path, hands over to the export and tells how that went. Each question can end it quietly, before
 * any file is touched. Failures while writing are logged and shown here, so they don't reach the
 * caller.
 */
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import type { DocumentFormat } from '../../formats/documentation/request.ts';
import { getDiagramSource } from '../editing/diagramViews/diagramSource.ts';
import { selectionDialog } from '../frame/checkTree/selectionDialog.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { chooseFileToSave } from '../frame/dialogs/files/chooseFiles.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { getFailureButtons } from '../frame/errors/failureButtons.ts';
import { openOptions } from '../frame/optionsDialog.ts';
import { showWritten } from '../frame/toast/toast.ts';
import { toFileName } from '../lifecycle/saving/choosePathToSave.ts';
import { documentationOptions } from '../store/documentationOptions.ts';
import { getPaperForReading } from '../printing/printSettings.ts';
import type { Thunk } from '../store/store.ts';
import { exportToFile } from './exportToFile.ts';
import { logTitle } from './listings.ts';
import { readLogo } from './readLogo.ts';
import { listDocumentChoices, toSelection } from './selectionTree.ts';

const formatNames = { html: 'HTML', pdf: 'PDF', md: 'Markdown' } as const;

/** Asks what and where, and writes the document. */
export const generateDocumentation = (format: DocumentFormat): Thunk<Promise<void>> =>
  async function generateDocumentationAction(dispatch, getState, { host }) {
    if (!(await dispatch(checkLogo))) return;
    // The same source serves the choices offered and the selection made from them, so the ticked
    // ids still match after the dialogs.
    const source = getDiagramSource(getState());
    const name = formatNames[format];
    const title = getText('DOCUMENTATION___TITLE', { format: name });
    const action = getText('DOCUMENTATION___GENERATE');
    const nodes = listDocumentChoices(source);
    const checked = await dispatch(openDialog(selectionDialog, { title, action, nodes, checkedAll: true }));
    if (!checked) return;

    const fileName = getDocumentName(source.model.modelName, format);
    const filters = [{ name, extensions: [format] }];
    const path = await dispatch(chooseFileToSave({ title, fileName, filters, category: 'documentation' }));
    if (!path) return;

    try {
      const selection = toSelection(source, checked);
      const paper = getPaperForReading(getState());
      // HTML and PDF are opened once written. Markdown isn't, and gets a message box below instead
      // of a toast.
      const isWritten = await dispatch(exportToFile({ format, path, selection, paper, openDoc: format !== 'md' }));
      // A cancelled export gives false, and the person who cancelled needs no message.
      if (!isWritten) return;
      if (format !== 'md') return void dispatch(showWritten(getText('MODAL_WINDOW___FILE_WRITTEN', { path }), path));
      const done = getText('DOCUMENTATION___MARKDOWN_SUCCEED_MESSAGE');
      await dispatch(showMessageBox({ type: 'success', title: done, message: path }));
    } catch (cause) {
      // A time limit that has run out ends up here too, as the export throws for it, and so does a
      // failure to open the written file.
      const error = toPlainError(cause);
      host.main.push('log:write', { kind: 'error', title: logTitle, data: error });
      const failed = getText(
        format === 'pdf' ? 'DOCUMENTATION___ERROR_GENERATING_PDF_TITLE' : 'DOCUMENTATION___FAILED',
      );
      // The box and its buttons share the same title and message.
      const failure = { title: failed, message: error.message };
      await dispatch(showMessageBox({ type: 'error', ...failure, buttons: getFailureButtons(failure) }));
    }
  };

/** If the chosen logo can't be read, asks what to do. False when the person wants to choose another one first. */
const checkLogo: Thunk<Promise<boolean>> = async function checkLogoAction(dispatch, getState) {
  const { documentationLogo: path } = documentationOptions.get(getState());
  // Without a chosen logo there is nothing to read, and the document goes ahead.
  if (!path || (await dispatch(readLogo(path)))) return true;

  const choice = await dispatch(
    showMessageBox({
      type: 'warning',
      title: getText('MODAL_WINDOW___INCORRECT_CUSTOM_DOCUMENTATION_LOGO_PATH'),
      message: path,
      buttons: {
        options: getText('MODAL_WINDOW___OPTIONS'),
        goOn: getText('DOCUMENTATION___WITHOUT_LOGO'),
      },
    }),
  );
  // The options aren't awaited: this attempt ends, and the person starts anew after changing the
  // path. Closing the warning without a choice ends it as well, because only goOn gives true.
  if (choice === 'options') void dispatch(openOptions('documentation'));
  return choice === 'goOn';
};

/** An HTML file may get an address, which is easier without blanks. */
const getDocumentName = (modelName: string, format: DocumentFormat): string => {
  // If toFileName gives "My shop", HTML gets "My_shop_documentation.html" and Markdown "My shop
  // documentation.md". The blank before "documentation" is replaced too, as this happens last.
  const name = `${toFileName(modelName)} documentation.${format}`;
  return format === 'html' ? name.replaceAll(' ', '_') : name;
};
