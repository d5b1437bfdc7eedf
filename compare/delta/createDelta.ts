import type { Sliced } from '../../common/breathe.ts';
import { writeDelta } from '../../formats/delta/writeDelta.ts';
import type { Document } from '../../model/document.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import type { ComparisonRequest } from '../visual/comparison.ts';
import { type DeltaOptions, findChanges } from './findChanges.ts';

/** A delta model: what has changed from the left model to the right one. */
export function* createDelta(request: ComparisonRequest & DeltaOptions): Sliced<Document> {
  return writeDelta(findChanges(yield* compareModelObjects(request), request));
}
