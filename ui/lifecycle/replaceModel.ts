import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { listEntries } from '../frame/hook.ts';
import type { Document } from '../../model/document.ts';
import { getDocument, isSameDocument } from '../store/document.ts';
import type { Thunk } from '../store/store.ts';
import { removeBackup } from './backups/backupFiles.ts';
import { isModelChanged, isSameFile } from '../store/openFile.ts';
import { unsavedWork, type UnsavedWork } from './hooks.ts';
import { finishSaving, saveProject } from './saving/saveModel.ts';
import { saveUiSettings } from './uiSettings/uiSettingsFile.ts';

export interface Replacement {
  /** The text on the button that gives unsaved changes up: "Open without saving". */
  readonly discard: string;
  /** The document that the person has agreed to let go already. */
  readonly released?: Document | undefined;
  /** The questions that were open when the person began what leads here; those that are open now when left out. */
  readonly earlier?: ReadonlySet<unknown>;
  /** Finds what comes next, however long it takes. The open model stays where nothing comes back. */
  readonly prepare: () => Promise<Thunk | undefined>;
  /** The file that was read for it. If the open model is saved into that meanwhile, `prepare` reads it again. */
  readonly getPath?: () => string | undefined;
}

/**
 * All that replaces the open model passes here: unsaved changes are saved first, or given up by the person. Returns
 * whether the model was replaced.
 */
export const replaceModel = ({
  discard,
  prepare,
  getPath,
  released: given,
  earlier = listOffers(),
}: Replacement): Thunk<Promise<boolean>> =>
  async function replaceModelAction(dispatch, getState) {
    let released =
      given ?? ((await dispatch(askToDropWork('model'))) ? await dispatch(offerToSave(discard)) : undefined);
    let next: Thunk | undefined;
    let isOutdated = released !== undefined;
    while (released && isOutdated) {
      const { openFile } = getState();
      next = await prepare();
      if (!next) return false;

      // Edits that were made while a file was read are asked about, too.
      while (released && !isSameDocument(getDocument(getState()), released)) {
        released = await dispatch(offerToSave(discard));
      }
      isOutdated = !isSameFile(getState().openFile, openFile) && getPath?.() === getState().openFile.path;
    }
    if (!next) return false;
    // A person who closes the window meanwhile is asked about this model, so it must still be there to be saved.
    if (!released || [...offers].some((offer) => !earlier.has(offer))) return false;

    const cleanup = Promise.all([dispatch(saveUiSettings()), dispatch(removeBackup())]);
    dispatch(next);
    // Closing the window afterwards must not cut this short.
    await cleanup;
    return true;
  };

/** Asks about what is no part of the model, and would go all the same. */
export const askToDropWork = (goingWith: UnsavedWork['goesWith']): Thunk<Promise<boolean>> =>
  async function askToDropWorkAction(dispatch, getState, { host }) {
    await host?.endTyping?.();
    for (const { goesWith, mayBeThere, mayClose } of listEntries(unsavedWork)) {
      if (goesWith === goingWith && mayBeThere(getState()) && !(await dispatch(mayClose))) return false;
    }
    return true;
  };

/** The offers that still wait for an answer, or for the model to be written. */
const offers = new Set<Promise<unknown>>();

export const listOffers = (): ReadonlySet<unknown> => new Set(offers);

/** The document that may go now. Nothing comes back when the person wants to stay, or when saving failed. */
export const offerToSave = (discard: string): Thunk<Promise<Document | undefined>> =>
  async function offerToSaveAction(dispatch) {
    const offer = dispatch(askToSave(discard));
    offers.add(offer);
    try {
      return await offer;
    } finally {
      offers.delete(offer);
    }
  };

const askToSave = (discard: string): Thunk<Promise<Document | undefined>> =>
  async function askToSaveAction(dispatch, getState) {
    // Right after saving, the person would take the question for a mistake, and give the work up.
    await finishSaving();
    // An edit that was made while the file was written is asked about again.
    while (isModelChanged(getState())) {
      const choice = await dispatch(
        showMessageBox({
          type: 'warning',
          title: getText('MODAL_WINDOW___UNSAVED_CHANGES'),
          message: getText('MODAL_WINDOW___CREATE_MESSAGE'),
          buttons: {
            save: getText('MODAL_WINDOW___SAVE'),
            discard,
            cancel: getText('MODAL_WINDOW___CANCEL'),
          },
        }),
      );
      if (choice === 'discard') break;
      if (choice !== 'save' || !(await dispatch(saveProject()))) return undefined;
    }
    return getDocument(getState());
  };
