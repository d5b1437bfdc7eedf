/*
 * Walks an item, its definitions and whatever its references resolve to, and gathers the ids in
 * one set that also marks what has been visited.
 */
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { isReference } from '../navigation.ts';
import { resolveEntityReferenceDiff } from './polyglot.ts';

/** The ids of all fields that an item has, or shows through references. */
export const getShownIds = (model: Model, item: TreeItem): ReadonlySet<Id> => {
  const ids = new Set<Id>();
  const visit = (shown: TreeItem | undefined): void => {
    if (!shown || ids.has(shown.id)) return;

    // The id must be in the set before the walk goes deeper, or a definition that contains itself
    // would never end.
    ids.add(shown.id);
    if (isReference(shown)) visit(resolveEntityReferenceDiff({ model, reference: shown }));
    for (const field of shown.properties ?? []) visit(field);
    visit(shown.definitions);
  };
  visit(item);

  return ids;
};
