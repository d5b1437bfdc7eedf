/*
 * Pairs each dialog of the connections with the component that draws it, and loads their styles,
 * so that opening a dialog by its definition is enough to show it.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { connectionsDialog, moreInputsDialog, settingsDialog } from './chooseConnection.ts';
import { ConnectionsDialog } from './ConnectionsDialog.tsx';
import { MoreInputsDialog } from './Inputs.tsx';
import { SettingsDialog } from './SettingsDialog.tsx';
import './connections.css';

export const screens: Screens = {
  dialogs: [
    dialogView(connectionsDialog, ConnectionsDialog),
    dialogView(settingsDialog, SettingsDialog),
    dialogView(moreInputsDialog, MoreInputsDialog),
  ],
};
