/*
 * Installs, updates, removes and switches plugins, and tells the person how it ended. The ways to
 * install all end in one function, which has the main process do the work while a progress message
 * is shown. After a change on disk the plugin is read again, so that the targets in the window
 * follow, and the outcome for the open model decides what the success message adds. Failures are
 * caught here and shown as messages.
 */
import type { AvailablePlugin, InstalledPlugin } from '../../common/channels/plugins.ts';
import { escapeHtml } from '../../common/escape.ts';
import { toPlainError, type PlainError } from '../../common/messages/plainError.ts';
import { link, pluginSiteLink } from '../../config/texts/addresses.ts';
import { getText } from '../../config/texts/getText.ts';
import { chooseFileToOpen } from '../frame/dialogs/files/chooseFiles.ts';
import { showMessageBox, type MessageBoxRequest } from '../frame/dialogs/messageBox.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { reloadPlugin } from './loadPackages.ts';
import { getPluginsOverview } from './pluginManager.ts';
import type { ModelOutcome } from './replaceTargets.ts';

// Each of these takes effect in this window at once. Whatever goes wrong, the installed plugins are as they were.

export const installPluginFromZip: Thunk<Promise<void>> = async function installPluginFromZipAction(dispatch) {
  const title = getText('MODAL_WINDOW___INSTALL_FROM_ZIP_FILE');
  const path = await dispatch(
    chooseFileToOpen({ title, category: 'models', filters: [{ name: '.zip', extensions: ['zip'] }] }),
  );
  // No path means that no file was chosen. The question comes before the installation, so a
  // refusal leaves everything as it was.
  if (path !== undefined && (await dispatch(askToRunProgram(title, path)))) await dispatch(install(title, { path }));
};

/**
 * Asks whether a file is to be run as a program: a person who got it from somebody else may take it for data. The list
 * of available plugins says what they are.
 */
const askToRunProgram = (title: string, path: string): Thunk<Promise<boolean>> =>
  async function askToRunProgramAction(dispatch, _getState, { host }) {
    // Title and version come from the archive itself. If it can't be read, the failure is shown
    // and the answer is no, so the installation isn't tried.
    try {
      const plugin = await host.main.request('plugins:readArchive', { path });
      const values = { title: plugin.title, version: plugin.version ?? '', path };
      const message = getText('PLUGIN_MANAGER___IS_PROGRAM', values);
      return await dispatch(confirm({ title, message }, 'PLUGIN_MANAGER___INSTALL'));
    } catch (failure) {
      await dispatch(showFailure(failure));
      return false;
    }
  };

export const installPlugin = (plugin: AvailablePlugin): Thunk<Promise<void>> => install(plugin.title, { plugin });

/** Installs a target without a message: the person has chosen it for what they do next. */
export const installIncluded = (link: string): Thunk<Promise<boolean>> =>
  async function installIncludedAction(dispatch, getState) {
    const { included } = await dispatch(getPluginsOverview);
    const plugin = included.find(({ name }) => name.toUpperCase() === link);
    // Quiet leaves out the message of success only. A failure is still shown, and it doesn't
    // reject.
    if (plugin) await dispatch(install(plugin.title, { plugin }, { isQuiet: true }));
    // Since a failed installation doesn't reject, the targets are looked at afresh. The answer is
    // also true if the target was there before.
    return getState().targets.has(link);
  };

/** What a person changed inside of a plugin's folder is lost with the old version. */
export const updatePlugin = (plugin: AvailablePlugin): Thunk<Promise<void>> =>
  async function updatePluginAction(dispatch) {
    const message = getText('MODAL_WINDOW___UPDATE_PLUGIN_MESSAGE');
    // The old version isn't removed first: installing the new one is the whole update, and
    // isUpdate merely changes the wording at the end.
    if (await dispatch(confirm({ title: plugin.title, message }, 'MODAL_WINDOW___UPDATE')))
      await dispatch(installPlugin(plugin));
  };

export const removePlugin = (plugin: InstalledPlugin): Thunk<Promise<void>> =>
  async function removePluginAction(dispatch, getState, { host }) {
    const { name, path, title, version = '' } = plugin;
    // Checked before the question, so that nobody confirms a removal that is then refused.
    if (isInUse(getState(), plugin)) {
      return dispatch(showNotice({ title, message: getText('PLUGIN_MANAGER___IN_USE', { title }) }));
    }
    const message = `${getText('MODAL_WINDOW___REMOVE_MESSAGE')} “${title}”?`;
    if (!(await dispatch(confirm({ title, message }, 'MODAL_WINDOW___REMOVE')))) return;
    try {
      await host.main.request('plugins:remove', { path });
      // Has to follow the removal: reading the plugin again finds it gone, and only then is its
      // target taken out of the window.
      await dispatch(reloadPlugin(name));
    } catch (failure) {
      const error = toPlainError(failure);
      const data = { text: `Remove the ${name}-${version} plugin finished with error`, error };
      host.main.push('log:write', { kind: 'error', title: 'Removing plugin', data });
      await dispatch(showNotice({ ...asError(getText('PLUGIN_MANAGER___NOT_REMOVED')), advice: error.message }));
    }
  };

export const togglePlugin = (plugin: InstalledPlugin): Thunk<Promise<void>> =>
  async function togglePluginAction(dispatch, _getState, { host }) {
    const { name, path, isDisabled } = plugin;
    // Also the stem of the result: "enable" becomes "enabled" in the message of success.
    const action = isDisabled ? 'enable' : 'disable';
    try {
      // Sends the opposite of the present state: a plugin with isDisabled true is sent false.
      await host.main.request('plugins:switch', { path, isDisabled: !isDisabled });
      await dispatch(showNotice(asSuccess(`${action}d`, await dispatch(reloadPlugin(name)))));
    } catch (error) {
      const reason = toPlainError(error).message;
      await dispatch(showNotice(asError(getText('PLUGIN_MANAGER___NOT_SWITCHED', { action, reason }))));
    }
  };

/**
 * An empty id means that no model is open, and then the target of the main model doesn't count.
 */
const isInUse = ({ mainModel }: WindowState, { name }: InstalledPlugin): boolean =>
  mainModel.id !== '' && mainModel.appTarget === name.toUpperCase();

/**
 * Either an archive on this computer or an entry of the list of available plugins. The key that is
 * present tells which.
 */
type Source = { readonly path: string } | { readonly plugin: AvailablePlugin };

/**
 * The common way of all installations. It settles without an error whatever happens, so callers
 * that need the result must look at the targets.
 */
const install = (title: string, source: Source, { isQuiet = false } = {}): Thunk<Promise<void>> =>
  async function installAction(dispatch, _getState, { host: { main } }) {
    const waiting = getText('MODAL_WINDOW___PLUGINS_INSTALLATION');
    const plugin = 'plugin' in source ? source.plugin : undefined;
    try {
      const outcome = await dispatch(
        runLong({ title, message: waiting }, async ({ signal, report }) => {
          // The abort only asks the main process to stop. The request below goes on until that
          // process ends it.
          signal.addEventListener('abort', () => void main.request('plugins:cancel'));
          const stopListening = main.listen('plugins:downloading', ({ received, total }) => {
            // In megabytes with one decimal: 1500000 of 3000000 bytes gives "1.5 / 3.0", and
            // without a known total just "1.5".
            const size = [received, ...(total ? [total] : [])].map((bytes) => (bytes / 1e6).toFixed(1)).join(' / ');
            const message = getText('MODAL_WINDOW___PLUGIN_IS_DOWNLOADING', { size: `${size} MB` });
            // Once everything has arrived, the waiting text returns without a fraction, since the
            // installation itself is still going on. Without a total there is no fraction either.
            report(received === total ? { message: waiting } : { message, fraction: total && received / total });
          });
          // The listener is removed on success and on failure alike. Otherwise the reports of a
          // later download would still reach this one.
          const arrived = await main.request('plugins:install', source).finally(stopListening);
          // The installation may have ended before a cancel arrived.
          return dispatch(reloadPlugin(arrived.name));
        }),
      );
      // Without an outcome nothing was brought into the window, so no success is told.
      if (outcome && !isQuiet)
        await dispatch(showNotice(asSuccess(plugin?.isUpdate ? 'updated' : 'installed', outcome)));
    } catch (failure) {
      await dispatch(showFailure(failure, plugin));
    }
  };

const showFailure = (failure: unknown, plugin?: AvailablePlugin): Thunk<Promise<void>> =>
  async function showFailureAction(dispatch, _getState, { host }) {
    const error = toPlainError(failure);
    host.main.push('log:write', { kind: 'error', title: 'Plugin installation error', data: error });
    await dispatch(showNotice(explainFailure(error, plugin)));
  };

/** Only for faults that may pass does the message suggest another try. */
const explainFailure = ({ code, message }: PlainError, plugin: AvailablePlugin | undefined): Notice => {
  const warning = { type: 'warning', title: getText('MODAL_WINDOW___PLUGIN') } as const;
  // The repository comes from the plugin's data and ends up in HTML, so it is escaped. A plugin
  // without one, or a file from disk, gets the link to the plugin site.
  const linkToGithub = plugin?.repository ? link(escapeHtml(plugin.repository), 'GitHub') : pluginSiteLink('GitHub');
  switch (code) {
    case 'PLUGIN_FORBIDDEN':
      return asError(message);
    // A full disk, a used-up quota and a file beyond the size limit get the same text.
    case 'ENOSPC':
    case 'EDQUOT':
    case 'EFBIG':
      return asError(getText('PLUGIN_MANAGER___DISK_FULL'));
    case 'PLUGIN_INCOMPATIBLE':
      return { ...warning, message };
    case 'PLUGIN_DAMAGED':
      return {
        ...warning,
        html: getText('MODAL_WINDOW___PLUGIN_CORRUPTED', { linkToGithub }),
        advice: message,
      };
    default:
      // Without a list entry, as for a chosen zip file, the message stands alone, with no link to
      // a download.
      return plugin
        ? {
            ...warning,
            html: getText('MODAL_WINDOW___ERROR_DURING_INSTALLATION', { linkToGithub }),
            advice: message,
          }
        : { ...warning, message };
  }
};

type Notice = Omit<MessageBoxRequest, 'buttons' | 'unattendedAnswer'>;

const asError = (message: string): Notice => ({
  type: 'error',
  title: getText('MODAL_WINDOW___ERROR'),
  message,
});

const asSuccess = (result: string, outcome: ModelOutcome): Notice => ({
  type: 'success',
  title: getText('MODAL_WINDOW___SUCCESS'),
  message: [getText('PLUGIN_MANAGER___DONE', { result }), ...outcomeTexts[outcome]].join(' '),
});

/**
 * What the message of success adds about the open model. An empty list adds nothing, not even a
 * space.
 */
const outcomeTexts: Readonly<Record<ModelOutcome, readonly string[]>> = {
  untouched: [],
  updated: [getText('PLUGIN_MANAGER___MODEL_UPDATED')],
  keepsItsTarget: [getText('PLUGIN_MANAGER___RESTART')],
};

const showNotice = (notice: Notice): Thunk<Promise<void>> =>
  async function showNoticeAction(dispatch) {
    await dispatch(showMessageBox(notice));
  };

/**
 * Only "yes" counts as consent, so any other answer leaves things as they are. The type is set
 * after the spread and wins over the one in the question.
 */
const confirm = (
  question: Notice,
  action: 'MODAL_WINDOW___UPDATE' | 'MODAL_WINDOW___REMOVE' | 'PLUGIN_MANAGER___INSTALL',
): Thunk<Promise<boolean>> =>
  async function confirmAction(dispatch) {
    const buttons = { yes: getText(action), no: getText('MODAL_WINDOW___CANCEL') };
    return (await dispatch(showMessageBox({ ...question, type: 'warning', buttons, isDestructive: true }))) === 'yes';
  };
