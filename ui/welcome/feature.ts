/*
 * Registers the welcome page as an activity, with order 0.
 */
import type { Feature } from '../frame/feature.ts';

export const welcomeFeature: Feature = { activities: [{ id: 'welcomePage', order: 0 }] };
