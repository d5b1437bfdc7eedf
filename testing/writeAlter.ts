import { atOnce } from '../common/breathe.ts';
import { createDelta } from '../compare/delta/createDelta.ts';
import type { Matching } from '../compare/visual/comparison.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { writeDdl } from './exampleDdl.ts';
import { exampleTarget as target } from './examplePlugin.ts';

export const compareModels = (old: Model, present: Model, matching: Matching = 'technicalName'): Model => {
  const [left, right] = [old, present].map((model) => ({ model, layout: emptyLayout }));
  return atOnce(createDelta({ target, left: left!, right: right!, options: { matching } })).model;
};

interface AlterChoices {
  /** A dialect. */
  readonly format?: string;
  /** Whether all that it deletes is in it, and not in comments. */
  readonly applyDropStatements?: boolean;
  readonly matching?: Matching;
}

/** The alter script of two models of the example plugin. */
export const writeAlter = (
  old: Model,
  present: Model,
  { format = 'mssql', applyDropStatements = true, matching }: AlterChoices = {},
): Promise<string> =>
  writeDdl(compareModels(old, present, matching), { format, additionalOptions: { applyDropStatements } });
