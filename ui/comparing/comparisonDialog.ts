import { defineDialog } from '../frame/dialogs/dialogs.ts';

/** What it shows is in the state: it changes while the dialog is open. */
export const comparisonDialog = defineDialog<object>('comparisonDialog');
