import { isCancellation } from '../../common/cancellation.ts';
import type { EngineeringLogName } from '../../common/channels/log.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { isCloudConnection } from '../../config/connections/cloudConnections.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { listAddresses } from '../../config/connections/connectionForm.ts';
import { getConnectionTemplate, getDatabaseConfig } from '../../config/connections/reverseEngineering.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findText, getText } from '../../config/texts/getText.ts';
import { textOf } from '../../model/objects.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { getFailureButtons } from '../frame/errors/failureButtons.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

export interface SessionFailure {
  readonly error: unknown;
  readonly connection: ConnectionInfo;
  /** It came before the server had listed anything, so the settings are the likely cause. */
  readonly isConnecting?: boolean | undefined;
}

interface Described {
  readonly type: 'error' | 'warning';
  readonly title: string;
  readonly message: string;
}

/** The rest of a longer message stands in the details, and in the log. */
const longestMessage = 600;

export const describeSessionFailure = (
  target: TargetConfigs,
  { error, connection, isConnecting }: SessionFailure,
): Described => {
  const { message: said, code, customMsgCode, type, title } = toPlainError(error);
  if (target.target.link === 'MONGODB' && code === 2 && !isConnecting) {
    const message = `${getText(target, 'MODAL_WINDOW___ERROR_MONGODB_RE_PIPELINES')}\n${said}`;
    return { type: 'warning', title: getText(target, 'MODAL_WINDOW___WARNING'), message };
  }
  const custom = findText(target, textOf(customMsgCode) ?? '');
  if (custom) return { type: 'error', title: getText(target, 'CONNECTION_ERROR'), message: custom };

  const reason = said.length > longestMessage ? `${said.slice(0, longestMessage)}...` : said;
  if (isCloudConnection(connection) && (isConnecting || code === 'noConnection'))
    return {
      type: 'error',
      title: getText(target, 'MODAL_WINDOW___FAILED_CONNECTION_TO_CLOUD_STORAGE'),
      message: reason,
    };

  const wrongConnection =
    isConnecting && code !== 'nothingToRead' ? getDatabaseConfig(target).errors?.WRONG_CONNECTION : undefined;
  if (wrongConnection || code === 'noConnection') {
    const message = wrongConnection
      ? `${wrongConnection}\n${reason}`
      : `${findText(target, 'MODAL_WINDOW___CANNOT_CONNECT_TO_DB')}${getAddressInfo(target, connection)}\nerror: ${reason || findText(target, 'MODAL_WINDOW___UNABLE_CONNECT_TO_DB')}`;
    return { type: 'error', title: getText(target, 'MODAL_WINDOW___ERROR'), message };
  }
  const isWarning = type === 'warning';
  return {
    type: isWarning ? 'warning' : 'error',
    title: textOf(title) ?? getText(target, isWarning ? 'MODAL_WINDOW___WARNING' : 'MODAL_WINDOW___ERROR'),
    message: reason || 'Undefined Error',
  };
};

const getAddressInfo = (target: TargetConfigs, connection: ConnectionInfo): string => {
  const addresses = listAddresses(getConnectionTemplate(target), connection).map(({ host, port }) =>
    port ? `${host}: ${port}` : host,
  );
  return addresses.length > 0 ? ` (${addresses.join(', ')})` : '';
};

/** Says nothing of a cancellation. The main process has written the failure into the log, without its secrets. */
export const showSessionFailure = (
  error: unknown,
  connection: ConnectionInfo,
  {
    isConnecting = false,
    log = 'reverseEngineering',
  }: { readonly isConnecting?: boolean; readonly log?: EngineeringLogName } = {},
): Thunk<Promise<void>> =>
  async function showSessionFailureAction(dispatch, getState) {
    if (isCancellation(error)) return;

    const { type, stack } = toPlainError(error);
    const failure = {
      ...describeSessionFailure(getTarget(getState()), { error, connection, isConnecting }),
      ...(type !== 'simpleError' && type !== 'warning' && { details: stack }),
    };
    await dispatch(showMessageBox({ ...failure, buttons: getFailureButtons({ ...failure, log }) }));
  };
