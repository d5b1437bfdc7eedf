/*
 * Lists as data what this folder adds to the window's screens: two dialogs, each joined to the
 * component that draws it, and two tasks for the welcome page, which refer to their commands,
 * icons and texts by key instead of holding them.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { newModelDialog } from './newModel/newModelDialog.ts';
import { linkDialog } from './linked/chooseLink.ts';
import { LinkDialog } from './linked/LinkDialog.tsx';
import { NewModelDialog } from './newModel/NewModelDialog.tsx';

export const screens: Screens = {
  dialogs: [dialogView(newModelDialog, NewModelDialog), dialogView(linkDialog, LinkDialog)],
  welcomeTasks: [
    {
      command: 'newModel',
      order: 0,
      icon: 'filePlus2',
      title: 'WELCOME_PAGE___NEW_MODEL',
      description: 'WELCOME_PAGE___NEW_MODEL_DESCRIPTION',
    },
    {
      command: 'openModel',
      order: 10,
      icon: 'folderOpen',
      title: 'WELCOME_PAGE___OPEN_MODEL',
      description: 'WELCOME_PAGE___OPEN_MODEL_DESCRIPTION',
    },
  ],
};
