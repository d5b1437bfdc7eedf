/*
 * Connects `privacyDialog` with its view, whose code is loaded when the dialog is first drawn.
 */
import { lazy } from 'react';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { privacyDialog } from './privacy.ts';

export const screens: Screens = {
  dialogs: [
    dialogView(
      privacyDialog,
      lazy(() => import('./PrivacyDialog.tsx')),
    ),
  ],
};
