/** A person's options, proxy and connections in one file, locked with a password: to keep, or for another machine. */
export interface UserDataChannels {
  'userData:backUp': (request: LockedFile & { readonly preferences: Preferences }) => void;
  /** Proxy and connections hold at once; the rest is the window's to apply. Nothing where the file can't be unlocked. */
  'userData:restore': (request: LockedFile) => Preferences | undefined;
}

interface LockedFile {
  readonly path: string;
  readonly password: string;
}

export interface Preferences {
  readonly options: Readonly<Record<string, unknown>>;
  readonly appearance: 'system' | 'light' | 'dark';
}

declare module '../messages/channels.ts' {
  interface Channels extends UserDataChannels {}
}
