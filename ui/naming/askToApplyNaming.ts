/*
 * Asks in a dialog which names to convert and, if there is an answer, passes it to the converting
 * action, whose module is imported only then.
 */
import type { NamingScope } from '../../modelling/names/conventions/applyToModel.ts';
import { defineDialog, openDialog } from '../frame/dialogs/dialogs.ts';
import type { Thunk } from '../store/store.ts';

export const namingDialog = defineDialog<undefined, NamingScope>('applyNamingConventions');

export const askToApplyNaming: Thunk<Promise<void>> = async function askToApplyNamingAction(dispatch) {
  const scope = await dispatch(openDialog(namingDialog, undefined));
  if (scope) await dispatch((await import('./applyNamingConventions.ts')).applyNamingConventions(scope));
};
