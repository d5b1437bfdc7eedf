/*
 * Builds a window store around one model and the example target, with view statements parsed
 * directly in the calling process.
 */
import type { Peer } from '../common/messages/peer.ts';
import type { ViewStatements } from '../formats/sql/views/channels.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore } from '../ui/store/store.ts';
import { parseViewStatements } from '../workers/plugins/parseViewStatements.ts';
import { exampleTarget as target } from './examplePlugin.ts';

/** Opens a model in a window that reads the queries of views as the application does. */
export const openWindowOfViews = (mainModel: Model) => {
  const preloadedState = { targets: new Map([[target.target.link, target]]), mainModel, layout: emptyLayout };
  const parse = (_channel: string, request: ViewStatements) => parseViewStatements(request, {} as Peer);
  // Each request goes to the parser, whatever its channel, and pushes are dropped. The cast hides
  // that no other service exists here, so a test can only use what needs these two.
  const services = { host: { main: { request: parse, push: () => {} } } } as unknown as WindowServices;
  return createWindowStore({ services, isChecked: true, preloadedState });
};
