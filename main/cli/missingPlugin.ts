import { join } from 'node:path';
import { findPlugins, getPluginsFolder, includedFolder } from '../plugins/pluginFolders.ts';
import { isCalled } from '../plugins/readPlugins.ts';

/** For the target of a plugin that comes with the application and isn't installed. There may be no window here. */
export const tellHowToInstall = async (target: string): Promise<string | undefined> => {
  const [included, installed] = await Promise.all([findPlugins(includedFolder), findPlugins()]);
  const found = included.find((place) => isCalled(place.package, target));
  if (!found || installed.some((place) => isCalled(place.package, found.package.name))) return undefined;

  const { name } = found.package;
  const place = join(getPluginsFolder(), name);
  return `${name.toUpperCase()} comes with the application, but isn't installed yet. Install it in the window, under Tools > Plugin Manager > Available, or copy this folder:\n${found.path}\nto ${place}`;
};
