/*
 * Ties the overview's dialog definition to the component that draws it.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { overviewDialog } from './overview.ts';
import { OverviewDialog } from './OverviewDialog.tsx';

export const screens: Screens = { dialogs: [dialogView(overviewDialog, OverviewDialog)] };
