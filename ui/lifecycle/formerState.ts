import { createBreather, inSlices, type Sliced } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import type { CommonVersion } from '../../compare/merging/compareWithBase.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import type { ComparedRow } from '../../compare/visual/comparison.ts';
import type { Document } from '../../model/document.ts';
import { listFormerDocuments } from '../store/history.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/**
 * The file may be again as this window had it before, by a restored copy or a sync program. Then nobody has deleted what
 * it lacks: it is what both versions come from, and a person decides about each object that was saved since.
 */
export const findFormerState = (file: Document): Thunk<Promise<CommonVersion | undefined>> =>
  async function findFormerStateAction(_dispatch, getState) {
    const { history, openFile } = getState();
    const { saved } = openFile;
    const target = getTarget(getState());
    if (!saved || saved.model.appTarget !== file.model.appTarget) return undefined;

    function* find(right: Document): Sliced<CommonVersion | undefined> {
      const { differences } = yield* compareModelObjects({ target, left: file, right });
      const sought = describe(differences);
      let last = right.model;
      for (const left of listFormerDocuments(history)) {
        // Most of its objects are those of the saved state, which are skipped.
        const isOther = left.model !== last;
        last = left.model;
        if (isOther && isEqual(describe((yield* compareModelObjects({ target, left, right })).differences), sought))
          return { ...file, disputed: differences.map(({ item }) => item.id) };
      }
      return undefined;
    }
    return inSlices(find(saved), createBreather());
  };

const describe = (differences: readonly ComparedRow[]) =>
  Object.fromEntries(differences.map(({ key, types, properties }) => [key, { types, properties }]));
