/*
 * Reads a text in the target's own format by way of the main process and wraps the result as an
 * external model. The text goes into a temporary folder, the importer reads it from there, and the
 * folder is removed again. A failed outcome becomes a read failure, and a successful one is merged
 * into an empty model of the target.
 */
import { getFileName } from '../../common/fileName.ts';
import { serializeTarget } from '../../config/registry/serializeTarget.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { FileOutcome } from '../../formats/importing/channels.ts';
import { createReadFailure } from '../../formats/reading/readFailure.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import type { ExternalModel } from '../../modelling/external/externalModel.ts';
import { getEmptyDefinitions, getEmptyModel } from '../../modelling/items/newEntities.ts';
import { joinPath } from '../frame/dialogs/files/paths.ts';
import { toFileName } from '../lifecycle/saving/choosePathToSave.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/** A file in the target's own format, as a model. */
export const getModelOfExternalDataFromTarget = (filePath: string, text: string): Thunk<Promise<ExternalModel>> =>
  async function getModelOfExternalDataFromTargetAction(dispatch, getState) {
    const target = getTarget(getState());
    const model = getEmptyModel(target);
    const outcome = await dispatch(readByPlugin({ target, model, filePath, text }));
    if ('error' in outcome) {
      const message = getTargetText(target, 'MODAL_WINDOW___EXTERNAL_DEFINITIONS_UNSUPPORTED_SCHEMA_LINK_ERROR');
      throw createReadFailure(`${message}: ${outcome.error.message}`);
    }

    // Parts that the importer left out count as empty lists, so the model built below has no
    // undefined ones.
    const { collections = [], buckets = [], definitions: properties = [] } = outcome.result.parts;
    const definitions = { ...(model.definitions ?? getEmptyDefinitions()), properties };
    // The caller's path is kept here, not that of the temporary file, which is gone by now.
    return { filePath, typeOfJson: 'targetSchema', target, jsonData: { ...model, collections, buckets, definitions } };
  };

interface PluginFile extends ModelOfTarget {
  readonly filePath: string;
  readonly text: string;
}

/** A plugin reads files only, so a text that may have come from the web is written into a file for a moment. */
export const readByPlugin = ({ target, model, filePath, text }: PluginFile): Thunk<Promise<FileOutcome>> =>
  async function readByPluginAction(_dispatch, _getState, { host: { main, start } }) {
    // Created before the try: if this fails, there is no folder to remove.
    const folder = await main.request('files:createTemporaryFolder');
    try {
      // The query is cut off before the name is taken, so 'models/shop.json?v=2' is written as a
      // file named after 'shop.json'.
      const path = joinPath(folder, toFileName(getFileName(filePath.replace(/\?.*/, ''))), start.pathSeparator);
      await main.request('files:writeText', { path, text, chosen: 'file' });
      const files = [{ path, format: 'plugin' } as const];
      // One file goes in, so only the first outcome counts; an empty answer is turned into an
      // error below.
      const [outcome] = await main.request('importing:read', {
        files,
        target: serializeTarget(target),
        model,
        options: {},
      });
      if (!outcome) throw new Error(`Nothing was said of ${filePath}`);
      return outcome;
    } finally {
      // Runs after a failure as well, and is awaited before the outcome reaches the caller.
      await main.request('files:removeTemporaryFolder', { path: folder });
    }
  };
