/** How the application is doing on this machine, and whether there is a newer one. */
export interface SupportChannels {
  /** Folders that the options leave empty are the usual ones. */
  'support:checkHealth': (folders: { readonly models: string; readonly customProperties: string }) => Health;
  /** Forgets all settings. Saved connections, plugins, custom properties and backups stay. */
  'support:clearSettings': () => void;
  /** Nothing where an administrator has switched that off. */
  'support:findLatestRelease': (request: { readonly address: string }) => Release | undefined;
}

export interface Health {
  readonly models: FolderHealth;
  readonly settings: FolderHealth;
  readonly customProperties: FolderHealth;
  /** Of the disk that holds the settings; -1 where the system doesn't tell. */
  readonly usedPercentage: number;
}

export interface FolderHealth {
  readonly path: string;
  readonly isWritable: boolean;
}

export interface Release {
  readonly version: string;
  readonly isNewer: boolean;
  /** Where a person gets it. */
  readonly url?: string | undefined;
}

declare module '../messages/channels.ts' {
  interface Channels extends SupportChannels {}
}
