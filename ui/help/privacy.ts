/*
 * Asks for consent to the privacy policy and keeps the answer in the options. `askForConsent`
 * opens the dialog each time, so consent can also be withdrawn; `ensureConsent` opens it only
 * while no consent is stored.
 */
import { defineDialog, openDialog } from '../frame/dialogs/dialogs.ts';
import { changeGeneralOptions, defineOptions } from '../store/options.ts';
import type { Thunk } from '../store/store.ts';

export const privacyDialog = defineDialog<undefined, 'consent' | 'cancel'>('privacyPolicy');

const privacyOptions = defineOptions('privacy', { hasConsent: false });

/** A person who declines is no longer connected to the publisher without being asked. */
export const askForConsent: Thunk<Promise<boolean>> = async function askForConsentAction(dispatch) {
  const hasConsent = (await dispatch(openDialog(privacyDialog, undefined))) === 'consent';
  dispatch(privacyOptions.change({ hasConsent }));
  // This goes one way: consenting later doesn't switch the two checks on again.
  if (!hasConsent) dispatch(changeGeneralOptions({ checkForUpdates: false, checkForPluginUpdates: false }));
  return hasConsent;
};

export const ensureConsent: Thunk<Promise<boolean>> = async function ensureConsentAction(dispatch, getState) {
  // A refusal is stored as false, just like the default, so the next call asks again.
  return privacyOptions.get(getState()).hasConsent || dispatch(askForConsent);
};
