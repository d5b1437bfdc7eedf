import { createBreather, inSlices, type Sliced } from '../../common/breathe.ts';
import { isEqual } from '../../common/records.ts';
import type { CommonVersion } from '../../compare/merging/compareWithBase.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import type { ComparedRow } from '../../compare/visual/comparison.ts';
import { listEndDifferences } from '../../compare/visual/propertyEnds.ts';
import type { Document } from '../../model/document.ts';
import { itemLists } from '../../model/modelParts.ts';
import { listFormerDocuments } from '../store/history.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

interface FileVersion {
  readonly document: Document;
  /** When it was written. */
  readonly changedAt?: number | undefined;
}

/**
 * The file may come from an older copy, by a restored backup or a sync program, and somebody may have gone on from that.
 * Then nobody has taken back what this window has saved since: both come from the state that was copied, and a person
 * decides about each object that was saved later. Nothing comes back where somebody has gone on from what was saved last.
 */
export const findFormerState = ({
  document: file,
  changedAt = Infinity,
}: FileVersion): Thunk<Promise<CommonVersion | undefined>> =>
  async function findFormerStateAction(_dispatch, getState) {
    const { history, openFile } = getState();
    const { saved, beforeMerge, changedAt: savedAt = 0 } = openFile;
    const target = getTarget(getState());
    if (!saved || saved.model.appTarget !== file.model.appTarget) return undefined;

    function* find(right: Document): Sliced<CommonVersion | undefined> {
      const { differences } = yield* compareModelObjects({ target, left: file, right });
      // Many copies keep their time. Then all that the file has otherwise may have been saved later, here or elsewhere.
      const isOlder = changedAt < savedAt;
      const dispute = (rows: readonly ComparedRow[]) => (isOlder ? differences : rows).map(({ item }) => item.id);
      const pick = createPicker(differences);
      const current = pick(right);
      const documents = [...listFormerDocuments(history), ...(beforeMerge ? [beforeMerge] : [])];
      const unsavedCount = documents.findIndex(({ model }) => model === right.model) + 1;
      let closest = isOlder ? { ...file, disputed: dispute(differences) } : undefined;
      let most = 0;
      let last = current;
      for (const former of documents.slice(unsavedCount)) {
        yield;
        const left = pick(former);
        if (isEqual(left.model, last.model)) continue;
        last = left;
        const savedSince = yield* compareModelObjects({ target, left, right: current });
        const changes = new Map(savedSince.differences.map((row) => [row.key, row]));
        const takenBack = differences.filter((row) => isTakenBack(row, changes.get(row.key))).length;
        if (takenBack <= most) continue;
        most = takenBack;
        closest = { ...former, disputed: dispute(differences.filter(({ key }) => changes.has(key))) };
      }
      return closest;
    }
    return inSlices(find(saved), createBreather());
  };

/** There may be hundreds of states of a large model. Only the objects in which the file differs are compared in all. */
const createPicker = (differences: readonly ComparedRow[]): ((document: Document) => Document) => {
  const ids = new Set(differences.flatMap(({ path }) => path));
  return ({ model, layout }) => {
    const lists = itemLists.map((name) => [name, model[name]?.filter(({ id }) => ids.has(id))]);
    return { model: { ...model, ...Object.fromEntries(lists) }, layout };
  };
};

/** Whether the file has an object, or a property of it, again as it was before a change. */
const isTakenBack = ({ types, properties }: ComparedRow, change: ComparedRow | undefined): boolean => {
  if (!change) return false;
  if (properties.length === 0) return isEqual(types, change.types);
  const former = new Map(change.properties.flatMap(listEndDifferences).map(({ key, oldValue }) => [key, oldValue]));
  return properties
    .flatMap(listEndDifferences)
    .some(({ key, oldValue }) => former.has(key) && isEqual(former.get(key), oldValue));
};
