import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { isPolyglotTarget } from '../../modelling/polyglot/links.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/** What a publication may do, or do without, for the dictionary to take it. */
export interface Concessions {
  /** Whether the dictionary may get the types that it lacks. */
  readonly mayCreateTypes?: boolean;
  /** Whether it may take assets that were published from another model. */
  readonly mayReplaceAssets?: boolean;
  readonly withLineage?: boolean;
}

export const lacksTypes = (error: unknown): boolean => toPlainError(error).code === 'missingTypes';

/**
 * Asks how to publish a model that the dictionary has refused for something that it lacks. Undefined means not to
 * publish it; other failures are thrown.
 */
export const askHowToGoOn = (error: unknown): Thunk<Promise<Concessions | undefined>> =>
  async function askHowToGoOnAction(dispatch, getState, { host }) {
    // A command has an option for that.
    if (lacksTypes(error) && !host.unattended) return dispatch(askAboutTypes(error));
    const { code } = toPlainError(error);
    if (code === 'assetsOfOthers') return dispatch(askAboutAssets(error));
    if (code !== 'noStewardship') throw error;
    return dispatch(isPolyglotTarget(getTarget(getState())) ? showPolyglotRefused : askAboutLineage);
  };

/** Types are for all users of a dictionary, so nobody gets new ones there without having been asked. */
const askAboutTypes = (error: unknown): Thunk<Promise<Concessions | undefined>> =>
  async function askAboutTypesAction(dispatch) {
    const [reason = '', ...types] = toPlainError(error).message.split('\n');
    const answer = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('DATA_DICTIONARY_RESOURCES_HEADER'),
        message: getText('DATA_DICTIONARY___CREATE_TYPES_QUESTION', { reason }),
        advice: types.join(', '),
        buttons: {
          create: getText('DATA_DICTIONARY___CREATE_TYPES'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    return answer === 'create' ? { mayCreateTypes: true } : undefined;
  };

const askAboutAssets = (error: unknown): Thunk<Promise<Concessions | undefined>> =>
  async function askAboutAssetsAction(dispatch) {
    const answer = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('DATA_DICTIONARY_RESOURCES_HEADER'),
        message: toPlainError(error).message,
        isDestructive: true,
        buttons: {
          replace: getText('DATA_DICTIONARY___REPLACE_ASSETS'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
        // A database that is read into a new model each night can so be published again and again.
        unattendedAnswer: 'replace',
      }),
    );
    return answer === 'replace' ? { mayReplaceAssets: true } : undefined;
  };

const showPolyglotRefused: Thunk<Promise<undefined>> = async function showPolyglotRefusedAction(dispatch) {
  await dispatch(
    showMessageBox({
      type: 'error',
      title: getText('MODAL_WINDOW___COLLIBRA_CANNOT_FE_VODARAVO_ERROR_TITLE'),
      html: getText('MODAL_WINDOW___COLLIBRA_CANNOT_FE_VODARAVO_ERROR_BODY'),
    }),
  );
};

const askAboutLineage: Thunk<Promise<Concessions | undefined>> = async function askAboutLineageAction(dispatch) {
  const answer = await dispatch(
    showMessageBox({
      type: 'warning',
      title: getText('MODAL_WINDOW___COLLIBRA_LIMITED_FE_WARNING_TITLE'),
      html: getText('MODAL_WINDOW___COLLIBRA_LIMITED_FE_WARNING_BODY'),
      buttons: {
        proceed: getText('MODAL_WINDOW___COLLIBRA_LIMITED_FE_PROCEED_BUTTON'),
        cancel: getText('MODAL_WINDOW___CANCEL'),
      },
      unattendedAnswer: 'proceed',
    }),
  );
  return answer === 'proceed' ? { withLineage: false } : undefined;
};
