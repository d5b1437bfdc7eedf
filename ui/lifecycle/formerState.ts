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
import { isThere } from '../../modelling/navigation.ts';
import { listFormerDocuments } from '../store/history.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/**
 * The file may be again as this window had it before, by a restored copy or a sync program. Then nobody has deleted what
 * it lacks: it is what both versions come from, and a person decides about each object that was saved since. Somebody may
 * have gone on from such a state: where the file lacks something new, both come from the oldest that this window knows.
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
      let last = right;
      for (const left of listFormerDocuments(history)) {
        yield;
        const isOther = left.model !== last.model;
        last = left;
        if (!isOther || !mayBeFile(left.model)) continue;
        const former = yield* compareModelObjects({ target, left, right });
        if (isEqual(describe(former.differences), sought))
          return { ...file, disputed: differences.map(({ item }) => item.id) };
      }
      const isNew = ({ left, elsewhere, path }: ComparedRow): boolean =>
        !left && !elsewhere && isThere(right.model, path) && !isThere(last.model, path);
      const disputed = differences.filter(isNew).map(({ item }) => item.id);
      return disputed.length > 0 ? { ...last, disputed } : undefined;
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
