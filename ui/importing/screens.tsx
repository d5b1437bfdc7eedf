/*
 * Ties the dialogs of an import to the frame. Each definition that the importing code opens is
 * paired with the component that draws it, and the welcome screen gets a task that starts reverse
 * engineering from files.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { ConflictDialog } from './ConflictDialog.tsx';
import { ImportDialog } from './ImportDialog.tsx';
import { importDialog, kindDialog, resultDialog } from './importFromMenu.ts';
import { KindDialog } from './KindDialog.tsx';
import { LineageDialog } from './LineageDialog.tsx';
import { conflictDialog, lineageDialog } from './questions.ts';
import { ResultDialog } from './ResultDialog.tsx';
import './importing.css';

/**
 * The welcome task refers to its command by id, and to its texts by key, so a rename there has to
 * be followed here.
 */
export const screens: Screens = {
  dialogs: [
    dialogView(kindDialog, KindDialog),
    dialogView(importDialog, ImportDialog),
    dialogView(lineageDialog, LineageDialog),
    dialogView(conflictDialog, ConflictDialog),
    dialogView(resultDialog, ResultDialog),
  ],
  welcomeTasks: [
    {
      command: 'reverseEngineerFiles',
      order: 20,
      icon: 'fileInput',
      title: 'IMPORT___WELCOME',
      description: 'IMPORT___WELCOME_DESCRIPTION',
    },
  ],
};
