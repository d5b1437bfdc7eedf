/*
 * Pairs the plugin manager's dialog definition with its component, ready for registration as a
 * screen.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { pluginManager } from './pluginManager.ts';
import { PluginManager } from './PluginManager.tsx';

export const screens: Screens = { dialogs: [dialogView(pluginManager, PluginManager)] };
