/*
 * Gives the frame what it draws for this pane: the component for the `objectBrowser` place and the
 * one that belongs to the where-used dialog.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { ObjectBrowser } from './ObjectBrowser.tsx';
import { whereUsedDialog } from './whereUsed/whereUsed.ts';
import { WhereUsedDialog } from './whereUsed/WhereUsedDialog.tsx';

export const screens: Screens = {
  dialogs: [dialogView(whereUsedDialog, WhereUsedDialog)],
  places: { objectBrowser: ObjectBrowser },
};
