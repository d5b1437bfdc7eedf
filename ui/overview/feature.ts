/*
 * Makes the overview reachable by a command and the help menu, and lets it greet when the window
 * has started.
 */
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { windowStarted } from '../lifecycle/hooks.ts';
import { showOverviewAtFirstStart, showOverview } from './overview.ts';

export const overviewFeature: Feature = {
  commands: { showOverview: { text: 'MAIN_MENU___QUORVELAN_OVERVIEW', run: showOverview } },
  menus: { '+help': ['showOverview'] },
  hooks: [addToHook(windowStarted, showOverviewAtFirstStart)],
};
