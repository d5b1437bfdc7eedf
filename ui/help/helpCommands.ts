/*
 * Defines the commands for help: links to pages, the logs, the consent, the search for updates and
 * the box with the version. Most links come from `linkTo`, which uses one address both for opening
 * and for deciding whether the command is visible. The others run thunks, some of them defined
 * here and some in neighbouring modules.
 */
import { helpPage, latestRelease, website } from '../../config/texts/addresses.ts';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import type { Command, Commands } from '../frame/commands/commands.ts';
import { closeButton, showMessageBox } from '../frame/dialogs/messageBox.ts';
import { downloadLogs } from '../frame/errors/logFile.ts';
import { openAddress } from '../frame/openAddress.ts';
import { openPath } from '../frame/openPath.ts';
import { askForConsent } from './privacy.ts';
import { checkForUpdates } from './updates.ts';

/** A command that is only there if the publisher has set its address. */
const linkTo = (text: TextKey, address: string): Command => ({
  text,
  isVisible: () => address !== '',
  run: openAddress(address),
});

export const helpCommands: Commands = {
  openDocumentation: { ...linkTo('MAIN_MENU___ONLINE_DOCUMENTATION', helpPage('index.html')), shortcut: 'F1' },
  openTutorial: linkTo('MAIN_MENU___TUTORIAL', helpPage('tutorial.html')),
  openWebsite: linkTo('MAIN_MENU___WEBSITE', website),
  openWhatsNew: linkTo('MAIN_MENU___WHATS_NEW', helpPage('whats-new.html')),
  openChangeLog: linkTo('MAIN_MENU___CHANGE_LOG', helpPage('change-log.html')),
  showLogs: {
    text: 'MAIN_MENU___ACCESS_APPLICATION_LOGS',
    // The request has to be answered first, because its answer is the path that is then opened.
    run: async function showLogsAction(dispatch, _getState, { host }) {
      await dispatch(openPath(await host.main.request('log:prepareFolder')));
    },
  },
  downloadLogs: { text: 'MAIN_MENU___DOWNLOAD_APPLICATION_LOGS', run: downloadLogs },
  resetPrivacyConsent: { text: 'MAIN_MENU___PRIVACY_POLICY', run: askForConsent },
  checkForUpdates: {
    text: 'MAIN_MENU___CHECK_FOR_UPDATES',
    // Without an address there is nothing to ask, so the command is hidden just as the links are.
    isVisible: () => latestRelease !== '',
    run: checkForUpdates(latestRelease),
  },
  showAbout: {
    text: 'MAIN_MENU___ABOUT_QUORVELAN',
    // Doesn't wait for the box: `void` drops the promise, and the command is over while the box is
    // still open. The version is the one in the record that the window was started with.
    run: function showAboutAction(dispatch, _getState, { host }) {
      void dispatch(
        showMessageBox({
          title: getText('MODAL_WINDOW___ABOUT'),
          message: `${getText('PROPERTIES_PANE___VERSION')} ${host.start.version}`,
          buttons: closeButton,
        }),
      );
    },
  },
};
