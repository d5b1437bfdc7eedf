import { recordOrEmpty, textOf } from '../../model/objects.ts';
import type { PluginInformation } from '../../model/model.ts';
import type { TargetConfigs } from '../target.ts';

/**
 * What a model stores about its target's plugin: the plugin's version, and the oldest version of the application that
 * it works with.
 */
export const getPluginInformation = ({ plugin }: TargetConfigs): PluginInformation | undefined => {
  if (!plugin) return undefined;

  const [pluginEngineVersion] = /\d+\.\d+\.\d+/.exec(textOf(recordOrEmpty(plugin['engines'])['quorvelan']) ?? '') ?? [];
  return {
    ...(plugin.version && { pluginVersion: plugin.version }),
    ...(pluginEngineVersion && { pluginEngineVersion }),
  };
};
