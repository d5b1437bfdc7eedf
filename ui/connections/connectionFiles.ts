/*
 * Writes a connection to a file and reads one back, leaving the access to files to the main
 * process. An import reads the content, asks for a passphrase if needed, fills in defaults, checks
 * source and values, and at last warns of missing files. What fails on the way is thrown to one
 * `catch`, which logs it and tells the person. The result is returned and not stored. The helpers
 * for faults and messages also serve the forms.
 */
import type {} from '../../common/channels/connections.ts';
import { cleanFileName } from '../../common/fileName.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import type { ConnectionInfo, ConnectionTemplate } from '../../config/connections/connection.ts';
import {
  getFilePathsOfConnection,
  validateConnectionSettings,
  withDefaults,
  type InputFault,
} from '../../config/connections/connectionForm.ts';
import { isConnectionOfTarget } from '../../config/connections/dataDictionary.ts';
import { getConnectionTemplate } from '../../config/connections/reverseEngineering.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import { isRecord, omit, textOf } from '../../model/objects.ts';
import { getLinkKind, getPathToFile } from '../../modelling/external/links.ts';
import { chooseFileToOpen, chooseFileToSave } from '../frame/dialogs/files/chooseFiles.ts';
import { closeButton, showMessageBox, type MessageBoxRequest } from '../frame/dialogs/messageBox.ts';
import { askForText } from '../frame/dialogs/textPrompt.ts';
import { showToast } from '../frame/toast/toast.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/** Closing the question exports nothing: the passwords would stand in the file as they are. */
export const exportConnection = (connection: ConnectionInfo): Thunk<Promise<void>> =>
  async function exportConnectionAction(dispatch, _getState, { host }) {
    const title = getText('TOOLTIPS___EXPORT_CONNECTION');
    // The key of the pressed button is used as the extension: `bin` for an encrypted file, `json`
    // for a plain one.
    const extension = await dispatch(
      showMessageBox({
        title,
        message: getText('MODAL_WINDOW___SHOULD_SAVE_ENCRYPTED'),
        buttons: { bin: getText('MODAL_WINDOW___YES'), json: getText('MODAL_WINDOW___NO') },
      }),
    );
    if (!extension) return;
    // A passphrase is asked for only if the file is to be encrypted and the main process has none
    // yet.
    const needsPassphrase = extension === 'bin' && !(await host.main.request('connections:hasPassphrase'));
    const passphrase = needsPassphrase
      ? await dispatch(askForPassphrase(title, 'CONNECTIONS___PASSPHRASE_REASON'))
      : undefined;
    // Closing the prompt or leaving it empty ends the export before a place for the file is
    // chosen.
    if (needsPassphrase && !passphrase) return;

    // A connection "Sales" of the target "demo" is offered as "Sales_demo_connection.bin",
    // provided that cleaning leaves the name as it is.
    const fileName = `${cleanFileName(`${connection.name ?? ''}_${connection.target}_connection`)}.${extension}`;
    const chosen = await dispatch(
      chooseFileToSave({ title, fileName, filters: [{ name: extension, extensions: [extension] }] }),
    );
    if (!chosen) return;
    try {
      // The dialog may return a name without the extension: "/tmp/sales" becomes "/tmp/sales.bin",
      // while "/tmp/sales.BIN" stays.
      const path = chosen.toLowerCase().endsWith(`.${extension}`) ? chosen : `${chosen}.${extension}`;
      // `tokenInfo` is left out, so it doesn't reach the file even when that is encrypted.
      await host.main.request('connections:writeFile', {
        path,
        connection: omit(connection, ['tokenInfo']),
        passphrase,
      });
      dispatch(showToast(getText('MODAL_WINDOW___CONNECTION_SUCCESSFULLY_SAVED')));
    } catch (error) {
      await dispatch(showFailure(getText('CONNECTIONS___EXPORT_FAILED'), error));
    }
  };

const askForPassphrase = (
  title: string,
  reason: 'CONNECTIONS___PASSPHRASE_REASON' | 'CONNECTIONS___PASSPHRASE_OF_FILE',
): Thunk<Promise<string | undefined>> =>
  askForText({
    title,
    reason: getText(reason),
    label: getText('CONNECTIONS___PASSPHRASE'),
    action: getText('MODAL_WINDOW___OK'),
    isSecret: true,
  });

/**
 * Reads a connection from a file that the person chooses, without storing it. If that fails, the person has been told
 * why.
 */
export const importConnection = ({
  template,
  sourceType,
}: {
  readonly template: ConnectionTemplate;
  readonly sourceType?: string | undefined;
}): Thunk<Promise<ConnectionInfo | undefined>> =>
  async function importConnectionAction(dispatch, getState, { host }) {
    const filters = [{ name: '*.json, *.bin', extensions: ['json', 'bin'] }];
    const title = getText('TOOLTIPS___IMPORT_CONNECTION');
    const path = await dispatch(chooseFileToOpen({ title, filters }));
    if (!path) return undefined;
    try {
      const target = getTarget(getState());
      // The first try goes without a passphrase. Only the code for a wrong one leads to the
      // question; other errors, and a failure of the second try, go on to the outer `catch`.
      const content = await dispatch(readConnectionFile(path, target)).catch(async (error: unknown) => {
        if (toPlainError(error).code !== 'WRONG_PASSPHRASE') throw error;
        const passphrase = await dispatch(askForPassphrase(title, 'CONNECTIONS___PASSPHRASE_OF_FILE'));
        return passphrase && dispatch(readConnectionFile(path, target, passphrase));
      });
      // Reached without content when the person gave no passphrase. That is no failure, so nothing
      // is shown.
      if (!content) return undefined;
      // Defaults come before the checks, so that an input the file doesn't mention is judged by
      // its default.
      const connection = withDefaults(template, content);
      // An empty source type counts as none, so it matches a list that has no `sourceType`.
      if ((connection.connectionSourceType || undefined) !== sourceType)
        throw refuse(getText('CONNECTIONS___OTHER_SOURCE'));
      const faults = validateConnectionSettings(template, connection);
      // All faults are told at once, one on each line.
      if (faults.length > 0) throw new Error(faults.map(describeFault).join('\n'));

      const files: string[] = [];
      // Missing files don't stop the import. A path such as //server/key.pem is listed without a
      // look, so the warning can name a file that exists.
      for (const file of getFilePathsOfConnection(template, connection)) {
        // Looking for a file on another computer would already sign in there.
        if (/^[\\/]{2}/.test(file) || !(await host.main.request('files:describe', { path: file }))) files.push(file);
      }
      const message = getText('CONNECTIONS___FILES_MISSING', { files });
      if (files.length > 0)
        await dispatch(showMessage({ type: 'warning', title: getText('MODAL_WINDOW___WARNING'), message }));
      return connection;
    } catch (error) {
      await dispatch(showFailure(getText('CONNECTIONS___IMPORT_FAILED'), error));
      return undefined;
    }
  };

/** Fails with a sentence for a file of another kind, or of another target. */
export const readConnectionFile = (
  path: string,
  configs: TargetConfigs,
  passphrase?: string,
): Thunk<Promise<ConnectionInfo>> =>
  async function readConnectionFileAction(dispatch, _getState, { host }) {
    const content = await host.main.request('connections:readFile', { path, passphrase });
    if (!isRecord(content) || typeof content['target'] !== 'string')
      throw refuse(getText('MODAL_WINDOW___NOT_SETTINGS_CONNECTION_FILE'));
    if (!isConnectionOfTarget(content, configs.target.link))
      throw refuse(getText('MODAL_WINDOW___CONNECTION_FOR_ANOTHER_TARGET'));
    // A file without a name gives an empty text, so the name is a string from here on.
    const connection = { ...content, name: String(content['name'] ?? '') };
    return dispatch(findFilesBeside(path, getConnectionTemplate(configs, connection), connection));
  };

/**
 * Files that are named without their folder lie beside that of the connection. A command may also have been started where
 * they are.
 */
const findFilesBeside = (
  path: string,
  template: ConnectionTemplate,
  connection: ConnectionInfo,
): Thunk<Promise<ConnectionInfo>> =>
  async function findFilesBesideAction(_dispatch, _getState, { host }) {
    // Maps each path as written to the one that replaces it.
    const found = new Map<unknown, string>();
    for (const link of getFilePathsOfConnection(template, connection)) {
      if (getLinkKind(link) !== 'relative') continue;
      // The connection's file stands in for the model, so "list.json" in "/home/ada/here.json"
      // becomes "/home/ada/list.json".
      const beside = getPathToFile({ link }, { currentModelPath: path, defaultModelPath: '' });
      const [isBeside, isHere] = await Promise.all(
        [beside, link].map((file) => host.main.request('files:describe', { path: file })),
      );
      // If the file is in neither place, the path beside the connection is taken, and a later
      // warning then names the full path.
      if (isBeside || !isHere) found.set(link, beside);
    }
    const paths = Object.entries(connection).flatMap(([key, value]) =>
      found.has(value) ? [[key, found.get(value)]] : [],
    );
    // The new paths are spread last, so they win over the values they replace.
    return { ...connection, ...Object.fromEntries(paths) };
  };

/**
 * `showFailure` looks for this title on the error and uses its own only if there is none.
 */
const refuse = (message: string): Error =>
  Object.assign(new Error(message), { title: getText('MODAL_WINDOW___ERROR') });

/**
 * With the label "Port" and the message "is required" this gives `"Port" is required`. Without a
 * label the keyword is used, and without a message a general sentence.
 */
export const describeFault = ({ input: { inputLabel, inputKeyword = '' }, message }: InputFault): string =>
  message
    ? `"${inputLabel ?? inputKeyword}" ${message}`
    : getText('CONNECTIONS___INVALID', { label: inputLabel ?? inputKeyword });

/**
 * Writes to the log before it shows the box, so the entry doesn't wait for the person to close it.
 * The given title is logged even if the box shows that of the error.
 */
const showFailure = (title: string, error: unknown): Thunk<Promise<unknown>> =>
  function showFailureAction(dispatch, _getState, { host }) {
    const data = toPlainError(error);
    host.main.push('log:write', { kind: 'error', title, data });
    return dispatch(showMessage({ type: 'error', title: textOf(data['title']) ?? title, message: data.message }));
  };

export const showMessage = (message: Pick<MessageBoxRequest, 'type' | 'title' | 'message'>): Thunk<Promise<unknown>> =>
  showMessageBox({ ...message, buttons: closeButton });
