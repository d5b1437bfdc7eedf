/** About this run of the application and others beside it. */
export interface InstanceChannels {
  /** Where the application keeps files of its own, beside its settings. */
  'instances:ownFolder': () => string;
  /** Whether this person also has the application open elsewhere on this machine. */
  'instances:isAnotherRunning': () => boolean;
  /** By which others know this run, and can ask whether it still lasts. */
  'instances:ownName': () => string;
  /** Whether a run of that name, which isn't this one, still lasts. */
  'instances:isRunning': (request: { readonly name: string }) => boolean;
  /** Opens another window, with a process of its own, and a model in it. */
  'instances:start': (request: {
    readonly modelPath?: string;
    readonly updateReferences?: boolean;
    readonly isReadOnly?: boolean;
    readonly startsNewModel?: boolean;
  }) => void;
}

declare module '../messages/channels.ts' {
  interface Channels extends InstanceChannels {}
}
