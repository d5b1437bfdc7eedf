/*
 * Registers the health check as an activity, with a command that shows it by the same id.
 */
import { showActivity } from '../frame/activity.ts';
import type { Feature } from '../frame/feature.ts';

export const healthFeature: Feature = {
  activities: [{ id: 'health-check', order: 90 }],
  commands: { showHealthCheck: { text: 'MAIN_MENU___HEALTH_CHECK', run: showActivity('health-check') } },
};
