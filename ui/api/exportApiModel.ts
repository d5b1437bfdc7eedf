/*
 * Leads a person through an API export: the choices, the saved API model, an optional document and
 * an offer to open the model. exportToApiTarget asks for the choices and reports failures, while
 * generate does the steps in between. Their order matters, as the document is made of the model
 * that saveApiModel returns. Nothing here takes back a saved model when a later step fails.
 */
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import { isReadFailure } from '../../formats/reading/readFailure.ts';
import { getFileInfo } from '../../formats/scripts/kinds.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { chooseFileToSave } from '../frame/dialogs/files/chooseFiles.ts';
import { showMessageBox, type MessageType } from '../frame/dialogs/messageBox.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { openInNewInstanceByPath } from '../lifecycle/opening/openInNewInstance.ts';
import { toFileName } from '../lifecycle/saving/choosePathToSave.ts';
import { ensureModelSaved } from '../lifecycle/saving/ensureModelSaved.ts';
import { addModelExtension } from '../lifecycle/saving/modelExtension.ts';
import type { Thunk } from '../store/store.ts';
import { apiModelDialog } from './apiModelDialog.ts';
import { checkDocumentPath, openTemplate, saveApiDocument, saveApiModel, type ApiChoices } from './generateApi.ts';

/** Asks what an API is made of, and where its model and its document go. */
export const exportToApiTarget = (apiTarget: TargetConfigs): Thunk<Promise<void>> =>
  async function exportToApiTargetAction(dispatch) {
    const choices = await dispatch(openDialog(apiModelDialog, { apiTarget }));
    // This only builds the thunk; it is dispatched below just when referencePath is set. Links
    // need the path of the open model's file, while copies do without it.
    const needsFile = ensureModelSaved('MODAL_WINDOW___EXTERNAL_DEFINITIONS_API_GENERATION_WARNING');
    if (!choices || (choices.referencePath && !(await dispatch(needsFile)))) return;

    // Any failure inside generate ends up here as one message. Read failures, such as a template
    // of another target, get the general error title, and others the one for forward engineering.
    await dispatch(generate(choices)).catch((error: Error) => {
      const title = getText(isReadFailure(error) ? 'MODAL_WINDOW___ERROR' : 'MODAL_WINDOW___FE_ERROR');
      return dispatch(showMessage('error', { title, message: error.message }));
    });
  };

const generate = (choices: ApiChoices): Thunk<Promise<void>> =>
  async function generateApiAction(dispatch, getState) {
    const { apiTarget: target } = choices;
    const title = `${getText('MAIN_MENU___EXPORT_API_SCHEMA')}: ${target.target.name}`;
    const name = toFileName(`${getState().mainModel.modelName} ${target.target.name}`);
    // Opened before a path is asked for, so an unusable template ends the export before anything
    // is chosen or written.
    const template = await dispatch(openTemplate(choices));
    const filters = [{ name: 'JSON', extensions: ['json'] }];
    // An API model that is there is added to, and nothing else is replaced.
    const file = { title, category: 'models', fileName: name, filters, takesExisting: true } as const;
    const path = await dispatch(chooseFileToSave(file));
    // Without a path nothing is saved, and the export ends silently on the next line.
    const saved =
      path && (await dispatch(runLong({ title }, () => dispatch(saveApiModel(choices, { template, path })))));
    if (!saved) return;

    const names = saved.leftOutNames.join(', ');
    // An empty names string adds no note. Two notes and the left out names 'a, b' make three
    // paragraphs in one warning.
    const notes = [...saved.notes, ...(names ? [getText('API_MODEL___LEFT_OUT', { names })] : [])];
    if (notes.length > 0) await dispatch(showMessage('warning', { title, message: notes.join('\n\n') }));
    const message = getText('MODAL_WINDOW___API_SCHEMA_SUCCESSFULLY_GENERATED', {
      target: target.target.name,
    });
    await dispatch(showMessage('success', { title, message }));
    const { extension, filterName } = getFileInfo({ target, kindKey: 'TargetScript' });
    const documentPath = await dispatch(
      chooseFileToSave({
        title,
        category: 'forwardEngineering',
        fileName: `${name} documentation`,
        filters: [{ name: filterName, extensions: [extension] }],
      }),
    );
    if (documentPath) {
      // Refuses the files of the open model, the template and the new API model. It throws, so a
      // refused path also skips the offer to open the model.
      await dispatch(checkDocumentPath(documentPath, { template: choices.template, modelPath: path }));
      await dispatch(runLong({ title }, () => dispatch(saveApiDocument(saved.model, documentPath))));
    }
    const answer = await dispatch(
      showMessageBox({
        type: 'success',
        title: getText('MODAL_WINDOW___OPEN_IN_NEW_INSTANCE__TITLE'),
        message: getText('MODAL_WINDOW___SUCCESSFULLY_GENERATED', { target: target.target.name }),
        buttons: { open: getText('MODAL_WINDOW___OPEN'), close: getText('MODAL_WINDOW___CLOSE') },
      }),
    );
    // The chosen path may lack the extension that saveApiModel added, so it is added here again:
    // 'models/api' opens as 'models/api.json'.
    if (answer === 'open') await dispatch(openInNewInstanceByPath(addModelExtension(path, getState().options)));
  };

const showMessage = (type: MessageType, words: { readonly title: string; readonly message: string }) =>
  showMessageBox({ type, ...words });
