import { fromBase64 } from '../../../common/base64.ts';
import { toPlainError } from '../../../common/messages/plainError.ts';
import { getText } from '../../../config/texts/getText.ts';
import { createDecoder } from '../../../formats/importing/decodeText.ts';
import { getVocabularyPath, type NamingConvention } from '../../../modelling/names/conventions/namingOptions.ts';
import { readVocabulary, type Vocabulary } from '../../../modelling/names/conventions/vocabulary.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { openOptions } from '../../frame/optionsDialog.ts';
import { namingConventionChanged } from '../../store/options.ts';
import type { Thunk } from '../../store/store.ts';
import { saveTargetOptionsOrReport } from '../../frame/errors/saveTargetOptionsOrReport.ts';
import { getNamingOptions } from '../../store/targetOptions.ts';

/** Puts the naming options of the open model's target in force: at once, and their vocabulary when it is read. */
export const changeNamingConventionTarget: Thunk<Promise<void>> = async function changeNamingConventionTargetAction(
  dispatch,
  getState,
) {
  const options = getNamingOptions(getState(), getState().mainModel.appTarget);
  const present = getState().options.namingConvention;
  if (options === present) return;

  const vocabulary = getVocabularyPath(options) === getVocabularyPath(present) && present.vocabulary;
  dispatch(namingConventionChanged(vocabulary ? { ...options, vocabulary } : options));
  await dispatch(loadVocabulary);
};

/** The convention with its vocabulary, which may still have to be read from a file. */
export const getWholeConvention: Thunk<Promise<NamingConvention>> = async function getWholeConventionAction(
  dispatch,
  getState,
) {
  // If the file is missing, the person was told so when the model was opened.
  if (!getState().options.namingConvention.vocabulary) await dispatch(updateVocabulary).catch(() => {});
  return getState().options.namingConvention;
};

/** Reads the file also when it was read before. */
export const loadVocabulary: Thunk<Promise<void>> = async function loadVocabularyAction(dispatch, getState, services) {
  const path = getVocabularyPath(getState().options.namingConvention);
  if (!path) return;
  try {
    await dispatch(updateVocabulary);
  } catch (error) {
    services.host.main.push('log:write', { kind: 'error', title: 'Naming convention', data: toPlainError(error) });
    void dispatch(warnOfVocabulary(path));
  }
};

const updateVocabulary: Thunk<Promise<void>> = async function updateVocabularyAction(dispatch, getState) {
  const getPath = () => getVocabularyPath(getState().options.namingConvention);
  const path = getPath();
  if (!path) return;
  const vocabulary = await dispatch(readVocabularyFile(path));
  if (path === getPath()) dispatch(namingConventionChanged({ ...getState().options.namingConvention, vocabulary }));
};

export const readVocabularyFile = (path: string): Thunk<Promise<Vocabulary>> =>
  async function readVocabularyFileAction(_dispatch, _getState, { host }) {
    // A spreadsheet saves its CSV in the encoding of its country.
    return readVocabulary(createDecoder()(fromBase64(await host.main.request('files:readBytes', { path })), true));
  };

const warnOfVocabulary = (path: string): Thunk<Promise<void>> =>
  async function warnOfVocabularyAction(dispatch) {
    const answer = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('NAMING___OPTIONS_TITLE'),
        message: `${getText('MODAL_WINDOW___INCORRECT_CONVERSION_FILE_PATH')}\n${path}`,
        buttons: { options: getText('MAIN_MENU___OPTIONS'), ok: getText('MODAL_WINDOW___OK') },
        unattendedAnswer: 'ok',
      }),
    );
    if (answer === 'options') await dispatch(openOptions('namingConventions'));
  };

/** Between business and technical names, for all models of the open one's target. */
export const toggleNameAppearance: Thunk<Promise<void>> = function toggleNameAppearanceAction(dispatch, getState) {
  const { appTarget } = getState().mainModel;
  const present = getState().options.namingConvention;
  const displayName = present.displayName === 'technical' ? 'business' : 'technical';
  dispatch(namingConventionChanged({ ...present, displayName }));
  return dispatch(
    saveTargetOptionsOrReport(appTarget, {
      namingConventions: { ...getNamingOptions(getState(), appTarget), displayName },
    }),
  );
};
