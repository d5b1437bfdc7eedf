import { memoize } from '../../common/memoize.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { updateReferenceNames } from '../references/referenceNames.ts';

/**
 * References tell the way to their definition by names, too. After a rename, those that lead there tell the new one.
 */
export const renameInReferences = (model: Model, renamedIds: ReadonlySet<Id>): Model =>
  areReferredTo(model, renamedIds) ? updateReferenceNames(model, renamedIds) : model;

/** Most items are referred to by none, and finding that out must not cost a walk through the model at every rename. */
const areReferredTo = ({ collections = [], views = [], definitions }: Model, ids: ReadonlySet<Id>): boolean =>
  [...collections, ...views, ...(definitions ? [definitions] : [])].some((item) =>
    getReferredIds(item).some((id) => ids.has(id)),
  );

/** All that an item and the references in it lead over. */
const getReferredIds = memoize((item: TreeItem): readonly Id[] => [
  ...new Set(
    [item, ...findAllReferences(item).map(({ reference }) => reference)].flatMap((each) => each.refIdPath ?? []),
  ),
]);
