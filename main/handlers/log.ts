import { createReadStream } from 'node:fs';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import type { LogChannels } from '../../common/channels/log.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { writeWholeFile } from '../files/writeWholeFile.ts';
import { getEngineeringLogPath } from '../log/engineeringLog.ts';
import { generalLog, logPath } from '../log/logFile.ts';
import { getShortSystemInfo } from '../log/systemInfo.ts';
import { getApplicationFacts } from '../applicationFacts.ts';

const prepareFolder = async (): Promise<string> => {
  const folder = logPath('');
  await mkdir(folder, { recursive: true });
  return folder;
};

export const createHandlers = (): Handlers<Exclude<keyof LogChannels, 'log:write'>> => ({
  'log:locate': ({ log }) => (log ? getEngineeringLogPath(log) : logPath(generalLog)),
  'log:prepareFolder': prepareFolder,
  'log:pack': async ({ path }) => writeWholeFile(path, await packLogs(await prepareFolder()), { chosen: 'file' }),
  'log:describeSystem': () => getShortSystemInfo(getApplicationFacts()),
});

/**
 * Packs the logs only, as the archive is meant to be sent away and the folder may contain other files of the person.
 */
const packLogs = async (folder: string): Promise<Buffer> => {
  const { zipSync } = await import('fflate');
  const names = (await readdir(folder)).filter((name) => name.endsWith('.log'));
  const files = await Promise.all(names.map(async (name) => [name, await readEnd(join(folder, name))] as const));
  return Buffer.from(zipSync(Object.fromEntries(files)));
};

/**
 * The largest part of a log to pack, in bytes. The general log grows for years, and packing all of it would block the
 * application.
 */
const longestEnd = 32 << 20;

const readEnd = async (path: string): Promise<Buffer> =>
  buffer(createReadStream(path, { start: Math.max(0, (await stat(path)).size - longestEnd) }));
