import type { TargetConfigs } from '../target.ts';

/** Who asks: it goes with all that a plugin's code is handed. */
export const getApplicationInformation = ({ target, plugin }: TargetConfigs, appVersion: string) => ({
  target: target.link,
  appTarget: target.link,
  pluginPath: target.pluginPath,
  appVersion,
  pluginVersion: plugin?.version,
});
