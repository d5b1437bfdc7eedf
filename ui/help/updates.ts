/*
 * Finds out whether there is a newer version, in two ways that share the request and the need for
 * consent. `checkForUpdates` serves a person who asked: it shows that it is busy, then a message
 * box with the result or the reason of a failure. `reportNewVersion` runs unasked, so it shows a
 * toast for a newer version and only logs a failure.
 */
import type { Release } from '../../common/channels/support.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox, type MessageType } from '../frame/dialogs/messageBox.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { showToast } from '../frame/toast/toast.ts';
import type { Thunk } from '../store/store.ts';
import { ensureConsent } from './privacy.ts';

/**
 * Looked up once, while the module loads, as `close` is below; `getText` must be usable by then.
 */
const title = getText('MODAL_WINDOW___QUORVELAN_UPDATES');

/** The application never replaces itself: it leads the person to where the new version is. */
export const checkForUpdates = (address: string): Thunk<Promise<void>> =>
  async function checkForUpdatesAction(dispatch, _getState, { host }) {
    if (!(await dispatch(ensureConsent))) return;

    const message = getText('MODAL_WINDOW___CHECKING_FOR_UPDATES');
    // The wrapping object keeps two cases apart. `{ release: undefined }` is an answer without a
    // release, which `showRelease` explains to the person; a bare undefined from `runLong` means
    // that there is no answer, and nothing more is shown.
    const find = async () => ({ release: await host.main.request('support:findLatestRelease', { address }) });
    try {
      const found = await dispatch(runLong({ title, message }, find));
      if (found) await dispatch(showRelease(found.release));
    } catch (error) {
      const reason = toPlainError(error).message;
      await dispatch(showResult('error', getText('SUPPORT___NO_RELEASE_FOUND', { reason })));
    }
  };

/** At the start, nothing is shown when there is no new version, or when that can't be found out. */
export const reportNewVersion = (address: string): Thunk<Promise<void>> =>
  async function reportNewVersionAction(dispatch, getState, { host }) {
    // The option is read first, so a person who has switched the check off isn't asked for consent
    // at the start either.
    if (!getState().options.general.checkForUpdates || !(await dispatch(ensureConsent))) return;

    try {
      const release = await host.main.request('support:findLatestRelease', { address });
      if (release?.isNewer) dispatch(showToast(describeNews(host.start.version, release)));
    } catch (error) {
      host.main.push('log:write', { kind: 'error', title, data: toPlainError(error) });
    }
  };

/**
 * Sorts out the cases one after the other: no release, one that isn't newer, a newer one without
 * an address, and a newer one with an address. Only the last offers a download, which opens the
 * address and installs nothing.
 */
const showRelease = (release: Release | undefined): Thunk<Promise<unknown>> =>
  async function showReleaseAction(dispatch, _getState, { host }) {
    const { version } = host.start;
    if (!release) return dispatch(showResult('info', getText('SUPPORT___UPDATES_SWITCHED_OFF')));
    if (!release.isNewer) return dispatch(showResult('success', getText('SUPPORT___LATEST_VERSION', { version })));

    const message = describeNews(version, release);
    if (!release.url) return dispatch(showResult('info', message));
    const buttons = { download: getText('SUPPORT___DOWNLOAD'), close };
    const answer = await dispatch(showMessageBox({ title, message, buttons }));
    return answer === 'download' && host.main.request('links:open', { address: release.url });
  };

/**
 * Stands below `showRelease`, which works because it is read only when that thunk runs, after the
 * module has loaded.
 */
const close = getText('MODAL_WINDOW___CLOSE');

const showResult = (type: MessageType, message: string): Thunk<Promise<unknown>> =>
  showMessageBox({ type, title, message, buttons: { close } });

const describeNews = (currentVersion: string, { version: latestVersion }: Release): string =>
  getText('MODAL_WINDOW___NEW_APP_VERSION_UPDATE_AVAILABLE', { currentVersion, latestVersion });
