/*
 * Answers what a person needs when something is wrong: whether the folders can be written, how
 * full the disk is, whether a newer release exists, and a way to reset the settings. Folders that
 * don't exist yet are judged by their nearest existing parent.
 */
import { stat, statfs } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, resolve } from 'node:path';
import semver from 'semver';
import type { FolderHealth, Release, SupportChannels } from '../../common/channels/support.ts';
import type { Handlers } from '../../common/messages/peer.ts';
import { isRecord, textOf } from '../../model/objects.ts';
import { hasWriteAccess } from '../files/hasWriteAccess.ts';
import type { HandlerContext } from '../mainProcess.ts';
import { getCustomizationsFolder } from '../plugins/pluginFolders.ts';
import { getDeploymentPolicy } from '../settings/deploymentPolicy.ts';
import { readApplicationVersion } from '../version.ts';

export const createHandlers = ({ settings, loadHttp }: HandlerContext): Handlers<keyof SupportChannels> => ({
  'support:checkHealth': async ({ models, customProperties }) => ({
    models: await checkFolder(models || homedir()),
    settings: await checkFolder(settings.folder),
    customProperties: await checkFolder(customProperties || getCustomizationsFolder()),
    usedPercentage: await getUsedPercentage(settings.folder),
  }),
  'support:clearSettings': async () => {
    // The keys are collected before the first one is removed, and removed one after the other.
    for (const key of Object.keys(settings.getAll())) await settings.set(key, undefined);
  },
  'support:findLatestRelease': async ({ address }) => {
    // Checked before the client is loaded, so a policy against updates means no request at all.
    if (!getDeploymentPolicy().canCheckForApplicationUpdates) return undefined;
    return readRelease(await (await (await loadHttp()).open(address)).text());
  },
});

const checkFolder = async (path: string): Promise<FolderHealth> => {
  const nearest = await findNearest(resolve(path));
  // The answer names the folder that was asked for, although access is tested at the nearest
  // existing one. If that is a file, nothing can be written.
  return { path, isWritable: nearest.isFolder && (await hasWriteAccess(nearest.path)) };
};

/** Finds the nearest existing folder. A missing one is created there at first use. */
const findNearest = async (path: string): Promise<{ readonly path: string; readonly isFolder: boolean }> => {
  const found = await stat(path).catch(() => undefined);
  // The root is its own parent, which ends the search even if it can't be read.
  return found || dirname(path) === path
    ? { path, isFolder: found?.isDirectory() ?? false }
    : findNearest(dirname(path));
};

const getUsedPercentage = async (folder: string): Promise<number> => {
  const disk = await statfs((await findNearest(folder)).path).catch(() => undefined);
  // -1 stands for an unknown usage, when the disk can't be read or reports no blocks.
  if (!disk?.blocks) return -1;
  const used = disk.blocks - disk.bfree;
  // Blocks reserved for the system count as neither used nor available. With 1000 blocks, 300 free
  // and 200 of them available, 700 / 900 gives 78.
  return Math.round((used / (used + disk.bavail)) * 100);
};

const readRelease = (text: string): Release => {
  const answer: unknown = JSON.parse(text);
  const { version: given, url } = isRecord(answer) ? answer : {};
  const version = semver.valid(textOf(given));
  if (!version) throw new Error('The answer names no version.');

  const { text: own, releaseType } = readApplicationVersion();
  // A release type makes the own version a prerelease: 1.2.0 is newer than 1.2.0-beta, but not
  // newer than 1.2.0.
  return { version, isNewer: semver.gt(version, releaseType ? `${own}-${releaseType}` : own), url: textOf(url) };
};
