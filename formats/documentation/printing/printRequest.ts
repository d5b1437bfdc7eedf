import type { Numbering, Outline } from '../outline.ts';
import type { DocumentPaper } from '../request.ts';
import type { Shelf } from '../shelf.ts';

export interface PrintRequest {
  readonly outline: Outline;
  readonly numbering: Numbering;
  /** The shelf with the blocks of the sections. */
  readonly shelf: Shelf;
  readonly paper?: DocumentPaper | undefined;
}
