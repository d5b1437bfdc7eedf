/*
 * Pairs the definition of the connections dialog with the component that draws it, for
 * registration.
 */
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { connectionsDialog } from './connectionsDialog.ts';
import { ConnectionsModal } from './ConnectionsModal.tsx';

export const screens: Screens = { dialogs: [dialogView(connectionsDialog, ConnectionsModal)] };
