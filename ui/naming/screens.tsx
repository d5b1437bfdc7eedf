/*
 * Ties the definition of the naming dialog to the component that draws it.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { NamingDialog } from './NamingDialog.tsx';
import { namingDialog } from './askToApplyNaming.ts';

export const screens: Screens = { dialogs: [dialogView(namingDialog, NamingDialog)] };
