/*
 * Connects the workbook dialog's definition with its component, which is loaded when it is first
 * rendered.
 */
import { lazy } from 'react';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { workbookDialog } from './exportFromMenu.ts';

const WorkbookDialog = lazy(async () => ({ default: (await import('./WorkbookDialog.tsx')).WorkbookDialog }));

export const screens: Screens = { dialogs: [dialogView(workbookDialog, WorkbookDialog)] };
