import type { PlainError } from '../messages/plainError.ts';

/** Between a window and the main process that opened it. */
export interface WindowChannels {
  /** What the window needs before it can show anything. */
  'window:start': () => StartRecord;
  /** From the main window: its plugins are loaded, and it has looked for backups. */
  'window:started': () => void;
  /** To the window: an error of the main process that nobody caught. */
  'window:failed': (error: PlainError) => void;
  'window:close': () => void;
  /** Whether another tab of the person's own browser shows the same window. */
  'window:isOpenTwice': () => boolean;
  /** The path on disk of a file that was dropped on the window, where its browser tells. */
  'window:pathOfDroppedFile': (request: { readonly name: string }) => string | undefined;
  /** To the window: the person wants to close it, but it holds unsaved work. */
  'window:closeAttempted': () => void;
  /** To the window: the application is about to be ended from outside. Tells whether no work would be lost. */
  'window:writeBackup': () => boolean;
}

/** What the application was started with. */
export interface StartOptions {
  /** The path of the model that the window shows first. */
  readonly modelToOpen?: string | undefined;
  /** In place of it, an address of this application: it leads to a model that somebody shares. */
  readonly linkToOpen?: string | undefined;
  /** Whether its definitions of other files are read again, where the command line says so. */
  readonly updateReferences?: boolean | undefined;
  /** That model is there to be looked at only: it is what a repository had once. */
  readonly isReadOnly?: boolean | undefined;
  /** Two models that the window begins by comparing. */
  readonly modelsToCompare?: ModelsToCompare | undefined;
  /** The window begins by asking what a new model is for. */
  readonly startsNewModel?: boolean | undefined;
  /** The window is on no screen: tests and the bench drive it, and nobody needs a greeting. */
  readonly isHidden?: boolean | undefined;
}

interface ModelsToCompare {
  readonly left: string;
  readonly right: string;
  /** Their ids say nothing: they were made apart. */
  readonly ignoreGUIDs?: boolean | undefined;
}

export interface StartRecord extends StartOptions {
  readonly version: string;
  readonly homeFolder: string;
  readonly pathSeparator: '/' | '\\';
  readonly machine?: { readonly platform: string; readonly arch: string };
  /** All settings, so that reading one doesn't wait. The main process pushes what others change. */
  readonly settings: Readonly<Record<string, unknown>>;
}

declare module '../messages/channels.ts' {
  interface Channels extends WindowChannels {}
}
