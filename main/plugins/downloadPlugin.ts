/*
 * Gets a listed plugin's archive in two steps: it asks the registry for the address, then
 * downloads from there and returns the bytes still packed. A failure in either step rejects the
 * promise, and the steps logged until then show how far it came.
 */
import type { PluginRegistrySetting, RegisteredPlugin } from '../../common/channels/plugins.ts';
import { download, type Progress } from '../http/download.ts';
import type { HttpClient } from '../http/httpClient.ts';
import { logStep } from './logStep.ts';
import { getPluginDownloadUrl } from './pluginRegistry.ts';
import { limits } from './unpackPlugin.ts';

interface PluginDownload {
  readonly http: Pick<HttpClient, 'get' | 'open'>;
  readonly registry: PluginRegistrySetting;
  readonly plugin: RegisteredPlugin;
  readonly signal: AbortSignal;
  readonly onProgress: (progress: Progress) => void;
}

/** Downloads the archive of a plugin that is listed in the registry. */
export const downloadPlugin = async ({
  plugin,
  signal,
  onProgress,
  ...sources
}: PluginDownload): Promise<Uint8Array> => {
  const { name, version } = plugin;
  logStep('Installing', `Generate URL to download ${name}-${version}`);
  const address = await getPluginDownloadUrl(sources, plugin);
  logStep('Installing', `Download URL: ${address}`);
  logStep('Installing', `Start plugin download: ${name} ${version}`);
  // The limit is the one that unpackPlugin.ts exports. The signal is passed on only here, so an
  // abort doesn't interrupt the lookup of the address above.
  const archive = await download({ http: sources.http, address, limit: limits.bytes, signal, onProgress });
  logStep('Installing', `The ${name} plugin successfully downloaded`);
  return archive;
};
