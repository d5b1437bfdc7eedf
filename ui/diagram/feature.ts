import type { Feature } from '../frame/feature.ts';
import { diagramCommands } from './page/diagramCommands.ts';

export const diagramFeature: Feature = {
  commands: diagramCommands,
};
