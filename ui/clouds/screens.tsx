/*
 * Ties the dialog for cloud files to the component that draws it, for registration with the
 * window.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { CloudFilesDialog } from './CloudFilesDialog.tsx';
import { cloudFilesDialog } from './readCloud.ts';

export const screens: Screens = { dialogs: [dialogView(cloudFilesDialog, CloudFilesDialog)] };
