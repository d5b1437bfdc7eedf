import { latestRelease } from '../../config/texts/addresses.ts';
import type { Feature } from '../frame/feature.ts';
import { helpCommands } from './helpCommands.ts';
import { reportNewVersion } from './updates.ts';

export const helpFeature: Feature = {
  commands: helpCommands,
  start: ({ host, store }) => {
    if (latestRelease && !host.start.isHidden) void store.dispatch(reportNewVersion(latestRelease));
  },
};
