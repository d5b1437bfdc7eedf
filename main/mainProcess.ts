/*
 * Ties settings, windows, page server and request handlers together in one object, which is also
 * the context that handlers get. A request is looked up by its channel: the part before the colon
 * selects a module, whose handlers are then kept for all windows. The server, the HTTP client and
 * the handler modules are imported on first use, and each is kept as a promise. Closing ends with
 * a wait for the settings to be written.
 */
import { join } from 'node:path';
import type {} from '../common/channels/settings.ts';
import type { StartOptions } from '../common/channels/windows.ts';
import type { FindHandlers, Handlers } from '../common/messages/peer.ts';
import { listModules } from './files/listModules.ts';
import type { HttpClient } from './http/httpClient.ts';
import { writeLog } from './log/writeLog.ts';
import { openSettings, type Settings } from './settings/settings.ts';
import type { PageServer } from './window/pageServer.ts';
import { createWindows, type Windows } from './window/windows.ts';

export interface MainProcessOptions {
  readonly settings?: Settings;
  readonly startOptions?: StartOptions;
  /** Whether to serve the build with access for tests and benchmarks. */
  readonly isMeasured?: boolean;
  readonly tcpPort?: number | undefined;
}

/** The services that handlers of the main process use. */
export interface HandlerContext {
  readonly windows: Windows;
  readonly settings: Settings;
  readonly startOptions: StartOptions;
  /** The handlers for all requests of windows. */
  readonly handlers: FindHandlers;
  readonly loadHttp: () => Promise<HttpClient>;
}

export interface MainProcess extends HandlerContext {
  readonly getServer: () => Promise<PageServer>;
  readonly close: () => Promise<void>;
}

/** Creates the services that windows need, both for people and for commands. Each part starts when it is first used. */
export const createMainProcess = ({
  settings = openSettings(),
  startOptions = {},
  isMeasured = false,
  tcpPort,
}: MainProcessOptions = {}): MainProcess => {
  const windows = createWindows();
  windows.onConnect(({ peer }) => {
    // What onChange returns is handed to onClose, so that changes are no longer pushed to a closed
    // window.
    peer.onClose(settings.onChange((key, value) => peer.push('settings:changed', { key, value })));
    peer.listen('log:write', writeLog);
  });

  // The promises are kept, not their results, so that callers who come during a start share it. A
  // start that failed is kept as well.
  let http: Promise<HttpClient> | undefined;
  let server: Promise<PageServer> | undefined;
  const startServer = async () =>
    (await import('./window/pageServer.ts')).startPageServer({
      folder: join(import.meta.dirname, '../build', isMeasured ? 'page-measuring' : 'page'),
      tcpPort,
      onConnect: (id, port) => windows.connect({ id, port, handlers: main.handlers }),
    });
  const getServer = () => (server ??= startServer());

  // The functions in here use main only when they are called later. While the object is being
  // built it has no value yet, so the handler groups get a function that returns it.
  const main: MainProcess = {
    windows,
    settings,
    startOptions,
    handlers: createHandlerGroups(() => main),
    loadHttp: () => (http ??= import('./http/httpClient.ts').then(({ createHttpClient }) => createHttpClient(main))),
    getServer,
    close: async () => {
      // Undefined if nobody has asked for the server. A start that is under way is awaited, so
      // that its server gets closed too.
      (await server)?.close();
      await settings.whenWritten();
    },
  };
  return main;
};

interface HandlerGroup {
  createHandlers(context: HandlerContext): Partial<Handlers>;
}

/** Channels `files:…` are handled by `handlers/files.ts` and so on, so that each channel has only one handler. */
const createHandlerGroups = (getContext: () => HandlerContext): FindHandlers => {
  const modules = listModules<HandlerGroup>(join(import.meta.dirname, 'handlers'));
  const groups = new Map<string, Promise<Partial<Handlers>>>();

  const load = async (subject: string) => {
    const handlers = (await modules.get(subject)?.())?.createHandlers(getContext()) ?? {};
    // If files.ts handled "pages:print", requests for it would go to pages.ts and never arrive, so
    // loading the group fails instead.
    const foreign = Object.keys(handlers).find((channel) => subjectOf(channel) !== subject);
    if (foreign) throw new Error(`"${foreign}" belongs into the handlers of its own subject, not those of ${subject}`);
    return handlers;
  };
  return (channel) => {
    const subject = subjectOf(channel);
    // Nothing is awaited between this lookup and the set below, so simultaneous requests load a
    // subject only once.
    const group = groups.get(subject) ?? load(subject);
    groups.set(subject, group);
    return group;
  };
};

/**
 * "files:readBytes" gives "files". A channel without a colon is its own subject.
 */
const subjectOf = (channel: string): string => channel.replace(/:.*/s, '').toLowerCase();
