/*
 * Ties three plugin commands to their menu text keys and the thunks they run.
 */
import type { CommandId } from '../frame/commands/commandId.ts';
import type { Command } from '../frame/commands/commands.ts';
import { checkForPluginUpdates, showPluginDirectory, showPluginManager } from './pluginManager.ts';

/**
 * `showPluginManager` is called here because it builds a thunk from its arguments; the others are
 * thunks already.
 */
export const pluginCommands: Partial<Record<CommandId, Command>> = {
  openPluginManager: { text: 'MAIN_MENU___DB_TARGET_PLUGIN_MANAGER', run: showPluginManager() },
  checkForPluginUpdates: { text: 'MAIN_MENU___CHECK_FOR_PLUGIN_UPDATES', run: checkForPluginUpdates },
  showPluginDirectory: { text: 'MAIN_MENU___SHOW_PLUGIN_DIRECTORY', run: showPluginDirectory },
};
