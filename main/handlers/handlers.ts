import type { Handlers } from '../../common/messages/peer.ts';
import { createHttpClient } from '../http/httpClient.ts';
import type { Settings } from '../settings/settings.ts';
import type { Windows } from '../window/windows.ts';
import { ddlHandlers } from './ddl.ts';
import { fileHandlers } from './files.ts';
import { instanceHandlers } from './instances.ts';
import { linkHandlers } from './links.ts';
import { pluginHandlers } from './plugins.ts';
import { proxyHandlers } from './proxy.ts';
import { settingsHandlers } from './settings.ts';
import { windowHandlers } from './windows.ts';

/** What the handlers of the main process work with. */
export interface HandlerContext {
  readonly windows: Windows;
  readonly settings: Settings;
  readonly modelToOpen?: string | undefined;
}

/** Everything that a window can ask of the main process: one group a subject, in a file of its own. */
export const createHandlers = (context: HandlerContext): Partial<Handlers> => {
  const http = createHttpClient(context);
  return {
    ...ddlHandlers(),
    ...fileHandlers,
    ...instanceHandlers(context.settings.folder),
    ...linkHandlers({ http }),
    ...pluginHandlers({ ...context, http }),
    ...proxyHandlers({ http }),
    ...settingsHandlers(context),
    ...windowHandlers(context),
  };
};
