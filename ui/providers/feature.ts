/*
 * Puts the connections dialog behind a command in the repository menu, and begins watching the
 * accounts when the feature is started with the store.
 */
import type { Feature } from '../frame/feature.ts';
import { watchAccounts } from './accounts.ts';
import { showGitProviderConnectionsModal } from './connectionsDialog.ts';

export const providersFeature: Feature = {
  commands: {
    manageRepositoryConnections: {
      text: 'MAIN_MENU___REPOSITORY_CONNECTIONS',
      run: showGitProviderConnectionsModal(),
    },
  },
  menus: { '+repository': ['manageRepositoryConnections'] },
  start: ({ store }) => store.dispatch(watchAccounts),
};
