import type {} from '../../../common/channels/files.ts';
import { assertNever } from '../../../common/assertNever.ts';
import { toPlainError } from '../../../common/messages/plainError.ts';
import { getText } from '../../../config/texts/getText.ts';
import { getFileName } from '../../frame/dialogs/files/paths.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { getPluginsOverview, showPluginManager, type PluginManagerTab } from '../../plugins/pluginManager.ts';
import type { Document } from '../../../model/document.ts';
import type { Thunk } from '../../store/store.ts';
import { readModelFile, type ModelReading } from '../../../formats/modelFile/readModelFile.ts';
import { removeWrongPathFromRecentFiles } from '../recent/recentFiles.ts';
import { waitWithNotice, type WaitingRequest } from './waitingNotice.ts';

/** Reads a whole document from a file. Where that isn't possible the person is told why, and nothing comes back. */
export const readModel = (path: string): Thunk<Promise<Document | undefined>> =>
  async function readModelAction(dispatch) {
    const reading = await dispatch(waitWithNotice(describeOpening(path), dispatch(tryToRead(path))));
    switch (reading?.kind) {
      case 'document':
        return reading.document;
      case 'problem':
        await dispatch(showProblem(`${reading.message}\n${path}`));
        return undefined;
      case 'missingPlugin':
      case 'oldPlugin':
        return (await dispatch(offerPlugins(reading))) ? dispatch(readModel(path)) : undefined;
      case undefined:
        return undefined;
      default:
        return assertNever(reading);
    }
  };

const title = getText(undefined, 'MODAL_WINDOW___ERROR_OPENING_FILE');

const showProblem = (message: string): Thunk<Promise<unknown>> =>
  showMessageBox({ type: 'error', title, message, buttons: { close: getText(undefined, 'MODAL_WINDOW___CLOSE') } });

type PluginNeed = Exclude<ModelReading, { readonly kind: 'document' } | { readonly kind: 'problem' }>;

/** Whether the person changed what is installed: then the model may open now. */
const offerPlugins = (reading: PluginNeed): Thunk<Promise<boolean>> =>
  async function offerPluginsAction(dispatch, getState) {
    const { targets } = getState();
    const { message, tab, pluginName } = await dispatch(findPluginProblem(reading));
    const buttons = {
      ok: getText(undefined, 'MODAL_WINDOW___OK'),
      cancel: getText(undefined, 'MODAL_WINDOW___CANCEL'),
    };
    const ofPlugin = pluginName && getText(undefined, 'MODAL_WINDOW___DIFFERENT_VERSION_PLUGIN_TITLE', { pluginName });
    const choice = await dispatch(showMessageBox({ type: 'error', title: ofPlugin ?? title, message, buttons }));
    if (choice !== 'ok') return false;

    await dispatch(showPluginManager(tab));
    return getState().targets !== targets;
  };

interface PluginProblem {
  readonly message: string;
  readonly tab: PluginManagerTab;
  /** Of a plugin that is there, but too old. */
  readonly pluginName?: string;
}

/** A plugin that no target came from may be installed all the same: switched off, or made for another version. */
const findPluginProblem = (reading: PluginNeed): Thunk<Promise<PluginProblem>> =>
  async function findPluginProblemAction(dispatch) {
    if (reading.kind === 'oldPlugin') return { ...reading, tab: 'installed' };

    const { installed } = await dispatch(getPluginsOverview);
    const plugin = installed.find(({ name }) => name.toUpperCase() === reading.target);
    if (!plugin) return { message: reading.message, tab: 'available' };
    if (plugin.isCompatible) return { message: reading.message, tab: 'installed' };
    const message = getText(undefined, 'MODAL_WINDOW___DIFFERENT_VERSION_PLUGIN_ENGINE');
    return { message, tab: 'installed', pluginName: plugin.title };
  };

const describeOpening = (path: string): WaitingRequest => ({
  title: getText(undefined, 'WELCOME_PAGE___OPEN_MODEL'),
  message: [
    getText(undefined, 'FULL_PAGE_LOADER_MODEL'),
    getFileName(path).replace(/\.json$/, ''),
    getText(undefined, 'FULL_PAGE_LOADER_IS_OPENING'),
  ].join(' '),
});

export const tryToRead = (path: string): Thunk<Promise<ModelReading>> =>
  async function tryToReadAction(dispatch, getState, { host }) {
    try {
      const text = await host.main.request('files:readText', { path });
      return readModelFile(text, getState().targets, (error) =>
        host.main.push('log:write', { kind: 'error', title: 'Updating model', data: toPlainError(error) }),
      );
    } catch (error) {
      const { code, message } = error as Error & { readonly code?: string };
      if (code === undefined) throw error;
      if (code === 'EACCES' || code === 'EPERM') {
        return { kind: 'problem', message: getText(undefined, 'MODAL_WINDOW___ERROR_UNREADABLE_FILE') };
      }
      if (code !== 'ENOENT') return { kind: 'problem', message };

      dispatch(removeWrongPathFromRecentFiles(path));
      return { kind: 'problem', message: getText(undefined, 'MODAL_WINDOW___THERE_IS_NO_FILE') };
    }
  };
