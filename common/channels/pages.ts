/**
 * Whole HTML pages that leave the application as files. They get its fonts built in ("IBM Plex Sans" and
 * "IBM Plex Mono"), as far as they need them. A file holds the old content or the new one, never half.
 */
export interface PageChannels {
  /** Of a page that was written in pieces, each a file of its own. The first has the whole head. */
  'pages:joinHtml': (request: { readonly path: string; readonly pieces: readonly string[] }) => void;
  /** Ends with a cancellation after `pages:cancel`, and with the code `TIME_LIMIT` when its time is up. */
  'pages:writePdf': (request: PdfRequest & { readonly runId: string }) => void;
  'pages:progress': (report: { readonly runId: string; readonly fraction: number }) => void;
  'pages:cancel': (request: { readonly runId: string }) => void;
}

export interface PdfRequest {
  readonly path: string;
  /** Its `@page` rules say paper, margins and what stands in them. No script of it runs, and nothing is fetched. */
  readonly html: string;
  /** In milliseconds. */
  readonly timeLimit?: number | undefined;
  /**
   * With these, the page is a book, whose pages are numbered. Links lead to the ids
   * of headings; and in its first part, an element with `data-page-of="id"` gets the number of that heading's page.
   */
  readonly bookmarks?: readonly Bookmark[] | undefined;
}

export interface Bookmark {
  readonly title: string;
  /** The id of a heading: letters, digits, points and dashes. */
  readonly anchor: string;
  /** 0 for a chapter. */
  readonly depth: number;
}

/** Where a new sheet may begin, outside of any element. The parts are printed side by side. */
export const partBreak = '<!-- part -->';

declare module '../messages/channels.ts' {
  interface Channels extends PageChannels {}
}
