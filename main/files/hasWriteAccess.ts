import { access, constants } from 'node:fs/promises';
import { hostname, userInfo } from 'node:os';
import { succeeds } from '../../common/succeeds.ts';
import { writeLog } from '../log/writeLog.ts';
import { runProgram } from '../processes/runProgram.ts';

/** Whether the application may write into a folder. This is checked before long work whose result would be lost. */
export const hasWriteAccess = async (folder: string): Promise<boolean> => {
  const isPermitted = await succeeds(access(folder, constants.W_OK));
  return isPermitted && (process.platform !== 'win32' || (await isWriteableForWindows(folder)));
};

/** On Windows, Node.js doesn't see entries that deny a person to write. */
export const isWriteableForWindows = async (path: string): Promise<boolean> => {
  try {
    const account = `${hostname()}\\${userInfo().username}`.toUpperCase();
    const { stdout, stderr } = await runProgram('icacls', [path]);
    if (stderr) throw new Error(`Std error executing icacls "${path}" command: ${stderr}`);
    writeLog({ kind: 'info', data: `Windows ACL info: ${stdout}` });
    return !stdout
      .replace(path, '')
      .split('\n')
      .some((entry) => deniesWriting(entry.toUpperCase(), account));
  } catch (error) {
    writeLog({ kind: 'error', title: `Failed to get Windows ACL information for ${path}`, data: error });
    if (String(error).includes('Access is denied')) return false;
    writeLog({ kind: 'info', data: 'Ignoring Windows ACL validation due to unexpected error' });
    return true;
  }
};

/** An entry such as `MYHOST\JSMITH:(DENY)(W,WD)`; WD is the right to add files. */
const deniesWriting = (entry: string, account: string): boolean =>
  entry.includes(account) && (/\(DENY\)\(([^)]*)\)/.exec(entry)?.[1]?.split(',').includes('WD') ?? false);
