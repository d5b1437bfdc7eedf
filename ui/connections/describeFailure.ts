/*
 * Turns whatever a database session threw into a message box that a person can act on. An ordered
 * series of cases picks type, title and message, and the first that fits wins, so moving one
 * changes what is shown. Faults in the settings are put before the reported message where
 * connecting failed. The action around it then adds as details whatever the sentence had to leave
 * out.
 */
import { isCancellation } from '../../common/cancellation.ts';
import type { EngineeringLogName } from '../../common/channels/log.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { isCloudConnection } from '../../config/connections/cloudConnections.ts';
import { isDictionaryConnection } from '../../config/connections/dataDictionary.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { listAddresses, validateConnectionSettings, withDefaults } from '../../config/connections/connectionForm.ts';
import {
  getConnectionTemplate,
  getDatabaseConfig,
  getReScenario,
} from '../../config/connections/reverseEngineering.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import { textOf } from '../../model/objects.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { getFailureButtons } from '../frame/errors/failureButtons.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { describeFault } from './connectionFiles.ts';

export interface SessionFailure {
  readonly error: unknown;
  readonly connection: ConnectionInfo;
  /** The failure came before the server had listed anything, so the settings are the likely cause. */
  readonly isConnecting?: boolean | undefined;
  /** The failure came while samples were read, where clients quote whole queries. */
  readonly isReading?: boolean | undefined;
}

interface Described {
  readonly type: 'error' | 'warning';
  readonly title: string;
  readonly message: string;
}

/** The rest of a longer message stands in the details, and in the log. */
const longestMessage = { whileReading: 130, otherwise: 600 };

export const describeSessionFailure = (
  target: TargetConfigs,
  { error, connection, isConnecting, isReading }: SessionFailure,
): Described => {
  const { message: reported, code, customMsgCode, type, title } = toPlainError(error);
  // With 'nothingToRead' the settings are not to blame, so neither their faults nor the sentence
  // about a failed connection is added.
  const isRefused = isConnecting && code !== 'nothingToRead';
  // Faults come first, so that shortening cuts the end of the reported message before it touches
  // them.
  const said = [...(isRefused ? listFaults(target, connection) : []), reported].join('\n');
  // Once MONGODB is connected, code 2 is only a warning. It returns before the shortening, so its
  // message is shown in full.
  if (target.target.link === 'MONGODB' && code === 2 && !isConnecting) {
    const message = `${getTargetText(target, 'MODAL_WINDOW___ERROR_MONGODB_RE_PIPELINES')}\n${said}`;
    return { type: 'warning', title: getTargetText(target, 'MODAL_WINDOW___WARNING'), message };
  }
  // A code with a text of its own replaces the reported message and the faults alike. Where no
  // text is found, the later cases decide.
  const custom = findText(target, textOf(customMsgCode) ?? '');
  if (custom) return { type: 'error', title: getTargetText(target, 'CONNECTION_ERROR'), message: custom };

  const longest = isReading ? longestMessage.whileReading : longestMessage.otherwise;
  // A message of 131 characters met while reading becomes its first 130 and three dots; at any
  // other stage it would stay whole up to 600.
  const reason = said.length > longest ? `${said.slice(0, longest)}...` : said;
  const isElsewhere = isCloudConnection(connection) || isDictionaryConnection(connection);
  // A warning met while connecting passes this case by and can keep its own type and title further
  // down, whereas 'noConnection' is caught at any stage.
  if (isElsewhere && ((isConnecting && type !== 'warning') || code === 'noConnection'))
    return {
      type: 'error',
      title: getTargetText(
        target,
        isDictionaryConnection(connection)
          ? 'MODAL_WINDOW___FAILED_CONNECTION_TO_DATA_DICTIONARY'
          : 'MODAL_WINDOW___FAILED_CONNECTION_TO_CLOUD_STORAGE',
      ),
      message: reason,
    };

  // The plugin's own words for a wrong connection are used only for a refusal, and then take
  // precedence over the general sentence with the addresses.
  const wrongConnection = isRefused ? getDatabaseConfig(target).errors?.WRONG_CONNECTION : undefined;
  // To list the names of databases takes nothing but a connection.
  const beginsWithNames = ['getDatabases', 'getSpecificContainersTables'].includes(getReScenario(target, connection));
  // A refusal in another scenario goes on to the last case, since more than the connection may
  // have failed there.
  if (wrongConnection || code === 'noConnection' || (isRefused && beginsWithNames)) {
    const message = wrongConnection
      ? `${wrongConnection}\n${reason}`
      : `${findText(target, 'MODAL_WINDOW___CANNOT_CONNECT_TO_DB')}${getAddressInfo(target, connection)}\nerror: ${reason || findText(target, 'MODAL_WINDOW___UNABLE_CONNECT_TO_DB')}`;
    return { type: 'error', title: getTargetText(target, 'MODAL_WINDOW___ERROR'), message };
  }
  // What is left keeps its reported title if it has one, and an empty message still gets some
  // words.
  const isWarning = type === 'warning';
  return {
    type: isWarning ? 'warning' : 'error',
    title: textOf(title) ?? getTargetText(target, isWarning ? 'MODAL_WINDOW___WARNING' : 'MODAL_WINDOW___ERROR'),
    message: reason || 'Undefined Error',
  };
};

/** A file that somebody wrote by hand may lack what the form would have asked for. */
const listFaults = (target: TargetConfigs, connection: ConnectionInfo): readonly string[] => {
  const template = getConnectionTemplate(target, connection);
  // Defaults are filled in before the check, so a setting that the form would have filled by
  // itself is not called missing.
  return validateConnectionSettings(template, withDefaults(template, connection)).map(describeFault);
};

/**
 * Gives ' (a: 1, b)' for host a with port 1 and host b without a port, and an empty string without
 * addresses. The leading space lets it follow the sentence directly.
 */
const getAddressInfo = (target: TargetConfigs, connection: ConnectionInfo): string => {
  const addresses = listAddresses(getConnectionTemplate(target), connection).map(({ host, port }) =>
    [host, port].filter(Boolean).join(': '),
  );
  return addresses.length > 0 ? ` (${addresses.join(', ')})` : '';
};

/** Says nothing of a cancellation. The main process has written the failure into the log, without its secrets. */
export const showSessionFailure = (
  error: unknown,
  connection: ConnectionInfo,
  {
    log = 'reverseEngineering',
    ...stage
  }: Pick<SessionFailure, 'isConnecting' | 'isReading'> & { readonly log?: EngineeringLogName } = {},
): Thunk<Promise<void>> =>
  async function showSessionFailureAction(dispatch, getState) {
    if (isCancellation(error)) return;

    const { type, message, stack = '' } = toPlainError(error);
    const described = describeSessionFailure(getTarget(getState()), { error, connection, ...stage });
    // For a simple error or a warning the stack is left out of the details.
    const shownStack = type === 'simpleError' || type === 'warning' ? '' : stack;
    // The reported message is repeated in the details only if neither the sentence nor the stack
    // holds it in full: one of 200 characters, cut to 130 while reading, is given whole there
    // unless the stack already quotes it.
    const isWhole = [described.message, shownStack].some((text) => text.includes(message));
    const details = (isWhole ? shownStack : `${message}\n${shownStack}`).trim();
    // Empty details are left out altogether, so the box gets no such property.
    const failure = { ...described, ...(details && { details }) };
    await dispatch(showMessageBox({ ...failure, buttons: getFailureButtons({ ...failure, log }) }));
  };
