import type { Feature } from '../frame/feature.ts';
import { greet, showOverview } from './overview.ts';

export const overviewFeature: Feature = {
  commands: { showOverview: { text: 'MAIN_MENU___QUORVELAN_OVERVIEW', run: showOverview } },
  menus: { '+help': ['showOverview'] },
  start: ({ store }) => store.dispatch(greet),
};
