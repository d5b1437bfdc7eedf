import { validate } from 'uuid';
import type {} from '../../../common/channels/files.ts';
import type {} from '../../../common/channels/instances.ts';
import type {} from '../../../common/channels/log.ts';
import { toPlainError } from '../../../common/messages/plainError.ts';
import type { Id } from '../../../model/ids.ts';
import { recordOrEmpty } from '../../../model/objects.ts';
import { joinPath } from '../../frame/dialogs/files/paths.ts';
import type { Thunk } from '../../store/store.ts';
import { getDecisions, rememberedDecisions, withDecisionsOfFile, withoutOldDecisions } from '../linked/decidedFiles.ts';
import { prepareSettingsContentForSave } from './uiSettings.ts';

/**
 * Saves how the open model is shown now. The model itself is safe by then, so a failure is for the log only. A command
 * shows nothing: it only saves which linked files the model is up to date with, so that a window doesn't ask about them
 * again.
 */
export const saveUiSettings = (): Thunk<Promise<void>> =>
  async function saveUiSettingsAction(dispatch, getState, { host }) {
    const state = getState();
    const { mainModel, openFile } = state;
    if (mainModel.id === '' || (host.unattended && Object.keys(state.decidedFiles).length === 0)) return;
    const { fileId = mainModel.id } = openFile;
    try {
      const place = await dispatch(findPlace(fileId));
      if (!place) return;
      const decided = await dispatch(withDecisionsOfFile(state, readUiSettings(fileId)));
      const content = host.unattended
        ? JSON.stringify({
            ...recordOrEmpty(await dispatch(readUiSettings(fileId))),
            [rememberedDecisions.name]: decided.decidedFiles,
          })
        : prepareSettingsContentForSave(decided);
      // An id that was made by hand, such as "1", also stands where it means something else.
      const text = validate(mainModel.id) ? content.replaceAll(mainModel.id, fileId) : content;
      await host.main.request('files:createFolder', { path: place.folder });
      await host.main.request('files:writeText', { path: place.path, text, chosen: 'file' });
    } catch (error) {
      host.main.push('log:write', { kind: 'warn', title: 'Keeping the state of the panes', data: toPlainError(error) });
    }
  };

/** Nothing for a model that was never shown here: it opens as it is. */
export const readUiSettings = (modelId: Id): Thunk<Promise<unknown>> =>
  async function readUiSettingsAction(dispatch, _getState, { host }) {
    try {
      const place = await dispatch(findPlace(modelId));
      return place && JSON.parse(await host.main.request('files:readText', { path: place.path }));
    } catch {
      return undefined;
    }
  };

/** For a command, which restores nothing else: what it saves keeps the decisions that a person has made. */
export const restoreDecisions: Thunk<Promise<void>> = async function restoreDecisionsAction(dispatch, getState) {
  const { mainModel, openFile } = getState();
  const kept = await dispatch(readUiSettings(mainModel.id));
  dispatch(
    rememberedDecisions.restore(getDecisions(withoutOldDecisions(kept, openFile.path ?? '', openFile.changedAt))),
  );
};

/** The id comes from a file that anybody may have written: only a real one may become part of a path. */
const findPlace = (modelId: Id): Thunk<Promise<{ readonly folder: string; readonly path: string } | undefined>> =>
  async function findPlaceAction(_dispatch, _getState, { host }) {
    if (!validate(modelId)) return undefined;
    const { pathSeparator } = host.start;
    const folder = joinPath(await host.main.request('instances:ownFolder'), 'models', pathSeparator);
    return { folder, path: joinPath(folder, `${modelId}.json`, pathSeparator) };
  };
