import { toPlainError, errorFromPlain } from '../../common/messages/plainError.ts';
import type { FindHandlers } from '../../common/messages/peer.ts';
import type { ModelReading } from '../../formats/modelFile/readModelFile.ts';
import {
  openModelFile,
  openModelIfExistsElseCreate,
  saveModelFile,
  type WantedModel,
} from '../../ui/lifecycle/withoutQuestions.ts';
import { agreeToRead } from '../../ui/lifecycle/linked/linkedFiles.ts';
import { loadPackages, reloadPlugin } from '../../ui/plugins/loadPackages.ts';
import type { Thunk, WindowStore } from '../../ui/store/store.ts';
import type { PluginReading } from '../../common/channels/plugins.ts';
import { includedFolder } from '../plugins/pluginFolders.ts';
import { createMainProcess, type MainProcessOptions } from '../mainProcess.ts';
import { openNodeWindow } from '../window/nodeWindow.ts';
import { findTarget } from './checks.ts';
import type { Output } from './output.ts';

/** Where a command works on a model. It never waits for a person: what would be an error box is thrown. */
export interface CommandWindow extends Pick<WindowStore, 'dispatch' | 'getState'> {
  /** Runs an operation to its end. Its failure is printed as one of the work, not of the arguments. */
  perform<Result>(operation: Thunk<Result>): Promise<Awaited<Result>>;
  openModel(path: string): Promise<void>;
  /** Tells whether the model is new. */
  openOrCreateModel(wanted: WantedModel): Promise<boolean>;
  /** Writes the model to where it was opened, or was to be. Tells where that is. */
  saveModel(): Promise<string>;
  close(): Promise<void>;
}

interface CommandWindowOptions extends Pick<MainProcessOptions, 'settings'> {
  readonly output: Pick<Output, 'report' | 'warn' | 'showProgress'>;
  /** The target's key or its name. The plugins of all other targets stay unread, until a model of theirs is opened. */
  readonly target?: string | undefined;
  /** What the person has typed. Shared folders are read only of the computers among these. */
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
  const withItsPlugin = async <Result>(operation: Thunk<Result>): Promise<Awaited<Result>> => {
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
      return await withItsPlugin(operation);
    } catch (error) {
      throw errorFromPlain({ ...toPlainError(error), title: 'An error has occurred: ' });
    }
  };
  dispatch(agreeToRead(namedPaths));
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
 * Recent files, last folders and the choices of dialogs are the person's: a command leaves no trace in them. Nor does it
 * ask anybody to install what comes with the application.
 */
const forCommands =
  (handlers: FindHandlers): FindHandlers =>
  async (channel) => {
    if (channel === 'settings:set') return { [channel]: () => {} };
    if (channel !== 'plugins:read') return handlers(channel);
    const { readPlugins } = await import('../plugins/readPlugins.ts');
    return { [channel]: (request: PluginReading) => readPlugins({ ...request, spareFolder: includedFolder }) };
  };
