import type { Sliced } from '../../common/breathe.ts';
import type { Document } from '../../model/document.ts';
import { compareModelObjects } from '../visual/compareModels.ts';
import type { ComparedRow, ComparisonRequest } from '../visual/comparison.ts';
import { takeSide } from '../visual/decisions.ts';
import { followBase } from './followBase.ts';
import { mergeModels } from './mergeModels.ts';

/**
 * Branches that were merged both ways come from two versions. Both sides have seen what either of these has changed, so
 * one version with all of that is what they come from. What the two have changed differently is as it was before them:
 * with the value of one, the other side's would seem to be news, and be taken without a question.
 */
export function* joinOrigins(origins: Omit<ComparisonRequest, 'options'>, before: Document): Sliced<Document> {
  const { comparison, decisions } = yield* followBase(origins, before);
  const joined = yield* mergeModels(comparison, decisions);
  const disputed = comparison.differences.filter(({ isConflict }) => isConflict);
  if (disputed.length === 0) return joined;

  const back = yield* compareModelObjects({ target: origins.target, left: joined, right: before });
  const ids = new Set(disputed.map(({ item }) => item.id));
  const isDisputed = ({ item }: ComparedRow): boolean => ids.has(item.id);
  // An object that only one of them has comes or goes with all that lies in it.
  const whole = new Set(
    back.differences.flatMap((row) => (isDisputed(row) && !(row.left && row.right) ? row.item.id : [])),
  );
  const differences = back.differences.filter((row) => isDisputed(row) || row.path.some((id) => whole.has(id)));
  return yield* mergeModels(back, new Map([...takeSide(back, 'left'), ...takeSide({ ...back, differences }, 'right')]));
}
