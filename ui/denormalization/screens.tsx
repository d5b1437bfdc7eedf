/*
 * Pairs the dialog's definition with the component that draws it, so that opening the one shows
 * the other.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { denormalizationDialog } from './denormalizationDialog.ts';
import { DenormalizationDialog } from './DenormalizationDialog.tsx';

export const screens: Screens = { dialogs: [dialogView(denormalizationDialog, DenormalizationDialog)] };
