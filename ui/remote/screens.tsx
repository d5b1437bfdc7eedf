import { lazy } from 'react';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { openFromDialog } from './manager/dataSources.ts';

const OpenFromDialog = lazy(async () => ({ default: (await import('./manager/OpenFromDialog.tsx')).OpenFromDialog }));

export const screens: Screens = { dialogs: [dialogView(openFromDialog, OpenFromDialog)] };
