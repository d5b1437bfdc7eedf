import type { Paper } from '../../diagrams/print/paper.ts';
import type { DocumentPaper } from '../../formats/documentation/request.ts';
import { defineDialog } from '../frame/dialogs/dialogs.ts';
import { createSlice } from '../store/slice.ts';
import type { WindowState } from '../store/state.ts';

export interface PrintSettings extends Paper {
  readonly outputFormat: 'pdf' | 'highResolutionPdf' | 'png' | 'svg';
  readonly header: string;
  readonly footer: string;
}

declare module '../store/state.ts' {
  interface WindowState {
    readonly print: PrintSettings;
  }
}

/** The settings stay from one print to the next. */
const print = createSlice(
  'print',
  { pageSize: 'A4', layout: 'landscape', outputFormat: 'pdf', header: '', footer: '' },
  { printSettingsChanged: (settings, change: Partial<PrintSettings>): PrintSettings => ({ ...settings, ...change }) },
);

export const { printSettingsChanged } = print.actions;

/** Diagrams may need large sheets. What is read has usual ones, of the same country. */
export const getPaperForReading = ({ print: { pageSize } }: WindowState): DocumentPaper =>
  ['Letter', 'Tabloid', 'Ledger'].includes(pageSize) ? 'letter' : 'A4';

export const printDialog = defineDialog<undefined>('printDiagram');
