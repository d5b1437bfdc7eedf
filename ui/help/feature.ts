/*
 * Adds the commands for help, and a look for a new version when a window has started. Without an
 * address to ask, that hook is left out.
 */
import { latestRelease } from '../../config/texts/addresses.ts';
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { windowStarted } from '../lifecycle/hooks.ts';
import { helpCommands } from './helpCommands.ts';
import { reportNewVersion } from './updates.ts';

export const helpFeature: Feature = {
  commands: helpCommands,
  hooks: latestRelease ? [addToHook(windowStarted, reportNewVersion(latestRelease))] : [],
};
