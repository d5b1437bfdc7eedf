import type { TargetConfigs } from '../target.ts';

/** Information about the application, which is passed to a plugin's code with all other data. */
export const getApplicationInformation = ({ target, plugin }: TargetConfigs, appVersion: string) => ({
  target: target.link,
  appTarget: target.link,
  pluginPath: target.pluginPath,
  appVersion,
  pluginVersion: plugin?.version,
});
