import type { PackedTexts } from '../messages/packedTexts.ts';

/** The code with which plugins write scripts. It runs in a process that lives as long as one run of a window. */
export interface ScriptChannels {
  /** Empties the log of forward engineering. */
  'scripts:startLog': (request: { readonly appTarget: string; readonly pluginVersion?: string }) => void;
  /** A run is likely to come: its process starts now, so that nobody waits for that then. */
  'scripts:expectRun': () => void;
  /** The first call of a run gets it a process. Fails with a sentence, whatever the plugin does. */
  'scripts:callPlugin': (request: PluginCall) => unknown;
  /** A push: what the plugin says that it is doing. */
  'scripts:progress': (report: PluginProgress) => void;
  /** Ends the process. A call that still waits gets a cancellation. */
  'scripts:endRun': (request: { readonly runId: string }) => void;
}

export interface PluginCall<Data = PackedTexts> {
  readonly runId: string;
  readonly pluginPath: string;
  readonly method: string;
  readonly data: Data;
}

export interface PluginProgress {
  readonly runId: string;
  readonly message: string;
  /** In per cent. */
  readonly progress?: number;
}

declare module '../messages/channels.ts' {
  interface Channels extends ScriptChannels {}
}
