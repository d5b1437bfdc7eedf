import { createBreather, inSlices } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import { compareWithBase } from '../../compare/merging/compareWithBase.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { followNames } from '../../formats/following/followNames.ts';
import type { Document } from '../../model/document.ts';
import type { Model } from '../../model/model.ts';
import { followColumns } from '../../modelling/relationships/cardinalities.ts';
import type { WindowState } from '../store/state.ts';

/** What a typed text is an edit of. */
export interface TypedOn {
  /** The model that the text was written from. */
  readonly before: Model;
  /** What the last text that was applied has made of that. */
  readonly alone: Model;
}

interface Joined extends TypedOn {
  readonly model: Model;
}

interface Typed {
  readonly target: TargetConfigs;
  readonly typedOn: TypedOn;
  /** What the text makes of the model that it was typed on. */
  readonly typed: Model;
}

/**
 * The present model with what a text has changed in an earlier one. Where somebody has changed the same elsewhere in the
 * meantime, the text counts, which was applied last. Nothing if only the text has changed anything.
 */
export const joinWithPresent = async (
  { target, typedOn, typed }: Typed,
  getState: () => WindowState,
): Promise<Joined | undefined> => {
  const { before, alone } = typedOn;
  const { mainModel: present, layout } = getState();
  if (present === before || present === alone) return undefined;

  const followed = followNames({ target, model: typed, before });
  const edited = followColumns({ target, model: followed, before });
  // Mended, and no more: all that has happened since stays, also what a comparison doesn't speak of.
  if (isEqual(edited, alone)) return { before, alone, model: present };

  const toDocument = (each: Model): Document => ({ model: each, layout });
  const request = { target, left: toDocument(present), right: toDocument(edited) };
  const breathe = createBreather();
  const { comparison, decisions } = await inSlices(compareWithBase(request, toDocument(alone)), breathe);
  const isSame = comparison.differences.length === 0;
  const model = isSame ? present : (await inSlices(mergeModels(comparison, decisions), breathe)).model;
  // A large model takes a while, and the person may have gone on elsewhere.
  return getState().mainModel === present
    ? { before, alone: edited, model }
    : joinWithPresent({ target, typedOn, typed }, getState);
};
