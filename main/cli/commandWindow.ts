import { toPlainError, errorFromPlain } from '../../common/messages/plainError.ts';
import type { FindHandlers } from '../../common/messages/peer.ts';
import type { ModelReading } from '../../formats/modelFile/readModelFile.ts';
import {
  openModelFile,
  openModelIfExistsElseCreate,
  saveModelFile,
  type WantedModel,
} from '../../ui/lifecycle/withoutQuestions.ts';
import { allowReading } from '../../ui/lifecycle/linked/linkedFiles.ts';
import { loadPackages, reloadPlugin } from '../../ui/plugins/loadPackages.ts';
import type { Thunk, WindowStore } from '../../ui/store/store.ts';
import type { PluginReading } from '../../common/channels/plugins.ts';
import { includedFolder } from '../plugins/pluginFolders.ts';
import { createMainProcess, type MainProcessOptions } from '../mainProcess.ts';
import { openNodeWindow } from '../window/nodeWindow.ts';
import { findTarget } from './checks.ts';
import type { Output } from './output.ts';

/** The window in which a command works on a model. It never waits for a person: messages of error boxes are thrown. */
export interface CommandWindow extends Pick<WindowStore, 'dispatch' | 'getState'> {
  /** Runs an operation and waits for its end. A failure is printed as a failure of the work, not of the arguments. */
  perform<Result>(operation: Thunk<Result>): Promise<Awaited<Result>>;
  openModel(path: string): Promise<void>;
  /** Returns whether the model is new. */
  openOrCreateModel(wanted: WantedModel): Promise<boolean>;
  /** Writes the model to its file, unless that has all of it already. Tells whether it was written. */
  saveModel(): Promise<boolean>;
  close(): Promise<void>;
}

interface CommandWindowOptions extends Pick<MainProcessOptions, 'settings'> {
  readonly output: Pick<Output, 'report' | 'warn' | 'showProgress'>;
  /** The target's key or its name. The plugins of all other targets stay unread, until a model of theirs is opened. */
  readonly target?: string | undefined;
  /** The paths that the person has typed. Shared folders are only read from computers that these name. */
  readonly namedPaths?: readonly string[];
}

/** A window inside this process, with the person's options and plugins. */
export const openCommandWindow = async ({
  output,
  target,
  namedPaths = [],
  ...options
}: CommandWindowOptions): Promise<CommandWindow> => {
  const main = createMainProcess(options);
  const { dispatch, getState } = await openNodeWindow({
    windows: main.windows,
    handlers: forCommands(main.handlers),
    unattended: { report: output.report, warn: output.warn, progress: output.showProgress },
  });
  /** A model may need a plugin that wasn't read, which isn't missing then: it is read, and the operation runs again. */
  const retryWithPlugin = async <Result>(operation: Thunk<Result>): Promise<Awaited<Result>> => {
    try {
      return await dispatch(operation);
    } catch (error) {
      const reading = (error as Error).cause as ModelReading | undefined;
      if (!target || reading?.kind !== 'missingPlugin') throw error;
      await dispatch(reloadPlugin(reading.target));
      return await dispatch(operation);
    }
  };
  const perform = async <Result>(operation: Thunk<Result>): Promise<Awaited<Result>> => {
    try {
      return await retryWithPlugin(operation);
    } catch (error) {
      throw errorFromPlain({ ...toPlainError(error), title: 'An error has occurred: ' });
    }
  };
  dispatch(allowReading(namedPaths));
  await perform(loadPackages(target ? { target } : {}));
  if (target && !findTarget(getState().targets, target)) {
    // If the target was mistyped, the message names all that there are.
    await perform(loadPackages());
  }

  return {
    dispatch,
    getState,
    perform,
    openModel: (path) => perform(openModelFile(path)),
    openOrCreateModel: (wanted) => perform(openModelIfExistsElseCreate(wanted)),
    saveModel: () => perform(saveModelFile),
    close: main.close,
  };
};

/**
 * Removes what belongs to a person at a window: a command doesn't change recent files, last folders and choices of
 * dialogs, and uses the included plugins without asking to install them.
 */
const forCommands =
  (handlers: FindHandlers): FindHandlers =>
  async (channel) => {
    if (channel === 'settings:set') return { [channel]: () => {} };
    if (channel !== 'plugins:read') return handlers(channel);
    const { readPlugins } = await import('../plugins/readPlugins.ts');
    return { [channel]: (request: PluginReading) => readPlugins({ ...request, spareFolder: includedFolder }) };
  };
