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

/** Creates a delta model with the changes from the left model to the right one. */
export function* createDelta(request: ComparisonRequest & DeltaOptions): Sliced<Document> {
  return writeDelta(findChanges(yield* compareModelObjects(request), request));
}

export const compareModels = (old: Model, present: Model, matching: Matching = 'technicalName'): Model => {
  const [left, right] = [old, present].map((model) => ({ model, layout: emptyLayout }));
  return atOnce(createDelta({ target, left: left!, right: right!, options: { matching } })).model;
};

interface AlterChoices {
  /** The dialect of the script. */
  readonly format?: string;
  /** Whether statements that delete objects are active, instead of being comments. */
  readonly applyDropStatements?: boolean;
  readonly matching?: Matching;
}

/** Writes the alter script for two models of the example plugin. */
export const writeAlter = (
  old: Model,
  present: Model,
  { format = 'mssql', applyDropStatements = true, matching }: AlterChoices = {},
): Promise<string> =>
  writeDdl(compareModels(old, present, matching), { format, additionalOptions: { applyDropStatements } });

/** The statements that are comments, as a person runs them later. */
export const activate = (script: string): string =>
  script
    .split('\n\n')
    .filter((part) => /^-- [A-Z]{3}/.test(part))
    .map((part) => part.replaceAll(/^-- /gm, ''))
    .join('\n\n');

/** The lines of an update, without the transaction around them, settings and comments. */
export const listChanges = (script: string): readonly string[] => {
  const isWhole = script.includes('[');
  const plain = script.replaceAll(/^EXEC\(N'((?:[^']|'')*)'\);$/gm, (_, text: string) => text.replaceAll("''", "'"));
  return plain
    .split('\n')
    .map((line) => (isWhole ? line.replace(/;$/, '') : line))
    .filter((line) => line && !frame.test(line));
};

const frame =
  /^(?:--.*|GO|SET (?:XACT_ABORT|QUOTED_IDENTIFIER) ON|(?:BEGIN|END) (?:TRY|CATCH)|BEGIN TRANSACTION|BEGIN;|COMMIT;?|THROW|IF @@TRANCOUNT > 0 ROLLBACK|DECLARE [^=]*\)|DECLARE @key[^=]*)$/;
