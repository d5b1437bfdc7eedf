/*
 * Registers the options dialog with its view, which is imported only when it is first rendered,
 * keeping it out of startup.
 */
import { lazy } from 'react';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import { optionsDialog } from '../frame/optionsDialog.ts';
import type { Screens } from '../frame/registerScreens.tsx';

const OptionsModal = lazy(async () => ({ default: (await import('./OptionsModal.tsx')).OptionsModal }));

export const screens: Screens = { dialogs: [dialogView(optionsDialog, OptionsModal)] };
