import type { CellRow, SheetHead, SheetRow } from './sheet.ts';

export interface RunFacts {
  readonly appTarget: string;
  readonly pluginVersion?: string | undefined;
}

/** A window writes or reads one workbook at a time, in a worker that the main process starts for it. */
export interface WorkbookChannels {
  'workbooks:create': (request: { readonly path: string }) => void;
  /** Answers when the worker has processed them, so that only one portion waits. */
  'workbooks:add': (request: { readonly portions: readonly WorkbookPortion[] }) => void;
  /** Moves the finished file to its place. */
  'workbooks:finish': () => void;
  /** Opens a workbook and returns the names of its sheets. With the facts of a run, the run gets its own log. */
  'workbooks:open': (request: { readonly path: string; readonly run?: RunFacts }) => readonly string[];
  /** The first rows of a sheet, or the next ones. None at its end. */
  'workbooks:read': (request: { readonly sheet: string; readonly isFirst: boolean }) => readonly SheetRow[];
  /** Ends the worker. An unfinished file is dropped, and the old one stays. */
  'workbooks:close': () => void;
}

/** The start of a sheet, or some of its rows. */
export type WorkbookPortion = { readonly head: SheetHead } | { readonly rows: readonly CellRow[] };

declare module '../../common/messages/channels.ts' {
  interface Channels extends WorkbookChannels {
    /** A part of the file in base 64, from the worker. */
    'workbooks:bytes': (bytes: string) => void;
  }
}
