import { recordOrEmpty, textOf } from '../../model/objects.ts';
import type { PluginInformation } from '../../model/model.ts';
import type { TargetConfigs } from '../target.ts';

/** What a model says of its target's plugin: its version, and the oldest one of the application that it is made for. */
export const getPluginInformation = ({ plugin }: TargetConfigs): PluginInformation | undefined => {
  if (!plugin) return undefined;

  const [pluginEngineVersion] = /\d+\.\d+\.\d+/.exec(textOf(recordOrEmpty(plugin['engines'])['quorvelan']) ?? '') ?? [];
  return {
    ...(plugin.version && { pluginVersion: plugin.version }),
    ...(pluginEngineVersion && { pluginEngineVersion }),
  };
};
