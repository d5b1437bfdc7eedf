/*
 * Gives the activity `health-check` its icon, tooltip and view, whose code is loaded when it is
 * first drawn.
 */
import { lazy } from 'react';
import type { Screens } from '../frame/registerScreens.tsx';

export const screens: Screens = {
  activities: [
    {
      id: 'health-check',
      icon: 'activity',
      tooltip: 'HEALTH_CHECK__HEADER',
      isAtBottom: true,
      View: lazy(() => import('./HealthPage.tsx')),
    },
  ],
};
