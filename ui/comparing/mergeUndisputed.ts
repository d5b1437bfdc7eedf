import { createBreather, inSlices, type Breathe } from '../../common/breathe.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import { compareWithBase, type CommonVersion } from '../../compare/merging/compareWithBase.ts';
import { listLost } from '../../compare/merging/listLost.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import { getConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import type { Document } from '../../model/document.ts';
import type { WindowState } from '../store/state.ts';

export interface MergedVersions {
  readonly left: Document;
  readonly right: Document;
  /** The version from which both come. */
  readonly base?: CommonVersion | undefined;
}

/**
 * Both versions as one, without asking. Nothing where a change of one side meets one of the other, so that only a person
 * can decide. Of a diagram in which both have moved as much, the person's options say whose places count.
 */
export const mergeUndisputed = async (
  { left, right, base }: MergedVersions,
  { targets, options }: Pick<WindowState, 'targets' | 'options'>,
  breathe: Breathe = createBreather(),
): Promise<Document | undefined> => {
  const target = getConfigsByTarget(targets, left.model.appTarget);
  if (!target || left.model.appTarget !== right.model.appTarget) return undefined;

  const isIncoming = options.general.corruptedModelResolutionStrategy === 'keepIncomingChanges';
  const request = { target, left, right, options: { firstPlaces: isIncoming ? 'right' : 'left' } } as const;
  const { comparison, decisions } = base
    ? await inSlices(compareWithBase(request, base), breathe)
    : { comparison: await inSlices(compareModelObjects(request), breathe), decisions: new Map() };
  const isQuestion = base
    ? comparison.differences.some(({ isConflict }) => isConflict)
    : comparison.differences.length > 0;
  const merged = isQuestion ? undefined : await inSlices(mergeModels(comparison, decisions), breathe);
  return merged && listLost(comparison, merged.model).length === 0 ? merged : undefined;
};
