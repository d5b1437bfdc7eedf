import { getText } from '../../config/texts/getText.ts';
import type { Document } from '../../model/document.ts';
import { showMessageBox, showProblem } from '../frame/dialogs/messageBox.ts';
import { openInNewInstanceByPath } from '../lifecycle/opening/openInNewInstance.ts';
import { openProject } from '../lifecycle/opening/openModel.ts';
import { choosePathToSave, toFileName } from '../lifecycle/saving/choosePathToSave.ts';
import { getModelExtension } from '../lifecycle/saving/modelExtension.ts';
import { saveProjectFromModel, wouldModelReplace } from '../lifecycle/saving/saveGivenModel.ts';
import { explainSavingFailure } from '../frame/dialogs/files/explainSavingFailure.ts';
import type { Thunk } from '../store/store.ts';
import type { ComparedSide } from './comparedFile.ts';
import { getShownFile, type ComparisonRequest } from './comparing.ts';
import { reloadModels } from './runComparison.ts';
import { formatMoment } from '../look/formatMoment.ts';

/** Saves the merged model to a file, for comparisons whose caller doesn't use the decisions itself. */
export const saveMergedModel: NonNullable<ComparisonRequest['merge']> = {
  action: getText('COMPARING___SAVE_MERGED'),
  save: ([file]) => saveModelToFile(file?.merged, 'merged'),
};

const texts = {
  merged: { name: 'MODAL_WINDOW___MERGED_MODEL', success: 'MODAL_WINDOW___SUCCESSFULLY_MERGED' },
  delta: { name: 'MODAL_WINDOW___DELTA_MODEL', success: 'MODAL_WINDOW___DELTA_SUCCESSFULLY_MERGED' },
} as const;

/** Asks for a file, and offers to open it. Tells whether the model is there. */
export const saveModelToFile = (document: Document | undefined, kind: keyof typeof texts): Thunk<Promise<boolean>> =>
  async function saveModelToFileAction(dispatch, getState) {
    const title = getText(texts[kind].name);
    // A delta model is named after the left model, whatever was compared.
    const named = kind === 'delta' ? getShownFile(getState())?.comparison?.left : document;
    const fileName = `${toFileName(`${named?.model.modelName ?? ''} ${kind}`)}.${getModelExtension(getState().options)}`;
    const { left, right } = getShownFile(getState())?.sides ?? {};
    const beside = left?.path ?? right?.path;
    const path = document && (await dispatch(choosePathToSave({ title, fileName, beside })));
    if (!path) return false;

    const refuse = async (message: string): Promise<false> => {
      await dispatch(showProblem(title, message));
      return false;
    };
    const sides = [left, right].filter((side) => side !== undefined);
    if (!(await dispatch(mayReplace({ path, title, sides })))) return false;
    try {
      const isCopy = !(await dispatch(wouldModelReplace(path, [left?.path, right?.path])));
      if (kind === 'delta' && !isCopy) return await refuse(getText('COMPARING___WOULD_REPLACE_MODEL'));
      // A delta model is called like its file, which tells it from others, as does the name of its script.
      const name = kind === 'delta' ? undefined : document.model.modelName;
      const saved = await dispatch(saveProjectFromModel({ document, path, chosen: 'file', name, isCopy }));
      const isOpen = await dispatch(wouldModelReplace(saved, [getState().openFile.path]));
      void dispatch(offerToOpen({ path: saved, title, success: getText(texts[kind].success), isOpen }));
      return true;
    } catch (error) {
      return await refuse(explainSavingFailure(error, path));
    }
  };

interface Destination {
  readonly path: string;
  readonly title: string;
  readonly sides: readonly ComparedSide[];
}

/** One of the compared files may have got more since it was read, as from a nightly import, which nobody has seen here. */
const mayReplace = ({ path, title, sides }: Destination): Thunk<Promise<boolean>> =>
  async function mayReplaceAction(dispatch, getState, { host }) {
    for (const side of sides) {
      if (side.changedAt === undefined || !(await dispatch(wouldModelReplace(path, [side.path])))) continue;
      const file = await host.main.request('files:describe', { path: side.path ?? path });
      if (!file || file.changedAt === side.changedAt) continue;
      // The open model doesn't get its file's changes by being read again.
      const isOpen = side.path === getState().openFile.path;
      const buttons: Readonly<Record<string, string>> = {
        ...(!isOpen && { merge: getText('COMPARING___COMPARE_AGAIN') }),
        overwrite: getText('MODAL_WINDOW___OVERWRITE'),
        cancel: getText('MODAL_WINDOW___CANCEL'),
      };
      const values = { file: file.name, moment: formatMoment(file.changedAt) };
      const message = getText('COMPARING___FILE_CHANGED_SINCE', values);
      const answer = await dispatch(showMessageBox({ type: 'warning', title, message, buttons }));
      if (answer === 'merge') await dispatch(reloadModels);
      if (answer !== 'overwrite') return false;
    }
    return true;
  };

interface SavedModel {
  readonly path: string;
  readonly title: string;
  readonly success: string;
  /** The window still shows what this file had before. */
  readonly isOpen: boolean;
}

const offerToOpen = ({ path, title, success, isOpen }: SavedModel): Thunk<Promise<void>> =>
  async function offerToOpenAction(dispatch) {
    const question = isOpen
      ? 'COMPARING___REPLACED_OPEN_MODEL'
      : 'MODAL_WINDOW___WOULD_YOU_LIKE_TO_OPEN_THE_MODEL_IN_A_SEPARATE_WINDOW';
    const answer = await dispatch(
      showMessageBox({
        type: 'success',
        title,
        message: `${success}\n${getText(question)}`,
        buttons: { open: getText('MODAL_WINDOW___OPEN'), close: getText('MODAL_WINDOW___CLOSE') },
      }),
    );
    if (answer !== 'open') return;
    if (isOpen) await dispatch(openProject({ path }));
    else await dispatch(openInNewInstanceByPath(path));
  };
