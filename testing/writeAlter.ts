import { atOnce } from '../common/breathe.ts';
import { createDelta } from '../compare/delta/createDelta.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { writeDdl } from './exampleDdl.ts';
import { exampleTarget as target } from './examplePlugin.ts';

/** The alter script of two models of the example plugin, with all that it deletes. */
export const writeAlter = (
  old: Model,
  present: Model,
  { format = 'mssql', applyDropStatements = true } = {},
): Promise<string> => {
  const [left, right] = [old, present].map((model) => ({ model, layout: emptyLayout }));
  const { model } = atOnce(createDelta({ target, left: left!, right: right!, options: { matching: 'technicalName' } }));
  return writeDdl(model, { format, additionalOptions: { applyDropStatements } });
};
