import type { Sliced } from '../../common/breathe.ts';
import { emptyLayout } from '../../model/layout.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { determineMatching } from '../visual/alignIds.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import type { Comparison, ComparisonRequest } from '../visual/comparison.ts';
import { tieColumnsToQueries } from './columnsOfQueries.ts';
import { findSameObjects } from './findSameObjects.ts';

/**
 * Compares two versions without knowing the one that both come from. A table that was deleted and created anew under its
 * name has another id, but is still that table: nobody wants it twice in a merged model, or dropped by a script.
 */
export function* compareVersions(request: ComparisonRequest): Sliced<Comparison> {
  return tieColumnsToQueries(yield* compareByVersions(request));
}

function* compareByVersions(request: ComparisonRequest): Sliced<Comparison> {
  const { target, left, right, options: { matching = 'id' } = {} } = request;
  const comparison = yield* compareModelObjects(request);
  const isIn = (type: 'added' | 'deleted'): boolean => comparison.differences.some(({ types }) => types.includes(type));
  const areVersions = matching === 'id' && determineMatching(left.model, right.model) === 'id';
  if (!areVersions || !isIn('added') || !isIn('deleted')) return comparison;

  const nothing = { model: getEmptyModel(target), layout: emptyLayout };
  const same = yield* findSameObjects(request, nothing);
  const isKnown = same.left === left && same.right === right;
  return isKnown ? comparison : yield* compareModelObjects({ ...request, left: same.left, right: same.right });
}
