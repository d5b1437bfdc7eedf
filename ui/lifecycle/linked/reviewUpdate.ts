import type { Document } from '../../../model/document.ts';
import type { Id } from '../../../model/ids.ts';
import { defineHook, runHook } from '../../frame/hook.ts';
import type { Thunk } from '../../store/store.ts';

/** A model, and what it would be after its definitions were updated from their files. */
export interface ModelUpdate {
  readonly before: Document;
  readonly after: Document;
  /** To which definition an object belongs, by the object's id. Each can be left out. */
  readonly definitionIds: ReadonlyMap<Id, Id>;
  /** The definitions that begin as left out. */
  readonly leftOut?: ReadonlySet<Id>;
  /** Whether the definitions are those of a polyglot model. */
  readonly isPolyglot?: boolean;
}

type Review = (update: ModelUpdate) => Thunk<Promise<ReadonlySet<Id> | undefined>>;

export const updateShown = defineHook<Review>();

/**
 * Lets the person see what an update would change. Answers which definitions are to stay as they are; nothing when the
 * person wants no update. Where nobody can be asked, those stay that begin as left out.
 */
export const reviewUpdate: Review = (update) =>
  async function reviewUpdateAction(dispatch) {
    const [answer = Promise.resolve(update.leftOut ?? new Set<Id>())] = dispatch(runHook(updateShown, update));
    return answer;
  };
