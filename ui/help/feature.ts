import type { Feature } from '../frame/feature.ts';
import { helpCommands } from './helpCommands.ts';

export const helpFeature: Feature = {
  commands: helpCommands,
};
