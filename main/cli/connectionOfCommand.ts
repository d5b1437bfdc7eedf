/*
 * Finds the connection that a command works with, either in an exported file or among the saved
 * ones. The file wins if both options are given, and giving neither is an error. Both ways end in
 * the same check for disabled connections, and each loads its module only when it is taken.
 */
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { isConnectionOfTarget } from '../../config/connections/dataDictionary.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { CommandWindow } from './commandWindow.ts';
import type { OptionDescriptions, OptionValues } from './defineCommand.ts';
import { errors } from './errors.ts';

/** There is no option for a password, since it would be visible in the list of processes and in the shell's history. */
export const connectionOptions = {
  connectName: { kind: 'text', description: 'The name of a connection that was saved in the application.' },
  connectFile: { kind: 'path', description: 'A connection that was exported, as .json or .bin.' },
} as const satisfies OptionDescriptions;

export const getConnectionOfCommand = async (
  window: CommandWindow,
  target: TargetConfigs,
  { connectName, connectFile }: OptionValues<typeof connectionOptions>,
): Promise<ConnectionInfo> => {
  if (connectFile) {
    const { readConnectionFile } = await import('../../ui/connections/connectionFiles.ts');
    return unlessDisabled(await window.dispatch(readConnectionFile(connectFile, target)));
  }
  if (!connectName) throw new Error(errors.CONNECTION_WAS_MISSED);

  const { listStoredConnections } = await import('../../ui/connections/storedConnections.ts');
  const { link } = target.target;
  // The name has to match exactly, including its letter case.
  const all = (await window.dispatch(listStoredConnections)).filter(
    (each) => isConnectionOfTarget(each, link) && each.name === connectName,
  );
  // Connections saved for this very target go first. One of them and a namesake of another target
  // are no conflict, but two of them are. Namesakes of other targets count only if this target has
  // none.
  const own = all.filter((each) => each.target === link);
  const named = own.length > 0 ? own : all;
  if (!named[0]) throw new Error(`${errors.NO_SUCH_CONNECTION}${connectName}`);
  // With several connections of this name, a guess could change the wrong database.
  if (named.length > 1) throw new Error(`${errors.SEVERAL_CONNECTIONS}${connectName}`);
  return unlessDisabled(named[0]);
};

/**
 * Throws instead of returning nothing, so callers can use the result without a check.
 */
const unlessDisabled = (connection: ConnectionInfo): ConnectionInfo => {
  if (connection.disabled) throw new Error(`${errors.DISABLED_CONNECTION}${connection.name}`);
  return connection;
};
