/*
 * Binds the print dialog's request to the component that shows it, ready for screen registration.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { PrintDialog } from './PrintDialog.tsx';
import { printDialog } from './printSettings.ts';

export const screens: Screens = { dialogs: [dialogView(printDialog, PrintDialog)] };
