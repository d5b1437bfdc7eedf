import type { Feature } from '../frame/feature.ts';
import { lifecycleCommands } from './lifecycleCommands.ts';
import { startLifecycle } from './startLifecycle.ts';

export const lifecycleFeature: Feature = {
  commands: lifecycleCommands,
  start: startLifecycle,
};
