/*
 * Connects the plugins to the window: their commands, the hooks for a needed or missing target,
 * and the check for updates.
 */
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { pluginNeeded, targetSupply } from '../lifecycle/hooks.ts';
import { pluginTargets } from './missingTargets.ts';
import { offerPlugins } from './offerPlugins.ts';
import { pluginCommands } from './pluginCommands.ts';
import { reportOutdatedPlugins } from './pluginManager.ts';

export const pluginsFeature: Feature = {
  commands: pluginCommands,
  hooks: [addToHook(pluginNeeded, offerPlugins), addToHook(targetSupply, pluginTargets)],
  start: ({ store }) => {
    // Nobody waits for the check, so it doesn't hold up the start.
    if (store.getState().options.general.checkForPluginUpdates) void store.dispatch(reportOutdatedPlugins);
  },
};
