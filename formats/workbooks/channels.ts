import type { CellRow, SheetHead, SheetRow } from './sheet.ts';

export interface RunFacts {
  readonly appTarget: string;
  readonly pluginVersion?: string | undefined;
}

/** A window writes or reads one workbook at a time, in a worker that the main process starts for it. */
export interface WorkbookChannels {
  'workbooks:create': (request: { readonly path: string }) => void;
  /** Answers when the worker has taken them, so that no more than one portion waits. */
  'workbooks:add': (request: { readonly portions: readonly WorkbookPortion[] }) => void;
  /** Puts the file in its place. */
  'workbooks:finish': () => void;
  /** Answers with the names of the sheets. With the facts of a run, that gets the log of reverse engineering. */
  'workbooks:open': (request: { readonly path: string; readonly run?: RunFacts }) => readonly string[];
  /** The first rows of a sheet, or those after the last ones that were read. None when it has ended. */
  'workbooks:read': (request: { readonly sheet: string; readonly isFirst: boolean }) => readonly SheetRow[];
  /** Ends the worker. What isn't finished is gone, and the file as it was. */
  'workbooks:close': () => void;
}

/** A sheet begins, or rows of it follow. */
export type WorkbookPortion = { readonly head: SheetHead } | { readonly rows: readonly CellRow[] };

declare module '../../common/messages/channels.ts' {
  interface Channels extends WorkbookChannels {
    /** In base 64: a part of the file, from the worker. */
    'workbooks:bytes': (bytes: string) => void;
  }
}
