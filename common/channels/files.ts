/** Files of this machine, for windows: a page can't read them itself. */
export interface FileChannels {
  'files:readText': (request: { readonly path: string }) => string;
  /**
   * Settles when the text is safely on disk; the file holds the old text or the new one, never half. Answers when the
   * file was changed by that, as `files:describe` would.
   */
  'files:writeText': (request: {
    readonly path: string;
    /** A long one may come in chunks. */
    readonly text: string | readonly string[];
    /** For this user's eyes only. */
    readonly isPrivate?: boolean;
    /** The window doesn't show this text: where the file is open, this counts as a change from outside. */
    readonly isOutside?: boolean;
    readonly chosen: Chosen;
    /**
     * When the file was changed that may be replaced; 0 where there was none. If somebody else has written it since, the
     * request fails with the code `fileOvertaken`, and what they wrote stays.
     */
    readonly replaces?: number | undefined;
  }) => number;
  /** In a temporary folder: nothing there has to outlast a loss of power, so nobody waits for the disk. */
  'files:writeTemporary': (request: { readonly path: string; readonly text: string }) => void;
  'files:readTemporary': (request: { readonly path: string }) => string;
  /** Puts the content of other files there, one after the other: of a text that is too long for memory. */
  'files:join': (request: {
    readonly path: string;
    readonly pieces: readonly string[];
    readonly chosen: Chosen;
  }) => void;
  /** In base 64: see `common/base64.ts`. A large file is read stretch by stretch; behind its end there is nothing. */
  'files:readBytes': (request: { readonly path: string; readonly start?: number; readonly length?: number }) => string;
  'files:writeBytes': (request: { readonly path: string; readonly bytes: string; readonly chosen: Chosen }) => void;
  /** A new folder that only this user can enter. It goes with the window that asked for it, at the latest. */
  'files:createTemporaryFolder': () => string;
  'files:removeTemporaryFolder': (request: { readonly path: string }) => void;
  'files:remove': (request: { readonly path: string }) => void;
  'files:createFolder': (request: { readonly path: string; readonly isPrivate?: boolean }) => void;
  /** Nothing where there is no such file. */
  'files:describe': (request: { readonly path: string }) => FileDescription | undefined;
  /** The file that a link leads to, whether that is there or not; nothing for what is no link. */
  'files:followLink': (request: { readonly path: string }) => string | undefined;
  /** Whether writing to the path would replace one of the others, however they are spelled or linked. */
  'files:isAmong': (request: { readonly path: string; readonly others: readonly (string | undefined)[] }) => boolean;
  'files:listFolder': (request: { readonly path: string }) => readonly FileDescription[];
  /** Folders that people start from: home, documents, the disks. */
  'files:listPlaces': () => readonly Place[];
}

export const fileOvertaken = 'EOVERTAKEN';

/**
 * What a person has chosen of the path that is written. Links are followed for a file that they have named, or agreed to
 * when they were told where it leads; files in the application's own folders, where nobody else can put a link, count as
 * such. What the application names itself, below a folder that they have chosen, takes the place of a link.
 */
export type Chosen = 'file' | { readonly folder: string };

export interface FileDescription {
  /** In the disk's own spelling. */
  readonly path: string;
  readonly name: string;
  readonly isFolder: boolean;
  readonly size: number;
  /** Milliseconds since 1970. */
  readonly changedAt: number;
  /** Where it leads, if it is a link in a folder that was listed. */
  readonly linksTo?: string;
  /** Who wrote it, if that was this run of the application and nobody has changed it since. */
  readonly writer?: 'thisWindow' | 'anotherWindow';
}

export interface Place {
  readonly name: string;
  readonly path: string;
}

declare module '../messages/channels.ts' {
  interface Channels extends FileChannels {}
}
