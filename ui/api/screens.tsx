/*
 * Pairs the API model dialog with its component and lists that as this folder's only screen.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { apiModelDialog } from './apiModelDialog.ts';
import { ApiModelDialog } from './ApiModelDialog.tsx';

export const screens: Screens = { dialogs: [dialogView(apiModelDialog, ApiModelDialog)] };
