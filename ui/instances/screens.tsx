/*
 * Pairs the three questions of an import from a server with the components that show them, and
 * offers that import as a task on the welcome page.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { EntitiesDialog } from './EntitiesDialog.tsx';
import { DatabaseDialog, DocumentKindsDialog } from './NarrowingDialogs.tsx';
import { databaseDialog, documentKindsDialog, entitiesDialog } from './questions.ts';
import './instances.css';

/**
 * These are the dialogs that readInstance.ts opens; title, description and whyNot hold text keys,
 * not wording.
 */
export const screens: Screens = {
  dialogs: [
    dialogView(databaseDialog, DatabaseDialog),
    dialogView(documentKindsDialog, DocumentKindsDialog),
    dialogView(entitiesDialog, EntitiesDialog),
  ],
  welcomeTasks: [
    {
      command: 'reverseEngineerInstance',
      order: 15,
      icon: 'databaseZap',
      title: 'WELCOME_PAGE___REVERSE_ENGINEER',
      description: 'WELCOME_PAGE___REVERSE_ENGINEER_DESCRIPTION',
      whyNot: 'WELCOME_PAGE___FEATURE_FOR_RE_FROM_INSTANCE_TARGETS',
    },
  ],
};
