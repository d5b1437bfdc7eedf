import { helpPage } from '../../config/texts/addresses.ts';
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Commands } from '../frame/commands/commands.ts';
import { openLogFile } from '../frame/errors/logFile.ts';

const documentation = helpPage('index.html');

export const helpCommands: Commands = {
  openDocumentation: {
    text: 'MAIN_MENU___ONLINE_DOCUMENTATION',
    shortcut: 'F1',
    isVisible: () => documentation !== '',
    run: function openDocumentationAction(_dispatch, _getState, { host }) {
      void host.main.request('links:open', { address: documentation });
    },
  },
  showLogs: { text: 'MAIN_MENU___ACCESS_APPLICATION_LOGS', run: openLogFile },
  showAbout: {
    text: 'MAIN_MENU___ABOUT_QUORVELAN',
    run: function showAboutAction(dispatch, _getState, { host }) {
      void dispatch(
        showMessageBox({
          title: getText(undefined, 'MODAL_WINDOW___ABOUT'),
          message: `${getText(undefined, 'PROPERTIES_PANE___VERSION')} ${host.start.version}`,
          buttons: { close: getText(undefined, 'MODAL_WINDOW___CLOSE') },
        }),
      );
    },
  },
};
