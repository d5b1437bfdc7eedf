/** What was copied in one instance of the application, for the others that run with the same settings. */
export interface ClipboardChannels {
  'clipboard:share': (copy: SharedCopy) => void;
  /** From now on, the window is sent what was copied last, and whatever is copied later. */
  'clipboard:follow': () => void;
  'clipboard:changed': (copy: SharedCopy) => void;
}

export interface SharedCopy {
  /** By this a window knows its own. */
  readonly id: string;
  /** Of the application. Another one may keep models in another form. */
  readonly version: string;
  readonly content: unknown;
}

declare module '../messages/channels.ts' {
  interface Channels extends ClipboardChannels {}
}
