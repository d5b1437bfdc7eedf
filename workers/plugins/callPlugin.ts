/*
 * Runs one method of a plugin's `forward_engineering/api.js` and turns its callback into a
 * promise. `callPlugin` checks the name against a fixed set, wraps the listener in the logger that
 * the plugin receives, loads the method and waits for the callback, a throw or a rejection,
 * whichever comes first. Failures from loading and from running both pass through `getError`,
 * which settles message, stack and code. Log records and progress leave through the listener;
 * `forwardToApplication` makes one that pushes them to a peer.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { LogKind, LogRecord } from '../../common/channels/log.ts';
import type { PluginCall, PluginProgress } from '../../common/channels/scripts.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { errorFromPlain, toPlainError } from '../../common/messages/plainError.ts';
import { isRecord, textOf } from '../../model/objects.ts';
import { endWithParent } from './endWithParent.ts';
import { requireForPlugin } from './modulesForPlugins.ts';
import { listTexts } from './listTexts.ts';

/** The methods that `forward_engineering/api.js` of a plugin may export. */
const methods = new Set([
  'generateScript',
  'generateContainerScript',
  'generateViewScript',
  'generateModelScript',
  'validate',
  'isDropInStatements',
  'getDatabases',
  'testConnection',
  'applyToInstance',
  'disconnect',
  'getExternalBrowserUrl',
]);

type Callback = (error?: unknown, result?: unknown) => void;
type PluginMethod = (data: unknown, logger: PluginLogger, callback: Callback, app: object) => unknown;

/** Receives the messages of a plugin while it works. */
export interface PluginListener {
  log(record: LogRecord): void;
  progress(report: Omit<PluginProgress, 'runId'>): void;
}

/**
 * Runs one method of a plugin. The result comes through its callback. If the method throws or rejects, this fails as
 * well.
 */
export const callPlugin = async (
  { pluginPath, method, data }: Omit<PluginCall<unknown>, 'runId'>,
  listener: PluginListener,
) => {
  // This stands before the `try`, so an unknown name fails with this plain text and doesn't pass
  // through `getError`.
  if (!methods.has(method)) throw new Error('API method does not exist!');

  const logger = createLogger(listener);
  const logStep = (message: string) => logger.log('info', { message, eventType: method }, '[FE WORKER]');
  try {
    const run = await loadMethod(join(pluginPath, 'forward_engineering'), method);
    logStep('Call FE API method');
    const result = await new Promise((resolve, reject) => {
      // A falsy error counts as success: `callback('', rows)` resolves with `rows`, and a call
      // without arguments resolves with null. The first call settles the promise; later ones
      // change nothing.
      const callback: Callback = (error = null, value = null) => (error ? reject(error) : resolve(value));
      // What the method returns is dropped: a returned promise that fulfils doesn't end the wait,
      // but its rejection does. A synchronous throw happens inside the executor and so rejects as
      // well.
      Promise.resolve(run(data, logger, callback, { require: requireForPlugin })).catch(reject);
    });
    logStep('FE API method execution finished');
    return result;
  } catch (thrown) {
    throw getError(thrown, pluginPath);
  }
};

export const loadMethod = async (folder: string, method: string): Promise<PluginMethod> => {
  const file = join(folder, 'api.js');
  // The watching thread has to run before the import, because the plugin's top-level code could
  // already loop without end.
  endWithParent();
  const loaded: Record<string, unknown> = existsSync(file)
    ? await import(pathToFileURL(file).href).catch(failToLoad(file))
    : {};
  // A CommonJS plugin arrives with its `module.exports` under `default`. A missing file has left
  // an empty object, so it ends in the same HANDLER_IS_NOT_DEFINED error as a missing method.
  const api = isRecord(loaded['default']) ? loaded['default'] : loaded;
  const found = api[method];
  if (typeof found === 'function') return found.bind(api);

  throw Object.assign(new Error(`The plugin has no method "${method}".\nFile: ${file}`), {
    code: 'HANDLER_IS_NOT_DEFINED',
  });
};

/** Without this text, nobody would know which file an "Unexpected token" is in. Some errors begin with the place. */
export const failToLoad =
  (file: string) =>
  (thrown: unknown): never => {
    const { message, stack = '' } = toPlainError(thrown);
    // Without the `m` flag, `^` matches the start of the stack alone. A first line such as
    // `/p/a.js:3` becomes the place; a stack that begins with `Error: ...` leaves `file`.
    const [place = file] = /^.+:\d+(?=\n)/.exec(stack) ?? [];
    throw errorFromPlain({ message: `The plugin's code could not be loaded: ${message}\nFile: ${place}`, stack });
  };

interface PluginLogger {
  log(level: LogKind, data: unknown, title?: string, hiddenKeys?: readonly string[]): void;
  clear(): void;
  progress(report: unknown): void;
}

const createLogger = (listener: PluginListener): PluginLogger => ({
  log: (kind, data, title, hiddenKeys) => {
    // Such an info record is dropped whole. Other kinds pass on, together with the keys to hide.
    if (kind === 'info' && hasConnectionInfo(data, title)) return;
    listener.log({
      log: 'forwardEngineering',
      kind,
      title: textOf(title),
      data: data instanceof Error ? toPlainError(data) : data,
      hiddenKeys: listTexts(hiddenKeys),
    });
  },
  clear: () => {},
  progress: (report) => {
    const { message, progress } = isRecord(report) ? report : { message: report, progress: undefined };
    // `Number.isFinite` converts nothing, so a progress of `'50'` or NaN is left out, while 0 is
    // sent.
    listener.progress({
      message: String(message ?? ''),
      ...(Number.isFinite(progress) && { progress: Number(progress) }),
    });
  },
});

const hasConnectionInfo = (data: unknown, title = ''): boolean =>
  isRecord(data) &&
  (String(title).includes('connectionInfo') ||
    ['host', 'ssh_host', 'port', 'connectionType', 'connectionSourceType'].some((key) => key in data));

const getError = (thrown: unknown, pluginPath: string): Error => {
  const { message: said, errmsg, stack = new Error().stack, code = 'ERROR' } = toPlainError(thrown);
  const message = said || (textOf(errmsg) ?? '');

  return errorFromPlain({
    message: withPlaceOfSlip(explain(message, code), stack, pluginPath),
    stack,
    code,
    originalMessage: message,
  });
};

/**
 * Adds the line of a slip in the plugin's code. What the plugin says itself is meant for the person, who needs no line.
 */
export const withPlaceOfSlip = (message: string, stack = '', folder = ''): string => {
  const isSlip = /^(?:Type|Reference|Range|Syntax)Error\b/.test(stack);
  // The column stays outside the match: `at f (/p/api.js:3:5)` gives `/p/api.js:3`. Without
  // parentheses, the match also holds the leading `at `, and the slice below cuts off all that
  // precedes the folder.
  const places = isSlip ? (stack.match(/(?:file:\/\/)?\/?[^()\n]+:\d+(?=:\d+\)?$)/gm) ?? []) : [];
  const place = places
    .map((each) => each.slice(Math.max(0, each.indexOf(folder))))
    .find((each) => each.startsWith(folder));
  return place ? `${message}\nFile: ${place}` : message;
};

/**
 * The code is checked before the text, so ECONNRESET replaces any message. `getError` keeps the
 * replaced one as `originalMessage`.
 */
const explain = (message: string, code: unknown): string => {
  if (code === 'ECONNRESET') {
    return 'Something went wrong during getting data from plugin. Please, try reverse-engineering again.';
  }
  if (message.includes('Illegal capacity: 0 <= -')) {
    return 'It seems the retrieved data from database takes more then 2Gb. Please, try to decrease sampling records.';
  }
  return message || 'The plugin failed without saying why.';
};

/** Forwards all messages to the process that called the worker. */
export const forwardToApplication = (application: Pick<Peer, 'push'>, runId = ''): PluginListener => ({
  log: (record) => application.push('log:write', record),
  progress: (report) => application.push('scripts:progress', { ...report, runId }),
});
