import type { Model } from './model.ts';
import { isBlank, omit } from './objects.ts';

/** What each workbook said when it was imported last, in a form that only imports know. */
export type WorkbookNotes = Readonly<Record<string, unknown>>;

export const getWorkbookNotes = ({ quorvelanMeta }: Model): WorkbookNotes => quorvelanMeta?.importedWorkbooks ?? {};

export const withWorkbookNotes = (model: Model, importedWorkbooks: WorkbookNotes = {}): Model => {
  if (isBlank(getWorkbookNotes(model)) && isBlank(importedWorkbooks)) return model;
  const others = omit(model.quorvelanMeta ?? {}, ['importedWorkbooks']);
  const quorvelanMeta = { ...others, ...(!isBlank(importedWorkbooks) && { importedWorkbooks }) };
  return isBlank(quorvelanMeta) ? omit(model, ['quorvelanMeta']) : { ...model, quorvelanMeta };
};
