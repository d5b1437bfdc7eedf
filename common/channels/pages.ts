/**
 * Whole HTML pages that leave the application as files. They get its fonts built in ("IBM Plex Sans Variable" and
 * "IBM Plex Mono"), as far as they need them. A file holds the old content or the new one, never half.
 */
export interface PageChannels {
  'pages:writeHtml': (request: { readonly path: string; readonly html: string }) => void;
  /** Ends with a cancellation after `pages:cancel`, and with the code `TIME_LIMIT` when its time is up. */
  'pages:writePdf': (request: PdfRequest & { readonly runId: string }) => void;
  'pages:cancel': (request: { readonly runId: string }) => void;
}

export interface PdfRequest {
  readonly path: string;
  /** Its `@page` rules say paper, margins and what stands in them. No script of it runs, and nothing is fetched. */
  readonly html: string;
  /** In milliseconds. */
  readonly timeLimit?: number | undefined;
  /** Headings become bookmarks, and assistive tools get the structure. That takes several times as long. */
  readonly isTagged?: boolean | undefined;
}

declare module '../messages/channels.ts' {
  interface Channels extends PageChannels {}
}
