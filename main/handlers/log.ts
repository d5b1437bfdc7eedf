import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { LogChannels } from '../../common/channels/log.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import { getEngineeringLogPath } from '../log/engineeringLog.ts';
import { generalLog, logPath } from '../log/logFile.ts';
import { getShortSystemInfo } from '../log/systemInfo.ts';
import { describePolicy, getDeploymentPolicy } from '../settings/deploymentPolicy.ts';
import { readApplicationVersion } from '../version.ts';
import { openPath } from '../window/openExternally.ts';

export const createHandlers = (): Handlers<Exclude<keyof LogChannels, 'log:write'>> => ({
  'log:open': ({ log }) => openPath(log ? getEngineeringLogPath(log) : logPath(generalLog)),
  'log:openFolder': async () => openPath(await prepareFolder()),
  'log:pack': async ({ path }) => writeWholeFile(path, await packLogs(await prepareFolder())),
  'log:describeSystem': () =>
    getShortSystemInfo({ appVersion: readApplicationVersion().text, policy: describePolicy(getDeploymentPolicy()) }),
});

const prepareFolder = async (): Promise<string> => {
  const folder = logPath('');
  await mkdir(folder, { recursive: true });
  return folder;
};

/** The archive is meant to be sent away, so whatever else a person keeps in the folder stays out. */
const packLogs = async (folder: string): Promise<Buffer> => {
  const { zipSync } = await import('fflate');
  const names = (await readdir(folder)).filter((name) => name.endsWith('.log'));
  const files = await Promise.all(names.map(async (name) => [name, await readFile(join(folder, name))] as const));
  return Buffer.from(zipSync(Object.fromEntries(files)));
};
