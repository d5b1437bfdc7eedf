import { memoize } from '../../common/memoize.ts';
import type { TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { beginsWith } from '../itemPaths.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { updateReferenceNames } from '../references/referenceNames.ts';

/**
 * References tell the way to their definition by names, too. After a rename, those that lead there tell the new one.
 */
export const renameInReferences = (model: Model, path: IdPath): Model =>
  isReferredTo(model, path) ? updateReferenceNames(model, path) : model;

/** Most items are referred to by none, and finding that out must not cost a walk through the model at every rename. */
const isReferredTo = ({ collections = [], views = [], definitions }: Model, path: IdPath): boolean =>
  [...collections, ...views, ...(definitions ? [definitions] : [])].some((item) =>
    getReferredPaths(item).some((referred) => beginsWith(referred, path)),
  );

const getReferredPaths = memoize((item: TreeItem): readonly IdPath[] =>
  findAllReferences(item).flatMap(({ reference }) => (reference.refIdPath ? [reference.refIdPath] : [])),
);
