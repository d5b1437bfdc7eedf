/*
 * Reads external files, with everything they refer to, into models. The recursive reader calls
 * back for each path; that callback answers with the open model, a parsed file or, if reading
 * fails, an error message. One text reader is shared by the whole run, and the outer action adds
 * the progress display and drops results that come too late.
 */
import { toPlainError } from '../../common/messages/plainError.ts';
import { isCancellation } from '../../common/cancellation.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getText } from '../../config/texts/getText.ts';
import { isReadFailure } from '../../formats/reading/readFailure.ts';
import type { ExternalFiles, ExternalModel } from '../../modelling/external/externalModel.ts';
import { readExternalModelsRecursively } from '../../modelling/external/readModels.ts';
import { runLong, type LongRun } from '../frame/longRun/longRun.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { getModelOfExternalDataFromTarget } from './readByPlugin.ts';
import { createTextReader } from './textReader.ts';

/**
 * Reads these files and all that they refer to. Nothing comes back after a cancel, or when another model is open by
 * then.
 */
export const readExternalDefinitionModels = (filePaths: readonly string[]): Thunk<Promise<ExternalFiles | undefined>> =>
  async function readExternalDefinitionModelsAction(dispatch, getState) {
    // Remembered before the long run, since another model may be opened while files are being
    // read. The result is handed back only if the session is still the same afterwards.
    const { session } = getState().openFile;
    const title = getText('EXTERNAL_DEFINITIONS___READING');
    const files = await dispatch(runLong({ title }, (run) => dispatch(readExternalFiles(filePaths, run))));
    return getState().openFile.session === session ? files : undefined;
  };

/** The same, as a part of a longer run. */
export const readExternalFiles = (filePaths: readonly string[], run: LongRun): Thunk<Promise<ExternalFiles>> =>
  function readExternalFilesAction(dispatch, _getState, { host }) {
    const readText = dispatch(createTextReader(filePaths, run));
    return readExternalModelsRecursively(filePaths, (filePath) =>
      dispatch(readExternalFile(filePath, readText)).catch((error: unknown) => {
        // A cancel must end the whole run, so it is passed on instead of being noted as the
        // failure of one file.
        if (isCancellation(error)) throw error;
        const data = toPlainError(error);
        host.main.push('log:write', { kind: 'error', title: 'Error during the updating external definitions', data });
        // The message takes the place of a model, so one unreadable file doesn't keep the others
        // from being read.
        return data.message;
      }),
    );
  };

const readExternalFile = (
  filePath: string,
  readText: (path: string) => Promise<string>,
): Thunk<Promise<ExternalModel>> =>
  async function readExternalFileAction(dispatch, getState) {
    const { mainModel: model, targets, openFile } = getState();
    const target = getTarget(getState());
    // If a file refers back to the open model, the model counts as it is now, not as it was saved.
    if (filePath === openFile.path) return { filePath, typeOfJson: 'quorvelanSchema', jsonData: model, target };

    // Read outside the catch below: if the text itself can't be had, the plugin isn't tried. The
    // plugin gets this text, so it needs no second read.
    const text = await readText(filePath);
    const { getModelOfExternalData } = await import('../../formats/external/readExternalFile.ts');
    return getModelOfExternalData(filePath, { model, target, targets, readText }).catch((error: unknown) => {
      // Only a read failure leads on to the plugin, and only for targets with this feature; other
      // errors go up unchanged.
      if (!isReadFailure(error) || !checkFeature(target, 'externalDefinitionsFromTargetSchema')) throw error;
      return dispatch(getModelOfExternalDataFromTarget(filePath, text));
    });
  };
