/** Many files that are written all together or not at all. What isn't finished goes with the window, at the latest. */
export interface FileTreeChannels {
  /** The folder is made when it is missing. Answers with the tree's id. */
  'fileTrees:start': (request: {
    readonly folder: string;
    /** The name of the only file, if a person has chosen that: then links are followed. */
    readonly chosenFile?: string | undefined;
  }) => string;
  /** A text for a path that has one already is appended to it. On Windows, lines get its ends. */
  'fileTrees:add': (request: { readonly id: string; readonly portions: readonly FilePortion[] }) => void;
  /** Puts the files in their places, where they replace those of the same names. All others stay. */
  'fileTrees:finish': (request: { readonly id: string }) => void;
  'fileTrees:discard': (request: { readonly id: string }) => void;
}

export interface FilePortion {
  /** Below the folder, with "/" between its steps. */
  readonly path: string;
  readonly text: string;
}

declare module '../messages/channels.ts' {
  interface Channels extends FileTreeChannels {}
}
