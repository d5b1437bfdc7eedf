/*
 * Pairs each dialog definition of the remote screens with the React component that draws it, and
 * exports the pairs as one `Screens` value. The definitions come from plain modules, so code that
 * opens a dialog needs no import of its component.
 */
import { lazy } from 'react';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { openFromDialog, saveToDialog } from './manager/dataSources.ts';
import { ConflictDialog } from './saving/ConflictDialog.tsx';
import { conflictDialog } from './saving/conflictDialog.ts';
import { SaveDialog } from './saving/SaveDialog.tsx';
import { saveToRepositoryDialog } from './saving/saveDialog.ts';
import { ShareDialog } from './sharing/ShareDialog.tsx';
import { shareDialog } from './sharing/shareDialog.ts';

/**
 * `lazy` wants a module with a default export, and these components are exported by name, so the
 * import is wrapped. Their code loads at the first render.
 */
const OpenFromDialog = lazy(async () => ({ default: (await import('./manager/OpenFromDialog.tsx')).OpenFromDialog }));
const SaveToDialog = lazy(async () => ({ default: (await import('./manager/SaveToDialog.tsx')).SaveToDialog }));

export const screens: Screens = {
  dialogs: [
    dialogView(openFromDialog, OpenFromDialog),
    dialogView(saveToDialog, SaveToDialog),
    dialogView(saveToRepositoryDialog, SaveDialog),
    dialogView(conflictDialog, ConflictDialog),
    dialogView(shareDialog, ShareDialog),
  ],
};
