/*
 * Answers the main process when it asks whether an unknown server may be trusted, by showing the
 * person a warning and sending back a yes or no. The handler is registered when the feature
 * starts.
 */
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Feature } from '../frame/feature.ts';

export const connectionsFeature: Feature = {
  start: ({ host, store }) =>
    host.main.answer('databases:trustServer', async ({ port, ...server }) => {
      const choice = await store.dispatch(
        showMessageBox({
          type: 'warning',
          title: getText('GIT_AUTH_MODAL_HOST_CONFIRMATION_TITLE'),
          message: getText('GIT_AUTH_MODAL_HOST_CONNECT', { ...server, ip: `port ${port}` }),
          buttons: {
            trust: getText('GIT_AUTH_MODAL_TRUST_HOST'),
            cancel: getText('MODAL_WINDOW___CANCEL'),
          },
          isDestructive: true,
        }),
      );
      // Only the trust button counts as a yes, so a cancel refuses the server.
      return choice === 'trust';
    }),
};
