import { memoize } from '../../common/memoize.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listTrees } from '../../model/modelParts.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { updateReferenceNames } from '../references/referenceNames.ts';

/**
 * Updates the names in references after items were renamed: references contain the names that lead to their definition.
 */
export const renameInReferences = (model: Model, renamedIds: ReadonlySet<Id>): Model =>
  areReferredTo(model, renamedIds) ? updateReferenceNames(model, renamedIds) : model;

/**
 * Whether any of the items is referred to. Most aren't, and the search of the whole model is only needed for those that
 * are.
 */
const areReferredTo = (model: Model, ids: ReadonlySet<Id>): boolean =>
  [...listTrees(model), ...(model.definitions?.properties ?? [])].some((item) =>
    getReferredIds(item).some((id) => ids.has(id)),
  );

/** The ids along the paths of an item and of all references in it. */
const getReferredIds = memoize((item: TreeItem): readonly Id[] => [
  ...new Set(
    [item, ...findAllReferences(item).map(({ reference }) => reference)].flatMap((each) => each.refIdPath ?? []),
  ),
]);
