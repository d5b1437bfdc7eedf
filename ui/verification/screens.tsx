/*
 * Ties the definition of the verification dialog to its component, which React loads only once the
 * dialog is first drawn.
 */
import { lazy } from 'react';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { verificationDialog } from './verificationOptions.ts';

const VerificationDialog = lazy(async () => ({
  default: (await import('./VerificationDialog.tsx')).VerificationDialog,
}));

export const screens: Screens = { dialogs: [dialogView(verificationDialog, VerificationDialog)] };
