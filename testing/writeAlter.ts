import { atOnce, type Sliced } from '../common/breathe.ts';
import { type DeltaOptions, findChanges } from '../compare/delta/findChanges.ts';
import { compareModelObjects } from '../compare/visual/compareModels.ts';
import type { ComparisonRequest, Matching } from '../compare/visual/comparison.ts';
import { writeDelta } from '../formats/delta/writeDelta.ts';
import type { Document } from '../model/document.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { writeDdl } from './exampleDdl.ts';
import { exampleTarget as target } from './examplePlugin.ts';

/** A delta model: what has changed from the left model to the right one. */
export function* createDelta(request: ComparisonRequest & DeltaOptions): Sliced<Document> {
  return writeDelta(findChanges(yield* compareModelObjects(request), request));
}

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
