/*
 * Gives the activity welcomePage its icon, tooltip and view.
 */
import type { Screens } from '../frame/registerScreens.tsx';
import { WelcomePage } from './WelcomePage.tsx';

export const screens: Screens = {
  activities: [{ id: 'welcomePage', icon: 'house', tooltip: 'ACTIVITY_BAR_WELCOME_PAGE_TOOLTIP', View: WelcomePage }],
};
