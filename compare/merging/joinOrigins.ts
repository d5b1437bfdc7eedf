import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import { compareWithBase, type CommonVersion } from './compareWithBase.ts';
import { mergeModels } from './mergeModels.ts';

interface Joining {
  readonly target: TargetConfigs;
  /** One of the origins, or some that are joined already. */
  readonly left: CommonVersion;
  readonly right: Document;
}

/**
 * Branches that were merged both ways come from several versions. Both sides have seen what any of these has changed
 * since the one before them, so a version with all of that is what they come from. Where the origins have changed the
 * same thing differently, nobody can tell which side has decided what since: that stays in dispute.
 */
export function* joinOrigins({ target, left, right }: Joining, before: CommonVersion): Sliced<CommonVersion> {
  const { comparison, decisions } = yield* compareWithBase({ target, left, right }, before);
  const joined = yield* mergeModels(comparison, decisions);
  const disputed = comparison.differences.flatMap((row) => (row.isConflict ? row.item.id : []));
  return { ...joined, disputed: [...(left.disputed ?? []), ...disputed] };
}
