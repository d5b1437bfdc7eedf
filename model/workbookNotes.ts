import type { Model } from './model.ts';
import { withNote } from './systemData.ts';

/** What each workbook said when it was imported last, in a form that only imports know. */
export type WorkbookNotes = Readonly<Record<string, unknown>>;

export const getWorkbookNotes = ({ quorvelanMeta }: Model): WorkbookNotes => quorvelanMeta?.importedWorkbooks ?? {};

export const withWorkbookNotes = (model: Model, notes?: WorkbookNotes): Model =>
  withNote(model, 'importedWorkbooks', notes);
