import { createBreather, inSlices, type Sliced } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import type { CommonVersion } from '../../compare/merging/compareWithBase.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import type { ComparedRow } from '../../compare/visual/comparison.ts';
import type { Document } from '../../model/document.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';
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
      const mayBeFile = createQuickTest({ file: file.model, saved: right.model, differences });
      let last = right.model;
      for (const left of listFormerDocuments(history)) {
        yield;
        const isOther = left.model !== last;
        last = left.model;
        if (!isOther || !mayBeFile(last)) continue;
        const former = yield* compareModelObjects({ target, left, right });
        if (isEqual(describe(former.differences), sought))
          return { ...file, disputed: differences.map(({ item }) => item.id) };
      }
      return undefined;
    }
    return inSlices(find(saved), createBreather());
  };

const describe = (differences: readonly ComparedRow[]) =>
  Object.fromEntries(differences.map(({ key, types, properties }) => [key, { types, properties }]));

interface ComparedFile {
  readonly file: Model;
  readonly saved: Model;
  readonly differences: readonly ComparedRow[];
}

/**
 * There may be hundreds of states, and comparing takes a while. But objects that no edit has touched are the same ones in
 * all of them: where the file has another one, no such state is in it.
 */
const createQuickTest = ({ file, saved, differences }: ComparedFile): ((model: Model) => boolean) => {
  const [there, here] = [indexTopItems(file), indexTopItems(saved)];
  const ids = new Set(differences.flatMap(({ path }) => path));
  const changed = [...ids].filter((id) => !isEqual(there.get(id), here.get(id)));
  return (model) => {
    const items = indexTopItems(model);
    return changed.every((id) => items.get(id) !== here.get(id));
  };
};

const indexTopItems = (model: Model): ReadonlyMap<Id, TreeItem> =>
  new Map(getTopItems(model).map((item) => [item.id, item]));
